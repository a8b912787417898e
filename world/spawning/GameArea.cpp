#include "world/spawning/GameArea.h"

#include "core/game/GameInstance.h"
#include "core/util/GameplayUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"

namespace Talvaro
{

namespace
{

constexpr float candidateHeight = 100.0f; // above the area, where the ground search starts
constexpr int maxRedraws = 100;           // an area that lies entirely over water would redraw for ever

bool Is2DGame()
{
	return GameInstance::Singleton()->GetDimensionType() == DimensionType::Dimension2D;
}

}

void GameArea::Describe(ClassInfo<GameArea> &c)
{
	c.Base<Component>();
	c.Field("type", &GameArea::type);
	c.Field("randomRadius", &GameArea::randomRadius);
	c.Field("squareSizeX", &GameArea::squareSizeX);
	c.Field("squareSizeZ", &GameArea::squareSizeZ);
}

Vector3 GameArea::GetRandomPosition() const
{
	return SnapToGround(DrawCandidate());
}

Vector3 GameArea::GetRandomPosition_GroundOnly() const
{
	const auto isAboveWater = [this](Vector3 point)
	{
		const auto hit = App().Get<PhysicsWorld>().Raycast(point, -Up, GROUND_DETECTION_DISTANCE, AllLayers);
		return hit && hit->Object()->Tag() == "Water";
	};
	Vector3 candidate = DrawCandidate();
	for (int i = 0; i < maxRedraws && !Is2DGame() && isAboveWater(candidate); ++i)
		candidate = DrawCandidate();
	return SnapToGround(candidate);
}

Quaternion GameArea::GetRandomRotation() const
{
	return Is2DGame() ? IdentityRotation : FromEuler({0.0f, static_cast<float>(App().random.Range(0, 360)), 0.0f});
}

Vector3 GameArea::DrawCandidate() const
{
	Random &random = App().random;
	Vector2 offset;
	if (type == GameAreaType::Square)
		offset = {random.Range(-0.5f, 0.5f) * squareSizeX, random.Range(-0.5f, 0.5f) * squareSizeZ};
	else if (Is2DGame())
		offset = random.InCircle() * randomRadius;
	else
	{
		const Vector3 point = random.InSphere() * randomRadius;
		offset = {point.x, point.z};
	}
	return Position() + (Is2DGame() ? Vector3(offset, 0.0f) : Vector3(offset.x, candidateHeight, offset.y));
}

Vector3 GameArea::SnapToGround(Vector3 candidate) const
{
	if (Is2DGame())
		return candidate;
	return GameplayUtils::FindGround(candidate, GROUND_DETECTION_DISTANCE, static_cast<int>(GroundLayerMask()));
}

}
