#pragma once

#include <vector>

#include "core/scene/PhysicsLayer.h"
#include "engine/core/scene/Component.h"

// Small components that move, turn and scale the objects of scenes.
namespace Talvaro
{

class BoxCollider;
class Camera;
class Renderer;

// Rises and sinks about height 0.
class AutoPingPong : public Component
{
public:
	static void Describe(ClassInfo<AutoPingPong> &c);

	float pingpong = 2.0f; // radians a second
	float height = 0.01f;  // metres

protected:
	void OnStart() override;
	void OnFrame() override;

private:
	double startTime = 0.0;
	float timer = 0.0f;
	int waitingTime = 0; // seconds until its box collider sinks out of the way
};

class AutoRotate : public Component
{
public:
	static void Describe(ClassInfo<AutoRotate> &c);

	Vector3 eulerAngles = Zero; // degrees a second

protected:
	void OnFrame() override;
};

// Turns about the vertical.
class Rotate : public Component
{
public:
	static void Describe(ClassInfo<Rotate> &c);

protected:
	void OnFrame() override;
};

// Faces the way its camera faces. Without a camera of its own it takes the main one, in scenes with four cameras or
// more.
class Billboard : public Component
{
public:
	static void Describe(ClassInfo<Billboard> &c);

	Ref<Camera> targetCamera;

	bool SetupCamera(); // whether there is one

protected:
	void OnEnable() override;
	void OnLateFrame() override;
};

struct CollisionIgnoreOption
{
	PhysicsLayer layer1, layer2;
	bool ignore = false;
	static void Describe(ClassInfo<CollisionIgnoreOption> &c);
};

// Says for the whole peer which layers pass through each other.
class CollisionIgnore : public Component
{
public:
	static void Describe(ClassInfo<CollisionIgnore> &c);

	std::vector<CollisionIgnoreOption> ignoreOptions;

protected:
	void OnCreate() override;
};

// Keeps its rotation in the world, whatever its parents do.
class FixRotation : public Component
{
public:
	static void Describe(ClassInfo<FixRotation> &c);

	Vector3 eulerAngles = Zero;

protected:
	void OnLateFrame() override;
};

// Has this scale in the world, going by what its parents' was at the beginning.
class FixScale : public Component
{
public:
	static void Describe(ClassInfo<FixScale> &c);

	Vector3 scale = Zero;
	Vector3 lossyScale = Zero; // in the world, at its creation

protected:
	void OnCreate() override;
	void OnLateFrame() override;
};

// In 2D games: what stands lower is drawn later.
class SortSpriteOrderY : public Component
{
public:
	static void Describe(ClassInfo<SortSpriteOrderY> &c);

protected:
	void OnFrame() override;

private:
	Ref<Renderer> cacheRenderer;
};

}
