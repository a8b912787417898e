#pragma once

#include "engine/core/math/Maths.h"

namespace Talvaro
{

class BaseAreaSkill;
class SceneObject;

// The ground point at which the local player aims an area skill, within its cast distance. Each form also moves the
// marker `targetObject`, if any, there and shows it.
namespace AreaSkillControls
{

// By the aim joystick with mobile input, otherwise by the mouse.
Vector3 UpdateAimControls(Vector2 aimAxes, const BaseAreaSkill &skill, short skillLevel, SceneObject *targetObject);
// By the aim joystick with mobile input, otherwise by the centre of the screen.
Vector3 UpdateAimControls_Shooter(Vector2 aimAxes, const BaseAreaSkill &skill, short skillLevel,
								  SceneObject *targetObject);
Vector3 UpdateAimControls_Mobile(Vector2 aimAxes, const BaseAreaSkill &skill, short skillLevel,
								 SceneObject *targetObject);
Vector3 UpdateAimControls_PC(Vector2 cursorPosition, const BaseAreaSkill &skill, short skillLevel,
							 SceneObject *targetObject);

}

}
