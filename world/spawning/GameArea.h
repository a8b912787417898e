#pragma once

#include <optional>

#include "engine/core/content/ILoadListener.h"
#include "engine/core/scene/Component.h"
#include "engine/physics/collision/Layers.h"

namespace Talvaro
{

enum class GameAreaType
{
	Radius = 0,
	Square = 1,
};

// A circle or rectangle around its object, from which spawn positions are drawn. In 3D they are snapped to the ground;
// a 2D game has neither ground nor water.
class GameArea : public Component, public ILoadListener
{
public:
	static void Describe(ClassInfo<GameArea> &c);
	static constexpr float GROUND_DETECTION_DISTANCE = 512.0f;
	static constexpr int MaxDraws = 100;       // a search then takes its last point, and warns once per area
	static constexpr float WaveRadius = 50.0f; // metres

	GameAreaType type = GameAreaType::Radius;
	float randomRadius = 5.0f;
	float squareSizeX = 0.0f, squareSizeZ = 0.0f;

	Vector3 GetRandomPosition() const;
	Vector3 GetRandomPosition_GroundOnly() const;
	Vector3 GetRandomPosition_WaterOnly() const; // on the bed below the water
	// On dry land around the player instead of around the area. A Radius area tries up to WaveRadius away first.
	Vector3 GetRandomPosition_Wave(Vector3 playerPosition) const;
	Quaternion GetRandomRotation() const; // about the up axis; identity in 2D

	// Registers the game data of the templates that the area spawns. Runs on clients too.
	virtual void RegisterAssets() {}

	// For the content check: the kinds of place that the area's templates need, whether it has them, and its
	// definition.
	virtual bool NeedsLand() const { return false; }
	virtual bool NeedsWater() const { return false; }
	bool HasPlace(bool isWater) const;
	const Json *Definition() const { return definition; }
	void OnLoaded(const Json &json, Loader &) override { definition = &json; }

protected:
	// Everything but characters, drops, buildings and harvestables: nothing spawns on a head or a treetop.
	virtual LayerMask GroundLayerMask() const;

private:
	Vector3 DrawCandidate(Vector3 center) const;
	bool IsSuitable(Vector3 candidate, bool wantsWater) const;
	Vector3 Search(Vector3 first, Vector3 center, bool wantsWater) const;
	Vector3 SnapToGround(Vector3 candidate) const;

	const Json *definition = nullptr; // content files outlive every peer's objects
	mutable bool hasWarned = false;
};

// Whether the topmost surface below the point is water; none if there is no surface.
std::optional<bool> IsAboveWater(Application &app, Vector3 point);
Quaternion RandomSpawnRotation(Application &app);
}
