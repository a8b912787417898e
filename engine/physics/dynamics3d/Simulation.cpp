#include "engine/physics/dynamics3d/Simulation.h"

#include <algorithm>
#include <cmath>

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

constexpr auto StepTime = static_cast<float>(Clock::PhysicsStep);

// Of two colliders together 0.6: what stands on a slope of 30 degrees stays there.
const float Friction = std::sqrt(0.6f);

// Slower than this for half a second is at rest.
constexpr float RestSpeed = 0.05f;     // units per second
constexpr float RestTurnSpeed = 0.08f; // radians per second
constexpr float RestHaste = 3.0f;      // the solver waits for two seconds; its clock is put forward

// A kinematic collider that comes this far in a step was put there, not moved: it pushes nothing away.
constexpr float LongestPush = 1.0f;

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

std::unique_ptr<btCollisionShape> MakeShape(const Solid &solid)
{
	switch (solid.kind)
	{
	case Solid::Kind::Box:
		return std::make_unique<btBoxShape>(Detail::ToBullet(glm::max(solid.half, Vector3(0.001f))));
	case Solid::Kind::Mesh:
		return std::make_unique<btScaledBvhTriangleMeshShape>(&solid.mesh->ForSolver(), Detail::ToBullet(solid.scale));
	case Solid::Kind::Round:
		break;
	}
	const float radius = std::max(solid.radius, 0.001f);
	if (solid.a == solid.b)
		return std::make_unique<btSphereShape>(radius);
	return std::make_unique<btCapsuleShape>(radius, glm::length(solid.b - solid.a));
}

// A solid as seen from the place of an object.
Solid SeenFrom(const Solid &solid, Vector3 position, const Quaternion &rotation)
{
	const Quaternion back = glm::conjugate(rotation);
	Solid seen = solid;
	if (solid.kind == Solid::Kind::Round)
	{
		seen.a = back * (solid.a - position);
		seen.b = back * (solid.b - position);
		return seen;
	}
	seen.center = back * (solid.center - position);
	seen.rotation = back * solid.rotation;
	return seen;
}

bool AreClose(const Solid &one, const Solid &other)
{
	constexpr float tolerance = 2.0e-3f;
	return one.kind == other.kind && glm::all(glm::lessThan(glm::abs(one.a - other.a), Vector3(tolerance))) &&
		   glm::all(glm::lessThan(glm::abs(one.b - other.b), Vector3(tolerance))) &&
		   glm::all(glm::lessThan(glm::abs(one.center - other.center), Vector3(tolerance))) &&
		   std::abs(one.radius - other.radius) < tolerance &&
		   glm::all(glm::lessThan(glm::abs(one.half - other.half), Vector3(tolerance))) &&
		   std::abs(glm::dot(one.rotation, other.rotation)) > 0.99999f;
}

float VolumeOf(const Solid &solid)
{
	const Vector3 size = BoundsOf(solid).Size();
	return std::max(size.x * size.y * size.z, 1.0e-6f);
}

// Colliders of one body may lie on layers that do not meet the same others.
bool DoPartsMeet(const btCollisionShape *one, const btCollisionShape *other)
{
	const auto *a = static_cast<const SolidState *>(one->getUserPointer());
	const auto *b = static_cast<const SolidState *>(other->getUserPointer());
	return !a || !b || a->space->LayersMeet(a->layer, b->layer);
}

// Lets bodies slide over the edges between the triangles of a mesh.
bool SmoothEdges(btManifoldPoint &point, const btCollisionObjectWrapper *one, int onePart, int oneIndex,
				 const btCollisionObjectWrapper *other, int otherPart, int otherIndex)
{
	btAdjustInternalEdgeContacts(point, other, one, otherPart, otherIndex);
	btAdjustInternalEdgeContacts(point, one, other, onePart, oneIndex);
	return true;
}

}

// --- colliders

Obstacle::~Obstacle() = default;
SolidState::~SolidState() = default;

