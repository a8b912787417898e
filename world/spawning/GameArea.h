#pragma once

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/Layers.h"

namespace Talvaro
{

enum class GameAreaType
{
	Radius = 0,
	Square = 1,
};

// A circle or rectangle around its object, from which spawn positions are drawn. In 3D they are snapped to the ground.
class GameArea : public Component
{
public:
	static void Describe(ClassInfo<GameArea> &c);
	static constexpr float GROUND_DETECTION_DISTANCE = 512.0f;

	GameAreaType type = GameAreaType::Radius;
	float randomRadius = 5.0f;
	float squareSizeX = 0.0f, squareSizeZ = 0.0f;

	Vector3 GetRandomPosition() const;
	// Redraws points that lie above water, a bounded number of times.
	Vector3 GetRandomPosition_GroundOnly() const;
	Quaternion GetRandomRotation() const; // about the up axis; identity in 2D

protected:
	virtual LayerMask GroundLayerMask() const { return AllLayers; }

private:
	Vector3 DrawCandidate() const;
	Vector3 SnapToGround(Vector3 candidate) const;
};

}
