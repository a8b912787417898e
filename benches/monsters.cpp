// 100 players among 5,000 monsters on a server. The monsters that players see are compared with the same paths, walked
// by a bare Detour crowd, and the same searches in bare Bullet; those that nobody sees with those that are seen. The
// main thread's share of replication is left out of the cost of a seen monster, and included in that of an unseen one.

#include <functional>
#include <optional>
#include <set>

#include "apps/all_classes/AllClasses.h"
#include "benches/CrowdedWorld.h"
#include "core/actors/MonsterCharacter.h"
#include "engine/core/text/Log.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "world/monsters/BaseMonsterCharacterEntity.h"

using namespace Talvaro;

namespace
{

constexpr int settledValleys = 50, playersInEach = 2, monstersInEach = 50;
constexpr int framesPerTrial = 40;

// Replays what the seen monsters of a world ask for, a frame at a time.
class BareMonsters
{
public:
	explicit BareMonsters(CrowdedWorld &value)
		: world(value),
		  crowd(*world.peer->Get<Navigation>().GetImpl().mesh, settledValleys * (monstersInEach + 4), 1.0f, 1.0f)
	{
		for (BasePlayerCharacterEntity *player : world.peer->scenes.All<BasePlayerCharacterEntity>())
			players.emplace_back(player, &physics.AddCapsule(player->Position(), false, 1, 1));
	}

	// Takes in the monsters that have spawned since the last call. Returns how many are seen.
	int Refresh()
	{
		int count = 0;
		for (BaseMonsterCharacterEntity *entity : world.Monsters())
			if (entity->GetNetworkIdentity().ObserverCount() > 0)
			{
				++count;
				if (known.insert(entity->GetObjectId()).second)
					monsters.push_back({entity, &physics.AddCapsule(entity->Position(), false, 1, 1)});
			}
		return count;
	}

	// Returns the CPU time.
	double Frame()
	{
		const std::vector<Request> requests = CollectRequests();
		const double start = ThreadCpuTime();
		for (const Request &request : requests)
			Replay(request);
		crowd.crowd->update(static_cast<float>(CrowdedWorld::FrameTime), nullptr);
		for (const Monster &monster : monsters)
			if (monster.slot >= 0)
			{
				const float *position = crowd.crowd->getAgent(monster.slot)->npos;
				Move(*monster.body, {position[0], position[1], position[2]});
			}
		physics.broadphase.calculateOverlappingPairs(&physics.dispatcher);
		const double time = ThreadCpuTime() - start;
		for (const auto &[player, body] : players)
			Move(*body, player->Position());
		return time;
	}

	std::size_t paths = 0, searches = 0;

private:
	struct Monster
	{
		Ref<BaseMonsterCharacterEntity> entity;
		btRigidBody *body;
		std::optional<Vector3> destination = {};
		int slot = -1; // in the crowd, while it walks
	};
	struct Request
	{
		enum Kind
		{
			Walk,
			Stop,
			Search,
		} kind;
		Monster *monster;
		Vector3 position;
		float value; // the speed or the range
	};

	std::vector<Request> CollectRequests()
	{
		std::vector<Request> requests;
		std::size_t phase = ++frame;
		for (Monster &monster : monsters)
		{
			if (!monster.entity)
				continue;
			const NavigationAgent &agent = *monster.entity->Get<NavigationAgent>();
			const auto destination = agent.IsStopped() ? std::nullopt : agent.Destination();
			if (std::exchange(monster.destination, destination) != destination)
				requests.push_back(
					{destination ? Request::Walk : Request::Stop, &monster, agent.Position(), agent.speed});
			// An idle hunter searches every six or seven frames; the baseline takes the rarer.
			const MonsterCharacter &data = *monster.entity->monsterCharacter;
			if (data.characteristic == MonsterCharacteristic::Aggressive && !monster.entity->IsDead() &&
				!monster.entity->GetTargetEntity() && ++phase % 7 == 0)
				requests.push_back({Request::Search, &monster, agent.Position(), data.visualRange});
		}
		return requests;
	}

	void Replay(const Request &request)
	{
		Monster &monster = *request.monster;
		if (request.kind == Request::Search)
			Search(request.position, request.value);
		else if (request.kind == Request::Stop)
			crowd.crowd->removeAgent(std::exchange(monster.slot, -1));
		else
		{
			if (monster.slot < 0)
				monster.slot = crowd.crowd->addAgent(&request.position.x, &crowd.settings);
			crowd.crowd->getEditableAgent(monster.slot)->params.maxSpeed = request.value;
			crowd.SetTarget(static_cast<std::size_t>(monster.slot), *monster.destination);
			++paths;
		}
	}