bool SolidState::Update(bool isShapeNew)
{
	Solid now = solid;
	if (isShapeNew)
		now.owner = nullptr;
	if (!read(collider, now))
		return false;
	solid = std::move(now);
	bounds = BoundsOf(solid);
	return true;
}

Component *PhysicsWorld::Inner::FindBody(const Collider &collider) const
{
	for (const SceneObject *object = &collider.Self(); object; object = object->Parent())
		if (auto *body = object->Get<RigidBody>(); body && body->state)
			return body;
	return nullptr;
}

void PhysicsWorld::Inner::OnUpdated(ColliderState &changed, const Bounds &before, std::uint8_t changes)
{
	auto &state = static_cast<SolidState &>(changed);
	constexpr auto layer = static_cast<std::uint8_t>(ObjectChange::Layer);
	if (!(changes & (BodyChange | ShapeChange | layer)) && !state.isOfFreeBody && !state.obstacle)
	{
		// Most of those that move: nothing free is near.
		if (!state.isTrigger && !sleepers.empty())
		{
			WakeNear(before);
			WakeNear(state.bounds);
		}
		return;
	}
	if (changes & BodyChange)
	{
		Detach(state);
		if (auto *body = static_cast<RigidBody *>(state.body))
		{
			state.attached = body->state.get();
			state.attached->colliders.push_back(&state);
			state.attached->UpdateWatch();
		}
	}
	if (changes & (BodyChange | ShapeChange | layer))
		DropObstacle(state);
	else if (state.obstacle && state.solid.kind != Solid::Kind::Mesh &&
			 glm::any(glm::greaterThan(glm::abs(state.bounds.Size() - (before.max - before.min)), Vector3(1.0e-3f))))
		DropObstacle(state); // its object was scaled or turned: cheaper made anew than compared

	state.isOfFreeBody = state.attached && !state.attached->body.IsKinematic();
	if (state.isOfFreeBody)
	{
		BodyState &body = *state.attached;
		if (changes & (BodyChange | ShapeChange | layer))
			body.isShapeNew = true;
		else if (!body.isShapeNew && !state.isTrigger && state.solid.kind != Solid::Kind::Mesh)
		{
			// A part that moved or grew with the body as a whole is where it was, seen from the object.
			const auto part = std::find(body.parts.begin(), body.parts.end(), &state);
			const SceneObject &object = body.body.Self();
			if (part == body.parts.end() ||
				!AreClose(SeenFrom(state.solid, object.Position(), object.Rotation()),
						  body.partPlaces[static_cast<std::size_t>(part - body.parts.begin())]))
				body.isShapeNew = true;
		}
		if (body.isShapeNew)
			areBodiesNew = true;
	}
	else if (!state.isTrigger)
	{
		WakeNear(before);
		WakeNear(state.bounds);
	}
}

void PhysicsWorld::Inner::OnRemoving(ColliderState &removed)
{
	auto &state = static_cast<SolidState &>(removed);
	const bool wasObstacle = !state.isTrigger && !(state.attached && state.attached->IsFree());
	Detach(state);
	DropObstacle(state);
	if (wasObstacle && state.isSound)
		WakeNear(state.bounds);
}

void PhysicsWorld::Inner::Detach(SolidState &state)
{
	if (!state.attached)
		return;
	std::erase(state.attached->colliders, &state);
	state.attached->isShapeNew = true;
	areBodiesNew = true;
	// The solver must not report a part that is gone.
	std::replace(state.attached->parts.begin(), state.attached->parts.end(), &state,
				 static_cast<SolidState *>(nullptr));
	for (const auto &shape : state.attached->shapes)
		if (shape->getUserPointer() == &state)
			shape->setUserPointer(nullptr);
	state.attached = nullptr;
}

void PhysicsWorld::Inner::DropObstacle(SolidState &state)
{
	if (!state.obstacle)
		return;
	state.obstacle->shape->setUserPointer(nullptr);
	state.obstacle->object->setUserPointer(nullptr);
	broadphase->Bury(std::move(state.obstacle));
}

