// Compares the engine with bare Bullet and Detour on the same scene: a terrain mesh, moving characters and trigger
// volumes. Each result is a ratio of times.

#include <cmath>
#include <memory>
#include <vector>

#include <BulletCollision/CollisionDispatch/btGhostObject.h>
#include <glm/geometric.hpp>

#include "benches/BarePhysics.h"
#include "benches/BenchReport.h"
#include "engine/core/object/Describe.h"
#include "engine/physics/RegisterPhysics.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/TriggerListener.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/physics/dynamics3d/RigidBody.h"
#include "engine/physics/navigation/NavigationImpl.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

constexpr float walkingSpeed = 4.0f;
constexpr float density = 0.02f; // characters per square metre: a crowded town

// The characters' positions and directions, seeded identically for both sides.
struct Population
{
	// The side of the square follows from the count, so the crowd is equally dense at every size:
	// 5,000 / 0.02 is 250,000 square metres, a side of 500 m.
	explicit Population(int count) : size(std::sqrt(static_cast<float>(count) / density)), random(7)
	{
		for (int i = 0; i < count; ++i)
		{
			positions.push_back(RandomPosition());
			const Vector2 direction = random.OnCircle();
			directions.push_back({direction.x, 0.0f, direction.y});
		}
	}
	// Each call advances the generator. Both scenes place the characters first and the triggers
	// after them, with the same number of calls, so their places agree.
	Vector3 RandomPosition()
	{
		// Separate declarators fix the order of the draws, x before z. As two arguments of one
		// call they could be drawn in either order.
		const float x = random.Range(0.0f, size), z = random.Range(0.0f, size);
		return {x, TerrainHeight(x, z), z};
	}
	void Walk()
	{
		// A step that would leave the square only turns the character round, and it stands still
		// for that step. Positions therefore stay between 0 and size on both axes.
		for (std::size_t i = 0; i < positions.size(); ++i)
		{
			Vector3 next = positions[i] + directions[i] * (walkingSpeed * StepTime);
			if (next.x < 0 || next.z < 0 || next.x > size || next.z > size)
				directions[i] = -directions[i];
			else
				positions[i] = {next.x, TerrainHeight(next.x, next.z), next.z};
		}
	}
	float size;
	Random random;
	std::vector<Vector3> positions, directions;
};

class OverlapCounter : public Component, public TriggerListener
{
public:
	static void Describe(ClassInfo<OverlapCounter> &c) { c.Base<Component>(); }
	void OnTriggerEnter(const TriggerEvent &) override { ++inside; }
	void OnTriggerExit(const TriggerEvent &) override { --inside; }
	// Enters minus exits, so the count holds only while each enter is matched by one exit.
	int inside = 0;
};

struct EngineScene
{
	EngineScene(int characters, int triggers, bool areDynamic) : population(characters), areDynamic(areDynamic)
	{
		SceneObject::Make(*peer, "Hills").Add<MeshCollider>().SetMesh(MakeTerrain(population.size));
		for (const Vector3 &position : population.positions)
		{
			SceneObject &object = SceneObject::Make(*peer, "Character");
			object.SetPosition(position + Up * 0.1f);
			object.Add<CapsuleCollider>().SetShape({0, 1, 0}, 0.4f, 2.0f, CapsuleAxis::Y);
			RigidBody &body = object.Add<RigidBody>();
			body.SetKinematic(!areDynamic);
			body.SetFrozen(Freeze::Rotation);
			bodies.push_back(&body);
		}
		for (int i = 0; i < triggers; ++i)
		{
			SceneObject &object = SceneObject::Make(*peer, "Area");
			object.SetPosition(population.RandomPosition());
			object.Add<SphereCollider>().SetRadius(8);
			object.Get<SphereCollider>()->SetTrigger(true);
			areas.push_back(&object.Add<OverlapCounter>());
		}
		// These frames take in the new objects here, so that their first cost stays out of the
		// measured steps.
		peer.Frames(3, StepTime);
	}
	void Step()
	{
		population.Walk();
		// A dynamic body gets a new horizontal velocity but keeps its vertical one, so that it can
		// still fall and follow the slopes. It may drift away from its place in the population,
		// which still decides when it turns. A kinematic body is put exactly on that place.
		for (std::size_t i = 0; i < bodies.size(); ++i)
			if (areDynamic)
				bodies[i]->SetVelocity(population.directions[i] * walkingSpeed + Up * bodies[i]->Velocity().y);
			else
				bodies[i]->SetPosition(population.positions[i]);
		peer.Frame(StepTime);
	}
	int Inside() const
	{
		int sum = 0;
		for (const OverlapCounter *area : areas)
			sum += area->inside;
		return sum;
	}
	Population population;
	bool areDynamic;
	TestPeer peer;
	// bodies[i] follows entry i of the population, so this order must not change.
	std::vector<RigidBody *> bodies;
	std::vector<OverlapCounter *> areas;
};

