// Melee sweeps and missiles compared with bare Bullet, and the timed ticks of idle characters compared with busy ones.

#include <algorithm>
#include <string>
#include <vector>

#include "apps/all_classes/AllClasses.h"
#include "benches/BarePhysics.h"
#include "benches/BenchReport.h"
#include "core/rules/DamageInfo.h"
#include "core/scene/PoolSystem.h"
#include "engine/core/text/Log.h"
#include "entity/character/CharacterRecoveryComponent.h"
#include "entity/character/CharacterSkillAndBuffComponent.h"
#include "entity/combat/MissileDamageEntity.h"
#include "tests/support/CombatWorld.h"

using namespace Talvaro;

namespace
{

constexpr int figureCount = 200, missileCount = 2000, buffCount = 10;
// Each group is a single bit. Bullet lets two objects meet only if each one's mask contains the
// other's group, so figures and ground accept the probes but not one another.
constexpr int groundGroup = 1, figureGroup = 2, probeGroup = 4; // Bullet's collision filter groups

CombatWorld::Settings ArenaWithoutClients()
{
	// The dummies have enough health to survive the thousands of hits of 10 damage that the sweeps
	// deal.
	TestPeer::Files files = {
		// The rates of the game. The default ones would starve the characters within seconds.
		{"Rule.json",
		 R"({"class": "DefaultGameplayRule", "foodDecreasePerSeconds": 0.0005, "waterDecreasePerSeconds": 0.001})"},
		{"Dummy.json", R"({"class": "MonsterCharacter", "stats": {"baseStats": {"hp": 10000000}}})"},
		{"TargetEntity.json", R"({"CapsuleCollider": {"center": [0, 1, 0], "radius": 0.4, "height": 2},
			"RigidBody": {"isKinematic": true}, "MonsterCharacterEntity": {"monsterCharacter": "Dummy", "isTower": true},
			"children": {"Model": "TimedModel"}})"},
		{"Shot.json", R"({"MissileDamageEntity": {}})"},
	};
	// The long durations and cooldowns keep the timers of the busy characters running while
	// MeasureTicks ticks them.
	for (int i = 0; i < buffCount; ++i)
		files.push_back({"Blessing" + std::to_string(i) + ".json", R"({"class": "Skill", "skillBuffType": "BuffToUser",
			"coolDownDuration": 1000, "buff": {"duration": 1000, "recoveryHp": 1000, "increaseStats": {"baseStats": {"hp": 1}}}})"});
	return {.files = std::move(files), .isServerOnly = true};
}

DamageAmounts TenDamage()
{
	// Looks up the element in the current game instance, so callers create their CombatWorld
	// first.
	DamageAmounts amounts;
	amounts[GameInstance::Singleton()->DefaultDamageElement()] = {10.0f, 10.0f};
	return amounts;
}

// A sphere overlap whose results are sorted by the distance to each body.
struct BareOverlap : btCollisionWorld::ContactResultCallback
{
	void Run(BarePhysics &bare, const btVector3 &center, float radius)
	{
		// The probe is never added to the world; it exists only for this query. The missing
		// broadphase handle is how addSingleResult tells it from a figure.
		btSphereShape sphere(radius);
		btCollisionObject probe;
		probe.setCollisionShape(&sphere);
		probe.setWorldTransform(btTransform(btQuaternion::getIdentity(), center));
		// With the callback's default group the figures' masks would reject the probe, and nothing
		// would be found.
		m_collisionFilterGroup = probeGroup;
		m_collisionFilterMask = figureGroup;
		origin = center;
		// The same object serves for many sweeps, and clearing keeps the memory of the vector.
		hits.clear();
		bare.world.contactTest(&probe, *this);
		std::ranges::sort(hits);
	}
	btScalar addSingleResult(btManifoldPoint &, const btCollisionObjectWrapper *a, int, int,
							 const btCollisionObjectWrapper *b, int, int) override
	{
		// Bullet may pass the probe as either of the two objects.
		const btCollisionObject *body = (a->getCollisionObject()->getBroadphaseHandle() ? a : b)->getCollisionObject();
		// The squared distance gives the same order without a square root. Bullet calls this for
		// each contact point, so a body with several would be listed several times.
		hits.emplace_back(body->getWorldTransform().getOrigin().distance2(origin), body);
		return 0;
	}

	btVector3 origin;
	std::vector<std::pair<float, const btCollisionObject *>> hits;
};