btBroadphaseProxy *PhysicsWorld::Inner::ObstacleOf(SolidState &state)
{
	const bool isNew = !state.obstacle;
	if (!isNew && state.obstacle->placedAt == step)
		return state.obstacle->proxy.get();

	const auto [position, rotation] = FrameOf(state.solid);
	if (isNew)
	{
		state.obstacle = std::make_unique<Obstacle>();
		Obstacle &made = *state.obstacle;
		made.shape = MakeShape(state.solid);
		made.shape->setUserPointer(&state);
		made.object = std::make_unique<btRigidBody>(0.0f, nullptr, made.shape.get());
		made.object->setUserPointer(&state);
		made.object->setFriction(Friction);
		made.proxy = broadphase->MakeProxy(*made.object, MaskOf(state.layer), LayersMeeting(state.layer));
		made.object->setBroadphaseHandle(made.proxy.get());
		int flags = made.object->getCollisionFlags();
		if (state.solid.kind == Solid::Kind::Mesh)
			flags |= btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK;
		if (state.body)
			flags = (flags & ~btCollisionObject::CF_STATIC_OBJECT) | btCollisionObject::CF_KINEMATIC_OBJECT;
		made.object->setCollisionFlags(flags);
		made.object->forceActivationState(ISLAND_SLEEPING);
		made.position = position;
	}
	Obstacle &obstacle = *state.obstacle;
	const Vector3 way = position - obstacle.position;
	const bool isMoving =
		way != Zero && obstacle.placedAt + 1 == step && glm::dot(way, way) < LongestPush * LongestPush;
	if (state.body)
	{
		obstacle.object->setLinearVelocity(Detail::ToBullet(isMoving ? way / StepTime : Zero));
		obstacle.object->forceActivationState(isMoving ? ACTIVE_TAG : ISLAND_SLEEPING);
	}
	if (isNew || state.movedAt > obstacle.placedAt)
	{
		const btTransform place = ToBullet(position, rotation);
		obstacle.object->setWorldTransform(place);
		obstacle.object->setInterpolationWorldTransform(place);
		obstacle.proxy->m_aabbMin = Detail::ToBullet(state.bounds.min - 0.05f);
		obstacle.proxy->m_aabbMax = Detail::ToBullet(state.bounds.max + 0.05f);
	}
	obstacle.position = position;
	obstacle.placedAt = step;
	return obstacle.proxy.get();
}

void PhysicsWorld::Inner::WakeNear(const Bounds &bounds)
{
	if (sleepers.empty())
		return;
	struct Waker final : btDbvt::ICollide
	{
		void Process(const btDbvtNode *leaf) override { static_cast<BodyState *>(leaf->data)->solver->activate(true); }
	} waker;
	const btVector3 margin(0.05f, 0.05f, 0.05f);
	sleepers.collideTV(
		sleepers.m_root,
		btDbvtVolume::FromMM(Detail::ToBullet(bounds.min) - margin, Detail::ToBullet(bounds.max) + margin), waker);
}

// --- bodies

BodyState::~BodyState() = default;

void BodyState::ObjectChanged(SceneObject &object, ObjectChange change)
{
	if (change == ObjectChange::Place)
		isPlaceNew |= !isGiving;
	else if (change == ObjectChange::Components)
		for (SolidState *collider : colliders)
			world.MarkChanged(*collider, change);
}

void BodyState::UpdateWatch()
{
	// Colliders on the same object hear of changes themselves.
	const bool wanted =
		!body.IsKinematic() || std::any_of(colliders.begin(), colliders.end(),
										   [&](const SolidState *state) { return state->object != &body.Self(); });
	if (wanted == isWatching)
		return;
	isWatching = wanted;
	if (wanted)
		body.Self().Watch(*this);
	else
		body.Self().Unwatch(*this);
}

