#pragma once

#include <memory>
#include <optional>
#include <span>

#include "engine/core/math/Maths.h"
#include "engine/physics/collision/Query.h"

namespace Talvaro
{

class Application;
class RigidBody;

// The 3D physics of a peer: app.Get<PhysicsWorld>(). It steps by itself, 0.02 s of game time at a time, right after the
// components' physics steps.
//
// Queries see every running collider where it is now, also one that was made or moved a moment ago. Directions need no
// length of 1; distances are units of the world. Those that fill a buffer return how many hits it holds and keep the
// nearest ones when there are more. Triggers are reported unless told otherwise.
class PhysicsWorld
{
public:
	explicit PhysicsWorld(Application &app);
	~PhysicsWorld();

	// The nearest hit. A ray does not report a collider that it starts in, and hits thin ground from below too.
	std::optional<Hit> Ray(Vector3 origin, Vector3 direction, float length = AnyDistance, LayerMask layers = RayLayers,
						   Triggers triggers = Triggers::Report);
	// All hits, one for each collider, nearest first.
	int RayAll(Vector3 origin, Vector3 direction, std::span<Hit> hits, float length = AnyDistance,
			   LayerMask layers = RayLayers, Triggers triggers = Triggers::Report);

	// A shape moved along a line. The nearest hit leaves out what the shape touches at its start; "all" reports that
	// with a distance of 0 and a normal against the direction.
	std::optional<Hit> SweepSphere(Vector3 center, float radius, Vector3 direction, float length,
								   LayerMask layers = RayLayers, Triggers triggers = Triggers::Report);
	int SweepSphereAll(Vector3 center, float radius, Vector3 direction, std::span<Hit> hits, float length,
					   LayerMask layers = RayLayers, Triggers triggers = Triggers::Report);
	std::optional<Hit> SweepBox(Vector3 center, Vector3 halfSize, const Quaternion &rotation, Vector3 direction,
								float length, LayerMask layers = RayLayers, Triggers triggers = Triggers::Report);
	int SweepBoxAll(Vector3 center, Vector3 halfSize, const Quaternion &rotation, Vector3 direction,
					std::span<Hit> hits, float length, LayerMask layers = RayLayers,
					Triggers triggers = Triggers::Report);

	// Everything that reaches into a sphere, in no order.
	int OverlapSphere(Vector3 center, float radius, std::span<Hit> hits, LayerMask layers = AllLayers,
					  Triggers triggers = Triggers::Report);

	Vector3 Gravity() const;
	void SetGravity(Vector3 value);

	// Whether two layers meet: as solid bodies and as triggers. Queries are not concerned.
	bool LayersMeet(int a, int b) const;
	void SetLayersMeet(int a, int b, bool value);

	// Used by colliders, bodies and tools of this folder.
	struct Inner;
	Inner &GetInner() { return *inner; }

private:
	std::unique_ptr<Inner> inner;
};

}
