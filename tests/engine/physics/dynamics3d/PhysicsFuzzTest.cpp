#include <map>

#include "engine/physics/collision/Colliders2D.h"
#include "engine/physics/dynamics2d/RigidBody2D.h"
#include "engine/physics/navigation/Navigation.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "engine/physics/navigation/NavigationObstacle.h"
#include "tests/support/PhysicsFixture.h"

using namespace Talvaro;

namespace
{

// Tracks the current overlaps, as game code does, and sometimes destroys an object from inside a callback.
class OverlapTracker : public Component, public TriggerListener, public CollisionListener
{
public:
	static void Describe(ClassInfo<OverlapTracker> &c) { c.Base<Component>(); }
	void OnTriggerEnter(const TriggerEvent &event) override
	{
		EXPECT_TRUE(event.object);
		EXPECT_TRUE(inside.emplace(std::pair(event.own, event.other), true).second); // never twice
		if (App().random.Value() < 0.05f)
			event.object->Destroy();
		else if (App().random.Value() < 0.02f)
			event.object->DestroyNow();
	}
	void OnTriggerExit(const TriggerEvent &event) override
	{
		EXPECT_EQ(inside.erase(std::pair(event.own, event.other)), 1u);
	}
	void OnCollision(const Collision &collision) override { EXPECT_TRUE(IsFinite(collision.impulse)); }

	std::map<std::pair<Ref<Collider>, Ref<Collider>>, bool> inside;
};

// Random operations in random order must not crash, repeat an enter or send an exit without one.
TEST(PhysicsFuzzTest, SurvivesRandomOperations)
{
	RegisterPhysics();
	for (const std::uint64_t seed : {1, 2, 3})
	{
		TestPeer peer({}, {.seed = seed, .hasGraphics = seed == 3});
		Application &app = *peer;
		Random &random = app.random;
		SceneObject &ground = SceneObject::Make(app, "Ground");
		ground.Add<BoxCollider>().SetSize({30, 1, 30});
		app.Get<Navigation>().Build();

		std::vector<Ref<SceneObject>> objects;
		const auto any = [&]() -> SceneObject * { return objects[static_cast<std::size_t>(random.Range(0, 60))]; };
		const auto randomPosition = [&] { return random.InSphere() * 6.0f + Up * 2.0f; };
		objects.resize(60);
		const std::function<void(SceneObject &)> operations[] = {
			[&](SceneObject &o) { o.SetPosition(randomPosition()); },
			[&](SceneObject &o) { o.SetPosition(randomPosition()); },
			[&](SceneObject &o) { o.SetEulerAngles(random.InSphere() * 180.0f); },
			[&](SceneObject &o) { o.SetLocalScale(One * random.Range(0.3f, 2.0f)); },
			[&](SceneObject &o) { o.SetActive(!o.IsActiveSelf()); },
			[&](SceneObject &o) { o.SetLayer(random.Range(0, 4)); },
			[&](SceneObject &o) { o.SetParent(any()); },
			[&](SceneObject &o) { o.SetParent(nullptr); },
			[&](SceneObject &o) { o.Destroy(); },
			[&](SceneObject &o) { o.DestroyNow(); },
			[&](SceneObject &o) { o.GetOrAdd<RigidBody>().SetKinematic(random.Value() < 0.5f); },
			[&](SceneObject &o) { o.GetOrAdd<RigidBody>().SetVelocity(random.InSphere() * 20.0f); },
			[&](SceneObject &o) { o.GetOrAdd<RigidBody>().SetFrozen(static_cast<Freeze>(random.Range(0, 3))); },
			[&](SceneObject &o) { o.GetOrAdd<RigidBody2D>().SetKinematic(random.Value() < 0.5f); },
			[&](SceneObject &o) { o.GetOrAdd<RigidBody2D>().SetVelocity(random.InCircle() * 20.0f); },
			[&](SceneObject &o)
			{
				if (auto *body = o.Get<RigidBody>())
					body->DestroyNow();
			},
			[&](SceneObject &o)
			{
				if (auto *collider = o.Get<Collider>())
					collider->SetTrigger(!collider->IsTrigger());
			},
			[&](SceneObject &o)
			{
				if (auto *collider = o.Get<Collider>())
					collider->SetEnabled(!collider->IsEnabled());
			},
			[&](SceneObject &o) { o.GetOrAdd<CapsuleCollider>().SetHeight(random.Range(0.5f, 3.0f)); },
			[&](SceneObject &o) { o.GetOrAdd<CircleCollider2D>().SetRadius(random.Range(0.2f, 2.0f)); },
			[&](SceneObject &o) { o.GetOrAdd<OverlapTracker>(); },
			[&](SceneObject &o) { o.GetOrAdd<NavigationAgent>().SetDestination(randomPosition()); },
			[&](SceneObject &o) { o.GetOrAdd<NavigationObstacle>().SetEnabled(random.Value() < 0.5f); },
			[&](SceneObject &) { app.Get<PhysicsWorld>().SetLayersCollide(1, 2, random.Value() < 0.5f); },
		};
		std::array<QueryHit, 8> hits;
		for (int step = 0; step < 1500; ++step)
		{
			for (int i = 0; i < 3; ++i)
			{
				Ref<SceneObject> &chosen = objects[static_cast<std::size_t>(random.Range(0, 60))];
				if (!chosen)
				{
					SceneObject &made = SceneObject::Make(app, "Thing", random.Value() < 0.2f ? any() : nullptr);
					made.SetPosition(randomPosition());
					if (random.Value() < 0.5f)
						made.Add<BoxCollider>().SetTrigger(random.Value() < 0.4f);
					else
						made.Add<BoxCollider2D>().SetTrigger(random.Value() < 0.4f);
					chosen = &made;
				}
				operations[random.Range(0, static_cast<int>(std::size(operations)))](*chosen);
			}
			const int count = app.Get<PhysicsWorld>().RaycastAll(randomPosition(), random.OnSphere(), hits, 20);
			for (int i = 0; i < count; ++i)
				ASSERT_TRUE(hits[static_cast<std::size_t>(i)].Object());
			peer.Frame(random.Range(0.0f, 0.05f));
		}
		for (const Ref<SceneObject> &object : objects)
			if (SceneObject *living = object)
				EXPECT_TRUE(IsFinite(living->Position()));
	}
}

}
