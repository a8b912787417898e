#include <ctime>

#include "tests/support/PhysicsFixture.h"

using namespace Talvaro;

namespace
{

class TriggerTest : public PhysicsTest
{
protected:
	enum class Kind
	{
		Static,
		Kinematic,
		Dynamic,
	};
	EventRecorder &Spawn(const char *name, Vector3 position, Kind kind, bool isTrigger)
	{
		SphereCollider &sphere = Make<SphereCollider>(name, position);
		sphere.SetTrigger(isTrigger);
		if (kind != Kind::Static)
		{
			RigidBody &body = sphere.Self().Add<RigidBody>();
			body.SetGravity(false);
			body.SetKinematic(kind == Kind::Kinematic);
		}
		return sphere.Self().Add<EventRecorder>();
	}
};

TEST_F(TriggerTest, EveryMotionTypePairEntersStaysAndExits)
{
	for (const Kind one : {Kind::Static, Kind::Kinematic, Kind::Dynamic})
		for (const Kind other : {Kind::Static, Kind::Kinematic, Kind::Dynamic})
			for (const bool isTrigger : {false, true})
			{
				SCOPED_TRACE(testing::Message() << int(one) << int(other) << isTrigger);
				EventRecorder &trigger = Spawn("Trigger", {0, 0, 0}, one, true);
				EventRecorder &thing = Spawn("Thing", {5, 0, 0}, other, isTrigger);
				Steps(2);
				EXPECT_EQ(trigger.enters + thing.enters, 0);
				thing.SetPosition({0.5f, 0, 0});
				Steps(3);
				EXPECT_EQ(trigger.entered, &thing.Self());
				EXPECT_EQ(thing.entered, &trigger.Self());
				thing.SetPosition({5, 0, 0});
				Steps(2);
				for (const EventRecorder *recorder : {&trigger, &thing})
				{
					EXPECT_EQ(recorder->enters, 1);
					EXPECT_EQ(recorder->stays, 3);
					EXPECT_EQ(recorder->exits, 1);
				}
				trigger.Self().DestroyNow();
				thing.Self().DestroyNow();
			}
}

TEST_F(TriggerTest, ExitsOnceHoweverTheOverlapEnds)
{
	const std::pair<const char *, std::function<void(SceneObject &)>> cases[] = {
		{"destroyed", [](SceneObject &thing) { thing.Destroy(); }},
		{"destroyed now", [](SceneObject &thing) { thing.DestroyNow(); }},
		{"collider destroyed", [](SceneObject &thing) { thing.Get<Collider>()->Destroy(); }},
		{"inactive", [](SceneObject &thing) { thing.SetActive(false); }},
		{"disabled", [](SceneObject &thing) { thing.Get<Collider>()->SetEnabled(false); }},
		{"teleported",
		 [](SceneObject &thing) {
			 thing.SetPosition({99, 0, 0});
		 }},
		{"another layer", [](SceneObject &thing) { thing.SetLayer(7); }},
	};
	World().SetLayersCollide(0, 7, false);
	for (const bool isInsideCallback : {false, true})
		for (const auto &[name, remove] : cases)
		{
			SCOPED_TRACE(testing::Message() << name << isInsideCallback);
			EventRecorder &trigger = Spawn("Trigger", Zero, Kind::Kinematic, true);
			EventRecorder &second = Spawn("Second", Zero, Kind::Static, true);
			second.layers = 0; // receives no callbacks
			SceneObject &thing = Make<BoxCollider>("Thing", Zero).Self();
			const Ref<SceneObject> reference = &thing;
			if (isInsideCallback)
				trigger.onEnter = [&](const TriggerEvent &event)
				{
					if (event.object == reference)
						remove(thing);
				};
			Steps(3);
			EXPECT_EQ(trigger.enters, 2);
			if (!isInsideCallback)
				remove(thing);
			Steps(3);
			EXPECT_EQ(trigger.exits, 1);
			EXPECT_EQ(trigger.exited, reference); // comparable even if destroyed
			EXPECT_EQ(second.enters, 0);
			trigger.Self().DestroyNow();
			second.Self().DestroyNow();
			if (reference)
				thing.DestroyNow();
		}
}

TEST_F(TriggerTest, CallbacksMayDestroyAnything)
{
	EventRecorder &trigger = Spawn("Trigger", Zero, Kind::Kinematic, true);
	EventRecorder &one = Spawn("One", Zero, Kind::Static, false);
	EventRecorder &two = Spawn("Two", Zero, Kind::Static, false);
	const Ref<SceneObject> first = &one.Self();
	trigger.onEnter = [&](const TriggerEvent &)
	{
		if (first)
		{
			one.Self().DestroyNow();
			two.Self().SetActive(false);
		}
	};
	Steps(3);
	EXPECT_EQ(trigger.enters, 1);
	EXPECT_EQ(trigger.exits, 1);
	two.Self().SetActive(true);
	Steps(1);
	EXPECT_EQ(trigger.enters, 2);
	trigger.onEnter = [&](const TriggerEvent &) { trigger.Self().Destroy(); };
	Spawn("Three", Zero, Kind::Static, false);
	Steps(3);
}

TEST_F(TriggerTest, BodiesReceiveChildEventsButNoSelfOverlaps)
{
	RigidBody &body = Character(Zero);
	body.SetKinematic(true);
	EventRecorder &recorder = body.Self().Add<EventRecorder>();
	SceneObject &hand = SceneObject::Make(*peer, "Hand", &body.Self());
	hand.SetLocalPosition({3, 1, 0});
	hand.Add<SphereCollider>().SetTrigger(true);
	Steps(2);
	EXPECT_EQ(recorder.enters, 0);
	EventRecorder &other = Spawn("Other", {3, 1, 0}, Kind::Static, true);
	Steps(1);
	EXPECT_EQ(recorder.entered, &other.Self());
	EXPECT_EQ(other.entered, &hand); // the child, not the body
}

TEST_F(TriggerTest, CollisionsReportFirstContactAndImpulse)
{
	Box("Ground", {0, -0.5f, 0}, {10, 1, 10});
	RigidBody &body = Character({0, 1, 0});
	body.SetMass(2);
	EventRecorder &recorder = body.Self().Add<EventRecorder>();
	float maxImpulse = 0;
	for (int i = 0; i < 50; ++i)
	{
		Steps(1);
		maxImpulse = std::max(maxImpulse, recorder.last.impulse.y);
	}
	EXPECT_EQ(recorder.begins, 1);
	EXPECT_EQ(recorder.last.object->Name(), "Ground");
	EXPECT_NEAR(maxImpulse, 2 * 4.4f, 1.0f); // lands at 4.4 units per second
	EXPECT_NEAR(recorder.last.normal.y, 1, 0.01f);
	body.SetPosition({0, 2, 0});
	Steps(60);
	EXPECT_EQ(recorder.begins, 2);
}

TEST_F(TriggerTest, ABodyThatWasPutToSleepAtOnceIsSolid)
{
	Box("Ground", {0, -0.5f, 0}, {10, 1, 20});
	RigidBody &walker = Character(Zero), &parked = Character({0, 0, 2});
	parked.SetMass(1000);
	for (const float place : {2.0f, 5.0f})
	{
		walker.SetPosition(Zero);
		parked.SetPosition({0, 0, place});
		parked.Sleep();
		for (int i = 0; i < 100; ++i)
		{
			walker.SetVelocity({0, walker.Velocity().y, 4});
			Steps(1);
		}
		EXPECT_LT(walker.Position().z, parked.Position().z) << place;
	}
}

TEST_F(TriggerTest, CollisionMatrixFiltersContacts)
{
	BoxCollider &ground = Box("Ground", {0, -0.5f, 0}, {10, 1, 10});
	ground.Self().SetLayer(12);
	RigidBody &one = Character(Zero);
	one.Self().SetLayer(13);
	RigidBody &other = Character({3, 0, 0});
	World().SetLayersCollide(13, 12, false);
	Steps(20);
	EXPECT_LT(one.Position().y, -0.3f);
	EXPECT_NEAR(other.Position().y, 0, 0.03f);
	RigidBody &ghost = Character({-3, 0, 0});
	ghost.SetIgnoredLayers(MaskOf(12));
	Steps(20);
	EXPECT_LT(ghost.Position().y, -0.3f);
	World().SetLayersCollide(0, 12, false);
	Steps(20);
	EXPECT_LT(other.Position().y, -0.3f);
}

TEST_F(TriggerTest, LayerMasksKeepOverlappingTriggersLinear)
{
	const auto time = [&](int count)
	{
		std::vector<SceneObject *> objects;
		for (int i = 0; i < count; ++i)
		{
			// All overlap, but none coincide: identical boxes would measure a degenerate tree.
			const Vector3 position = glm::fract(static_cast<float>(i) * Vector3(0.8192f, 0.671f, 0.5497f)) * 0.4f;
			EventRecorder &recorder = Spawn("Trigger", position, Kind::Kinematic, true);
			recorder.Self().SetLayer(5);
			recorder.layers = MaskOf(6);
			objects.push_back(&recorder.Self());
		}
		double best = 1e9;
		for (int round = 0; round < 5; ++round)
		{
			for (SceneObject *object : objects)
				object->SetPosition(object->Position() + Vector3(0.01f, 0, 0));
			const std::clock_t start = std::clock();
			Steps(1);
			best = std::min(best, static_cast<double>(std::clock() - start));
		}
		for (SceneObject *object : objects)
			object->DestroyNow();
		return best;
	};
	const double few = time(500), many = time(4000);
	EXPECT_LT(many, few * 8 * 4); // eight times as many; quadratic cost would be 64 times
}

}