// Our side includes the damage to every figure that is hit.
void MeasureSweeps(BenchReport &report)
{
	CombatWorld world(ArenaWithoutClients());
	BarePhysics bare;
	std::vector<BaseMonsterCharacterEntity *> figures;
	for (int i = 0; i < figureCount; ++i)
	{
		// A grid of 20 by 10 figures around the hero, one unit apart. The corners, at (9.5, 4.5),
		// are about 10.5 away, so a reach of 12 covers all 200 and a reach of 2.2 just the middle.
		const Vector3 position(static_cast<float>(i % 20) - 9.5f, 0.0f, static_cast<float>(i / 20) - 4.5f);
		figures.push_back(&world.AddMonster("TargetEntity", position));
		bare.AddCapsule(position, false, figureGroup, probeGroup);
	}
	auto &hero = world.AddHero(world.Host());
	world.Run(0.1f);
	bare.Step();

	const DamageAmounts amounts = TenDamage();
	BareOverlap overlap;
	const auto compare = [&](const char *name, const DamageInfo &info)
	{
		constexpr int sweeps = 50;
		report.CompareMedians(
			name, 2.0,
			[&]
			{
				// The game's own frame runs outside the measured part, which contains just the 50
				// sweeps.
				world.Run(StepTime, StepTime);
				return MeasureThreadCpu(
					[&]
					{
						for (int i = 0; i < sweeps; ++i)
							hero.LaunchDamageEntity(info, false, nullptr, amounts, nullptr, 0, Forward, Zero);
					});
			},
			[&]
			{
				return MeasureThreadCpu(
					[&]
					{
						// The bare side collects the full sphere and ignores the angle of the
						// sweep.
						for (int i = 0; i < sweeps; ++i)
							overlap.Run(bare, {0, 1, 0}, info.hitDistance);
					});
			});
		// The hits are those of the last overlap alone, because each one clears the list.
		std::printf("  %zu figures in reach, %td hurt\n", overlap.hits.size(),
					std::ranges::count_if(figures, [](const auto *figure) { return figure->HpRate() < 1.0f; }));
	};
	compare("greatsword sweep among 200 figures to bare Bullet", {.hitDistance = 2.2f, .hitFov = 120.0f});
	compare("the same with all 200 in reach", {.hitDistance = 12.0f, .hitFov = 120.0f});
}

// Our side is the server's whole frame, one for each physics step.
void MeasureMissiles(BenchReport &report)
{
	constexpr float speed = 24.0f, size = 200.0f;
	constexpr int steps = 10;
	CombatWorld world(ArenaWithoutClients());
	Application &app = world.Host().App();
	BarePhysics bare;
	const auto terrain = MakeTerrain(size);
	const Vector3 origin(0.0f, 20.0f, 0.0f); // above the arena's floor
	SceneObject &ground = SceneObject::Make(app, "Terrain");
	ground.SetPosition(origin);
	ground.Add<MeshCollider>().SetMesh(terrain);
	bare.AddGround(terrain, origin, groundGroup, probeGroup);
	const auto randomPosition = [&](float height)
	{
		// Keeps 10 units away from the edges of the terrain, then adds the height to that of the
		// ground at this point.
		const float x = app.random.Range(10.0f, size - 10.0f), z = app.random.Range(10.0f, size - 10.0f);
		return origin + Vector3(x, TerrainHeight(x, z) + height, z);
	};
	for (int i = 0; i < figureCount; ++i)
	{
		const Vector3 position = randomPosition(0.0f);
		world.AddMonster("TargetEntity", position);
		bare.AddCapsule(position, false, figureGroup, probeGroup);
	}

	world.Run(1.0f); // the session resets the pools when it spawns its world

	// They fly just above the figures' heads, so that nearly all stay in flight for a trial.
	struct Flight
	{
		// One entry holds the state of both sides, so a missile and its bare counterpart share
		// start and direction.
		Vector3 start;
		Quaternion rotation;
		Ref<MissileDamageEntity> missile;
		btTransform bare;
	};
	std::vector<Flight> flights;
	btSphereShape sphere(0.1f);
	auto *prefab = app.content.Template("Shot")->Get<PoolDescriptor>();
	for (int i = 0; i < missileCount; ++i)
	{
		const Vector3 start = randomPosition(3.0f);
		// Only the yaw is random, so the missiles fly level. The missile stays null until the
		// first trial launches it.
		flights.push_back({start, FromEuler({0.0f, app.random.Range(0.0f, 360.0f), 0.0f}), nullptr, {}});
	}

	const DamageAmounts amounts = TenDamage();
	report.CompareMedians(
		"2,000 missiles in flight to their sweeps in bare Bullet", 2.0,
		[&]
		{
			// Returns the missiles of the previous trial first, so that the pool can hand them out
			// again instead of creating 2,000 more. In the first trial there are none.
			for (const Flight &flight : flights)
				if (flight.missile)
					flight.missile->PushBack();
			for (Flight &flight : flights)
			{
				flight.missile = PoolSystem::GetInstance<MissileDamageEntity>(prefab, flight.start, flight.rotation);
				flight.missile->Setup({nullptr, nullptr, amounts, nullptr, 0}, 40.0f, speed, nullptr);
			}
			// One untimed step after the launch keeps the setup out of the ten measured steps.
			world.Run(StepTime, StepTime);
			return MeasureThreadCpu([&] { world.Run(StepTime * steps, StepTime); });
		},
		[&]
		{
			bare.Step();
			// Every trial starts from the same positions, as the sweeps below move the transforms
			// on.
			for (Flight &flight : flights)
				flight.bare =
					btTransform(btQuaternion::getIdentity(), {flight.start.x, flight.start.y, flight.start.z});
			return MeasureThreadCpu(
				[&]
				{
					// Goes through all flights before any takes its next step, like the frames of
					// the game: sweep 2,001 is the second step of flight 1.
					for (int i = 0; i < steps * static_cast<int>(flights.size()); ++i)
					{
						Flight &flight = flights[static_cast<std::size_t>(i) % flights.size()];
						const Vector3 move = flight.rotation * Forward * (speed * StepTime);
						btTransform to = flight.bare;
						to.getOrigin() += btVector3(move.x, move.y, move.z);
						btCollisionWorld::ClosestConvexResultCallback hit(flight.bare.getOrigin(), to.getOrigin());
						hit.m_collisionFilterGroup = probeGroup;
						hit.m_collisionFilterMask = groundGroup | figureGroup;
						bare.world.convexSweepTest(&sphere, flight.bare, to, hit);
						// Advances even after a hit, so the number of sweeps stays the same in
						// every trial.
						flight.bare = to;
					}
				});
		});
	std::printf("  %td still in flight\n",
				std::ranges::count_if(flights, [](const Flight &flight) { return flight.missile->IsFlying(); }));
}

