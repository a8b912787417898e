#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

// Cosmetic components for the models of vehicles. They work from positions alone, so they look the same on every peer.
namespace Talvaro
{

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

// Tilts and lifts its object, a child of an upright body, so that it stands on the ground below it.
class GroundAlignment : public Component
{
public:
	static void Describe(ClassInfo<GroundAlignment> &c);

	Vector2 halfExtents{0.8f, 0.8f}; // of the probes along x and z; 0 keeps that axis level
	float reach = 0.9f;              // metres by which the ground may lie above or below the rest position

protected:
	void OnCreate() override;
	void OnLateUpdate() override;

private:
	float GroundOffset(Vector3 offset) const; // 0 in the air

	Vector3 restPosition = Zero;
};

}
