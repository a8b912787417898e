#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "benches/BenchReport.h"
#include "benches/SimulatedClients.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/net/RegisterNet.h"
#include "engine/net/replication/NetworkGameManager.h"
#include "engine/net/replication/NetworkTransform.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

constexpr double step = 0.05; // 20 ticks per second

struct Item
{
	std::string id;
	std::int32_t dataId = 0;
	std::int16_t level = 1, amount = 1;
};
template <class Stream> void Serialize(Stream &stream, Item &item)
{
	stream.Value(item.id);
	stream.Packed(item.dataId);
	stream.Packed(item.level);
	stream.Packed(item.amount);
}

// Replicates about as much public state as a character: names, stats and equipment.
class Walker : public NetworkBehaviour
{
public:
	static void Describe(ClassInfo<Walker> &c) { c.Base<NetworkBehaviour>(); }

	SyncField<std::string> title, guild, id;
	SyncField<std::int32_t> dataId, hp, mp, food, water, party;
	SyncField<std::uint8_t> movement;
	SyncList<Item> equipment;
	Vector3 home = Zero, velocity = Zero;

	static constexpr std::uint8_t InputFunction = 0, JumpFunction = 1;
	long calls = 0;

	void Populate(int number)
	{
		title = "Walker number " + std::to_string(number);
		guild = "Keepers of the bees";
		id = "a1b2c3d4";
		dataId = hp = mp = food = water = party = 1000 + number;
		for (int i = 0; i < 8; ++i)
			equipment.Add({"x7y8z9w0", 123456789 * i, 3, 1});
	}

protected:
	void SetupNetwork(NetworkSetup &net) override
	{
		for (SyncField<std::string> *field : {&title, &guild, &id})
			net.Field(*field, {.channel = Channel::Reliable});
		for (SyncField<std::int32_t> *field : {&dataId, &hp, &mp, &food, &water, &party})
			net.Field(*field, {.channel = Channel::Reliable});
		net.Field(movement, {.channel = Channel::Sequenced});
		net.List(equipment);
		net.ServerFunction("NetFuncInput", &Walker::NetFuncInput);
		net.EveryoneFunction("NetFuncJump", &Walker::NetFuncJump, {.isOwnerCallable = true});
	}

private:
	void NetFuncInput() { ++calls; }
	void NetFuncJump() { ++calls; }
};

// A server with players and NPCs that wander in villages. A player observes their whole village and nothing else, so
// large and small worlds have the same density.
class World
{
public:
	World(int villages, int playersPerVillage, int npcsPerVillage)
		: peer({{"Walker.json", R"({"Walker": {}, "NetworkTransform": {}})"}})
	{
		const int players = villages * playersPerVillage;
		manager = &SceneObject::Make(*peer, "Manager").Add<NetworkGameManager>();
		manager->networkPort = 0;
		manager->maxConnections = players;
		manager->visibleRange = 50.0f;
		manager->transportFactory = [this] { return MakeMeteredTransport(sent); };
		manager->StartServer();
		crowd = std::make_unique<SimulatedClients>(players, manager->Port());
		for (int i = 0; i < 5000 && CountReady() < players; ++i)
			Frame();
		for (int i = 0; i < players + villages * npcsPerVillage; ++i)
		{
			const int village = i % villages;
			const Vector3 home(300.0f * static_cast<float>(village % 32), 0.0f,
							   300.0f * static_cast<float>(village / 32));
			auto &walker = Instantiate(*peer->content.Template<Walker>("Walker"), home);
			walker.home = home;
			walker.Populate(i);
			manager->Spawn(walker.Self(),
						   i < players ? manager->Players()[static_cast<std::size_t>(i)].connection : NoConnection);
			walkers.push_back(&walker);
		}
	}

	int CountReady() const
	{
		return static_cast<int>(std::count_if(manager->Players().begin(), manager->Players().end(),
											  [](const NetworkPlayer &player) { return player.isReady; }));
	}

	// Runs one tick and returns the server's CPU time for it.
	double Frame()
	{
		for (const Ref<Walker> &reference : walkers)
		{
			Walker *walker = reference;
			if (!walker)
				continue; // destroyed when its player disconnected
			if (peer->random.Range(0, 40) == 0 || walker->velocity == Zero)
				walker->velocity = peer->random.OnSphere() * Vector3(0.2f, 0.0f, 0.2f);
			Vector3 offset = walker->Position() + walker->velocity - walker->home;
			offset.x = std::clamp(offset.x, -15.0f, 15.0f);
			offset.z = std::clamp(offset.z, -15.0f, 15.0f);
			walker->Self().SetPositionAndRotation(walker->home + offset, LookRotation(walker->velocity));
		}
		sent.clear();
		const double before = ThreadCpuTime();
		peer.Frame(step);
		const double used = ThreadCpuTime() - before;
		crowd->Update(peer->clock.UnscaledTime());
		return used;
	}

	double Frames(int count)
	{
		std::vector<double> times;
		while (count-- > 0)
			times.push_back(Frame());
		return Median(times);
	}

