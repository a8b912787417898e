/*
 * Draws colliders and navigation data near a point as coloured lines. DrawPhysicsDebug turns the
 * point and distance into a box, updates the 3D and 2D worlds in turn and queries each with that
 * box, then draws agent paths and the navigation mesh. 3D shapes go through DrawShape, while 2D
 * outlines are drawn directly in the plane z = 0. Both worlds share ColorOf, so a colour means the
 * same in either.
 */
#include "engine/physics/collision/PhysicsDebugDraw.h"

#include <cmath>

#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/core/scene/Application.h"
#include "engine/physics/collision/MeshShape.h"
#include "engine/physics/dynamics2d/Simulation2D.h"
#include "engine/physics/dynamics3d/Simulation.h"
#include "engine/physics/navigation/NavigationImpl.h"

namespace Talvaro
{

namespace
{

constexpr Color StaticColor{0.3f, 0.9f, 0.4f, 1.0f}, MovingColor{0.35f, 0.6f, 1.0f, 1.0f},
	SleepingColor{0.6f, 0.6f, 0.6f, 1.0f}, TriggerColor{1.0f, 0.9f, 0.2f, 1.0f}, NavMeshColor{0.2f, 0.8f, 0.8f, 1.0f},
	PathColor{1.0f, 1.0f, 1.0f, 1.0f};

// `x` and `y` are radius vectors, not unit axes; they must be perpendicular and equally long to
// give a circle. The 16 sides step by 22.5 degrees, and the last one ends at 360, back at the
// start.
void DrawCircle(DebugDrawer &drawer, Vector3 center, Vector3 x, Vector3 y, const Color &color)
{
	constexpr int sides = 16;
	Vector3 last = center + x;
	for (int i = 1; i <= sides; ++i)
	{
		const float angle = glm::radians(360.0f * static_cast<float>(i) / sides);
		const Vector3 next = center + x * std::cos(angle) + y * std::sin(angle);
		drawer.DrawLine(last, next, color);
		last = next;
	}
}

// `within` limits just the triangles of a mesh; a box or capsule is drawn whole.
void DrawShape(DebugDrawer &drawer, const WorldShape &shape, const Aabb &within, const Color &color)
{
	const auto [middle, rotation] = PoseOf(shape);
	const Vector3 x = rotation * Right, y = rotation * Up, z = rotation * Forward;
	switch (shape.kind)
	{
	case WorldShape::Kind::Box:
		for (int i = 0; i < 4; ++i)
		{
			// The two low bits of i choose the signs on the two other axes, so four passes with
			// three lines give the 12 edges. For i = 1, a is 1 and b is -1, and the first line
			// runs along x at +y, -z.
			const float a = i & 1 ? 1.0f : -1.0f, b = i & 2 ? 1.0f : -1.0f;
			const Vector3 alongX = x * shape.halfExtents.x, alongY = y * shape.halfExtents.y,
						  alongZ = z * shape.halfExtents.z;
			drawer.DrawLine(middle + alongY * a + alongZ * b - alongX, middle + alongY * a + alongZ * b + alongX,
							color);
			drawer.DrawLine(middle + alongX * a + alongZ * b - alongY, middle + alongX * a + alongZ * b + alongY,
							color);
			drawer.DrawLine(middle + alongX * a + alongY * b - alongZ, middle + alongX * a + alongY * b + alongZ,
							color);
		}
		break;
	case WorldShape::Kind::Capsule:
		// Full circles in three planes mark a whole sphere at either end, including the half
		// inside the capsule. For a sphere the ends coincide and the side lines below have no
		// length.
		for (const Vector3 end : {shape.a, shape.b})
		{
			DrawCircle(drawer, end, x * shape.radius, z * shape.radius, color);
			DrawCircle(drawer, end, x * shape.radius, y * shape.radius, color);
			DrawCircle(drawer, end, z * shape.radius, y * shape.radius, color);
		}
		for (const Vector3 side : {x, -x, z, -z})
			drawer.DrawLine(shape.a + side * shape.radius, shape.b + side * shape.radius, color);
		break;
	case WorldShape::Kind::Mesh:
		VisitTriangles(shape, within,
					   [&](const Triangle &t)
					   {
						   for (std::size_t i = 0; i < 3; ++i)
							   drawer.DrawLine(t[i], t[(i + 1) % 3], color);
						   // Returning false would end the visit after the first triangle.
						   return true;
					   });
		break;
	}
}

// `Body` must be the type that `state.body` really points to, as the cast is unchecked. Trigger
// takes precedence over static, and static over sleeping; a non-static collider without a body
// gets the moving colour.
template <class Body> Color ColorOf(const ColliderState &state)
{
	if (state.isTrigger)
		return TriggerColor;
	const auto *body = static_cast<const Body *>(state.body);
	return state.isStatic ? StaticColor : body && body->IsSleeping() ? SleepingColor : MovingColor;
}

void DrawNavigation(const Navigation::Impl &navigation, DebugDrawer &drawer, const Aabb &within)
{
	// Paths come before the mesh check, so they appear even without a navigation mesh. They are
	// not limited to `within`, and are raised by 0.1 to lie above the mesh edges, which are raised
	// by 0.05.
	for (const AgentState *state : navigation.agents)
	{
		const std::vector<Vector3> path = state->agent.Path();
		for (std::size_t i = 1; i < path.size(); ++i)
			drawer.DrawLine(path[i - 1] + Up * 0.1f, path[i] + Up * 0.1f, PathColor);
	}
	if (!navigation.mesh)
		return;
	const dtNavMesh &mesh = navigation.mesh->Polygons();
	// getMaxTiles is the number of slots, not of loaded tiles; an empty slot has no header.
	for (int i = 0; i < mesh.getMaxTiles(); ++i)
	{
		const dtMeshTile *tile = mesh.getTile(i);
		if (!tile->header)
			continue;
		const float *low = tile->header->bmin, *high = tile->header->bmax;
		// Compares x and z but not height, so tiles far above or below the centre are drawn as
		// well.
		if (low[0] > within.max.x || high[0] < within.min.x || low[2] > within.max.z || high[2] < within.min.z)
			continue;
		for (int k = 0; k < tile->header->polyCount; ++k)
		{
			const dtPoly &polygon = tile->polys[k];
			const auto vertex = [&](int index)
			{
				// Detour stores three floats per vertex. The modulo closes the outline: with four
				// corners, index 4 is corner 0 again.
				const float *position = tile->verts + polygon.verts[index % polygon.vertCount] * 3;
				return Vector3(position[0], position[1] + 0.05f, position[2]);
			};
			for (int c = 0; c < polygon.vertCount; ++c)
				drawer.DrawLine(vertex(c), vertex(c + 1), NavMeshColor);
		}
	}
}

}

void DrawPhysicsDebug(Application &app, DebugDrawer &drawer, Vector3 center, float distance)
{
	// `distance` is half the edge of the box: 10 gives a cube of 20 units, not a sphere.
	const Aabb within{center - distance, center + distance};
	PhysicsWorld::Impl &space = app.Get<PhysicsWorld>().GetImpl();
	space.Update();
	space.QueryAabb(
		within, AllLayers, true, true,
		[&](ColliderState &state)
		{ DrawShape(drawer, static_cast<const ColliderState3D &>(state).shape, within, ColorOf<RigidBody>(state)); });
	PhysicsWorld2D::Impl &space2D = app.Get<PhysicsWorld2D>().GetImpl();
	// As in 3D, the update comes before the query.
	space2D.Update();
	space2D.QueryAabb(
		within, AllLayers, true, true,
		[&](ColliderState &state)
		{
			const Color color = ColorOf<RigidBody2D>(state);
			for (const ConvexPiece &piece : static_cast<const ColliderState2D &>(state).pieces)
				for (std::size_t i = 0; i < piece.points.size(); ++i)
				{
					// The modulo joins the last point to the first. A piece with a single point
					// yields a line of no length, and its circle is what shows.
					const b2Vec2 &a = piece.points[i], &b = piece.points[(i + 1) % piece.points.size()];
					// The lines join the points themselves, and a rounded piece shows its radius
					// through the circles at its points.
					drawer.DrawLine({a.x, a.y, 0.0f}, {b.x, b.y, 0.0f}, color);
					if (piece.radius > 0.0f)
						DrawCircle(drawer, {a.x, a.y, 0.0f}, Right * piece.radius, Up * piece.radius, color);
				}
		});
	DrawNavigation(app.Get<Navigation>().GetImpl(), drawer, within);
}

}
