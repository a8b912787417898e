/*
 * Turns cursor, ground and input data into world positions and directions. The functions that
 * depend on the game's dimensions ask Is2D on each call; the others are plain arithmetic.
 */
#include "core/util/GameplayUtils.h"

#include <cmath>

#include "core/game/GameInstance.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/visual/scene/Camera.h"

namespace Talvaro::GameplayUtils
{

namespace
{

// Without a GameInstance this is false, so callers take the 3D path.
bool Is2D()
{
	const GameInstance *game = GameInstance::Singleton();
	return game && game->GetDimensionType() == DimensionType::Dimension2D;
}

}

Vector3 CursorWorldPosition(const Camera &camera, Vector2 cursorPosition)
{
	if (!Is2D())
	{
		const Ray ray = camera.ScreenPointToRay(cursorPosition);
		if (const auto hit = Application::Current().Get<PhysicsWorld>().Raycast(ray.origin, ray.direction))
			return hit->point;
	}
	return camera.ScreenToWorld(Vector3(cursorPosition, 0.0f));
}

Vector3 FindGround(Vector3 position, float detectionDistance, int layerMask)
{
	if (Is2D())
		return position;
	auto &physics = Application::Current().Get<PhysicsWorld>();
	const auto layers = static_cast<LayerMask>(layerMask);
	const auto above = physics.Raycast(position, Up, detectionDistance, layers);
	const auto below = physics.Raycast(position, -Up, detectionDistance, layers);
	// `below` is tested before its distance is read. At equal distances the hit below wins.
	if (above && (!below || above->distance < below->distance))
		return above->point;
	return below ? below->point : position;
}

Vector3 ClampPosition(Vector3 center, Vector3 position, float distance)
{
	const Vector3 offset = position - center;
	const float length = Length(offset);
	// At distance 4, an offset of length 10 is scaled by 0.4. A zero offset never reaches the
	// division unless `distance` is negative.
	return length > distance ? center + offset * (distance / length) : position;
}

Vector3 GetDirectionByAxes(const SceneObject &cameraTransform, float xAxis, float yAxis)
{
	if (Is2D())
		return {xAxis, yAxis, 0.0f};
	// Height is dropped before normalizing, so the camera's pitch doesn't slow movement.
	const auto flatten = [](Vector3 direction) { return Normalized({direction.x, 0.0f, direction.z}); };
	const Vector3 direction = flatten(cameraTransform.Forward()) * yAxis + flatten(cameraTransform.Right()) * xAxis;
	// Input (1, 1) has length 1.41 and is shortened, while a half-tilted stick keeps its 0.5.
	return Length(direction) > 1.0f ? Normalized(direction) : direction;
}

DirectionType2D GetDirectionTypeByVector2(Vector2 direction)
{
	// Near-diagonal directions count as horizontal.
	const float x = std::abs(direction.x);
	const float y = std::abs(direction.y);
	// (0.9, 1) gives Right, (0.7, 1) gives Up. A zero vector fails both tests and gives Down.
	if (x > 0.8f * y)
		return direction.x < 0.0f ? DirectionType2D::Left : DirectionType2D::Right;
	return direction.y > 0.0f ? DirectionType2D::Up : DirectionType2D::Down;
}

}
