#pragma once

#include <memory>
#include <utility>
#include <vector>

#include <BulletCollision/BroadphaseCollision/btDbvt.h>
#include <BulletCollision/CollisionShapes/btCollisionShape.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

#include "engine/physics/collision/ColliderSpace.h"
#include "engine/physics/collision/Geometry.h"
#include "engine/physics/dynamics3d/Glide.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/dynamics3d/RigidBody.h"

class btCollisionDispatcher;
class btDefaultCollisionConfiguration;
class btDiscreteDynamicsWorld;
class btSequentialImpulseConstraintSolver;

// Inside of the 3D physics, for the sources of this folder only.
namespace Talvaro
{

struct SolidState;
class Broadphase;

// A collider that free bodies bump into: made when one first comes near.
struct Obstacle
{
	~Obstacle();

	std::unique_ptr<btCollisionShape> shape;
	std::unique_ptr<btRigidBody> object;
	std::unique_ptr<btBroadphaseProxy> proxy;
	std::uint32_t placedAt = 0; // the step in which it was last brought up to date
	Vector3 position = Zero;
};

// A running 3D collider.
struct SolidState final : ColliderState
{
	using Reader = bool (*)(const Collider &, Solid &); // false for values beyond reason

	SolidState(const Collider &collider, Reader value) : ColliderState(collider), read(value) {}
	~SolidState() override;

	bool Update(bool isShapeNew) override;
	bool Overlaps(const ColliderState &other) const override
	{
		return Overlap(solid, static_cast<const SolidState &>(other).solid);
	}

	Reader read;
	Solid solid;
	BodyState *attached = nullptr;
	bool isOfFreeBody = false;
	std::unique_ptr<Obstacle> obstacle;
};

// A running RigidBody. Only free ones have a body in the solver.
struct BodyState final : ObjectWatcher
{
	BodyState(RigidBody &value, PhysicsWorld::Inner &inner) : body(value), world(inner) {}
	~BodyState();

	void ObjectChanged(SceneObject &object, ObjectChange change) override;

	void UpdateWatch();

	// From the place of the object to that of the solver's body, and back.
	void TakePlace();
	void GivePlace();
	bool IsFree() const { return solver != nullptr; }

	// Between two steps, for the eye.
	void BeginGlide(float fraction);
	void EndGlide();

	RigidBody &body;
	PhysicsWorld::Inner &world;
	std::vector<SolidState *> colliders;

	std::unique_ptr<btRigidBody> solver;
	std::vector<std::unique_ptr<btCollisionShape>> shapes; // of the parts, then the one that holds them
	std::vector<SolidState *> parts;                       // solid colliders, as the solver numbers them
	std::vector<Solid> partPlaces;                         // seen from the object
	Vector3 offset = Zero;                                 // of the solver's body, seen from the object
	Quaternion turn = NoRotation;
	btDbvtNode *sleeping = nullptr; // its place among the sleepers
	btTransform last;               // the last usable place of the solver's body

	Glide glide;

	std::int32_t index = -1;
	bool isShapeNew = true;
	bool isPlaceNew = false;
	bool isGiving = false;
	bool isWatching = false;
	bool wasRefused = false;
};

struct PhysicsWorld::Inner final : ColliderSpace
{
	explicit Inner(Application &app);
	~Inner() override;

	void Step();

	void AddBody(RigidBody &body);
	void RemoveBody(RigidBody &body);
	// After a change from free to kinematic or back.
	void ChangeKind(BodyState &state);
	// Brings a body up to date; none for one that is not free.
	btRigidBody *SolverOf(const RigidBody &body);
	void ApplySettings(BodyState &state);

	// The solver's side of a collider that belongs to no free body.
	btBroadphaseProxy *ObstacleOf(SolidState &state);
	void WakeNear(const Bounds &bounds);

	Vector3 gravity{0.0f, -9.81f, 0.0f};
	std::vector<BodyState *> bodies;

protected:
	Component *FindBody(const Collider &collider) const override;
	void OnUpdated(ColliderState &state, const Bounds &before, std::uint8_t changes) override;
	void OnRemoving(ColliderState &state) override;

private:
	void Detach(SolidState &state);
	void DropObstacle(SolidState &state);
	void UpdateBodies();
	void MakeSolver(BodyState &state);
	void DropSolver(BodyState &state);
	void RebuildShape(BodyState &state);
	void NoteSleep(BodyState &state);
	void CollectCollisions();

	std::unique_ptr<btDefaultCollisionConfiguration> configuration;
	std::unique_ptr<btCollisionDispatcher> dispatcher;
	std::unique_ptr<Broadphase> broadphase;
	std::unique_ptr<btSequentialImpulseConstraintSolver> constraintSolver;
	std::unique_ptr<btDiscreteDynamicsWorld> dynamics;
	btDbvt sleepers;
	int freeCount = 0;
	bool areBodiesNew = false;
};

}