	void Search(Vector3 center, float range)
	{
		struct Counter : btCollisionWorld::ContactResultCallback
		{
			int count = 0;
			btScalar addSingleResult(btManifoldPoint &, const btCollisionObjectWrapper *, int, int,
									 const btCollisionObjectWrapper *, int, int) override
			{
				return static_cast<btScalar>(++count);
			}
		} counter;
		btSphereShape sphere(range);
		btCollisionObject probe;
		probe.setCollisionShape(&sphere);
		probe.setWorldTransform(BarePhysics::TransformAt(center));
		physics.world.contactTest(&probe, counter);
		DoNotOptimize(counter.count);
		++searches;
	}

	void Move(btRigidBody &body, Vector3 position)
	{
		body.setWorldTransform(BarePhysics::TransformAt(position));
		physics.world.updateSingleAabb(&body);
	}

	CrowdedWorld &world;
	BarePhysics physics;
	BareCrowd crowd;
	std::vector<Monster> monsters;
	std::set<ObjectId> known;
	std::vector<std::pair<const BaseGameEntity *, btRigidBody *>> players;
	std::size_t frame = 0;
};

using FrameTimes = CrowdedWorld::FrameTimes;

// The CPU time of all other threads while `work` runs.
template <class Work> double MeasureWorkers(Work &&work)
{
	const double before = ProcessCpuTime() - ThreadCpuTime();
	work();
	return ProcessCpuTime() - ThreadCpuTime() - before;
}

void Advance(CrowdedWorld &world, FrameTimes &sum)
{
	const PeerScope scope(*world.peer);
	world.Frame();
	sum.total += world.frameTimes.total;
	sum.physics += world.frameTimes.physics;
	sum.navigation += world.frameTimes.navigation;
	sum.network += world.frameTimes.network;
}

}

int main()
{
	SetLogLevel(LogLevel::Error);
	RegisterAllClasses();
	// What the seen monsters cost is left of the whole world without its players and without the unseen ones.
	CrowdedWorld playersOnly({settledValleys, playersInEach, 0}), monstersOnly({settledValleys, 0, monstersInEach}),
		whole({settledValleys, playersInEach, monstersInEach});
	const auto monsterCount = static_cast<double>(monstersOnly.Monsters().size());
	BareMonsters bare(whole);

	constexpr int warmUpTrials = 5, trials = 21;
	std::vector<double> seenRatios, unseenRatios;
	for (int trial = -warmUpTrials; trial < trials; ++trial)
	{
		FrameTimes players, unseen, all;
		double bareTime = 0.0, workerTime = 0.0;
		bare.paths = bare.searches = 0;
		const int seenCount = bare.Refresh();
		for (int i = 0; i < framesPerTrial; ++i)
		{
			workerTime -= MeasureWorkers([&] { Advance(playersOnly, players); });
			Advance(monstersOnly, unseen);
			// The crowd's step ends on its worker while the baseline runs.
			workerTime += MeasureWorkers(
				[&]
				{
					Advance(whole, all);
					bareTime += bare.Frame();
				});
		}
		if (trial < 0)
			continue;
		const double unseenShare = 1.0 - seenCount / monsterCount;
		const auto ofSeen = [&](auto part)
		{ return std::invoke(part, all) - std::invoke(part, players) - std::invoke(part, unseen) * unseenShare; };
		const double seenTime = ofSeen(&FrameTimes::total) - ofSeen(&FrameTimes::network) + workerTime;
		seenRatios.push_back(seenTime / bareTime);
		unseenRatios.push_back(unseen.total / monsterCount / (seenTime / seenCount));
		constexpr double toMilliseconds = 1e3 / framesPerTrial;
		if (trial % 5 == 0)
			std::fprintf(stderr,
						 "ms a frame: %d seen %.2f (physics %.2f, navigation %.2f, entities %.2f, workers %.2f; "
						 "replication %.2f more), "
						 "bare %.2f (%zu paths, %zu searches a trial); %.0f unseen %.3f (replication %.3f)\n",
						 seenCount, seenTime * toMilliseconds, ofSeen(&FrameTimes::physics) * toMilliseconds,
						 ofSeen(&FrameTimes::navigation) * toMilliseconds,
						 ofSeen(&FrameTimes::Entities) * toMilliseconds, workerTime * toMilliseconds,
						 ofSeen(&FrameTimes::network) * toMilliseconds, bareTime * toMilliseconds, bare.paths,
						 bare.searches, monsterCount, unseen.total * toMilliseconds, unseen.network * toMilliseconds);
	}

	BenchReport report;
	report.Add("seen monsters to their paths and searches, bare", Median(seenRatios), 2.0);
	report.Add("an unseen monster to a seen one", Median(unseenRatios), 0.05);
	return report.Status();
}
