#pragma once

#include <memory>
#include <optional>
#include <span>

#include "engine/core/math/Maths.h"
#include "engine/physics/collision/Query.h"

namespace Talvaro
{

class Application;

// A peer's 2D physics world, simulated by Box2D: app.Get<PhysicsWorld2D>(). It behaves like PhysicsWorld, in the x-y
// plane; hit points and normals have z = 0.
class PhysicsWorld2D
{
public:
	explicit PhysicsWorld2D(Application &app);
	~PhysicsWorld2D();

	std::optional<QueryHit> Raycast(Vector2 origin, Vector2 direction, float length = InfiniteDistance,
									LayerMask layers = DefaultRaycastLayers, Triggers triggers = Triggers::Report);
	int RaycastAll(Vector2 origin, Vector2 direction, std::span<QueryHit> hits, float length = InfiniteDistance,
				   LayerMask layers = DefaultRaycastLayers, Triggers triggers = Triggers::Report);

	// A raycast between two points. If they are equal, it is a point query.
	int LinecastAll(Vector2 from, Vector2 to, std::span<QueryHit> hits, LayerMask layers = DefaultRaycastLayers,
					Triggers triggers = Triggers::Report);
	int OverlapPoint(Vector2 point, std::span<QueryHit> hits, LayerMask layers = DefaultRaycastLayers,
					 Triggers triggers = Triggers::Report);

	int OverlapCircle(Vector2 center, float radius, std::span<QueryHit> hits, LayerMask layers = AllLayers,
					  Triggers triggers = Triggers::Report);

	Vector2 Gravity() const;
	void SetGravity(Vector2 value);

	void SetLayersCollide(int a, int b, bool value);
	LayerMask CollisionMask(int layer) const; // the layers that collide with this one

	struct Impl;
	Impl &GetImpl() { return *impl; }

private:
	std::unique_ptr<Impl> impl;
};

}
