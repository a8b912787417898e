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

// Raycasts through the cursor and returns the hit point. Without a hit, and in 2D, returns the unprojected cursor
// position.
Vector3 CursorWorldPosition(const Camera &camera, Vector2 cursorPosition);
// Raycasts up and down and returns the nearer hit. Without a hit, and in 2D, returns `position`.
Vector3 FindGround(Vector3 position, float detectionDistance, int layerMask);
// Clamps `position` to within `distance` of `center`.
Vector3 ClampPosition(Vector3 center, Vector3 position, float distance);
// Converts input axes to a camera-relative direction on the ground plane, with a length of at most 1.
Vector3 GetDirectionByAxes(const SceneObject &cameraTransform, float xAxis, float yAxis);
// Snaps to one of the four cardinal directions.
DirectionType2D GetDirectionTypeByVector2(Vector2 direction);

}

}