struct BareScene
{
	BareScene(int characters, int triggers, bool areDynamic)
		: population(characters), areDynamic(areDynamic), sphere(8.0f)
	{
		// One bit per group, to be combined in masks. Bullet pairs two objects only if the mask of
		// each contains the group of the other. In the kinematic scene ground and characters
		// accept only Trigger, so they never pair among themselves.
		enum Group
		{
			Ground = 1,
			Character = 2,
			Trigger = 4,
		};
		pairs = std::make_unique<btGhostPairCallback>();
		// Without this callback Bullet does not fill the pair lists of ghost objects, and Step
		// would count nothing. It must be set before the areas are added.
		bare.broadphase.getOverlappingPairCache()->setInternalGhostPairCallback(pairs.get());
		bare.AddGround(MakeTerrain(population.size), Zero, Ground, areDynamic ? Character | Trigger : Trigger);
		for (const Vector3 &position : population.positions)
			bodies.push_back(&bare.AddCapsule(position + Up * 0.1f, areDynamic, Character,
											  areDynamic ? Ground | Character | Trigger : Trigger));
		for (int i = 0; i < triggers; ++i)
		{
			areas.push_back(std::make_unique<btPairCachingGhostObject>());
			areas.back()->setCollisionShape(&sphere);
			// Contacts are still computed for the count, but they push nothing.
			areas.back()->setCollisionFlags(btCollisionObject::CF_NO_CONTACT_RESPONSE);
			areas.back()->setWorldTransform(BarePhysics::TransformAt(population.RandomPosition() - Up));
			bare.world.addCollisionObject(areas.back().get(), Trigger, Ground | Character | Trigger);
		}
	}
	// The members are destroyed in reverse order, the areas before the world. The world would
	// otherwise be left with pointers to destroyed objects.
	~BareScene()
	{
		for (const auto &area : areas)
			bare.world.removeCollisionObject(area.get());
	}

	void Step()
	{
		population.Walk();
		for (std::size_t i = 0; i < bodies.size(); ++i)
			if (areDynamic)
				BarePhysics::SetHorizontalVelocity(*bodies[i], population.directions[i] * walkingSpeed);
			else
				BarePhysics::MoveKinematic(*bodies[i], population.positions[i]);
		bare.Step();
		// Count the broadphase pairs that have narrow phase contacts.
		inside = 0;
		for (const auto &area : areas)
		{
			btBroadphasePairArray &found = area->getOverlappingPairCache()->getOverlappingPairArray();
			for (int i = 0; i < found.size(); ++i)
			{
				// The pair list of a ghost says only that bounding boxes overlap. The contacts
				// hang on the world's own entry for the same two proxies, so that one is looked
				// up.
				const btBroadphasePair *pair =
					bare.broadphase.getOverlappingPairCache()->findPair(found[i].m_pProxy0, found[i].m_pProxy1);
				if (!pair || !pair->m_algorithm)
					continue;
				// The algorithm appends to the array, so it is emptied for each pair. Resizing to
				// 0 keeps the memory for the next one.
				manifolds.resize(0);
				pair->m_algorithm->getAllContactManifolds(manifolds);
				// A pair can have several manifolds. The first with a contact settles it, so that
				// the pair counts once.
				for (int k = 0; k < manifolds.size(); ++k)
					if (manifolds[k]->getNumContacts() > 0)
					{
						++inside;
						break;
					}
			}
		}
	}

	Population population;
	bool areDynamic;
	std::unique_ptr<btGhostPairCallback> pairs; // outlives the world
	BarePhysics bare;
	btSphereShape sphere;
	std::vector<btRigidBody *> bodies;
	std::vector<std::unique_ptr<btPairCachingGhostObject>> areas;
	btManifoldArray manifolds;
	int inside = 0;
};

