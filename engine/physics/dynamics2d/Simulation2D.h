#pragma once

#include <memory>
#include <vector>

#include <box2d/b2_body.h>
#include <box2d/b2_world.h>

#include "engine/physics/collision/ColliderSpace.h"
#include "engine/physics/dynamics2d/PhysicsWorld2D.h"
#include "engine/physics/dynamics2d/RigidBody2D.h"
#include "engine/physics/dynamics3d/Glide.h"

// Inside of the 2D physics, for the sources of this folder only.
namespace Talvaro
{

// A corner, a line or a convex outline (counter-clockwise), with everything nearer to it than the radius.
struct Piece
{
	std::vector<b2Vec2> points;
	float radius = 0.0f;
};

struct FlatShape
{
	std::vector<Piece> pieces;
	// Where bodies slide along, when that is smoother than the pieces: closed, with the solid on the left.
	std::vector<std::vector<b2Vec2>> edges;
};

// A running 2D collider.
struct FlatState final : ColliderState
{
	// In the object's own space, scale included; false for values beyond reason.
	using Reader = bool (*)(const Collider &, FlatShape &);

	FlatState(const Collider &collider, Reader value) : ColliderState(collider), read(value) {}
	~FlatState() override;

	bool Update(bool isShapeNew) override;
	bool Overlaps(const ColliderState &other) const override;
	void AddFixtures(b2Body &body, const b2Transform &place); // `place`: of the shape, seen from the body

	Reader read;
	FlatShape shape; // in the object's own space
	b2Transform place;
	std::vector<Piece> pieces; // in the world
	std::vector<Bounds> pieceBounds;
	Vector2 scale{0.0f, 0.0f}; // that the shape was made for
	bool isShapeRead = false;

	BodyState2D *attached = nullptr;
	b2Body *obstacle = nullptr; // while a free body is near
	std::uint32_t placedAt = 0;
};

struct BodyState2D final : ObjectWatcher
{
	BodyState2D(RigidBody2D &value, PhysicsWorld2D::Inner &inner) : body(value), world(inner) {}

	void ObjectChanged(SceneObject &object, ObjectChange change) override;
	void TakePlace();
	void GivePlace();
	void BeginGlide(float fraction);
	void EndGlide();

	RigidBody2D &body;
	PhysicsWorld2D::Inner &world;
	std::vector<FlatState *> colliders;
	b2Body *solver = nullptr; // of free ones
	Glide glide;
	bool isShapeNew = true;
	bool isPlaceNew = false;
	bool isGiving = false;
	bool wasRefused = false;
};

struct PhysicsWorld2D::Inner final : ColliderSpace, b2ContactFilter, b2ContactListener
{
	explicit Inner(Application &app);

	void Step();
	void AddBody(RigidBody2D &body);
	void RemoveBody(RigidBody2D &body);
	void ChangeKind(BodyState2D &state);
	b2Body *SolverOf(const RigidBody2D &body);
	void ApplySettings(BodyState2D &state);

	b2World world;

protected:
	Component *FindBody(const Collider &collider) const override;
	void OnUpdated(ColliderState &state, const Bounds &before, std::uint8_t changes) override;
	void OnRemoving(ColliderState &state) override;

private:
	bool ShouldCollide(b2Fixture *one, b2Fixture *other) override;
	void PostSolve(b2Contact *contact, const b2ContactImpulse *impulse) override;

	void Detach(FlatState &state);
	void DropObstacle(FlatState &state);
	void PlaceObstacle(FlatState &state);
	void PlaceObstacles();
	void UpdateBodies();
	void RebuildShape(BodyState2D &state);
	void DropSolver(BodyState2D &state);

	std::vector<BodyState2D *> bodies;
	std::vector<FlatState *> obstacles;
	int freeCount = 0;
	bool areBodiesNew = false;
};

}
