#pragma once

#include <memory>
#include <optional>
#include <span>

#include "engine/core/math/Maths.h"
#include "engine/physics/collision/Query.h"

namespace Talvaro
{

class Application;

// A peer's 3D physics world, simulated by Bullet: app.Get<PhysicsWorld>(). It advances in fixed steps of 0.02 s of game
// time, each right after the components' physics step.
//
// Queries see every running collider at its current transform, even one created or moved in this frame. Directions need
// not be normalised; distances are in world units. Queries that fill a buffer return the number of hits in it, and
// keep the nearest if it overflows. Triggers are reported by default.
class PhysicsWorld
{
public:
	explicit PhysicsWorld(Application &app);
	~PhysicsWorld();

	// The nearest hit. Colliders that contain the origin are ignored; meshes are hit from both sides.
	std::optional<QueryHit> Raycast(Vector3 origin, Vector3 direction, float length = InfiniteDistance,
									LayerMask layers = DefaultRaycastLayers, Triggers triggers = Triggers::Report);
	// All hits, one per collider, sorted by distance.
	int RaycastAll(Vector3 origin, Vector3 direction, std::span<QueryHit> hits, float length = InfiniteDistance,
				   LayerMask layers = DefaultRaycastLayers, Triggers triggers = Triggers::Report);

	// Sweeps (shape casts). The single-hit forms ignore colliders that overlap the shape at its start; the ...All forms
	// report them with distance 0 and a normal opposite to the direction.
	std::optional<QueryHit> SweepSphere(Vector3 center, float radius, Vector3 direction, float length,
										LayerMask layers = DefaultRaycastLayers, Triggers triggers = Triggers::Report);
	int SweepSphereAll(Vector3 center, float radius, Vector3 direction, std::span<QueryHit> hits, float length,
					   LayerMask layers = DefaultRaycastLayers, Triggers triggers = Triggers::Report);
	std::optional<QueryHit> SweepBox(Vector3 center, Vector3 halfSize, const Quaternion &rotation, Vector3 direction,
									 float length, LayerMask layers = DefaultRaycastLayers,
									 Triggers triggers = Triggers::Report);
	int SweepBoxAll(Vector3 center, Vector3 halfSize, const Quaternion &rotation, Vector3 direction,
					std::span<QueryHit> hits, float length, LayerMask layers = DefaultRaycastLayers,
					Triggers triggers = Triggers::Report);

	// The colliders that overlap a sphere, unordered.
	int OverlapSphere(Vector3 center, float radius, std::span<QueryHit> hits, LayerMask layers = AllLayers,
					  Triggers triggers = Triggers::Report);

	Vector3 Gravity() const;
	void SetGravity(Vector3 value);

	// The layer collision matrix. It filters contacts and triggers, but not queries.
	void SetLayersCollide(int a, int b, bool value);

	// Internal to engine/physics.
	struct Impl;
	Impl &GetImpl() { return *impl; }

private:
	std::unique_ptr<Impl> impl;
};

}