void BodyState::TakePlace()
{
	EndGlide();
	isPlaceNew = false;
	const SceneObject &object = body.Self();
	const Vector3 position = object.Position();
	const Quaternion rotation = object.Rotation();
	if (!IsWithin(position, LargestPosition) || !IsFinite(rotation))
	{
		if (!wasRefused)
			LogWarning("[RigidBody] \"{}\" was put to no usable place: its body stays where it was",
					   body.DisplayName());
		wasRefused = true;
		return;
	}
	wasRefused = false;
	const btTransform place = ToBullet(position + rotation * offset, rotation * turn);
	const btTransform &now = solver->getWorldTransform();
	const bool hasMoved = (place.getOrigin() - now.getOrigin()).length2() > 1.0e-8f;
	// Setting the same place again, or turning a body that the solver does not turn, wakes nobody.
	if (!hasMoved && place.getRotation().angleShortestPath(now.getRotation()) < 1.0e-4f)
		return;
	solver->setWorldTransform(place);
	solver->setInterpolationWorldTransform(place);
	glide.Jump(object);
	if (hasMoved || body.Frozen() == Freeze::Nothing)
		solver->activate(true);
}

void BodyState::GivePlace()
{
	const btTransform &place = solver->getWorldTransform();
	SceneObject &object = body.Self();
	Quaternion rotation = object.Rotation();
	if (body.Frozen() == Freeze::Nothing)
		rotation = FromBullet(place.getRotation()) * glm::conjugate(turn);
	const Vector3 position = Detail::FromBullet(place.getOrigin()) - rotation * offset;
	if (!IsWithin(position, LargestPosition) || !IsFinite(rotation))
	{
		LogWarning("[RigidBody] \"{}\" left the world: it stops where it was last", body.DisplayName());
		solver->setLinearVelocity({0, 0, 0});
		solver->setAngularVelocity({0, 0, 0});
		solver->clearForces();
		solver->forceActivationState(ISLAND_SLEEPING);
		solver->setWorldTransform(last);
		solver->setInterpolationWorldTransform(last);
		return;
	}
	last = place;
	isGiving = true;
	if (body.Frozen() == Freeze::Nothing)
		object.SetPlace(position, rotation);
	else if (position != object.Position())
		object.SetPosition(position);
	isGiving = false;
	glide.Step(object);
}

void BodyState::BeginGlide(float fraction)
{
	isGiving = true;
	glide.Begin(body.Self(), fraction, body.Frozen() == Freeze::Nothing);
	isGiving = false;
}

void BodyState::EndGlide()
{
	isGiving = true;
	glide.End(body.Self(), body.Frozen() == Freeze::Nothing);
	isGiving = false;
}

void PhysicsWorld::Inner::AddBody(RigidBody &body)
{
	body.state = std::make_unique<BodyState>(body, *this);
	BodyState &state = *body.state;
	state.index = static_cast<std::int32_t>(bodies.size());
	bodies.push_back(&state);
	state.UpdateWatch();
	MarkBodyChanged(body.Self());
	areBodiesNew = true;
}

void PhysicsWorld::Inner::RemoveBody(RigidBody &body)
{
	BodyState &state = *body.state;
	state.EndGlide();
	if (state.isWatching)
		body.Self().Unwatch(state);
	DropSolver(state);
	while (!state.colliders.empty())
	{
		SolidState &collider = *state.colliders.back();
		Detach(collider);
		collider.body = nullptr;
	}
	MarkBodyChanged(body.Self());
	bodies.back()->index = state.index;
	bodies[static_cast<std::size_t>(state.index)] = bodies.back();
	bodies.pop_back();
	body.state = nullptr;
}

void PhysicsWorld::Inner::ChangeKind(BodyState &state)
{
	if (state.body.IsKinematic())
		DropSolver(state);
	state.UpdateWatch();
	state.isShapeNew = true;
	areBodiesNew = true;
	for (SolidState *collider : state.colliders)
		MarkShapeChanged(*collider);
}

