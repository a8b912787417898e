/*
 * Draws random spawn positions from a circle or rectangle and puts them on the ground.
 * DrawCandidate picks a point, in 3D high above the centre; Search redraws until IsSuitable finds
 * the wanted land or water below, and SnapToGround then lowers the point. Draws come from the
 * application's shared random generator, so even HasPlace advances it.
 */
#include "world/spawning/GameArea.h"

#include <utility>

#include "core/game/GameInstance.h"
#include "core/util/GameplayUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "entity/combat/CombatQueries.h"

namespace Talvaro
{

namespace
{

// With a detection distance of 512, IsAboveWater sees from 100 above an area's centre to 412 below
// it. A hilltop 120 above the centre is missed.
constexpr float candidateHeight = 100.0f; // above the centre, where the ground search starts
}

std::optional<bool> IsAboveWater(Application &app, Vector3 point)
{
	// Not all layers: the trigger of a safe area or a fatigue zone would hide the water below it.
	const auto hit =
		app.Get<PhysicsWorld>().Raycast(point, -Up, GameArea::GROUND_DETECTION_DISTANCE, DefaultRaycastLayers);
	if (!hit)
		return {};
	// Only the first surface hit counts, so an untagged bridge over a lake makes the point dry.
	return hit->Object()->Tag() == "Water";
}

Quaternion RandomSpawnRotation(Application &app)
{
	return IsGame2D() ? IdentityRotation : FromEuler({0.0f, static_cast<float>(app.random.Range(0, 360)), 0.0f});
}

void GameArea::Describe(ClassInfo<GameArea> &c)
{
	c.Base<Component>();
	c.Fields<&GameArea::type, &GameArea::randomRadius, &GameArea::squareSizeX, &GameArea::squareSizeZ>();
}

// Takes its single draw whether land or water lies below.
Vector3 GameArea::GetRandomPosition() const
{
	return SnapToGround(DrawCandidate(Position()));
}

Vector3 GameArea::GetRandomPosition_GroundOnly() const
{
	return Search(DrawCandidate(Position()), Position(), false);
}

Vector3 GameArea::GetRandomPosition_WaterOnly() const
{
	return Search(DrawCandidate(Position()), Position(), true);
}

Vector3 GameArea::GetRandomPosition_Wave(Vector3 playerPosition) const
{
	if (IsGame2D())
		return GetRandomPosition();
	// A square keeps its own size and merely moves to the player.
	if (type == GameAreaType::Square)
		return Search(DrawCandidate(playerPosition), playerPosition, false);
	// Dropping the direction's y shortens the offset: (0.6, 0.8, 0) leads 30 metres away, not 50.
	// If this first point is unsuitable, Search redraws within randomRadius of the player instead.
	const Vector3 offset = App().random.OnSphere() * WaveRadius;
	return Search(playerPosition + Vector3(offset.x, candidateHeight, offset.z), playerPosition, false);
}

Quaternion GameArea::GetRandomRotation() const
{
	return RandomSpawnRotation(App());
}

bool GameArea::HasPlace(bool isWater) const
{
	for (int i = 0; i < MaxDraws; ++i)
		if (IsSuitable(DrawCandidate(Position()), isWater))
			return true;
	return false;
}

LayerMask GameArea::GroundLayerMask() const
{
	return static_cast<LayerMask>(GameInstance::Singleton()->GetHarvestableSpawnGroundDetectionLayerMask());
}

Vector3 GameArea::DrawCandidate(Vector3 center) const
{
	Random &random = App().random;
	Vector2 offset;
	if (type == GameAreaType::Square)
		offset = {random.Range(-0.5f, 0.5f) * squareSizeX, random.Range(-0.5f, 0.5f) * squareSizeZ};
	else if (IsGame2D())
		offset = random.InCircle() * randomRadius;
	else
	{
		const Vector3 point = random.InSphere() * randomRadius;
		offset = {point.x, point.z};
	}
	// The offset's second component is y in 2D but z in 3D.
	return center + (IsGame2D() ? Vector3(offset, 0.0f) : Vector3(offset.x, candidateHeight, offset.y));
}

// A point above nothing suits everybody.
bool GameArea::IsSuitable(Vector3 candidate, bool wantsWater) const
{
	return IsGame2D() || IsAboveWater(App(), candidate).value_or(wantsWater) == wantsWater;
}

// Rejection sampling.
Vector3 GameArea::Search(Vector3 first, Vector3 center, bool wantsWater) const
{
	Vector3 candidate = first;
	// `first` counts as draw 1, so at most 99 redraws follow before the 100th point is taken as it
	// is.
	for (int draws = 1; !IsSuitable(candidate, wantsWater); ++draws)
	{
		if (draws == MaxDraws)
		{
			if (!std::exchange(hasWarned, true))
				LogWarning("[{}] No {} in {} draws: the last point is taken", Self().Name(),
						   wantsWater ? "water" : "dry land", MaxDraws);
			break;
		}
		candidate = DrawCandidate(center);
	}
	return SnapToGround(candidate);
}

Vector3 GameArea::SnapToGround(Vector3 candidate) const
{
	return GameplayUtils::FindGround(candidate, GROUND_DETECTION_DISTANCE, static_cast<int>(GroundLayerMask()));
}
}
