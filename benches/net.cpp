#include <cmath>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "benches/SimulatedClients.h"
#include "benches/Figures.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/net/RegisterNet.h"
#include "engine/net/replication/NetworkGameManager.h"
#include "engine/net/replication/NetworkTransform.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

constexpr double step = 0.05; // 20 updates a second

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

// As much as a character tells everybody: his names, numbers and what he wears.
class Walker : public NetworkBehaviour
{
public:
	static void Describe(ClassInfo<Walker> &c) { c.Base<NetworkBehaviour>(); }

	SyncField<std::string> title, guild, id;
	SyncField<std::int32_t> dataId, hp, mp, food, water, party;
	SyncField<std::uint8_t> movement;
	SyncList<Item> worn;
	Vector3 home = Zero, way = Zero;

	void Dress(int number)
	{
		title = "Walker number " + std::to_string(number);
		guild = "Keepers of the bees";
		id = "a1b2c3d4";
		dataId = hp = mp = food = water = party = 1000 + number;
		for (int i = 0; i < 8; ++i)
			worn.Add({"x7y8z9w0", 123456789 * i, 3, 1});
	}

protected:
	void SetupNetwork(NetworkSetup &net) override
	{
		for (SyncField<std::string> *field : {&title, &guild, &id})
			net.Field(*field, {.channel = Channel::Reliable});
		for (SyncField<std::int32_t> *field : {&dataId, &hp, &mp, &food, &water, &party})
			net.Field(*field, {.channel = Channel::Reliable});
		net.Field(movement, {.channel = Channel::Sequenced});
		net.List(worn);
	}
};

// A server with players and others who walk about in villages. Whoever lives in one sees all of it and nothing else, so
// that large worlds are exactly as dense as small ones.
class World
{
public:
	World(int villages, int playersInEach, int othersInEach)
		: peer({{"Walker.json", R"({"Walker": {}, "NetworkTransform": {}})"}})
	{
		const int players = villages * playersInEach;
		manager = &SceneObject::Make(*peer, "Manager").Add<NetworkGameManager>();
		manager->networkPort = 0;
		manager->maxConnections = players;
		manager->visibleRange = 50.0f;
		manager->transportFactory = [this] { return std::make_unique<RecordingTransport>(sent); };
		manager->StartServer();
		crowd = std::make_unique<SimulatedClients>(players, manager->Port());
		for (int i = 0; i < 5000 && CountReady() < players; ++i)
			Frame();
		for (int i = 0; i < players + villages * othersInEach; ++i)
		{
			const int village = i % villages;
			const Vector3 home(300.0f * static_cast<float>(village % 32), 0.0f,
							   300.0f * static_cast<float>(village / 32));
			auto &walker = Instantiate(*peer->content.Template<Walker>("Walker"), home);
			walker.home = home;
			walker.Dress(i);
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

	// One update; gives what the server used of the processor for it.
	double Frame()
	{
		for (const Ref<Walker> &reference : walkers)
		{
			Walker *walker = reference;
			if (!walker)
				continue; // went with his player
			if (peer->random.Range(0, 40) == 0 || walker->way == Zero)
				walker->way = peer->random.OnSphere() * Vector3(0.2f, 0.0f, 0.2f);
			Vector3 place = walker->Position() + walker->way - walker->home;
			place.x = std::clamp(place.x, -15.0f, 15.0f);
			place.z = std::clamp(place.z, -15.0f, 15.0f);
			walker->Self().SetPlace(walker->home + place, LookRotation(walker->way));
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
		return LowPercentile(times);
	}

	std::vector<SentPacket> sent; // in the last frame
	TestPeer peer;
	NetworkGameManager *manager = nullptr;
	std::vector<Ref<Walker>> walkers;
	std::unique_ptr<SimulatedClients> crowd;
};

std::size_t Bytes(const std::vector<SentPacket> &sent)
{
	std::size_t sum = 0;
	for (const SentPacket &packet : sent)
		sum += packet.size;
	return sum;
}

void Large(Figures &figures)
{
	World small(13, 8, 40), world(125, 8, 40);
	small.Frames(60);
	world.Frames(60);
	// In turns, so that a slow moment of the machine meets both.
	std::vector<double> few, many;
	for (int i = 0; i < 8; ++i)
		for (auto [times, meadow] : {std::pair(&few, &small), std::pair(&many, &world)})
		{
			meadow->Frames(5);
			for (int frame = 0; frame < 25; ++frame)
				times->push_back(meadow->Frame());
		}
	const double whole = LowPercentile(many);
	const auto packets = world.sent;
	const double bare = BareEnetFrameTime(packets, 1000);
	figures.Add("1,000 players and 5,000 others to the bare packets", whole / bare, 3.0);
	figures.Add("cost of a player among 1,000 to one among 100", whole / 1000.0 / (LowPercentile(few) / 104.0), 1.25);

	std::vector<double> quiet, loud;
	for (int i = 0; i < 100; ++i)
	{
		quiet.push_back(world.Frame());
		world.crowd->Flood();
		loud.push_back(world.Frame());
	}
	figures.Add("frame while one client floods the server to a quiet one", LowPercentile(loud) / LowPercentile(quiet), 1.2);
}

void Crowded(Figures &figures)
{
	World world(1, 200, 0);
	// The first states of all, to all.
	std::size_t first = 0;
	for (int i = 0; i < 5; ++i)
	{
		world.Frame();
		first += Bytes(world.sent);
	}
	world.Frames(40);
	std::size_t usual = 0;
	for (int i = 0; i < 40; ++i)
	{
		world.Frame();
		usual += Bytes(world.sent);
	}
	figures.Add("bytes for 200 players in one spot to their first states",
				static_cast<double>(usual) / 40.0 / static_cast<double>(first), 0.1);
}

}

int main()
{
	SetLogLevel(LogLevel::Error);
	RegisterNet();
	RegisterClasses<Walker>();
	Figures figures;
	Large(figures);
	Crowded(figures);
	return figures.Status();
}