	long HandledCalls() const
	{
		long sum = 0;
		for (const Walker *walker : walkers)
			sum += walker ? walker->calls : 0;
		return sum;
	}

	std::vector<SentPacket> sent; // in the last frame
	TestPeer peer;
	NetworkGameManager *manager = nullptr;
	std::vector<Ref<Walker>> walkers;
	std::unique_ptr<SimulatedClients> crowd;
};

// The times of a pattern of ticks that was repeated several times, by position in the pattern.
using TickSamples = std::vector<std::vector<double>>;

// The 99th percentile of all samples.
double SlowestPercent(const TickSamples &samplesByTick)
{
	std::vector<double> times;
	for (const std::vector<double> &samples : samplesByTick)
		times.insert(times.end(), samples.begin(), samples.end());
	return Percentile(std::move(times), 0.99);
}

// The highest median of any position in the pattern. On a busy machine, noise can hide a slow burst from the percentile
// but not from this.
double SlowestTick(const TickSamples &samplesByTick)
{
	double slowest = 0.0;
	for (const std::vector<double> &samples : samplesByTick)
		slowest = std::max(slowest, Median(samples));
	return slowest;
}

// One client stays just within the rate limits: it spends its whole burst at once, goes on at the steady rate, and
// lets the burst refill during the quiet ticks. `cost` is what one call counts against the message limit.
void MeasureFlood(BenchReport &report, const std::string &what, World &world, std::uint8_t function, int cost)
{
	const RateLimits limits = world.manager->Server()->rateLimits;
	constexpr double share = 0.95; // the rest is for its acks
	const int burst = static_cast<int>(share * limits.messageBurst / cost);
	const int perTick = static_cast<int>(share * limits.messagesPerSecond * step / cost);
	const int ticks = static_cast<int>(limits.messageBurst / limits.messagesPerSecond / step / share);
	const double bytesPerCall = limits.bytesPerSecond * step / perTick;
	const auto padding = static_cast<std::size_t>(std::min(0.9 * bytesPerCall, 1200.0)); // one datagram

	const int players = world.CountReady();
	const long before = world.HandledCalls();
	long sent = 0;
	TickSamples quiet(ticks), flooded(ticks);
	for (int round = 0; round < 21; ++round)
	{
		for (int i = 0; i < ticks; ++i)
			quiet[i].push_back(world.Frame());
		for (int i = 0; i < ticks; ++i)
		{
			const int count = i == 0 ? burst : perTick;
			world.crowd->Flood(function, count, padding);
			sent += count;
			flooded[i].push_back(world.Frame());
		}
	}
	// A flooder that was thrown out or not heard would make the measurement meaningless.
	const bool isValid = world.CountReady() == players && world.HandledCalls() - before > sent * 9 / 10;
	const auto add = [&](const char *name, auto statistic) {
		report.Add((name + what + " vs. quiet").c_str(), isValid ? statistic(flooded) / statistic(quiet) : INFINITY,
				   1.2);
	};
	add("slowest 1 % of ticks, ", SlowestPercent);
	add("slowest recurring tick, ", SlowestTick);
}

// Every player sends 60 datagrams per second.
void MeasureInputLoss(BenchReport &report, World &world)
{
	constexpr int ticks = 40, perTick = 3;
	const long before = world.HandledCalls(), sent = long{ticks} * perTick * world.CountReady();
	for (int i = 0; i < ticks; ++i)
	{
		for (int input = 0; input < perTick; ++input)
		{
			world.crowd->Call(Walker::InputFunction, [](NetWriter &, std::size_t) {});
			world.crowd->Flush();
		}
		world.Frame();
	}
	report.Add("inputs of 1,000 players sent vs. handled in time",
			   static_cast<double>(sent) / static_cast<double>(world.HandledCalls() - before), 1.01);
}

void MeasureScaling(BenchReport &report)
{
	World small(13, 8, 40), world(125, 8, 40);
	small.Frames(60);
	world.Frames(60);
	// Interleaved, so that noise on the machine affects both equally.
	std::vector<double> smallTimes, largeTimes;
	for (int i = 0; i < 8; ++i)
		for (auto [times, measured] : {std::pair(&smallTimes, &small), std::pair(&largeTimes, &world)})
		{
			measured->Frames(5);
			for (int frame = 0; frame < 25; ++frame)
				times->push_back(measured->Frame());
		}
	const double engineTime = Median(largeTimes);
	const auto packets = world.sent;
	const double bare = Median(BareEnetFrameTimes(packets, 1000));
	report.Add("tick with 1,000 players and 5,000 NPCs vs. bare ENet", engineTime / bare, 3.0);
	report.Add("cost per player at 1,000 players vs. at 100", engineTime / 1000.0 / (Median(smallTimes) / 104.0), 1.25);

	MeasureFlood(report, "a flood of calls", world, Walker::InputFunction, 2);
	MeasureFlood(report, "a flood of relayed calls", world, Walker::JumpFunction, 11);
	MeasureInputLoss(report, world);
}
}

int main()
{
	SetLogLevel(LogLevel::Error);
	RegisterNet();
	RegisterClasses<Walker>();
	BenchReport report;
	MeasureScaling(report);
	return report.Status();
}