// One second of play: two skill-and-buff ticks and one recovery tick.
void MeasureTicks(BenchReport &report)
{
	CombatWorld world(ArenaWithoutClients());
	auto &owner = world.Join(); // changes to the lists are encoded for their player
	std::vector<IGameEntityComponent *> idle, busy;
	// The first 200 characters stay idle; the other 200 get ten buffs and ten cooldowns each.
	for (int i = 0; i < 2 * figureCount; ++i)
	{
		auto &hero = world.AddHero(owner, {static_cast<float>(i % 20) * 2, 0, static_cast<float>(i / 20) * 2});
		const bool isBusy = i >= figureCount;
		for (int skill = 0; isBusy && skill < buffCount; ++skill)
		{
			const int dataId = IdOf("Blessing" + std::to_string(skill));
			hero.ApplyBuff(dataId, BuffType::SkillBuff, 1, &hero);
			const auto usage = CharacterSkillUsage::Create(SkillUsageType::Skill, dataId);
			usage->Use(hero, 1);
			hero.SkillUsages().Add(usage);
		}
		// Two components per character make 400 ticks in each list. They are disabled so that
		// world.Run does not update them as well.
		for (IGameEntityComponent *tick : std::initializer_list<IGameEntityComponent *>{
				 hero.Get<CharacterSkillAndBuffComponent>(), hero.Get<CharacterRecoveryComponent>()})
		{
			tick->SetComponentEnabled(false); // called below instead
			(isBusy ? busy : idle).push_back(tick);
		}
	}
	const auto second = [&](const std::vector<IGameEntityComponent *> &ticks, int frames)
	{
		// One frame of this length is run, untimed, to set the frame time; the updates are then
		// repeated until they add up to one second. Four frames give steps of 0.25.
		const float step = 1.0f / static_cast<float>(frames);
		world.Run(step, step); // sets the frame time
		return MeasureThreadCpu(
			[&]
			{
				for (int frame = 0; frame < frames; ++frame)
					for (IGameEntityComponent *tick : ticks)
						tick->EntityUpdate();
			});
	};
	report.CompareMedians(
		"ticks without buffs and cooldowns to ten of each", 0.1, [&] { return second(idle, 4); },
		[&] { return second(busy, 4); });
	// Summing 15 alternating runs evens out the noise of single ones. At 30 frames a second most
	// updates find no timer due, so this ratio shows the cost of checking; it is printed but not
	// added to the report.
	double idleTime = 0.0, busyTime = 0.0;
	for (int run = 0; run < 15; ++run)
	{
		idleTime += second(idle, 30);
		busyTime += second(busy, 30);
	}
	std::printf("  %.2f with the timer checks of 30 frames a second\n", idleTime / busyTime);
}

}

int main()
{
	SetLogLevel(LogLevel::Error);
	// The arena's JSON names its classes, so they have to be registered before the first
	// CombatWorld.
	RegisterAllClasses();
	BenchReport report;
	MeasureSweeps(report);
	MeasureMissiles(report);
	MeasureTicks(report);
	return report.Status();
}
