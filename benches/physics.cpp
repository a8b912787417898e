// Each figure compares the engine with the bare libraries in the same scene: hills of triangles, characters that walk
// about, trigger volumes that notice them.

#include <cmath>
#include <memory>
#include <vector>

#include <BulletCollision/CollisionDispatch/btGhostObject.h>
#include <glm/geometric.hpp>

#include "benches/BarePhysics.h"
#include "benches/Figures.h"
#include "engine/core/object/Describe.h"
#include "engine/physics/RegisterPhysics.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/TriggerListener.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/dynamics3d/RigidBody.h"
#include "engine/physics/navigation/NavigationInner.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

constexpr float Speed = 4.0f;
constexpr float Density = 0.02f; // characters per square metre: a crowded town

// Who is where: the same for both sides.
struct Walkers
{
	explicit Walkers(int count) : size(std::sqrt(static_cast<float>(count) / Density)), random(7)
	{
		for (int i = 0; i < count; ++i)
		{
			places.push_back(Place());
			const Vector2 way = random.OnCircle();
			ways.push_back({way.x, 0.0f, way.y});
		}
	}
	Vector3 Place()
	{
		const float x = random.Range(0.0f, size), z = random.Range(0.0f, size);
		return {x, Height(x, z), z};
	}
	void Walk()
	{
		for (std::size_t i = 0; i < places.size(); ++i)
		{
			Vector3 next = places[i] + ways[i] * (Speed * StepTime);
			if (next.x < 0 || next.z < 0 || next.x > size || next.z > size)
				ways[i] = -ways[i];
			else
				places[i] = {next.x, Height(next.x, next.z), next.z};
		}
	}
	float size;
	Random random;
	std::vector<Vector3> places, ways;
};

class Counting : public Component, public TriggerListener
{
public:
	static void Describe(ClassInfo<Counting> &c) { c.Base<Component>(); }
	void OnTriggerEnter(const TriggerTouch &) override { ++inside; }
	void OnTriggerExit(const TriggerTouch &) override { --inside; }
	int inside = 0;
};

struct EngineScene
{
	EngineScene(int characters, int triggers, bool areFree) : walkers(characters), areFree(areFree)
	{
		SceneObject::Make(*peer, "Hills").Add<MeshCollider>().SetMesh(MakeHills(walkers.size));
		for (const Vector3 &place : walkers.places)
		{
			SceneObject &object = SceneObject::Make(*peer, "Character");
			object.SetPosition(place + Up * 0.1f);
			object.Add<CapsuleCollider>().SetShape({0, 1, 0}, 0.4f, 2.0f, CapsuleAxis::Y);
			RigidBody &body = object.Add<RigidBody>();
			body.SetKinematic(!areFree);
			body.SetFrozen(Freeze::Rotation);
			bodies.push_back(&body);
		}
		for (int i = 0; i < triggers; ++i)
		{
			SceneObject &object = SceneObject::Make(*peer, "Area");
			object.SetPosition(walkers.Place());
			object.Add<SphereCollider>().SetRadius(8);
			object.Get<SphereCollider>()->SetTrigger(true);
			areas.push_back(&object.Add<Counting>());
		}
		peer.Frames(3, StepTime);
	}
	void Step()
	{
		walkers.Walk();
		for (std::size_t i = 0; i < bodies.size(); ++i)
			if (areFree)
				bodies[i]->SetVelocity(walkers.ways[i] * Speed + Up * bodies[i]->Velocity().y);
			else
				bodies[i]->SetPosition(walkers.places[i]);
		peer.Frame(StepTime);
	}
	int Inside() const
	{
		int sum = 0;
		for (const Counting *area : areas)
			sum += area->inside;
		return sum;
	}
	Walkers walkers;
	bool areFree;
	TestPeer peer;
	std::vector<RigidBody *> bodies;
	std::vector<Counting *> areas;
};

