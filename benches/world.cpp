// One server process with the whole game running: 1,000 players and 5,000 monsters (CrowdedWorld.h).
//
// The run of 30 game minutes uses a tenth of that world. With --full it uses all of it, and takes half an hour;
// --short leaves it out. --crowd only measures the traffic of 1,000 players in one spot, --largest how many players a
// map holds. --profile PLAYERS plays for ever with that many, for profilers, and prints a line each second. --threads
// only plays a small world for a minute, --threads SECONDS the full one, for the sanitizers.

#include <cstdlib>
#include <numeric>

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include "apps/all_classes/AllClasses.h"
#include "benches/CrowdedWorld.h"
#include "engine/core/scene/UpdateScheduler.h"
#include "engine/core/text/Log.h"
#include "engine/physics/navigation/NavigationAgent.h"

using namespace Talvaro;

namespace
{

using FrameTimes = CrowdedWorld::FrameTimes;
constexpr int framesPerSecond = CrowdedWorld::FramesPerSecond;

std::size_t Bytes(std::span<const SentPacket> packets)
{
	return std::accumulate(packets.begin(), packets.end(), std::size_t{0},
						   [](std::size_t sum, const SentPacket &packet) { return sum + packet.size; });
}

// What the frame asks of Bullet. No body is dynamic on a server whose clients move their own characters, so that is a
// tree of the characters' bounds and a ground ray for every third walking monster. The overlap queries of the monsters
// and of blows are left out, which makes the baseline cheaper.
class BareBullet
{
public:
	BareBullet(CrowdedWorld &world, const std::vector<BaseCharacterEntity *> &all) : characters(all.begin(), all.end())
	{
		const auto hills = MakeTerrain(CrowdedWorld::ValleySize);
		for (int valley = 0; valley < world.Valleys(); ++valley)
			physics.AddGround(hills, CrowdedWorld::ValleyOrigin(valley), 1, 1);
		for (const BaseCharacterEntity *character : characters)
		{
			positions.push_back(character->Position());
			leaves.push_back(tree.insert(BoundsAt(positions.back()), nullptr));
		}
	}

	double Frame()
	{
		std::vector<std::size_t> moved, probing;
		for (std::size_t i = 0; i < characters.size(); ++i)
			if (const BaseCharacterEntity *character = characters[i];
				character && std::exchange(positions[i], character->Position()) != positions[i])
			{
				moved.push_back(i);
				if (character->Get<NavigationAgent>() && ++probeCount % 3 == 0)
					probing.push_back(i);
			}
		return MeasureThreadCpu(
			[&]
			{
				for (const std::size_t i : moved)
				{
					btDbvtVolume bounds = BoundsAt(positions[i]);
					tree.update(leaves[i], bounds, 0.5f);
				}
				for (const std::size_t i : probing)
				{
					const btVector3 at(positions[i].x, positions[i].y, positions[i].z), reach(0, 1, 0);
					btCollisionWorld::ClosestRayResultCallback ground(at + reach, at - reach);
					physics.world.rayTest(at + reach, at - reach, ground);
				}
			});
	}

private:
	static btDbvtVolume BoundsAt(Vector3 feet)
	{
		return btDbvtVolume::FromCE({feet.x, feet.y + 0.9f, feet.z}, {0.5f, 0.9f, 0.5f});
	}

	std::vector<Ref<BaseCharacterEntity>> characters;
	std::vector<Vector3> positions;
	std::vector<btDbvtNode *> leaves;
	BarePhysics physics;
	btDbvt tree;
	int probeCount = 0;
};

// What the frame asks of Detour: a crowd of the monsters that walk, which gets the same destinations.
class BareDetour
{
public:
	explicit BareDetour(CrowdedWorld &world)
		: bare(*world.peer->Get<Navigation>().GetImpl().mesh, static_cast<int>(world.Monsters().size()), 1.0f, 1.0f)
	{
	}

