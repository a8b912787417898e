/*
 * Keeps a Bullet world in step with the scene and turns its contacts into collision events.
 * Colliders on a dynamic body become parts of its solver body, while others are shown to Bullet
 * through proxy bodies. Shape and pose changes set dirty flags, which Update, UpdateBodies and
 * SyncFromObject work off in this order, before a step or on GetSolverBody. After the step, poses
 * return to the objects, sleeping bodies enter a tree that WakeNear searches, and contacts are
 * collected before events go out. isWritingPose tells writes made here from outside moves.
 */
#include "engine/physics/dynamics3d/Simulation.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include <BulletCollision/CollisionDispatch/btCollisionDispatcher.h>
#include <BulletCollision/CollisionDispatch/btCompoundCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btDefaultCollisionConfiguration.h>
#include <BulletCollision/CollisionDispatch/btInternalEdgeUtility.h>
#include <BulletCollision/CollisionDispatch/btManifoldResult.h>
#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btCompoundShape.h>
#include <BulletCollision/CollisionShapes/btScaledBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>
#include <BulletDynamics/ConstraintSolver/btSequentialImpulseConstraintSolver.h>
#include <BulletDynamics/Dynamics/btDiscreteDynamicsWorld.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>
#include <glm/geometric.hpp>

#include "engine/core/scene/Application.h"
#include "engine/core/scene/Clock.h"
#include "engine/core/text/Log.h"
#include "engine/physics/collision/MeshShape.h"
#include "engine/physics/dynamics3d/Broadphase.h"

