#pragma once

#include "engine/core/math/Maths.h"

namespace Talvaro
{

class Camera;
class SceneObject;

enum class DirectionType2D
{
	Down = 1,
	Up = 2,
	Left = 4,
	Right = 8,
	DownLeft = 5,
	DownRight = 9,
	UpLeft = 6,
	UpRight = 10,
};

namespace GameplayUtils
{

// What the pointer is over: where a ray through it hits anything, else, and in 2D, the camera's own idea of the place.
Vector3 CursorWorldPosition(const Camera &camera, Vector2 cursorPosition);
// The ground nearest above or below, or the position itself when there is none so near, and in 2D.
Vector3 FindGround(Vector3 position, float detectionDistance, int layerMask);
// No farther from the centre than this.
Vector3 ClampPosition(Vector3 center, Vector3 position, float distance);
// Where the axes of a stick point as seen through the camera, level with the ground; no longer than 1.
Vector3 GetDirectionByAxes(const SceneObject &cameraTransform, float xAxis, float yAxis);
// One of the four main directions.
DirectionType2D GetDirectionTypeByVector2(Vector2 direction);

}

}