void CompareSteps(BenchReport &report)
{
	EngineScene engine(5000, 200, false);
	BareScene bare(5000, 200, false);
	// Triggers and overlaps bypass Bullet's narrow phase. Their limits notice if that gain is lost.
	report.Compare(
		"5,000 kinematic characters and 200 triggers, against Bullet", 0.1, [&] { engine.Step(); },
		[&] { bare.Step(); }, 60);
	// The two sides may differ a little at the edges of the areas, so up to 60 overlaps of
	// difference pass. A larger one is only printed and does not change the report.
	if (std::abs(engine.Inside() - bare.inside) > 60)
		std::printf("Engine and Bullet disagree on trigger overlaps: %d and %d\n", engine.Inside(), bare.inside);

	// About one second's worth of queries, with the same origins and directions for both sides.
	PhysicsWorld &world = engine.peer->Get<PhysicsWorld>();
	std::vector<Vector3> from, direction;
	Random random(3);
	for (int i = 0; i < 2000; ++i)
	{
		from.push_back(engine.population.RandomPosition() + Up * 1.5f);
		const Vector2 flat = random.OnCircle();
		// The rays sink slightly. For a flat part of length 1 the drop over 30 m is about 1.498 m,
		// so on level ground a ray from 1.5 m ends just above it, and slopes and characters decide
		// the hits.
		direction.push_back({flat.x, -0.05f, flat.y});
	}
	std::vector<QueryHit> hits(512);
	std::size_t found = 0, foundBare = 0;
	report.Compare(
		"2,000 raycasts of 30 m, against Bullet", 1.5,
		[&]
		{
			// Reset in each run, so that the check below sees the hits of one run and not their
			// sum.
			found = 0;
			for (std::size_t i = 0; i < from.size(); ++i)
				found += world.Raycast(from[i], direction[i], 30, AllLayers, Triggers::Ignore).has_value();
		},
		[&]
		{
			foundBare = 0;
			for (std::size_t i = 0; i < from.size(); ++i)
			{
				// The direction is a little longer than 1 because of its slope. Unnormalized, it
				// would give a ray of about 30.04 m.
				const Vector3 end = from[i] + Normalized(direction[i]) * 30.0f;
				const btVector3 a(from[i].x, from[i].y, from[i].z), b(end.x, end.y, end.z);
				btCollisionWorld::ClosestRayResultCallback result(a, b);
				result.m_collisionFilterGroup = 4; // the Trigger group
				// Ground | Character, which leaves out the areas as Triggers::Ignore does. The
				// group above matters too: ground and characters accept only Trigger here, so a
				// ray with Bullet's default group would hit nothing.
				result.m_collisionFilterMask = 3;
				bare.bare.world.rayTest(a, b, result);
				foundBare += result.hasHit();
			}
		});
	// Written as sums because the counts are unsigned and a negative difference would wrap round.
	if (found + 20 < foundBare || foundBare + 20 < found)
		std::printf("Engine and Bullet disagree on raycast hits: %zu and %zu\n", found, foundBare);

	struct OverlapCollector final : btCollisionWorld::ContactResultCallback
	{
		std::vector<const btCollisionObject *> objects;
		btScalar addSingleResult(btManifoldPoint &point, const btCollisionObjectWrapper *, int, int,
								 const btCollisionObjectWrapper *other, int, int) override
		{
			// Bullet reports single contact points, often several for one object, but finishes one
			// object before the next. Comparing with the last entry is therefore enough to count
			// each object once. Points at a positive distance do not touch.
			if (point.getDistance() <= 0 && (objects.empty() || objects.back() != other->getCollisionObject()))
				objects.push_back(other->getCollisionObject());
			return 0;
		}
	};
	btSphereShape querySphere(10);
	// The probe is never added to the world. It is only moved from query to query.
	btCollisionObject probe;
	probe.setCollisionShape(&querySphere);
	report.Compare(
		"2,000 sphere overlaps of 10 m, against Bullet", 0.15,
		[&]
		{
			found = 0;
			for (const Vector3 &position : from)
				found += static_cast<std::size_t>(world.OverlapSphere(position, 10, hits, AllLayers, Triggers::Ignore));
		},
		[&]
		{
			foundBare = 0;
			for (const Vector3 &position : from)
			{
				probe.setWorldTransform(btTransform(btQuaternion::getIdentity(), {position.x, position.y, position.z}));
				OverlapCollector result;
				result.m_collisionFilterGroup = 4; // the Trigger group
				result.m_collisionFilterMask = 3;
				bare.bare.world.contactTest(&probe, result);
				foundBare += result.objects.size();
			}
		},
		5);
	// Allows 5 percent of the smaller count: with 10,000 on one side, up to 10,500 on the other.
	if (found + found / 20 < foundBare || foundBare + foundBare / 20 < found)
		std::printf("Engine and Bullet disagree on sphere overlaps: %zu and %zu\n", found, foundBare);
}

