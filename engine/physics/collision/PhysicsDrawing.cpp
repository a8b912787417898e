#include "engine/physics/collision/PhysicsDrawing.h"

#include <cmath>

#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/core/scene/Application.h"
#include "engine/physics/collision/MeshShape.h"
#include "engine/physics/dynamics2d/Simulation2D.h"
#include "engine/physics/dynamics3d/Simulation.h"
#include "engine/physics/navigation/NavigationInner.h"

namespace Talvaro
{

namespace
{

constexpr Color Standing{0.3f, 0.9f, 0.4f, 1.0f}, Moving{0.35f, 0.6f, 1.0f, 1.0f}, Sleeping{0.6f, 0.6f, 0.6f, 1.0f},
	Trigger{1.0f, 0.9f, 0.2f, 1.0f}, Walkable{0.2f, 0.8f, 0.8f, 1.0f}, OnTheWay{1.0f, 1.0f, 1.0f, 1.0f};

void DrawRing(LinePainter &painter, Vector3 center, Vector3 x, Vector3 y, const Color &color)
{
	constexpr int sides = 16;
	Vector3 last = center + x;
	for (int i = 1; i <= sides; ++i)
	{
		const float angle = glm::radians(360.0f * static_cast<float>(i) / sides);
		const Vector3 next = center + x * std::cos(angle) + y * std::sin(angle);
		painter.Line(last, next, color);
		last = next;
	}
}

void DrawSolid(LinePainter &painter, const Solid &solid, const Bounds &within, const Color &color)
{
	const auto [middle, rotation] = FrameOf(solid);
	const Vector3 x = rotation * Right, y = rotation * Up, z = rotation * Forward;
	switch (solid.kind)
	{
	case Solid::Kind::Box:
		for (int i = 0; i < 4; ++i)
		{
			const float a = i & 1 ? 1.0f : -1.0f, b = i & 2 ? 1.0f : -1.0f;
			const Vector3 alongX = x * solid.half.x, alongY = y * solid.half.y, alongZ = z * solid.half.z;
			painter.Line(middle + alongY * a + alongZ * b - alongX, middle + alongY * a + alongZ * b + alongX, color);
			painter.Line(middle + alongX * a + alongZ * b - alongY, middle + alongX * a + alongZ * b + alongY, color);
			painter.Line(middle + alongX * a + alongY * b - alongZ, middle + alongX * a + alongY * b + alongZ, color);
		}
		break;
	case Solid::Kind::Round:
		for (const Vector3 end : {solid.a, solid.b})
		{
			DrawRing(painter, end, x * solid.radius, z * solid.radius, color);
			DrawRing(painter, end, x * solid.radius, y * solid.radius, color);
			DrawRing(painter, end, z * solid.radius, y * solid.radius, color);
		}
		for (const Vector3 side : {x, -x, z, -z})
			painter.Line(solid.a + side * solid.radius, solid.b + side * solid.radius, color);
		break;
	case Solid::Kind::Mesh:
		VisitTriangles(solid, within,
					   [&](const Triangle &t)
					   {
						   for (std::size_t i = 0; i < 3; ++i)
							   painter.Line(t[i], t[(i + 1) % 3], color);
						   return true;
					   });
		break;
	}
}

template <class Body> Color ColorOf(const ColliderState &state)
{
	if (state.isTrigger)
		return Trigger;
	const auto *body = static_cast<const Body *>(state.body);
	return state.isGround ? Standing : body && body->IsSleeping() ? Sleeping : Moving;
}

void DrawNavigation(const Navigation::Inner &navigation, LinePainter &painter, const Bounds &within)
{
	for (const AgentState *state : navigation.agents)
	{
		const std::vector<Vector3> path = state->agent.Path();
		for (std::size_t i = 1; i < path.size(); ++i)
			painter.Line(path[i - 1] + Up * 0.1f, path[i] + Up * 0.1f, OnTheWay);
	}
	if (!navigation.mesh)
		return;
	const dtNavMesh &mesh = navigation.mesh->Polygons();
	for (int i = 0; i < mesh.getMaxTiles(); ++i)
	{
		const dtMeshTile *tile = mesh.getTile(i);
		if (!tile->header)
			continue;
		const float *low = tile->header->bmin, *high = tile->header->bmax;
		if (low[0] > within.max.x || high[0] < within.min.x || low[2] > within.max.z || high[2] < within.min.z)
			continue;
		for (int k = 0; k < tile->header->polyCount; ++k)
		{
			const dtPoly &polygon = tile->polys[k];
			const auto corner = [&](int index)
			{
				const float *place = tile->verts + polygon.verts[index % polygon.vertCount] * 3;
				return Vector3(place[0], place[1] + 0.05f, place[2]);
			};
			for (int c = 0; c < polygon.vertCount; ++c)
				painter.Line(corner(c), corner(c + 1), Walkable);
		}
	}
}

}

void DrawPhysics(Application &app, LinePainter &painter, Vector3 center, float distance)
{
	const Bounds within{center - distance, center + distance};
	PhysicsWorld::Inner &space = app.Get<PhysicsWorld>().GetInner();
	space.Update();
	space.Visit(within, AllLayers, true, true,
				[&](ColliderState &state) {
					DrawSolid(painter, static_cast<const SolidState &>(state).solid, within, ColorOf<RigidBody>(state));
				});
	PhysicsWorld2D::Inner &flat = app.Get<PhysicsWorld2D>().GetInner();
	flat.Update();
	flat.Visit(within, AllLayers, true, true,
			   [&](ColliderState &state)
			   {
				   const Color color = ColorOf<RigidBody2D>(state);
				   for (const Piece &piece : static_cast<const FlatState &>(state).pieces)
					   for (std::size_t i = 0; i < piece.points.size(); ++i)
					   {
						   const b2Vec2 &a = piece.points[i], &b = piece.points[(i + 1) % piece.points.size()];
						   painter.Line({a.x, a.y, 0.0f}, {b.x, b.y, 0.0f}, color);
						   if (piece.radius > 0.0f)
							   DrawRing(painter, {a.x, a.y, 0.0f}, Right * piece.radius, Up * piece.radius, color);
					   }
			   });
	DrawNavigation(app.Get<Navigation>().GetInner(), painter, within);
}

}