btRigidBody *PhysicsWorld::Inner::SolverOf(const RigidBody &body)
{
	if (!body.state || body.IsKinematic())
		return nullptr;
	Update();
	UpdateBodies();
	if (body.state->isPlaceNew)
		body.state->TakePlace();
	return body.state->solver.get();
}

void PhysicsWorld::Inner::UpdateBodies()
{
	if (!areBodiesNew)
		return;
	areBodiesNew = false;
	for (BodyState *state : bodies)
		if (state->isShapeNew && !state->body.IsKinematic())
		{
			if (!state->solver)
				MakeSolver(*state);
			RebuildShape(*state);
		}
}

void PhysicsWorld::Inner::MakeSolver(BodyState &state)
{
	state.shapes.clear();
	state.shapes.push_back(std::make_unique<btSphereShape>(0.1f));
	btRigidBody::btRigidBodyConstructionInfo info(1.0f, nullptr, state.shapes.back().get());
	info.m_friction = Friction;
	info.m_linearSleepingThreshold = RestSpeed;
	info.m_angularSleepingThreshold = RestTurnSpeed;
	state.solver = std::make_unique<btRigidBody>(info);
	state.solver->setUserPointer(&state);
	state.solver->setUserIndex(1); // a body; obstacles have -1
	state.solver->setFlags(BT_DISABLE_WORLD_GRAVITY);
	dynamics->addRigidBody(state.solver.get(), 1, 0);
	++freeCount;
	state.solver->setLinearVelocity(Detail::ToBullet(state.body.velocity));
	state.solver->setAngularVelocity(Detail::ToBullet(glm::radians(state.body.angularVelocity)));
}

void PhysicsWorld::Inner::DropSolver(BodyState &state)
{
	if (!state.solver)
		return;
	state.body.velocity = state.body.angularVelocity = Zero;
	if (state.sleeping)
		sleepers.remove(state.sleeping);
	state.sleeping = nullptr;
	dynamics->removeRigidBody(state.solver.get());
	state.solver = nullptr;
	state.shapes.clear();
	state.parts.clear();
	state.partPlaces.clear();
	--freeCount;
}

void PhysicsWorld::Inner::RebuildShape(BodyState &state)
{
	if (state.glide.IsOn())
	{
		state.EndGlide();
		Update();
	}
	const SceneObject &object = state.body.Self();
	const Vector3 position = object.Position();
	const Quaternion rotation = object.Rotation();
	if (!IsWithin(position, LargestPosition) || !IsFinite(rotation))
		return; // until it is put somewhere
	state.isShapeNew = false;

	state.parts.clear();
	state.partPlaces.clear();
	LayerMask group = 0, mask = 0;
	for (SolidState *collider : state.colliders)
	{
		if (collider->isTrigger || !collider->isSound)
			continue;
		if (collider->solid.kind == Solid::Kind::Mesh)
		{
			LogWarning("[RigidBody] \"{}\" is moved by forces and can't have a mesh: \"{}\" touches nothing",
					   state.body.DisplayName(), collider->collider.DisplayName());
			continue;
		}
		state.parts.push_back(collider);
		state.partPlaces.push_back(SeenFrom(collider->solid, position, rotation));
		group |= MaskOf(collider->layer);
		mask |= LayersMeeting(collider->layer);
	}

	// The old shapes stay until the solver has let go of them.
	const auto old = std::exchange(state.shapes, {});
	state.offset = Zero;
	state.turn = NoRotation;
	float smallest = 0.1f;
	if (state.parts.size() == 1)
	{
		// A single shape lies in the middle of its body, which lets the solver catch fast ones.
		std::tie(state.offset, state.turn) = FrameOf(state.partPlaces[0]);
		state.shapes.push_back(MakeShape(state.partPlaces[0]));
		state.shapes.back()->setUserPointer(state.parts[0]);
	}
	else if (state.parts.empty())
		state.shapes.push_back(std::make_unique<btSphereShape>(0.1f));
	else
	{
		float volume = 0.0f;
		for (const Solid &part : state.partPlaces)
		{
			state.offset += FrameOf(part).first * VolumeOf(part);
			volume += VolumeOf(part);
		}
		state.offset /= volume;
		auto whole = std::make_unique<btCompoundShape>(true, static_cast<int>(state.parts.size()));
		for (std::size_t i = 0; i < state.parts.size(); ++i)
		{
			const auto [place, turn] = FrameOf(state.partPlaces[i]);
			state.shapes.push_back(MakeShape(state.partPlaces[i]));
			state.shapes.back()->setUserPointer(state.parts[i]);
			whole->addChildShape(ToBullet(place - state.offset, turn), state.shapes.back().get());
		}
		state.shapes.push_back(std::move(whole));
	}
	btCollisionShape &shape = *state.shapes.back();
	if (!state.partPlaces.empty())
	{
		const Vector3 size = BoundsOf(state.partPlaces[0]).Size();
		smallest = std::min({size.x, size.y, size.z}) * 0.5f;
	}

	btRigidBody &solver = *state.solver;
	broadphase->getOverlappingPairCache()->cleanProxyFromPairs(solver.getBroadphaseHandle(), dispatcher.get());
	solver.setCollisionShape(&shape);
	solver.setCcdMotionThreshold(smallest);
	solver.setCcdSweptSphereRadius(smallest * 0.5f);
	solver.getBroadphaseHandle()->m_collisionFilterGroup = static_cast<int>(group);
	solver.getBroadphaseHandle()->m_collisionFilterMask = static_cast<int>(mask);
	state.isPlaceNew = false;
	state.last = ToBullet(position + rotation * state.offset, rotation * state.turn);
	solver.setWorldTransform(state.last);
	solver.setInterpolationWorldTransform(state.last);
	ApplySettings(state);
	solver.activate(true);
}