struct BareScene
{
	BareScene(int characters, int triggers, bool areFree) : walkers(characters), areFree(areFree), sphere(8.0f)
	{
		enum Group
		{
			Ground = 1,
			Character = 2,
			Trigger = 4,
		};
		pairs = std::make_unique<btGhostPairCallback>();
		bare.broadphase.getOverlappingPairCache()->setInternalGhostPairCallback(pairs.get());
		bare.AddGround(MakeHills(walkers.size), Zero, Ground, areFree ? Character | Trigger : Trigger);
		for (const Vector3 &place : walkers.places)
			bodies.push_back(&bare.AddCapsule(place + Up * 0.1f, areFree, Character,
											  areFree ? Ground | Character | Trigger : Trigger));
		for (int i = 0; i < triggers; ++i)
		{
			areas.push_back(std::make_unique<btPairCachingGhostObject>());
			areas.back()->setCollisionShape(&sphere);
			areas.back()->setCollisionFlags(btCollisionObject::CF_NO_CONTACT_RESPONSE);
			areas.back()->setWorldTransform(BarePhysics::PlaceOf(walkers.Place() - Up));
			bare.world.addCollisionObject(areas.back().get(), Trigger, Ground | Character | Trigger);
		}
	}
	~BareScene()
	{
		for (const auto &area : areas)
			bare.world.removeCollisionObject(area.get());
	}

	void Step()
	{
		walkers.Walk();
		for (std::size_t i = 0; i < bodies.size(); ++i)
			if (areFree)
				BarePhysics::Push(*bodies[i], walkers.ways[i] * Speed);
			else
				BarePhysics::Put(*bodies[i], walkers.places[i]);
		bare.Step();
		// Which of those whose boxes overlap are really inside.
		inside = 0;
		for (const auto &area : areas)
		{
			btBroadphasePairArray &found = area->getOverlappingPairCache()->getOverlappingPairArray();
			for (int i = 0; i < found.size(); ++i)
			{
				const btBroadphasePair *pair =
					bare.broadphase.getOverlappingPairCache()->findPair(found[i].m_pProxy0, found[i].m_pProxy1);
				if (!pair || !pair->m_algorithm)
					continue;
				manifolds.resize(0);
				pair->m_algorithm->getAllContactManifolds(manifolds);
				for (int k = 0; k < manifolds.size(); ++k)
					if (manifolds[k]->getNumContacts() > 0)
					{
						++inside;
						break;
					}
			}
		}
	}

	Walkers walkers;
	bool areFree;
	std::unique_ptr<btGhostPairCallback> pairs; // outlives the world
	BarePhysics bare;
	btSphereShape sphere;
	std::vector<btRigidBody *> bodies;
	std::vector<std::unique_ptr<btPairCachingGhostObject>> areas;
	btManifoldArray manifolds;
	int inside = 0;
};

void CompareSteps(Figures &figures)
{
	EngineScene engine(5000, 200, false);
	BareScene bare(5000, 200, false);
	figures.Compare(
		"5,000 characters and 200 triggers, against Bullet", 1.5, [&] { engine.Step(); }, [&] { bare.Step(); }, 60);
	if (std::abs(engine.Inside() - bare.inside) > 60)
		std::printf("The two disagree on who is inside: %d and %d\n", engine.Inside(), bare.inside);

	// A second's worth, among them. The same places and ways for both.
	PhysicsWorld &world = engine.peer->Get<PhysicsWorld>();
	std::vector<Vector3> from, way;
	Random random(3);
	for (int i = 0; i < 2000; ++i)
	{
		from.push_back(engine.walkers.Place() + Up * 1.5f);
		const Vector2 flat = random.OnCircle();
		way.push_back({flat.x, -0.05f, flat.y});
	}
	std::vector<Hit> hits(512);
	std::size_t found = 0, foundBare = 0;
	figures.Compare(
		"2,000 rays of 30 m, against Bullet", 1.5,
		[&]
		{
			found = 0;
			for (std::size_t i = 0; i < from.size(); ++i)
				found += world.Ray(from[i], way[i], 30, AllLayers, Triggers::Ignore).has_value();
		},
		[&]
		{
			foundBare = 0;
			for (std::size_t i = 0; i < from.size(); ++i)
			{
				const Vector3 end = from[i] + Normalized(way[i]) * 30.0f;
				const btVector3 a(from[i].x, from[i].y, from[i].z), b(end.x, end.y, end.z);
				btCollisionWorld::ClosestRayResultCallback result(a, b);
				result.m_collisionFilterGroup = 4; // as the triggers
				result.m_collisionFilterMask = 3;
				bare.bare.world.rayTest(a, b, result);
				foundBare += result.hasHit();
			}
		});
	if (found + 20 < foundBare || foundBare + 20 < found)
		std::printf("The two disagree on rays: %zu and %zu\n", found, foundBare);

	struct Collect final : btCollisionWorld::ContactResultCallback
	{
		std::vector<const btCollisionObject *> objects;
		btScalar addSingleResult(btManifoldPoint &point, const btCollisionObjectWrapper *, int, int,
								 const btCollisionObjectWrapper *other, int, int) override
		{
			if (point.getDistance() <= 0 && (objects.empty() || objects.back() != other->getCollisionObject()))
				objects.push_back(other->getCollisionObject());
			return 0;
		}
	};
	btSphereShape reach(10);
	btCollisionObject probe;
	probe.setCollisionShape(&reach);
	figures.Compare(
		"2,000 overlaps of 10 m, against Bullet", 1.5,
		[&]
		{
			found = 0;
			for (const Vector3 &place : from)
				found += static_cast<std::size_t>(world.OverlapSphere(place, 10, hits, AllLayers, Triggers::Ignore));
		},
		[&]
		{
			foundBare = 0;
			for (const Vector3 &place : from)
			{
				probe.setWorldTransform(btTransform(btQuaternion::getIdentity(), {place.x, place.y, place.z}));
				Collect result;
				result.m_collisionFilterGroup = 4; // as the triggers
				result.m_collisionFilterMask = 3;
				bare.bare.world.contactTest(&probe, result);
				foundBare += result.objects.size();
			}
		},
		5);
	if (found + found / 20 < foundBare || foundBare + foundBare / 20 < found)
		std::printf("The two disagree on overlaps: %zu and %zu\n", found, foundBare);
}