// Without triggers, but with characters that collide with the ground and each other, so the time
// goes into contacts and their solution.
void CompareDynamic(BenchReport &report)
{
	EngineScene engine(1000, 0, true);
	BareScene bare(1000, 0, true);
	report.Compare(
		"1,000 dynamic characters, against Bullet", 1.5, [&] { engine.Step(); }, [&] { bare.Step(); }, 60);
}

void CompareScaling(BenchReport &report)
{
	// Both sides are the engine. The density is equal, so a character has as many neighbours in
	// either scene, and a cost that grows linearly gives a ratio near 2.
	EngineScene twice(10000, 400, false), once(5000, 200, false);
	report.Compare(
		"10,000 characters, against 5,000", 2.2, [&] { twice.Step(); }, [&] { once.Step(); }, 60);
}

void CompareAgents(BenchReport &report)
{
	constexpr int count = 1000;
	Population population(count);
	TestPeer peer;
	SceneObject::Make(*peer, "Hills").Add<MeshCollider>().SetMesh(MakeTerrain(population.size));
	Navigation &navigation = peer->Get<Navigation>();
	navigation.Build();
	std::vector<NavigationAgent *> agents;
	for (const Vector3 &position : population.positions)
	{
		SceneObject &object = SceneObject::Make(*peer, "Agent");
		object.SetPosition(position);
		agents.push_back(&object.Add<NavigationAgent>());
	}

	// Both crowds walk on this one mesh. It belongs to the engine's side, so peer must outlive the
	// bare crowd.
	const NavigationMesh &mesh = *navigation.GetImpl().mesh;
	BareCrowd bare(mesh, count, 2.0f, 3.5f);
	for (const Vector3 &position : population.positions)
		bare.Add(position);

	// Send each agent to the opposite side, so that all keep moving during the measurement.
	for (std::size_t i = 0; i < agents.size(); ++i)
	{
		const Vector3 middle(population.size * 0.5f, 0, population.size * 0.5f);
		// Mirrors the position through the middle. With a side of 223.6 m, x = 50 and z = 200
		// become 173.6 and 23.6. The mirrored height means nothing and is replaced.
		Vector3 goal = middle * 2.0f - population.positions[i];
		goal.y = TerrainHeight(goal.x, goal.z);
		agents[i]->SetDestination(goal);
		bare.SetTarget(i, goal);
	}
	// Both crowds get 60 updates to find their paths and pick up speed before the clock starts.
	peer.Frames(60, StepTime);
	for (int i = 0; i < 60; ++i)
		bare.crowd->update(StepTime, nullptr);
	report.CompareMedians(
		"1,000 moving agents, worker included, against Detour", 1.5,
		[&]
		{
			// The crowd job runs on a worker, which the CPU time of this thread would miss. The
			// wait must come before the second reading, or part of the job would fall outside the
			// sample. Bare Detour runs on this thread alone.
			const double before = ProcessCpuTime();
			peer.Frame(StepTime);
			navigation.GetImpl().crowdJob.Wait();
			return ProcessCpuTime() - before;
		},
		[&] { return MeasureThreadCpu([&] { bare.crowd->update(StepTime, nullptr); }); }, 100);
	int walking = 0, walkingBare = 0;
	for (std::size_t i = 0; i < agents.size(); ++i)
	{
		walking += glm::length(agents[i]->Velocity()) > 1.0f;
		const float *speed = bare.crowd->getAgent(static_cast<int>(i))->vel;
		walkingBare += std::hypot(speed[0], speed[2]) > 1.0f;
	}
	// Agents that stand still would make the measurement meaningless, so fewer than 900 of 1,000
	// above 1 m/s are reported.
	if (walking < count * 9 / 10)
		std::printf("Only %d agents are moving, and %d in bare Detour\n", walking, walkingBare);
}

}

int main()
{
	RegisterPhysics();
	BenchReport report;
	CompareSteps(report);
	CompareDynamic(report);
	CompareScaling(report);
	CompareAgents(report);
	return report.Status();
}