void PhysicsWorld::Inner::ApplySettings(BodyState &state)
{
	if (!state.solver)
		return;
	btRigidBody &solver = *state.solver;
	const RigidBody &body = state.body;
	btVector3 inertia(0, 0, 0);
	solver.getCollisionShape()->calculateLocalInertia(body.Mass(), inertia);
	solver.setMassProps(body.Mass(), inertia);
	const float moves = body.Frozen() == Freeze::Everything ? 0.0f : 1.0f;
	const float turns = body.Frozen() == Freeze::Nothing ? 1.0f : 0.0f;
	solver.setLinearFactor({moves, moves, moves});
	solver.setAngularFactor(turns);
	if (moves == 0.0f)
		solver.setLinearVelocity({0, 0, 0});
	if (turns == 0.0f)
		solver.setAngularVelocity({0, 0, 0});
	solver.updateInertiaTensor();
	solver.setGravity(body.HasGravity() ? Detail::ToBullet(gravity) : btVector3(0, 0, 0));
}

void PhysicsWorld::Inner::NoteSleep(BodyState &state)
{
	const bool sleeps = !state.solver->isActive();
	if (sleeps == (state.sleeping != nullptr))
		return;
	if (!sleeps)
	{
		sleepers.remove(state.sleeping);
		state.sleeping = nullptr;
		return;
	}
	state.solver->setLinearVelocity({0, 0, 0});
	state.solver->setAngularVelocity({0, 0, 0});
	btVector3 low, high;
	state.solver->getAabb(low, high);
	state.sleeping = sleepers.insert(btDbvtVolume::FromMM(low, high), &state);
}

// --- the world

