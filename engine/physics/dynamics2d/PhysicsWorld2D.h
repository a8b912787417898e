#pragma once

#include <memory>
#include <optional>
#include <span>

#include "engine/core/math/Maths.h"
#include "engine/physics/collision/Query.h"

namespace Talvaro
{

class Application;

// The 2D physics of a peer: app.Get<PhysicsWorld2D>(). All that PhysicsWorld says holds here, in the x-y plane; points
// and normals of hits have a z of 0.
class PhysicsWorld2D
{
public:
	explicit PhysicsWorld2D(Application &app);
	~PhysicsWorld2D();

	std::optional<Hit> Ray(Vector2 origin, Vector2 direction, float length = AnyDistance, LayerMask layers = RayLayers,
						   Triggers triggers = Triggers::Report);
	int RayAll(Vector2 origin, Vector2 direction, std::span<Hit> hits, float length = AnyDistance,
			   LayerMask layers = RayLayers, Triggers triggers = Triggers::Report);

	// A ray between two points. A line from a point to itself finds what lies at that point.
	int LineAll(Vector2 from, Vector2 to, std::span<Hit> hits, LayerMask layers = RayLayers,
				Triggers triggers = Triggers::Report);
	int PointAll(Vector2 point, std::span<Hit> hits, LayerMask layers = RayLayers,
				 Triggers triggers = Triggers::Report);

	int OverlapCircle(Vector2 center, float radius, std::span<Hit> hits, LayerMask layers = AllLayers,
					  Triggers triggers = Triggers::Report);

	Vector2 Gravity() const;
	void SetGravity(Vector2 value);

	bool LayersMeet(int a, int b) const;
	void SetLayersMeet(int a, int b, bool value);

	struct Inner;
	Inner &GetInner() { return *inner; }

private:
	std::unique_ptr<Inner> inner;
};

}
