#include "tests/support/PhysicsBench.h"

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
	Witness &Thing(const char *name, Vector3 position, Kind kind, bool isTrigger)
	{
		SphereCollider &sphere = Make<SphereCollider>(name, position);
		sphere.SetTrigger(isTrigger);
		if (kind != Kind::Static)
		{
			RigidBody &body = sphere.Self().Add<RigidBody>();
			body.SetGravity(false);
			body.SetKinematic(kind == Kind::Kinematic);
		}
		return sphere.Self().Add<Witness>();
	}
};

TEST_F(TriggerTest, EveryPairMeetsStaysAndParts)
{
	for (const Kind one : {Kind::Static, Kind::Kinematic, Kind::Dynamic})
		for (const Kind other : {Kind::Static, Kind::Kinematic, Kind::Dynamic})
			for (const bool isTrigger : {false, true})
			{
				SCOPED_TRACE(testing::Message() << int(one) << int(other) << isTrigger);
				Witness &trigger = Thing("Trigger", {0, 0, 0}, one, true);
				Witness &thing = Thing("Thing", {5, 0, 0}, other, isTrigger);
				Steps(2);
				EXPECT_EQ(trigger.enters + thing.enters, 0);
				thing.SetPosition({0.5f, 0, 0});
				Steps(3);
				EXPECT_EQ(trigger.entered, &thing.Self());
				EXPECT_EQ(thing.entered, &trigger.Self());
				thing.SetPosition({5, 0, 0});
				Steps(2);
				for (const Witness *witness : {&trigger, &thing})
				{
					EXPECT_EQ(witness->enters, 1);
					EXPECT_EQ(witness->stays, 3);
					EXPECT_EQ(witness->exits, 1);
				}
				trigger.Self().DestroyNow();
				thing.Self().DestroyNow();
			}
}

TEST_F(TriggerTest, OneExitHoweverTheOtherGoes)
{
	const std::pair<const char *, std::function<void(SceneObject &)>> ways[] = {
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
	World().SetLayersMeet(0, 7, false);
	for (const bool isInsideNotice : {false, true})
		for (const auto &[name, go] : ways)
		{
			SCOPED_TRACE(testing::Message() << name << isInsideNotice);
			Witness &trigger = Thing("Trigger", Zero, Kind::Kinematic, true);
			Witness &second = Thing("Second", Zero, Kind::Static, true);
			second.layers = 0; // hears nothing
			SceneObject &thing = Make<BoxCollider>("Thing", Zero).Self();
			const Ref<SceneObject> reference = &thing;
			if (isInsideNotice)
				trigger.onEnter = [&](const TriggerTouch &touch)
				{
					if (touch.object == reference)
						go(thing);
				};
			Steps(3);
			EXPECT_EQ(trigger.enters, 2);
			if (!isInsideNotice)
				go(thing);
			Steps(3);
			EXPECT_EQ(trigger.exits, 1);
			EXPECT_EQ(trigger.left, reference); // good for comparing, whatever became of it
			EXPECT_EQ(second.enters, 0);
			trigger.Self().DestroyNow();
			second.Self().DestroyNow();
			if (reference)
				thing.DestroyNow();
		}
}

TEST_F(TriggerTest, HearersMayEndAnythingInsideANotice)
{
	Witness &trigger = Thing("Trigger", Zero, Kind::Kinematic, true);
	Witness &one = Thing("One", Zero, Kind::Static, false);
	Witness &two = Thing("Two", Zero, Kind::Static, false);
	const Ref<SceneObject> first = &one.Self();
	trigger.onEnter = [&](const TriggerTouch &)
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
	trigger.onEnter = [&](const TriggerTouch &) { trigger.Self().Destroy(); };
	Thing("Three", Zero, Kind::Static, false);
	Steps(3);
}

TEST_F(TriggerTest, BodiesHearOfTheirChildrenAndNotOfThemselves)
{
	RigidBody &body = Character(Zero);
	body.SetKinematic(true);
	Witness &witness = body.Self().Add<Witness>();
	SceneObject &hand = SceneObject::Make(*peer, "Hand", &body.Self());
	hand.SetLocalPosition({3, 1, 0});
	hand.Add<SphereCollider>().SetTrigger(true);
	Steps(2);
	EXPECT_EQ(witness.enters, 0);
	Witness &other = Thing("Other", {3, 1, 0}, Kind::Static, true);
	Steps(1);
	EXPECT_EQ(witness.entered, &other.Self());
	EXPECT_EQ(other.entered, &hand); // the child, not the body
}

TEST_F(TriggerTest, CollisionsTellBeginAndImpulse)
{
	Box("Ground", {0, -0.5f, 0}, {10, 1, 10});
	RigidBody &body = Character({0, 1, 0});
	body.SetMass(2);
	Witness &witness = body.Self().Add<Witness>();
	float most = 0;
	for (int i = 0; i < 50; ++i)
	{
		Steps(1);
		most = std::max(most, witness.last.impulse.y);
	}
	EXPECT_EQ(witness.begins, 1);
	EXPECT_EQ(witness.last.object->Name(), "Ground");
	EXPECT_NEAR(most, 2 * 4.4f, 1.0f); // it lands with 4.4 units per second
	EXPECT_NEAR(witness.last.normal.y, 1, 0.01f);
	body.SetPosition({0, 2, 0});
	Steps(60);
	EXPECT_EQ(witness.begins, 2);
}

TEST_F(TriggerTest, SolidLayersThatDoNotMeetPass)
{
	BoxCollider &ground = Box("Ground", {0, -0.5f, 0}, {10, 1, 10});
	ground.Self().SetLayer(12);
	RigidBody &one = Character(Zero);
	one.Self().SetLayer(13);
	RigidBody &other = Character({3, 0, 0});
	World().SetLayersMeet(13, 12, false);
	Steps(20);
	EXPECT_LT(one.Position().y, -0.3f);
	EXPECT_NEAR(other.Position().y, 0, 0.03f);
	World().SetLayersMeet(0, 12, false);
	Steps(20);
	EXPECT_LT(other.Position().y, -0.3f);
}

TEST_F(TriggerTest, CrowdsOfTriggersCostWhatTheyListenTo)
{
	const auto time = [&](int count)
	{
		std::vector<SceneObject *> objects;
		for (int i = 0; i < count; ++i)
		{
			Witness &witness = Thing("Trigger", Zero, Kind::Kinematic, true);
			witness.Self().SetLayer(5);
			witness.layers = MaskOf(6);
			objects.push_back(&witness.Self());
		}
		double best = 1e9;
		for (int round = 0; round < 5; ++round)
		{
			for (SceneObject *object : objects)
				object->SetPosition(object->Position() + Vector3(0.01f, 0, 0));
			const auto start = std::chrono::steady_clock::now();
			Steps(1);
			best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
		}
		for (SceneObject *object : objects)
			object->DestroyNow();
		return best;
	};
	const double few = time(500), many = time(4000);
	EXPECT_LT(many, few * 8 * 4); // eight times as many; their square would be 64
}

}