PhysicsWorld::Inner::Inner(Application &app)
	: ColliderSpace(app), configuration(std::make_unique<btDefaultCollisionConfiguration>()),
	  dispatcher(std::make_unique<btCollisionDispatcher>(configuration.get())),
	  broadphase(std::make_unique<Broadphase>(*this)),
	  constraintSolver(std::make_unique<btSequentialImpulseConstraintSolver>()),
	  dynamics(std::make_unique<btDiscreteDynamicsWorld>(dispatcher.get(), broadphase.get(), constraintSolver.get(),
														 configuration.get()))
{
	// The library knows these only for the whole process. They are the same for every peer.
	gCompoundChildShapePairCallback = DoPartsMeet;
	gContactAddedCallback = SmoothEdges;
	dynamics->setForceUpdateAllAabbs(false);

	if (!app.settings.hasGraphics)
		return;
	app.AddWork(FramePart::Input,
				[this]
				{
					for (BodyState *state : bodies)
						state->EndGlide();
				});
	app.AddWork(FramePart::Frame,
				[this]
				{
					for (BodyState *state : bodies)
						if (state->solver && !state->sleeping)
							state->BeginGlide(this->app.clock.StepFraction());
				});
}

PhysicsWorld::Inner::~Inner()
{
	broadphase->ClearGraves(dispatcher.get());
}

void PhysicsWorld::Inner::Step()
{
	Update();
	UpdateBodies();
	if (freeCount > 0)
	{
		for (BodyState *state : bodies)
		{
			if (!state->solver)
				continue;
			if (state->isPlaceNew)
				state->TakePlace();
			if (!state->solver->isActive())
				continue;
			const RigidBody &body = state->body;
			btRigidBody &solver = *state->solver;
			if (body.Drag() != 0.0f)
				solver.setLinearVelocity(solver.getLinearVelocity() *
										 std::clamp(1.0f - body.Drag() * StepTime, 0.0f, 1.0f));
			if (body.AngularDrag() != 0.0f)
				solver.setAngularVelocity(solver.getAngularVelocity() *
										  std::clamp(1.0f - body.AngularDrag() * StepTime, 0.0f, 1.0f));
			if (solver.getDeactivationTime() > 0.0f)
				solver.setDeactivationTime(solver.getDeactivationTime() + RestHaste * StepTime);
		}
		dynamics->stepSimulation(StepTime, 0);
		for (BodyState *state : bodies)
			if (state->solver)
			{
				if (!state->sleeping)
					state->GivePlace();
				NoteSleep(*state);
			}
		Update();
	}
	else
		broadphase->ClearGraves(dispatcher.get());
	CollectCollisions();
	Notify();
}

void PhysicsWorld::Inner::CollectCollisions()
{
	const auto partOf = [](const btCollisionObject &object, int index) -> SolidState *
	{
		if (object.getUserIndex() != 1)
			return static_cast<SolidState *>(object.getUserPointer());
		const auto &parts = static_cast<BodyState *>(object.getUserPointer())->parts;
		if (parts.empty())
			return nullptr;
		return parts.size() == 1
				   ? parts[0]
				   : parts[static_cast<std::size_t>(std::clamp<int>(index, 0, static_cast<int>(parts.size()) - 1))];
	};
	for (int i = 0; freeCount > 0 && i < dispatcher->getNumManifolds(); ++i)
	{
		const btPersistentManifold &manifold = *dispatcher->getManifoldByIndexInternal(i);
		if (manifold.getNumContacts() == 0)
			continue;
		const btCollisionObject &a = *manifold.getBody0(), &b = *manifold.getBody1();
		const bool isAwake = a.isActive() || b.isActive();
		for (int k = 0; k < manifold.getNumContacts(); ++k)
		{
			const btManifoldPoint &point = manifold.getContactPoint(k);
			SolidState *one = partOf(a, point.m_index0), *other = partOf(b, point.m_index1);
			if (!one || !other || (one->collisionHearers.empty() && other->collisionHearers.empty()) ||
				point.getDistance() > 0.01f)
				continue;
			const Vector3 normal = Detail::FromBullet(point.m_normalWorldOnB);
			AddCollision(*one, *other, Detail::FromBullet(point.getPositionWorldOnB()), normal,
						 normal * point.m_appliedImpulse +
							 Detail::FromBullet(point.m_lateralFrictionDir1) * point.m_appliedImpulseLateral1 +
							 Detail::FromBullet(point.m_lateralFrictionDir2) * point.m_appliedImpulseLateral2,
						 isAwake);
		}
	}
}

}