void CompareFree(Figures &figures)
{
	EngineScene engine(1000, 0, true);
	BareScene bare(1000, 0, true);
	figures.Compare(
		"1,000 characters moved by forces, against Bullet", 1.5, [&] { engine.Step(); }, [&] { bare.Step(); }, 60);
}

void CompareSizes(Figures &figures)
{
	EngineScene twice(10000, 400, false), once(5000, 200, false);
	figures.Compare(
		"twice the characters, against once", 2.2, [&] { twice.Step(); }, [&] { once.Step(); }, 60);
}

void CompareAgents(Figures &figures)
{
	constexpr int count = 1000;
	Walkers walkers(count);
	TestPeer peer;
	SceneObject::Make(*peer, "Hills").Add<MeshCollider>().SetMesh(MakeHills(walkers.size));
	Navigation &navigation = peer->Get<Navigation>();
	navigation.Build();
	std::vector<NavigationAgent *> agents;
	for (const Vector3 &place : walkers.places)
	{
		SceneObject &object = SceneObject::Make(*peer, "Agent");
		object.SetPosition(place);
		agents.push_back(&object.Add<NavigationAgent>());
	}

	const NavigationMesh &mesh = *navigation.GetInner().mesh;
	BareCrowd bare(mesh, count, 2.0f, 3.5f);
	for (const Vector3 &place : walkers.places)
		bare.Add(place);

	// Across the whole place, so that all are on their way while it is measured.
	for (std::size_t i = 0; i < agents.size(); ++i)
	{
		const Vector3 middle(walkers.size * 0.5f, 0, walkers.size * 0.5f);
		Vector3 goal = middle * 2.0f - walkers.places[i];
		goal.y = Height(goal.x, goal.z);
		agents[i]->SetDestination(goal);
		bare.Send(i, goal);
	}
	peer.Frames(60, StepTime);
	for (int i = 0; i < 60; ++i)
		bare.crowd->update(StepTime, nullptr);
	figures.Compare(
		"1,000 agents on their way, against Detour", 1.5, [&] { peer.Frame(StepTime); },
		[&] { bare.crowd->update(StepTime, nullptr); }, 100);
	int walking = 0, walkingBare = 0;
	for (std::size_t i = 0; i < agents.size(); ++i)
	{
		walking += glm::length(agents[i]->Velocity()) > 1.0f;
		const float *speed = bare.crowd->getAgent(static_cast<int>(i))->vel;
		walkingBare += std::hypot(speed[0], speed[2]) > 1.0f;
	}
	if (walking < count * 9 / 10)
		std::printf("Only %d agents walk, and %d of the bare library\n", walking, walkingBare);
}

}

int main()
{
	RegisterPhysics();
	Figures figures;
	CompareSteps(figures);
	CompareFree(figures);
	CompareSizes(figures);
	CompareAgents(figures);
	return figures.Status();
}