	double Frame(const std::vector<BaseMonsterCharacterEntity *> &monsters)
	{
		std::vector<std::pair<Walker *, const NavigationAgent *>> changed;
		for (auto &[id, walker] : walkers)
			walker.isWalking = false;
		for (const BaseMonsterCharacterEntity *monster : monsters)
			if (const auto *agent = monster->Get<NavigationAgent>(); agent->Destination() && !agent->IsStopped())
			{
				Walker &walker = walkers[agent->Identity()];
				walker.isWalking = true;
				if (std::exchange(walker.destination, *agent->Destination()) != walker.destination)
					changed.emplace_back(&walker, agent);
			}
		return MeasureThreadCpu(
			[&]
			{
				std::erase_if(walkers,
							  [&](const auto &entry) {
								  return !entry.second.isWalking && (bare.crowd->removeAgent(entry.second.slot), true);
							  });
				for (const auto &[walker, agent] : changed)
				{
					const Vector3 position = agent->Position();
					bare.settings.maxSpeed = agent->speed;
					if (walker->slot < 0)
						walker->slot = bare.crowd->addAgent(&position.x, &bare.settings);
					bare.SetTarget(static_cast<std::size_t>(walker->slot), walker->destination);
				}
				bare.crowd->update(static_cast<float>(CrowdedWorld::FrameTime), nullptr);
			});
	}
	std::size_t Walking() const { return walkers.size(); }

private:
	struct Walker
	{
		int slot = -1;
		Vector3 destination = Zero;
		bool isWalking = false;
	};
	BareCrowd bare;
	std::unordered_map<std::uint64_t, Walker> walkers;
};

template <class Part> double MedianOf(const std::vector<FrameTimes> &frames, Part part)
{
	std::vector<double> times;
	for (const FrameTimes &frame : frames)
		times.push_back(std::invoke(part, frame));
	return Median(std::move(times));
}

void PrintParts(const char *title, const std::vector<FrameTimes> &frames)
{
	const auto milliseconds = [&](auto part) { return MedianOf(frames, part) * 1e3; };
	std::printf("%s %.2f ms (wall clock %.2f): network %.2f, physics %.2f, navigation %.2f, entities %.2f; "
				"other threads %.2f\n",
				title, milliseconds(&FrameTimes::total), milliseconds(&FrameTimes::wall),
				milliseconds(&FrameTimes::network), milliseconds(&FrameTimes::physics),
				milliseconds(&FrameTimes::navigation), milliseconds(&FrameTimes::Entities),
				milliseconds(&FrameTimes::workers));
}

// Entities name by hand what their updates read (WorkingSet.h). A list that has gone stale only costs time, so this is
// where it shows.
void BenchPrefetching(BenchReport &report, CrowdedWorld &world)
{
	UpdateScheduler &scheduler = world.peer->GetUpdateScheduler();
	std::vector<std::pair<Ref<BaseGameEntity>, WorkingSets>> removed;
	const auto entitiesTime = [&]
	{
		std::vector<double> times;
		for (int i = 0; i < framesPerSecond; ++i)
		{
			world.Frame();
			times.push_back(world.frameTimes.Entities());
		}
		return Median(std::move(times));
	};
	report.CompareMedians(
		"world: entities with prefetching / without", 0.9, entitiesTime,
		[&]
		{
			for (BaseGameEntity *entity : world.peer->scenes.All<BaseGameEntity>())
				if (WorkingSets *sets = scheduler.FindWorkingSets(*entity))
					removed.emplace_back(entity, std::exchange(*sets, {}));
			const double time = entitiesTime();
			for (auto &[entity, sets] : std::exchange(removed, {}))
				if (WorkingSets *place = entity ? scheduler.FindWorkingSets(*entity) : nullptr)
					*place = std::move(sets);
			return time;
		},
		9);
}

void BenchFullMap(BenchReport &report)
{
	CrowdedWorld world({});
	for (int i = 0; i < 20 * framesPerSecond; ++i)
		world.Frame();

	// Every input is counted from one moment in which none is under way to another.
	const auto drain = [&]
	{
		for (int i = 0; i < 5; ++i)
		{
			std::this_thread::sleep_for(std::chrono::milliseconds(50));
			world.peer.Frame(0.0);
		}
		return world.manager->Server()->ReceivedBytes();
	};
	const std::uint64_t receivedBefore = drain();
	std::size_t inputBytes = 0, inputCount = 0, outputBytes = 0;
	const auto frame = [&]
	{
		world.Frame();
		inputBytes += Bytes(world.inputs), inputCount += world.inputs.size();
	};

	// Rounds of ten seconds alone, so that the baseline evicts nothing from the caches, alternate with rounds in which
	// the baseline repeats each frame's calls.
	BareEnet bareEnet(static_cast<int>(world.Players()));
	std::vector<FrameTimes> frames;
	std::vector<double> totals, ratios, enet, detour, bullet;
	std::size_t walking = 0;
	const long attacksBefore = world.attacks;
	for (int round = 0; round < 5; ++round)
	{
		frame();
		double time = 0.0, bareTime = 0.0;
		for (int i = 0; i < 10 * framesPerSecond; ++i)
		{
			frame();
			frames.push_back(world.frameTimes);
			totals.push_back(world.frameTimes.total);
			time += world.frameTimes.total + world.frameTimes.workers;
			outputBytes += Bytes(world.sent);
		}
		BareBullet bareBullet(world, world.peer->scenes.All<BaseCharacterEntity>());
		BareDetour bareDetour(world);
		constexpr int warmUp = framesPerSecond / 2, bareFrames = 2 * framesPerSecond; // its crowd fills up first
		for (int i = -warmUp; i < bareFrames; ++i)
		{
			frame();
			world.peer->Get<Navigation>().GetImpl().crowdJob.Wait();
			bareEnet.SendToServer(world.inputs);
			const double network = bareEnet.Frame(world.sent), paths = bareDetour.Frame(world.Monsters()),
						 physics = bareBullet.Frame();
			if (i < 0)
				continue;
			enet.push_back(network), detour.push_back(paths), bullet.push_back(physics);
			bareTime += network + paths + physics;
		}
		ratios.push_back(time / (10 * framesPerSecond) / (bareTime / bareFrames));
		walking = bareDetour.Walking();
	}
	const double lostBytes = static_cast<double>(inputBytes) - static_cast<double>(drain() - receivedBefore);
	// Whoever has just respawned is elsewhere until the client hears of it.
	for (int i = 0; i < framesPerSecond && world.PlayersInPlace() < world.Players(); ++i)
		world.Frame();

	const auto monsters = world.Monsters();
	const auto unseen = std::ranges::count_if(monsters, [](auto *monster)
											  { return monster->GetNetworkIdentity().ObserverCount() == 0; });
	const auto players = static_cast<double>(world.Players()),
			   seconds = static_cast<double>(frames.size()) / framesPerSecond;
	std::printf("%zu players; %zu monsters, %ld of them unseen and %zu walking; %ld blows, %zu inputs\n",
				world.Players(), monsters.size(), unseen, walking, world.attacks - attacksBefore, inputCount);
	PrintParts("main thread", frames);
	std::erase_if(frames, [limit = Percentile(totals, 0.99)](const FrameTimes &times) { return times.total < limit; });
	PrintParts("its slowest 1 %", frames);
	std::printf("bare: ENet %.1f ms, Detour %.1f, Bullet %.1f\n", Median(enet) * 1e3, Median(detour) * 1e3,
				Median(bullet) * 1e3);
	std::printf("%.1f kbit/s of messages to a player\n", static_cast<double>(outputBytes) * 8e-3 / seconds / players);

	report.Add("world: all threads / their calls to the bare libraries", Median(ratios), 1.3);
	report.Add("world: KB of heap for a player", world.heapPerPlayer / 1e3, 50.0);
	report.Add("world: KB of heap for a monster", world.heapPerMonster / 1e3, 18.0);
	report.Add("world: slowest 1 % of all frames / median", Percentile(totals, 0.99) / Median(totals), 1.3);
	// Inputs that arrive but are refused count as lost too.
	report.Add("world: inputs lost / sent",
			   std::max(lostBytes / static_cast<double>(inputBytes),
						1.0 - static_cast<double>(world.PlayersInPlace()) / players),
			   0.0);
	BenchPrefetching(report, world);
}

// Players join valley by valley, until the main thread's slowest frames no longer end in time. All monsters of the goal
// are there from the start.
void BenchLargestMap(BenchReport &report)
{
	constexpr std::size_t goal = 4000, step = 500;
	CrowdedWorld world({.settledValleys = goal / 8, .firstPlayers = step});
	std::size_t largest = 0;
	for (std::size_t players = step; players <= goal; players += step)
	{
		world.Admit(players);
		std::vector<FrameTimes> frames;
		std::vector<double> totals;
		for (int i = -framesPerSecond; i < 4 * framesPerSecond; ++i)
			if (world.Frame(); i >= 0)
			{
				frames.push_back(world.frameTimes);
				totals.push_back(world.frameTimes.total);
			}
		const double slowest = Percentile(totals, 0.99);
		std::printf("%zu players, %zu monsters: slowest 1 %% of frames %.1f ms; ", players, world.Monsters().size(),
					slowest * 1e3);
		PrintParts("median", frames);
		if (slowest > CrowdedWorld::FrameTime)
			break;
		largest = players;
	}
	report.Add("world: 4,000 players / most whose slowest 1 % of frames end in time",
			   static_cast<double>(goal) / static_cast<double>(largest), 1.0);
}

int PlayForProfiler(std::size_t players)
{
	CrowdedWorld world({.settledValleys = static_cast<int>(players / 8)});
	std::printf("%zu players, %zu monsters\n", world.Players(), world.Monsters().size());
	while (true)
	{
		std::vector<FrameTimes> frames;
		for (int i = 0; i < framesPerSecond; ++i)
		{
			world.Frame();
			frames.push_back(world.frameTimes);
		}
		PrintParts("median", frames);
		std::fflush(stdout);
	}
}

void BenchCrowd(BenchReport &report)
{
	constexpr int players = 1000, seconds = 10;
	CrowdedWorld world({.settledValleys = 1, .playersInEach = players, .monstersInEach = 0});
	for (int i = 0; i < seconds * framesPerSecond; ++i) // the rates adapt to the crowd
		world.Frame();
	double bytes = 0.0;
	for (int i = 0; i < seconds * framesPerSecond; ++i)
	{
		world.Frame();
		bytes += static_cast<double>(Bytes(world.sent));
	}
	report.Add("world: kbit/s to each of 1,000 players in one spot", bytes * 8e-3 / seconds / players, 150.0);
}

// A world in which a player stays for ten minutes on average.
struct LongRun
{
	explicit LongRun(bool isFull) : world({.settledValleys = isFull ? 125 : 13}) { world.isPaced = isFull; }

