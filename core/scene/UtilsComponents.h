#pragma once

#include <vector>

#include "core/scene/PhysicsLayer.h"
#include "engine/core/scene/Component.h"

// Small utility components, most of which animate or constrain a transform.
namespace Talvaro
{

class Camera;
class Renderer;

// Bobs on a sine wave around world height 0.
class AutoPingPong : public Component
{
public:
	static void Describe(ClassInfo<AutoPingPong> &c);

	float pingpong = 2.0f; // radians per second
	float height = 0.01f;  // metres

protected:
	void OnStart() override;
	void OnUpdate() override;

private:
	double startTime = 0.0;
	float timer = 0.0f;
	int waitingTime = 0; // seconds until its box collider is moved out of reach
};

class AutoRotate : public Component
{
public:
	static void Describe(ClassInfo<AutoRotate> &c);

	Vector3 eulerAngles = Zero; // degrees per second

protected:
	void OnUpdate() override;

private:
	Vector3 angles = Zero;
};

// Spins around the world Y axis at 45 degrees per second.
class Rotate : public Component
{
public:
	static void Describe(ClassInfo<Rotate> &c);

protected:
	void OnUpdate() override;
};

// Matches the orientation of `targetCamera`. If that is unset, uses the main camera, but only in scenes with at least
// four cameras.
class Billboard : public Component
{
public:
	static void Describe(ClassInfo<Billboard> &c);

	Ref<Camera> targetCamera;

	bool SetupCamera(); // returns whether it has a camera

protected:
	void OnEnable() override;
	void OnLateUpdate() override;
};

struct CollisionIgnoreOption
{
	PhysicsLayer layer1, layer2;
	bool ignore = false;
	static void Describe(ClassInfo<CollisionIgnoreOption> &c);
};

// Configures the peer's layer collision matrix, in 2D and 3D.
class CollisionIgnore : public Component
{
public:
	static void Describe(ClassInfo<CollisionIgnore> &c);

	std::vector<CollisionIgnoreOption> ignoreOptions;

protected:
	void OnCreate() override;
};

// Does nothing. Its method is a target for events that must be bound to something.
class Empty : public Component
{
public:
	static void Describe(ClassInfo<Empty> &c);

	void empty() {}
};

// Holds a fixed world rotation regardless of its parents.
class FixRotation : public Component
{
public:
	static void Describe(ClassInfo<FixRotation> &c);

	Vector3 eulerAngles = Zero;

protected:
	void OnLateUpdate() override;
};

// Holds a fixed world scale by compensating for the world scale that it had on creation.
class FixScale : public Component
{
public:
	static void Describe(ClassInfo<FixScale> &c);

	Vector3 scale = Zero;
	Vector3 lossyScale = Zero; // world scale on creation

protected:
	void OnCreate() override;
	void OnLateUpdate() override;
};

// Y-sorting for 2D: lower sprites are drawn in front.
class SortSpriteOrderY : public Component
{
public:
	static void Describe(ClassInfo<SortSpriteOrderY> &c);

protected:
	void OnUpdate() override;

private:
	Ref<Renderer> cacheRenderer;
};

}
