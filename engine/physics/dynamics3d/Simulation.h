#pragma once

#include <memory>
#include <utility>
#include <vector>

#include <BulletCollision/BroadphaseCollision/btDbvt.h>
#include <BulletCollision/CollisionShapes/btCollisionShape.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>
#include <glm/geometric.hpp>

#include "engine/physics/collision/ColliderSpace.h"
#include "engine/physics/collision/Geometry.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/dynamics3d/PoseInterpolation.h"
#include "engine/physics/dynamics3d/RigidBody.h"

class btCollisionDispatcher;
class btDefaultCollisionConfiguration;
class btDiscreteDynamicsWorld;
class btSequentialImpulseConstraintSolver;

// The Bullet side of PhysicsWorld. Internal to engine/physics.
namespace Talvaro
{

struct ColliderState3D;
class Broadphase;

// Stands in for a static or kinematic collider in Bullet. Created lazily, when a dynamic body first comes near.
struct ProxyBody
{
	~ProxyBody();
	void SetBounds(const Aabb &bounds);

	std::unique_ptr<btCollisionShape> shape;
	std::unique_ptr<btRigidBody> object;
	std::unique_ptr<btBroadphaseProxy> proxy;
	std::uint32_t updatedAt = 0; // step of the last update
	Vector3 position = Zero;
};

// Runtime state of a 3D collider.
struct ColliderState3D final : ColliderState
{
	// Reads the collider's sizes into the shape, and its offset and half axis. False if they are out of range.
	using Reader = bool (*)(ColliderState3D &, WorldShape &);

	ColliderState3D(const Collider &collider, Reader value) : ColliderState(collider), read(value) {}
	~ColliderState3D() override;

	bool Update(bool isShapeDirty) override;
	bool Overlaps(const ColliderState &other) const override
	{
		return Overlap(shape, static_cast<const ColliderState3D &>(other).shape);
	}

	BodyState *attached = nullptr;
	std::unique_ptr<ProxyBody> proxyBody;
	bool isOnDynamicBody = false;
	bool needsReading = true;
	Vector3 scale = One;     // of the object, when the collider was read
	Vector3 offset = Zero;   // of the shape's centre from the object, scaled but not rotated
	Vector3 halfAxis = Zero; // of a capsule, not rotated
	WorldShape shape;
	Reader read;
};

inline bool IsSamePlane(Vector3 normal, Vector3 other)
{
	return glm::dot(normal, other) > 0.999f; // 2.6 degrees
}

// Runtime state of a RigidBody. Only dynamic ones have a btRigidBody.
struct BodyState final : ObjectWatcher
{
	BodyState(RigidBody &value, PhysicsWorld::Impl &impl) : body(value), world(impl) {}
	~BodyState();

	void ObjectChanged(SceneObject &object, ObjectChange change) override;

	void UpdateWatch();

	// Copy the pose from the object to the solver body, and back.
	void SyncFromObject();
	void SyncToObject();
	bool IsDynamic() const { return solverBody != nullptr; }

	// Render interpolation between two steps.
	void BeginInterpolation(float fraction);
	void EndInterpolation();

	void AddContact(Vector3 normal);

	RigidBody &body;
	PhysicsWorld::Impl &world;
	std::vector<ColliderState3D *> colliders;

	std::unique_ptr<btRigidBody> solverBody;
	std::vector<std::unique_ptr<btCollisionShape>> shapes; // one per part, then their compound shape
	std::vector<ColliderState3D *> parts;                  // solid colliders, by compound child index
	std::vector<WorldShape> localShapes;                   // the parts in the object's local space
	Vector3 offset = Zero;                                 // centre of mass in the object's local space
	Quaternion localRotation = IdentityRotation;
	btDbvtNode *sleepLeaf = nullptr; // its leaf in the tree of sleeping bodies
	btTransform lastValidPose;       // restored if the body leaves the world
	// The contacts of the last step.
	Vector3 contactNormal = Zero;
	bool hasContact = false, hasSeveralNormals = false;

	PoseInterpolation interpolation;

	std::int32_t index = -1; // in Impl::dynamicBodies
	bool isShapeDirty = true;
	bool isPoseDirty = false;
	bool isWritingPose = false;
	bool isWatching = false;
	bool hasWarned = false;
};

struct PhysicsWorld::Impl final : ColliderSpace
{
	explicit Impl(Application &app);
	~Impl() override;

	void Step();

	void AddBody(RigidBody &body);
	void RemoveBody(RigidBody &body);
	// Called after a switch between dynamic and kinematic.
	void OnMotionTypeChanged(BodyState &state);
	// The shape and its layers are built anew before the next step or query.
	void MarkShapeDirty(BodyState &state);
	// Applies pending changes and returns the btRigidBody; null unless the body is dynamic.
	btRigidBody *GetSolverBody(const RigidBody &body);
	void ApplySettings(BodyState &state);

	// Creates or updates the proxy body of a static or kinematic collider.
	btBroadphaseProxy *UpdateProxyBody(ColliderState3D &state);
	void WakeNear(const Aabb &bounds);

	Vector3 gravity{0.0f, -9.81f, 0.0f};
	std::vector<BodyState *> dynamicBodies; // a server has thousands of kinematic ones

protected:
	Component *FindBody(const Collider &collider) const override;
	void OnUpdated(ColliderState &state, const Aabb &before, std::uint8_t changes) override;
	void OnRemoving(ColliderState &state) override;

private:
	void Detach(ColliderState3D &state);
	void DestroyProxyBody(ColliderState3D &state);
	void ListDynamicBody(BodyState &state);
	void UnlistDynamicBody(BodyState &state);
	void UpdateBodies();
	void CreateSolverBody(BodyState &state);
	void DestroySolverBody(BodyState &state);
	void RebuildShape(BodyState &state);
	void UpdateSleepState(BodyState &state);
	void CollectCollisions();

	std::unique_ptr<btDefaultCollisionConfiguration> configuration;
	std::unique_ptr<btCollisionDispatcher> dispatcher;
	std::unique_ptr<Broadphase> broadphase;
	std::unique_ptr<btSequentialImpulseConstraintSolver> constraintSolver;
	std::unique_ptr<btDiscreteDynamicsWorld> dynamics;
	btDbvt sleepingBodies;
	int dynamicCount = 0;
	bool areBodiesDirty = false;
};

}
