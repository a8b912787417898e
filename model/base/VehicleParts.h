#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

// Cosmetic components for vehicles and animals, which replicate nothing.
namespace Talvaro
{

class AnimationSource;
class BaseGameEntity;

// Turns its object about the local x axis by the distance that it travels along its parent's forward axis.
class RollingWheel : public Component
{
public:
	static void Describe(ClassInfo<RollingWheel> &c);

	float radius = 0.5f; // metres

protected:
	void OnEnable() override;
	void OnLateUpdate() override;

private:
	Vector3 lastPosition = Zero;
	float angle = 0.0f;
};

// Tilts and lifts its object, a child of an upright body, so that it stands on the ground below it. A figure, which has
// an AnimationSource, probes the ground with each of its poses: that costs nothing where none are computed. Under its
// own first-person rider, whose view the head would cover uphill, it stays level.
class GroundAlignment : public Component
{
public:
	static void Describe(ClassInfo<GroundAlignment> &c);

	// Of the probes along x and z; 0 keeps that axis level. A dead figure lies on its side, and uses z for both.
	Vector2 halfExtents{0.8f, 0.8f};
	float reach = 0.9f; // metres by which the ground may lie above or below the rest position

protected:
	void OnCreate() override;
	void OnLateUpdate() override;

private:
	struct Surface
	{
		Vector3 slope = Zero; // in world space: metres up for each metre along x and z
		float lift = 0.0f;    // from the rest position
		bool operator==(const Surface &) const = default;
	};

	void ProbeGround();
	float GroundOffset(Vector3 offset) const; // 0 in the air

	Ref<AnimationSource> figure;
	Ref<BaseGameEntity> entity; // whose figure it is
	Vector3 restPosition = Zero;
	Surface probed, shown; // the second follows the first smoothly
};

}