namespace Talvaro
{

namespace
{

constexpr auto stepTime = static_cast<float>(Clock::PhysicsStep);

// Bullet multiplies the two frictions, giving 0.6: enough to rest on a slope of 30 degrees.
const float friction = std::sqrt(0.6f);

// A body that stays below these speeds for half a second goes to sleep.
constexpr float sleepLinearSpeed = 0.05f;  // units per second
constexpr float sleepAngularSpeed = 0.08f; // radians per second
constexpr float sleepTimerBoost = 3.0f;    // added to Bullet's sleep timer, which otherwise takes two seconds

// A kinematic collider that moves this far in one step was teleported and pushes nothing.
constexpr float teleportDistance = 1.0f;

// btQuaternion takes w last, while the engine's constructor takes it first, so the order differs
// between the two directions.
btQuaternion ToBullet(const Quaternion &value)
{
	return {value.x, value.y, value.z, value.w};
}
Quaternion FromBullet(const btQuaternion &value)
{
	return {value.w(), value.x(), value.y(), value.z()};
}
btTransform ToBullet(Vector3 position, const Quaternion &rotation)
{
	return btTransform(ToBullet(rotation), Detail::ToBullet(position));
}

// Makes only the form; position and rotation come from the caller's pose. The sizes are kept at
// 0.001 or more, so a flat or empty collider still gives Bullet a usable shape. A mesh shape
// refers to the mesh's own solver data, so the mesh must outlive it.
std::unique_ptr<btCollisionShape> MakeShape(const WorldShape &shape)
{
	switch (shape.kind)
	{
	case WorldShape::Kind::Box:
		return std::make_unique<btBoxShape>(Detail::ToBullet(glm::max(shape.halfExtents, Vector3(0.001f))));
	case WorldShape::Kind::Mesh:
		return std::make_unique<btScaledBvhTriangleMeshShape>(&shape.mesh->ForSolver(), Detail::ToBullet(shape.scale));
	case WorldShape::Kind::Capsule:
		break;
	}
	const float radius = std::max(shape.radius, 0.001f);
	if (shape.a == shape.b)
		return std::make_unique<btSphereShape>(radius);
	// Bullet's height is the distance between the centres of the caps. Ends 1 apart with radius
	// 0.5 make a capsule 2 long.
	return std::make_unique<btCapsuleShape>(radius, glm::length(shape.b - shape.a));
}

// Transforms a world-space shape into the local space of a pose.
WorldShape ToLocalShape(const WorldShape &shape, Vector3 position, const Quaternion &rotation)
{
	// The conjugate equals the inverse only for a unit quaternion, which a rotation must be.
	const Quaternion inverse = glm::conjugate(rotation);
	WorldShape local = shape;
	if (shape.kind == WorldShape::Kind::Capsule)
	{
		local.a = inverse * (shape.a - position);
		local.b = inverse * (shape.b - position);
		return local;
	}
	local.center = inverse * (shape.center - position);
	local.rotation = inverse * shape.rotation;
	return local;
}

// The tolerances absorb the rounding of taking a shape to world space and back; an exact
// comparison would rebuild the body as it moves. The dot product is taken without its sign because
// q and -q are the same rotation; 0.99999 allows about half a degree.
bool AreClose(const WorldShape &one, const WorldShape &other)
{
	constexpr float tolerance = 2.0e-3f;
	return one.kind == other.kind && glm::all(glm::lessThan(glm::abs(one.a - other.a), Vector3(tolerance))) &&
		   glm::all(glm::lessThan(glm::abs(one.b - other.b), Vector3(tolerance))) &&
		   glm::all(glm::lessThan(glm::abs(one.center - other.center), Vector3(tolerance))) &&
		   std::abs(one.radius - other.radius) < tolerance &&
		   glm::all(glm::lessThan(glm::abs(one.halfExtents - other.halfExtents), Vector3(tolerance))) &&
		   std::abs(glm::dot(one.rotation, other.rotation)) > 0.99999f;
}

// The volume of the bounds, used only as a weight. It is approximate: a unit cube turned by 45
// degrees about one axis counts as 2. The lower limit keeps the sum in MakeBodyShapes above zero.
float VolumeOf(const WorldShape &shape)
{
	const Vector3 size = ComputeAabb(shape).Size();
	return std::max(size.x * size.y * size.z, 1.0e-6f);
}

// Fills `shapes` from the body's parts and computes its centre of mass. The last shape is the whole body's.
void MakeBodyShapes(BodyState &state)
{
	// offset and localRotation lead from the object's pose to the solver body's, whose origin must
	// be the centre of mass. SyncFromObject applies them and SyncToObject takes them off again.
	state.offset = Zero;
	state.localRotation = IdentityRotation;
	if (state.parts.size() == 1)
	{
		// A single shape is centred on the body and needs no compound, which keeps Bullet's CCD working.
		std::tie(state.offset, state.localRotation) = PoseOf(state.localShapes[0]);
		// The user pointer names the collider, so that ChildShapesCollide can look up its layer.
		state.shapes.push_back(MakeShape(state.localShapes[0]));
		state.shapes.back()->setUserPointer(state.parts[0]);
	}
	else if (state.parts.empty())
		state.shapes.push_back(std::make_unique<btSphereShape>(0.1f));
	else
	{
		// The centre of mass is the average of the part centres weighted by volume. Volumes 1 and
		// 3 at x = 0 and x = 4 give 12 / 4 = 3.
		float volume = 0.0f;
		for (const WorldShape &part : state.localShapes)
		{
			state.offset += PoseOf(part).first * VolumeOf(part);
			volume += VolumeOf(part);
		}
		state.offset /= volume;
		auto compound = std::make_unique<btCompoundShape>(true, static_cast<int>(state.parts.size()));
		for (std::size_t i = 0; i < state.parts.size(); ++i)
		{
			const auto [pose, localRotation] = PoseOf(state.localShapes[i]);
			state.shapes.push_back(MakeShape(state.localShapes[i]));
			state.shapes.back()->setUserPointer(state.parts[i]);
			// The compound keeps plain pointers to its children, which `shapes` owns. Children are
			// added in the order of `parts`, so a child index from a contact is also an index into
			// `parts`.
			compound->addChildShape(ToBullet(pose - state.offset, localRotation), state.shapes.back().get());
		}
		// Goes in last because RebuildShape takes shapes.back() as the shape of the whole body.
		state.shapes.push_back(std::move(compound));
	}
}

// Layer filter for the children of compound shapes, which may be on different layers.
bool ChildShapesCollide(const btCollisionShape *one, const btCollisionShape *other)
{
	// The body's own filter is the union of its parts' layers, so a pair may get this far because
	// of one part while another part must not collide.
	const auto *a = static_cast<const ColliderState3D *>(one->getUserPointer());
	const auto *b = static_cast<const ColliderState3D *>(other->getUserPointer());
	// A shape without a collider, such as one just detached, is let through; the contact is
	// dropped later, when partOf finds no collider.
	return !a || !b || a->space->LayersCollide(a->layer, b->layer);
}

// Contact callback that corrects normals at a mesh's internal edges, so that bodies don't catch on them.
bool AdjustInternalEdges(btManifoldPoint &point, const btCollisionObjectWrapper *one, int onePart, int oneIndex,
						 const btCollisionObjectWrapper *other, int otherPart, int otherIndex)
{
	// Either side may be the mesh, so both orders are tried; Bullet's function leaves a side alone
	// that isn't a triangle.
	btAdjustInternalEdgeContacts(point, other, one, otherPart, otherIndex);
	btAdjustInternalEdgeContacts(point, one, other, onePart, oneIndex);
	return true;
}

}

// --- colliders

ProxyBody::~ProxyBody() = default;

// Writes straight into the proxy. The margin of 0.05 lets pairs form shortly before the surfaces
// meet, and WakeNear uses the same distance.
void ProxyBody::SetBounds(const Aabb &bounds)
{
	proxy->m_aabbMin = Detail::ToBullet(bounds.min - 0.05f);
	proxy->m_aabbMax = Detail::ToBullet(bounds.max + 0.05f);
}

ColliderState3D::~ColliderState3D() = default;

// Brings shape and bounds up to the object's transform. The component is read only after a change
// of shape or scale; otherwise the cached offset and half axis are turned and moved. Returns false
// if the collider can't be used at present.
bool ColliderState3D::Update(bool isShapeDirty)
{
	// Characters mostly just move, which spares reading the component.
	std::optional<WorldShape> now;
	// The flag stays set when a read fails or the centre is out of range. `scale` is already
	// stored by then, so comparing it again wouldn't bring a second attempt.
	needsReading |= isShapeDirty || object->Scale() != scale;
	if (needsReading)
	{
		// Reads into a copy, so a failure leaves the last good shape in place.
		now = shape;
		if (isShapeDirty)
			now->owner = nullptr;
		scale = object->Scale();
		// Reset first, so a reader that leaves them alone gets a shape centred on the object.
		offset = halfAxis = Zero;
		if (!read(*this, *now))
			return false;
	}
	const Quaternion rotation = object->Rotation();
	const Vector3 center = object->Position() + rotation * offset;
	if (!IsWithin(center, MaxPosition))
		return false;
	if (now)
		shape = std::move(*now);
	needsReading = false;
	if (shape.kind == WorldShape::Kind::Capsule)
	{
		// The half axis is in the object's directions, so turning it gives both ends. A half axis
		// of (0, 0.5, 0) without rotation puts them 0.5 above and below the centre.
		const Vector3 half = rotation * halfAxis;
		shape.a = center - half;
		shape.b = center + half;
	}
	else
	{
		shape.center = center;
		shape.rotation = rotation;
	}
	bounds = ComputeAabb(shape);
	return true;
}

// Finds the nearest body on the object or its ancestors. One without a state isn't running and is
// passed over, so the collider joins the next one further up.
Component *PhysicsWorld::Impl::FindBody(const Collider &collider) const
{
	for (const SceneObject *object = &collider.Self(); object; object = object->Parent())
		if (auto *body = object->Get<RigidBody>(); body && body->state)
			return body;
	return nullptr;
}

// Carries a collider's change over to the solver. `before` holds its old bounds, which are needed
// to wake bodies at the place it left.
void PhysicsWorld::Impl::OnUpdated(ColliderState &changed, const Aabb &before, std::uint8_t changes)
{
	auto &state = static_cast<ColliderState3D &>(changed);
	constexpr auto layer = static_cast<std::uint8_t>(ObjectChange::Layer);
	if (!(changes & (BodyChange | ShapeChange | layer)) && !state.isOnDynamicBody && !state.proxyBody)
	{
		// Fast path: it only moved, and Bullet doesn't know it.
		if (!state.isTrigger && !sleepingBodies.empty())
		{
			WakeNear(before);
			WakeNear(state.bounds);
		}
		return;
	}
	if (changes & BodyChange)
	{
		// Must run while `attached` still names the old body, whose lists hold this collider.
		Detach(state);
		if (auto *body = static_cast<RigidBody *>(state.body))
		{
			state.attached = body->state.get();
			state.attached->colliders.push_back(&state);
			// A kinematic body starts to watch its object only when it has a collider on a
			// descendant, which may just have arrived.
			state.attached->UpdateWatch();
		}
	}
	// Shape, layer filter and the static or kinematic flag are fixed when a proxy body is made, so
	// it is discarded and UpdateProxyBody makes a new one when next asked.
	if (changes & (BodyChange | ShapeChange | layer))
		DestroyProxyBody(state);
	else if (state.proxyBody && state.shape.kind != WorldShape::Kind::Mesh &&
			 glm::any(glm::greaterThan(glm::abs(state.bounds.Size() - (before.max - before.min)), Vector3(1.0e-3f))))
		DestroyProxyBody(state); // scaled or rotated: recreating is cheaper than comparing
	else if (state.proxyBody)
		state.proxyBody->SetBounds(state.bounds); // at once, or it would still hold the bodies that it has left

	state.isOnDynamicBody = state.attached && !state.attached->body.IsKinematic();
	if (state.isOnDynamicBody)
	{
		// Only flags are set here. UpdateBodies rebuilds later, so many changed colliders cost one
		// rebuild per body.
		BodyState &body = *state.attached;
		if (changes & (BodyChange | ShapeChange | layer))
			body.isShapeDirty = true;
		else if (!body.isShapeDirty && !state.isTrigger && state.shape.kind != WorldShape::Kind::Mesh)
		{
			// Rebuild the shape only if the collider changed relative to the body.
			const auto part = std::find(body.parts.begin(), body.parts.end(), &state);
			// When the whole body moves, each collider keeps its local shape and nothing is
			// rebuilt. Only a collider that moved within the body differs.
			const SceneObject &object = body.body.Self();
			if (part == body.parts.end() ||
				!AreClose(ToLocalShape(state.shape, object.Position(), object.Rotation()),
						  body.localShapes[static_cast<std::size_t>(part - body.parts.begin())]))
				body.isShapeDirty = true;
		}
		// Also brings back a rebuild that RebuildShape put off because the transform was invalid.
		if (body.isShapeDirty)
			areBodiesDirty = true;
	}
	else if (!state.isTrigger)
	{
		// A sleeping body may have rested on the collider at its old place or be touched at the
		// new one, so both are woken.
		WakeNear(before);
		WakeNear(state.bounds);
	}
}

void PhysicsWorld::Impl::OnRemoving(ColliderState &removed)
{
	auto &state = static_cast<ColliderState3D &>(removed);
	// Worked out before Detach, which clears `attached`. A part of a dynamic body isn't counted.
	const bool wasBlocking = !state.isTrigger && !(state.attached && state.attached->IsDynamic());
	Detach(state);
	DestroyProxyBody(state);
	if (wasBlocking && state.isValid)
		WakeNear(state.bounds);
}

// Takes a collider out of its body. Its entry in `parts` is set to null and not erased, because
// contacts name parts by index and the indices must hold until the rebuild.
void PhysicsWorld::Impl::Detach(ColliderState3D &state)
{
	if (!state.attached)
		return;
	std::erase(state.attached->colliders, &state);
	MarkShapeDirty(*state.attached);
	// Clear Bullet's references to the collider, so that no contact reports it.
	std::replace(state.attached->parts.begin(), state.attached->parts.end(), &state,
				 static_cast<ColliderState3D *>(nullptr));
	for (const auto &shape : state.attached->shapes)
		if (shape->getUserPointer() == &state)
			shape->setUserPointer(nullptr);
	state.attached = nullptr;
}

// Hands the proxy body to the broadphase instead of deleting it here, since contacts found earlier
// may still refer to it. With the user pointers cleared, partOf yields null for it and no event
// names the collider.
void PhysicsWorld::Impl::DestroyProxyBody(ColliderState3D &state)
{
	if (!state.proxyBody)
		return;
	state.proxyBody->shape->setUserPointer(nullptr);
	state.proxyBody->object->setUserPointer(nullptr);
	broadphase->DeferDelete(std::move(state.proxyBody));
}

// Returns the collider's broadphase proxy, made on first use. The rest runs once per step, as
// updatedAt shows; a second run in the same step would see no displacement and set the velocity to
// zero.
btBroadphaseProxy *PhysicsWorld::Impl::UpdateProxyBody(ColliderState3D &state)
{
	const bool isNew = !state.proxyBody;
	if (!isNew && state.proxyBody->updatedAt == step)
		return state.proxyBody->proxy.get();

	const auto [position, rotation] = PoseOf(state.shape);
	if (isNew)
	{
		state.proxyBody = std::make_unique<ProxyBody>();
		ProxyBody &created = *state.proxyBody;
		created.shape = MakeShape(state.shape);
		created.shape->setUserPointer(&state);
		// A mass of 0 makes the body static in Bullet, so the solver never moves it.
		created.object = std::make_unique<btRigidBody>(0.0f, nullptr, created.shape.get());
		created.object->setUserPointer(&state);
		created.object->setFriction(friction);
		created.proxy = broadphase->MakeProxy(*created.object, MaskOf(state.layer), CollisionMask(state.layer));
		created.object->setBroadphaseHandle(created.proxy.get());
		int flags = created.object->getCollisionFlags();
		// Bullet calls the global contact callback only for objects with this flag, so
		// AdjustInternalEdges runs for meshes alone.
		if (state.shape.kind == WorldShape::Kind::Mesh)
			flags |= btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK;
		// A collider that belongs to a body may move and push, which Bullet expects of kinematic
		// objects, not of static ones.
		if (state.body)
			flags = (flags & ~btCollisionObject::CF_STATIC_OBJECT) | btCollisionObject::CF_KINEMATIC_OBJECT;
		created.object->setCollisionFlags(flags);
		// Bullet skips a pair in which neither object is active, so bodies asleep on still ground
		// need no collision test.
		created.object->forceActivationState(ISLAND_SLEEPING);
		created.position = position;
		created.SetBounds(state.bounds);
	}
	ProxyBody &proxyBody = *state.proxyBody;
	// The displacement is one step's movement only if the last update was in the step before.
	// After a gap, or from teleportDistance on, it counts as a jump and gives no speed.
	const Vector3 displacement = position - proxyBody.position;
	const bool isMoving = displacement != Zero && proxyBody.updatedAt + 1 == step &&
						  glm::dot(displacement, displacement) < teleportDistance * teleportDistance;
	if (state.body)
	{
		// Bullet is told the speed so that it pushes what it touches: 0.1 units in a step of 0.02
		// s is 5 units per second.
		proxyBody.object->setLinearVelocity(Detail::ToBullet(isMoving ? displacement / stepTime : Zero));
		// An active kinematic object wakes the sleeping bodies it touches; one that stands still
		// must let them sleep.
		proxyBody.object->forceActivationState(isMoving ? ACTIVE_TAG : ISLAND_SLEEPING);
	}
	// The transform is written only for a new proxy body or after a move since the last update.
	if (isNew || state.movedAt > proxyBody.updatedAt)
	{
		const btTransform pose = ToBullet(position, rotation);
		proxyBody.object->setWorldTransform(pose);
		proxyBody.object->setInterpolationWorldTransform(pose);
	}
	proxyBody.position = position;
	proxyBody.updatedAt = step;
	return proxyBody.proxy.get();
}

// Wakes the sleeping bodies whose stored bounds come within 0.05 of the given ones on each axis.
void PhysicsWorld::Impl::WakeNear(const Aabb &bounds)
{
	if (sleepingBodies.empty())
		return;
	struct Waker final : btDbvt::ICollide
	{
		void Process(const btDbvtNode *leaf) override
		{
			// Only activates. Taking the leaf out here would change the tree while it is being
			// searched; UpdateSleepState does it after the step.
			static_cast<BodyState *>(leaf->data)->solverBody->activate(true);
		}
	} waker;
	const btVector3 margin(0.05f, 0.05f, 0.05f);
	sleepingBodies.collideTV(
		sleepingBodies.m_root,
		btDbvtVolume::FromMM(Detail::ToBullet(bounds.min) - margin, Detail::ToBullet(bounds.max) + margin), waker);
}

// --- bodies

BodyState::~BodyState() = default;

// Hears of changes to the body's object. Transform changes made here are left out through
// isWritingPose; otherwise each simulated pose would come back as an outside move. A change of
// components may alter which body the colliders belong to, so they are marked.
void BodyState::ObjectChanged(SceneObject &object, ObjectChange change)
{
	if (change == ObjectChange::Transform)
		isPoseDirty |= !isWritingPose;
	else if (change == ObjectChange::Components)
		for (ColliderState3D *collider : colliders)
			world.MarkChanged(*collider, change);
}

// Watches the object only while the body needs to hear of it: if it is dynamic, or if colliders
// sit on other objects. isWatching keeps Watch and Unwatch in pairs.
void BodyState::UpdateWatch()
{
	// Colliders on the body's own object watch it themselves.
	const bool wanted =
		!body.IsKinematic() || std::any_of(colliders.begin(), colliders.end(),
										   [&](const ColliderState3D *state) { return state->object != &body.Self(); });
	if (wanted == isWatching)
		return;
	isWatching = wanted;
	if (wanted)
		body.Self().Watch(*this);
	else
		body.Self().Unwatch(*this);
}

// Moves the solver body to where outside code has put the object. Needs a solver body. The
// velocity is kept.
void BodyState::SyncFromObject()
{
	// Comes first, or a pose shown between two steps would be taken for the simulated one. What
	// other code has set since stays.
	EndInterpolation();
	isPoseDirty = false;
	const SceneObject &object = body.Self();
	const Vector3 position = object.Position();
	const Quaternion rotation = object.Rotation();
	if (!IsWithin(position, MaxPosition) || !IsFinite(rotation))
	{
		if (!hasWarned)
			LogWarning("[RigidBody] \"{}\" has an invalid transform: its body stays where it was", body.DisplayName());
		hasWarned = true;
		// The dirty flag is already cleared, so nothing more happens until the object changes
		// again. hasWarned limits the log to one line until the transform is valid.
		return;
	}
	hasWarned = false;
	const btTransform pose = ToBullet(position + rotation * offset, rotation * localRotation);
	const btTransform &now = solverBody->getWorldTransform();
	// The limit is a squared length, so moves of up to 0.0001 units count as none.
	const bool hasMoved = (pose.getOrigin() - now.getOrigin()).length2() > 1.0e-8f;
	// Don't wake the body for an unchanged pose, or for a rotation while its rotation is frozen.
	if (!hasMoved && pose.getRotation().angleShortestPath(now.getRotation()) < 1.0e-4f)
		return;
	solverBody->setWorldTransform(pose);
	solverBody->setInterpolationWorldTransform(pose);
	// Both remembered poses become the new one, so the jump isn't drawn as a glide.
	interpolation.Teleport(object);
	if (hasMoved || body.Frozen() == Freeze::Nothing)
		solverBody->activate(true);
}

// Writes the solved pose to the object, undoing offset and localRotation. With any freeze the
// object's own rotation is used and left as it is.
void BodyState::SyncToObject()
{
	const btTransform &pose = solverBody->getWorldTransform();
	SceneObject &object = body.Self();
	Quaternion rotation = object.Rotation();
	if (body.Frozen() == Freeze::Nothing)
		rotation = FromBullet(pose.getRotation()) * glm::conjugate(localRotation);
	// The reverse of SyncFromObject: with an offset of (0, 1, 0), no rotation and the solver body
	// at height 3, the object is at height 2.
	const Vector3 position = Detail::FromBullet(pose.getOrigin()) - rotation * offset;
	if (!IsWithin(position, MaxPosition) || !IsFinite(rotation))
	{
		LogWarning("[RigidBody] \"{}\" left the world: it stops where it was last", body.DisplayName());
		solverBody->setLinearVelocity({0, 0, 0});
		solverBody->setAngularVelocity({0, 0, 0});
		solverBody->clearForces();
		solverBody->forceActivationState(ISLAND_SLEEPING);
		// The object hasn't been written yet, so putting the solver body back to the last valid
		// pose makes both agree again.
		solverBody->setWorldTransform(lastValidPose);
		solverBody->setInterpolationWorldTransform(lastValidPose);
		return;
	}
	lastValidPose = pose;
	isWritingPose = true;
	if (body.Frozen() == Freeze::Nothing)
		object.SetPositionAndRotation(position, rotation);
	else if (position != object.Position())
		object.SetPosition(position);
	isWritingPose = false;
	// Reads the pose back from the object, rounding included. Begin compares it exactly to learn
	// whether someone has moved the object since.
	interpolation.Step(object);
}

// The shown pose is a write made here, so it must not mark the pose dirty; the same goes for
// putting it back.
void BodyState::BeginInterpolation(float fraction)
{
	isWritingPose = true;
	interpolation.Begin(body.Self(), fraction, body.Frozen() == Freeze::Nothing);
	isWritingPose = false;
}

void BodyState::EndInterpolation()
{
	isWritingPose = true;
	interpolation.End(body.Self(), body.Frozen() == Freeze::Nothing);
	isWritingPose = false;
}

// The state must exist before colliders look for their body, since FindBody passes over bodies
// without one.
void PhysicsWorld::Impl::AddBody(RigidBody &body)
{
	body.state = std::make_unique<BodyState>(body, *this);
	if (!body.IsKinematic())
		ListDynamicBody(*body.state);
	body.state->UpdateWatch();
	MarkBodyChanged(body.Self());
}

// Only lists the body. UpdateBodies makes its solver body later, when the colliders are up to
// date.
void PhysicsWorld::Impl::ListDynamicBody(BodyState &state)
{
	state.index = static_cast<std::int32_t>(dynamicBodies.size());
	dynamicBodies.push_back(&state);
	areBodiesDirty = true;
}

void PhysicsWorld::Impl::UnlistDynamicBody(BodyState &state)
{
	// A kinematic body isn't listed, so removing one ends here.
	if (state.index < 0)
		return;
	// Puts the object back to its simulated pose while the interpolation still knows it.
	state.EndInterpolation();
	DestroySolverBody(state);
	// Fills the gap with the last entry: removing slot 0 of three moves slot 2 there. The index is
	// cleared at the end, so this also holds if the body is itself the last entry.
	dynamicBodies.back()->index = state.index;
	dynamicBodies[static_cast<std::size_t>(state.index)] = dynamicBodies.back();
	dynamicBodies.pop_back();
	state.index = -1;
}

void PhysicsWorld::Impl::RemoveBody(RigidBody &body)
{
	BodyState &state = *body.state;
	UnlistDynamicBody(state);
	if (state.isWatching)
		body.Self().Unwatch(state);
	// Detach erases the collider from this list, so the loop takes the last one until none is
	// left. An index or iterator would go stale.
	while (!state.colliders.empty())
	{
		ColliderState3D &collider = *state.colliders.back();
		Detach(collider);
		// The component's state is about to go, so the collider must not keep pointing to its
		// body.
		collider.body = nullptr;
	}
	MarkBodyChanged(body.Self());
	// Comes last because `state` refers to the object that this destroys.
	body.state = nullptr;
}

// Runs after the flag has changed, so IsKinematic already gives the new type.
void PhysicsWorld::Impl::OnMotionTypeChanged(BodyState &state)
{
	if (state.body.IsKinematic())
		UnlistDynamicBody(state);
	else
		ListDynamicBody(state);
	state.UpdateWatch();
	MarkShapeDirty(state);
	// The colliders must go through OnUpdated again, which decides between part and proxy body by
	// the motion type.
	for (ColliderState3D *collider : state.colliders)
		MarkShapeChanged(*collider);
}

void PhysicsWorld::Impl::MarkShapeDirty(BodyState &state)
{
	state.isShapeDirty = true;
	areBodiesDirty = true;
}

// Gives the solver body in its current state, or null if the body isn't running or is kinematic.
// The order matters: shapes are rebuilt from updated colliders, and the pose needs the solver body
// that UpdateBodies may just have made.
btRigidBody *PhysicsWorld::Impl::GetSolverBody(const RigidBody &body)
{
	if (!body.state || body.IsKinematic())
		return nullptr;
	Update();
	UpdateBodies();
	if (body.state->isPoseDirty)
		body.state->SyncFromObject();
	return body.state->solverBody.get();
}

void PhysicsWorld::Impl::UpdateBodies()
{
	if (!areBodiesDirty)
		return;
	// Cleared before the loop, because RebuildShape may call Update, which can mark bodies again;
	// clearing it afterwards would lose that.
	areBodiesDirty = false;
	for (BodyState *state : dynamicBodies)
		if (state->isShapeDirty)
		{
			if (!state->solverBody)
				CreateSolverBody(*state);
			RebuildShape(*state);
		}
}

// Makes the solver body with a small sphere as a placeholder, which RebuildShape replaces right
// after.
void PhysicsWorld::Impl::CreateSolverBody(BodyState &state)
{
	state.shapes.clear();
	state.shapes.push_back(std::make_unique<btSphereShape>(0.1f));
	btRigidBody::btRigidBodyConstructionInfo info(1.0f, nullptr, state.shapes.back().get());
	info.m_linearSleepingThreshold = sleepLinearSpeed;
	info.m_angularSleepingThreshold = sleepAngularSpeed;
	state.solverBody = std::make_unique<btRigidBody>(info);
	state.solverBody->setUserPointer(&state);
	state.solverBody->setUserIndex(1); // marks a dynamic body; proxy bodies keep -1
	// Gravity is set for each body in ApplySettings; without this flag Bullet would put the
	// world's gravity in its place when the body is added.
	state.solverBody->setFlags(BT_DISABLE_WORLD_GRAVITY);
	// The mask of 0 lets it collide with nothing until RebuildShape has set the real layers.
	dynamics->addRigidBody(state.solverBody.get(), 1, 0);
	++dynamicCount;
	state.interpolation.Teleport(state.body.Self());
	// Takes over the velocities that were set while there was no solver body.
	state.solverBody->setLinearVelocity(Detail::ToBullet(state.body.velocity));
	state.solverBody->setAngularVelocity(Detail::ToBullet(glm::radians(state.body.angularVelocity)));
}

void PhysicsWorld::Impl::DestroySolverBody(BodyState &state)
{
	if (!state.solverBody)
		return;
	// The fields still hold what the body was started with. Without clearing them, the next solver
	// body would start with that velocity again.
	state.body.velocity = state.body.angularVelocity = Zero;
	state.hasContact = false;
	// The leaf points to this state, so it must leave the tree before the state can go.
	if (state.sleepLeaf)
		sleepingBodies.remove(state.sleepLeaf);
	state.sleepLeaf = nullptr;
	// Bullet's world keeps a plain pointer to the body, and the body one to its shape, so they are
	// taken down in this order.
	dynamics->removeRigidBody(state.solverBody.get());
	state.solverBody = nullptr;
	state.shapes.clear();
	state.parts.clear();
	state.localShapes.clear();
	--dynamicCount;
}

// Builds the solver body's shape, filter and pose anew from the attached colliders. Needs a solver
// body and up-to-date colliders.
void PhysicsWorld::Impl::RebuildShape(BodyState &state)
{
	// While a pose between two steps is shown, the colliders lie there too. The simulated pose is
	// put back and the colliders are updated, so that both belong to the same moment.
	if (state.interpolation.IsActive())
	{
		state.EndInterpolation();
		Update();
	}
	const SceneObject &object = state.body.Self();
	const Vector3 position = object.Position();
	const Quaternion rotation = object.Rotation();
	if (!IsWithin(position, MaxPosition) || !IsFinite(rotation))
		return; // retried once the transform is valid
	state.isShapeDirty = false;

	state.parts.clear();
	state.localShapes.clear();
	// Unions over all parts. Parts on two layers let in all that either may touch, and
	// ChildShapesCollide then sorts it out for each child. A body without usable parts keeps 0 and
	// touches nothing.
	LayerMask group = 0, mask = 0;
	for (ColliderState3D *collider : state.colliders)
	{
		if (collider->isTrigger || !collider->isValid)
			continue;
		if (collider->shape.kind == WorldShape::Kind::Mesh)
		{
			LogWarning("[RigidBody] \"{}\" is dynamic and can't use a mesh collider: \"{}\" is ignored",
					   state.body.DisplayName(), collider->collider.DisplayName());
			continue;
		}
		state.parts.push_back(collider);
		state.localShapes.push_back(ToLocalShape(collider->shape, position, rotation));
		group |= MaskOf(collider->layer);
		mask |= CollisionMask(collider->layer);
	}
	mask &= ~state.body.IgnoredLayers();

	// Keep the old shapes alive until Bullet no longer refers to them.
	const auto old = std::exchange(state.shapes, {});
	MakeBodyShapes(state);
	// Half the shortest side of the first part, or 0.1 without parts. Bullet sweeps a body only if
	// it moves further than this in one step: a box of 1 x 2 x 3 gives 0.5, which is 25 units per
	// second, and a swept sphere of radius 0.25.
	float smallest = 0.1f;
	if (!state.localShapes.empty())
	{
		const Vector3 size = ComputeAabb(state.localShapes[0]).Size();
		smallest = std::min({size.x, size.y, size.z}) * 0.5f;
	}

	btRigidBody &solverBody = *state.solverBody;
	// Also pairs that the new layers exclude.
	broadphase->getOverlappingPairCache()->removeOverlappingPairsContainingProxy(solverBody.getBroadphaseHandle(),
																				 dispatcher.get());
	solverBody.setCollisionShape(state.shapes.back().get());
	solverBody.setCcdMotionThreshold(smallest);
	solverBody.setCcdSweptSphereRadius(smallest * 0.5f);
	solverBody.getBroadphaseHandle()->m_collisionFilterGroup = static_cast<int>(group);
	solverBody.getBroadphaseHandle()->m_collisionFilterMask = static_cast<int>(mask);
	state.isPoseDirty = false;
	// Also sets the pose that SyncToObject falls back to, so there is one before the first step.
	state.lastValidPose = ToBullet(position + rotation * state.offset, rotation * state.localRotation);
	solverBody.setWorldTransform(state.lastValidPose);
	solverBody.setInterpolationWorldTransform(state.lastValidPose);
	// Needs the new shape in place, because the inertia is computed from it.
	ApplySettings(state);
	solverBody.activate(true);
}

// Pushes mass, freeze, friction and gravity to Bullet. Without a solver body there is nothing to
// do, as RebuildShape calls this for a new one.
void PhysicsWorld::Impl::ApplySettings(BodyState &state)
{
	if (!state.solverBody)
		return;
	btRigidBody &solverBody = *state.solverBody;
	const RigidBody &body = state.body;
	btVector3 inertia(0, 0, 0);
	solverBody.getCollisionShape()->calculateLocalInertia(body.Mass(), inertia);
	solverBody.setMassProps(body.Mass(), inertia);
	const float linearFactor = body.Frozen() == Freeze::Everything ? 0.0f : 1.0f;
	const float angularFactor = body.Frozen() == Freeze::Nothing ? 1.0f : 0.0f;
	solverBody.setLinearFactor({linearFactor, linearFactor, linearFactor});
	solverBody.setAngularFactor(angularFactor);
	// The factors hold back only new impulses, so a velocity from before the freeze would carry on
	// unless it is cleared.
	if (linearFactor == 0.0f)
		solverBody.setLinearVelocity({0, 0, 0});
	if (angularFactor == 0.0f)
		solverBody.setAngularVelocity({0, 0, 0});
	solverBody.updateInertiaTensor();
	// As Bullet multiplies the two frictions, 0 here removes friction whatever the other side has.
	solverBody.setFriction(body.HasFriction() ? friction : 0.0f);
	// Must follow setMassProps: Bullet turns the acceleration into a force with the mass it has at
	// this moment.
	solverBody.setGravity(body.HasGravity() ? Detail::ToBullet(gravity) : btVector3(0, 0, 0));
}

// Keeps the tree in line with Bullet: a body has a leaf exactly while it was last seen asleep. If
// nothing has changed, it returns at once.
void PhysicsWorld::Impl::UpdateSleepState(BodyState &state)
{
	const bool sleeps = !state.solverBody->isActive();
	if (sleeps == (state.sleepLeaf != nullptr))
		return;
	if (!sleeps)
	{
		sleepingBodies.remove(state.sleepLeaf);
		state.sleepLeaf = nullptr;
		return;
	}
	// Bullet lets a body sleep with a small remaining speed; clearing it makes a body at rest
	// report exactly zero.
	state.solverBody->setLinearVelocity({0, 0, 0});
	state.solverBody->setAngularVelocity({0, 0, 0});
	btVector3 low, high;
	// The bounds are stored once, which is enough because a sleeping body doesn't move until it is
	// woken.
	state.solverBody->getAabb(low, high);
	state.sleepLeaf = sleepingBodies.insert(btDbvtVolume::FromMM(low, high), &state);
}

// --- world

PhysicsWorld::Impl::Impl(Application &app)
	: ColliderSpace(app), configuration(std::make_unique<btDefaultCollisionConfiguration>()),
	  dispatcher(std::make_unique<btCollisionDispatcher>(configuration.get())),
	  broadphase(std::make_unique<Broadphase>(*this)),
	  constraintSolver(std::make_unique<btSequentialImpulseConstraintSolver>()),
	  dynamics(std::make_unique<btDiscreteDynamicsWorld>(dispatcher.get(), broadphase.get(), constraintSolver.get(),
														 configuration.get()))
{
	// These callbacks are global in Bullet; every peer sets the same ones.
	gCompoundChildShapePairCallback = ChildShapesCollide;
	gContactAddedCallback = AdjustInternalEdges;
	// Only active bodies get new bounds in each step, which is why RigidBody::Sleep writes them
	// itself.
	dynamics->setForceUpdateAllAabbs(false);

	// Without graphics nothing is drawn between two steps, so objects stay at their simulated
	// poses.
	if (!app.settings.hasGraphics)
		return;
	// Puts the simulated poses back before game code reads or moves the objects.
	app.AddFrameCallback(FramePhase::Input,
						 [this]
						 {
							 for (BodyState *state : dynamicBodies)
								 state->EndInterpolation();
						 });
	app.AddFrameCallback(FramePhase::Update,
						 [this]
						 {
							 // Bodies with a sleep leaf stand still and are left out.
							 for (BodyState *state : dynamicBodies)
								 if (state->solverBody && !state->sleepLeaf)
									 state->BeginInterpolation(this->app.clock.InterpolationAlpha());
						 });
}

PhysicsWorld::Impl::~Impl()
{
	// Done here, in the body of the destructor, while the dispatcher still exists.
	broadphase->RemoveStalePairs(dispatcher.get());
}

// Runs one fixed step: colliders, shapes and outside moves go in, Bullet solves, and poses, sleep
// states and contacts come out.
void PhysicsWorld::Impl::Step()
{
	Update();
	UpdateBodies();
	if (dynamicCount > 0)
	{
		for (BodyState *state : dynamicBodies)
		{
			if (!state->solverBody)
				continue;
			if (state->isPoseDirty)
				state->SyncFromObject();
			if (!state->solverBody->isActive())
				continue;
			const RigidBody &body = state->body;
			btRigidBody &solverBody = *state->solverBody;
			// Drag is applied here and not by Bullet: a drag of 2 gives 1 - 2 * 0.02 = 0.96 per
			// step. The clamp makes a drag of 50 or more stop the body instead of turning it back.
			if (body.Drag() != 0.0f)
				solverBody.setLinearVelocity(solverBody.getLinearVelocity() *
											 std::clamp(1.0f - body.Drag() * stepTime, 0.0f, 1.0f));
			if (body.AngularDrag() != 0.0f)
				solverBody.setAngularVelocity(solverBody.getAngularVelocity() *
											  std::clamp(1.0f - body.AngularDrag() * stepTime, 0.0f, 1.0f));
			// A timer above zero means that Bullet found the body slow in the last step. Adding 3
			// * 0.02 to Bullet's own 0.02 makes 0.08 per step, so two seconds are reached in 25
			// steps, or half a second.
			if (solverBody.getDeactivationTime() > 0.0f)
				solverBody.setDeactivationTime(solverBody.getDeactivationTime() + sleepTimerBoost * stepTime);
		}
		// With 0 substeps Bullet does exactly one step of the given length and keeps no time of
		// its own.
		dynamics->stepSimulation(stepTime, 0);
		for (BodyState *state : dynamicBodies)
			if (state->solverBody)
			{
				// A body that was woken in this step still has its sleep leaf.
				if (!state->sleepLeaf || state->solverBody->isActive())
					state->SyncToObject();
				// Follows SyncToObject, so a body that falls asleep in this step still has its
				// last pose written before it is left out.
				UpdateSleepState(*state);
			}
		// The colliders have moved with their bodies, so they are updated again before contacts
		// and events are handled.
		Update();
	}
	else
		broadphase->RemoveStalePairs(dispatcher.get());
	// Contacts are read while Bullet's manifolds are fresh, and events go out once the loops over
	// bodies are done.
	CollectCollisions();
	DispatchEvents();
}

// Each contact is compared with the one before. Two points on the floor leave hasSeveralNormals
// false; a floor and then a wall set it, and it stays set until the next step. TouchesOnly relies
// on this.
void BodyState::AddContact(Vector3 normal)
{
	hasSeveralNormals |= hasContact && !IsSamePlane(normal, contactNormal);
	contactNormal = normal;
	hasContact = true;
}

void PhysicsWorld::Impl::CollectCollisions()
{
	for (BodyState *state : dynamicBodies)
		state->hasContact = state->hasSeveralNormals = false;
	const auto addContact = [](const btCollisionObject &object, Vector3 normal)
	{
		// The index tells what the user pointer is: a BodyState for 1, otherwise a
		// ColliderState3D. Casting without this test would read the wrong type.
		if (object.getUserIndex() == 1)
			static_cast<BodyState *>(object.getUserPointer())->AddContact(normal);
	};
	// Finds the collider behind a contact, or null if it has been detached or the body has no
	// parts.
	const auto partOf = [](const btCollisionObject &object, int index) -> ColliderState3D *
	{
		if (object.getUserIndex() != 1)
			return static_cast<ColliderState3D *>(object.getUserPointer());
		const auto &parts = static_cast<BodyState *>(object.getUserPointer())->parts;
		if (parts.empty())
			return nullptr;
		// A single shape has no child index to go by. For a compound the index is clamped, so an
		// unexpected value such as -1 stays within `parts`.
		return parts.size() == 1
				   ? parts[0]
				   : parts[static_cast<std::size_t>(std::clamp<int>(index, 0, static_cast<int>(parts.size()) - 1))];
	};
	// Without dynamic bodies Step doesn't run Bullet, so manifolds left from earlier steps must
	// not be reported.
	for (int i = 0; dynamicCount > 0 && i < dispatcher->getNumManifolds(); ++i)
	{
		const btPersistentManifold &manifold = *dispatcher->getManifoldByIndexInternal(i);
		if (manifold.getNumContacts() == 0)
			continue;
		const btCollisionObject &a = *manifold.getBody0(), &b = *manifold.getBody1();
		const bool isAwake = a.isActive() || b.isActive();
		for (int k = 0; k < manifold.getNumContacts(); ++k)
		{
			const btManifoldPoint &point = manifold.getContactPoint(k);
			// Bullet also keeps points whose surfaces are slightly apart; a gap of more than 0.01
			// doesn't count as touching.
			if (point.getDistance() > 0.01f)
				continue;
			const Vector3 normal = Detail::FromBullet(point.m_normalWorldOnB);
			// Bullet's normal points from the second body to the first, so the sign is turned for
			// the second. For a box on the floor the box gets the upward normal in either order.
			addContact(a, normal);
			addContact(b, -normal);
			ColliderState3D *one = partOf(a, point.m_index0), *other = partOf(b, point.m_index1);
			// Points that nobody listens to end here, after AddContact, since TouchesOnly needs
			// them even without listeners.
			if (!one || !other || (one->collisionListeners.empty() && other->collisionListeners.empty()))
				continue;
			// The impulse is the normal part plus both friction parts, each a direction times the
			// size Bullet has solved. With a normal of (0, 1, 0), 2 along it and 0.5 along a
			// sideways x, it is (0.5, 2, 0).
			AddCollision(*one, *other, Detail::FromBullet(point.getPositionWorldOnB()), normal,
						 normal * point.m_appliedImpulse +
							 Detail::FromBullet(point.m_lateralFrictionDir1) * point.m_appliedImpulseLateral1 +
							 Detail::FromBullet(point.m_lateralFrictionDir2) * point.m_appliedImpulseLateral2,
						 isAwake);
		}
	}
}

}
