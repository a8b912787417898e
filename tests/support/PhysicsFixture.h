/*
 * Lets a physics test build colliders and bodies in a few calls, advance a peer by frames and then
 * read which callbacks arrived. Objects are made on the fixture's own peer; a recorder component
 * added to one of them gathers counters and last values while the frames run.
 */
#pragma once

#include <gtest/gtest.h>

#include "engine/core/object/Describe.h"
#include "engine/physics/RegisterPhysics.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/TriggerListener.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/dynamics3d/RigidBody.h"
#include "tests/support/TestPeer.h"

namespace Talvaro
{

// Records the trigger and collision callbacks it receives.
class EventRecorder : public Component, public TriggerStayListener, public CollisionListener
{
public:
	static void Describe(ClassInfo<EventRecorder> &c) { c.Base<Component>(); }

	void OnTriggerEnter(const TriggerEvent &event) override
	{
		++enters;
		entered = event.object;
		if (onEnter)
			onEnter(event);
	}
	void OnTriggerStay(const TriggerEvent &) override { ++stays; }
	void OnTriggerExit(const TriggerEvent &event) override
	{
		++exits;
		exited = event.object;
	}
	void OnCollision(const Collision &collision) override
	{
		// Counts only collisions flagged as new, so a contact that is reported again does not
		// raise `begins`, while `last` is replaced on each call.
		begins += collision.isNew;
		last = collision;
	}
	LayerMask TriggerLayers() const override { return layers; }

	int enters = 0, stays = 0, exits = 0, begins = 0;
	Ref<SceneObject> entered, exited;
	Collision last;
	LayerMask layers = AllLayers;
	std::function<void(const TriggerEvent &)> onEnter;
};

class PhysicsTest : public testing::Test
{
protected:
	// Members are built before this body runs, so the peer already exists when the physics classes
	// are registered.
	PhysicsTest() { RegisterPhysics(); }

	template <class T> T &Make(const char *name, Vector3 position)
	{
		SceneObject &object = SceneObject::Make(*peer, name);
		object.SetPosition(position);
		return object.Add<T>();
	}
	BoxCollider &Box(const char *name, Vector3 position, Vector3 size)
	{
		BoxCollider &box = Make<BoxCollider>(name, position);
		box.SetSize(size);
		return box;
	}
	// A dynamic upright capsule whose base is at `position`.
	RigidBody &Character(Vector3 position)
	{
		CapsuleCollider &capsule = Make<CapsuleCollider>("Character", position);
		// Centred 1 above the object with height 2, the capsule starts at 1 - 2 / 2 = 0, the
		// object's own position.
		capsule.SetShape({0, 1, 0}, 0.4f, 2.0f, CapsuleAxis::Y);
		RigidBody &body = capsule.Self().Add<RigidBody>();
		body.SetFrozen(Freeze::Rotation);
		return body;
	}
	void Steps(int count) { peer.Frames(count, 0.02); }
	PhysicsWorld &World() { return peer->Get<PhysicsWorld>(); }

	TestPeer peer;
};

}