	double Frame()
	{
		const PeerScope scope(*world.peer);
		if (frames++ % (10 * 60 * framesPerSecond / world.Players()) == 0)
			world.ReplacePlayer(joins++ * 7 % world.Players());
		world.Frame();
		return world.frameTimes.total;
	}

	CrowdedWorld world;
	std::size_t frames = 0, joins = 0;
};

void BenchLongRun(BenchReport &report, bool isFull)
{
	constexpr int tenth = 3 * 60 * framesPerSecond;
	LongRun old(isFull);
	std::array<std::vector<double>, 10> heaps;
	for (int i = 0; i < 10 * tenth; ++i)
		if (old.Frame(); i % 100 == 0)
			heaps[static_cast<std::size_t>(i / tenth)].push_back(HeapBytes());
	std::printf("30 minutes with %zu players: %zu joins, %ld blows, %ld respawns; heap %.1f MB, then %.1f\n",
				old.world.Players(), old.joins, old.world.attacks, old.world.respawns, Median(heaps[1]) / 1e6,
				Median(heaps[9]) / 1e6);
	report.Add("world: memory, last tenth of 30 minutes / second", Median(heaps[9]) / Median(heaps[1]), 1.05);

	// The machine's speed drifts by more than the limit within minutes. So the old world plays one more tenth, frame by
	// frame beside the second tenth of a new one.
	LongRun young(isFull);
	for (int i = 0; i < tenth; ++i)
		young.Frame();
	std::vector<double> late, early;
	for (int i = 0; i < tenth; ++i)
	{
		late.push_back(old.Frame());
		early.push_back(young.Frame());
	}
	// Unpaced frames outrun the transport thread, so the server is behind its clients.
	old.world.isPaced = true;
	for (int i = 0; i < framesPerSecond; ++i)
		old.world.Frame();
	if (old.world.PlayersInPlace() < old.world.Players() * 9 / 10)
		throw std::runtime_error("the old world has lost its players");
	report.Add("world: slowest 1 %, after 30 minutes / second tenth", Percentile(late, 0.99) / Percentile(early, 0.99),
			   1.05);
}

// Both workers run while players join, fight and leave, and the world ends under load.
int PlayWithThreads(const CrowdedWorld::Settings &settings, int seconds)
{
	CrowdedWorld world(settings);
	std::printf("%zu players, %zu monsters\n", world.Players(), world.Monsters().size());
	const std::size_t framesBetweenJoins = std::max<std::size_t>(24 * framesPerSecond / world.Players(), 1);
	std::size_t frames = 0, framesWithWorker = 0;
	for (const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
		 std::chrono::steady_clock::now() < end; ++frames)
	{
		if (frames % framesBetweenJoins == 0)
			world.ReplacePlayer(frames / framesBetweenJoins % world.Players());
		world.Frame();
		framesWithWorker += world.peer->Get<Navigation>().GetImpl().isCrowdLarge;
	}
	std::printf("%ld blows; the crowd ran on its worker in %zu of %zu frames\n", world.attacks, framesWithWorker,
				frames);
	return framesWithWorker > 0 && world.attacks > 0 ? 0 : 1;
}
}

int main(int argc, char **argv)
{
	const std::string_view option = argc > 1 ? argv[1] : "";
	SetLogLevel(LogLevel::Error);
	RegisterAllClasses();
	if (option == "--threads")
		return argc > 2 ? PlayWithThreads({}, std::atoi(argv[2]))
						: PlayWithThreads({.settledValleys = 4, .playersInEach = 6, .monstersInEach = 100}, 60);
	if (option == "--profile" && argc > 2)
		return PlayForProfiler(static_cast<std::size_t>(std::atoi(argv[2])));
	BenchReport report;
	if (option == "--crowd")
		return BenchCrowd(report), report.Status();
	if (option == "--largest")
		return BenchLargestMap(report), report.Status();
	BenchFullMap(report);
	BenchLargestMap(report);
	BenchCrowd(report);
	if (option != "--short")
		BenchLongRun(report, option == "--full");
	return report.Status();
}
