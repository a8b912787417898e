#include <array>
#include <cmath>
#include <ctime>
#include <deque>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include <enet/enet.h>

#include "benches/Figures.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/TestBench.h"
#include "engine/net/NetworkGameManager.h"
#include "engine/net/NetworkObjects.h"
#include "engine/net/NetworkTransform.h"
#include "engine/net/RegisterNet.h"

using namespace Talvaro;

namespace
{

constexpr double step = 0.05; // 20 updates a second

// What this thread used of the processor, system calls included: other programs don't count.
double Used()
{
	timespec time{};
	clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
	return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Other programs on the machine only add to a time, so the best ones count; not the very best, which left something
// out.
double Best(std::vector<double> times)
{
	std::sort(times.begin(), times.end());
	return times[times.size() / 50];
}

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

// Remembers how long the packets of each frame were.
struct Sent
{
	LinkId link;
	Channel channel;
	std::size_t size;
};
class Listener final : public Transport
{
public:
	explicit Listener(std::vector<Sent> &to) : sent(to) {}
	bool Listen(int port, int maxLinks) override { return inner->Listen(port, maxLinks); }
	void Connect(const std::string &address, int port) override { inner->Connect(address, port); }
	int Port() const override { return inner->Port(); }
	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		sent.push_back({link, channel, packet.size()});
		inner->Send(link, channel, packet);
	}
	void Flush() override { inner->Flush(); }
	bool Poll(Event &event) override { return inner->Poll(event); }
	void Disconnect(LinkId link) override { inner->Disconnect(link); }
	void Block(LinkId link) override { inner->Block(link); }
	void Stop() override { inner->Stop(); }

private:
	std::unique_ptr<Transport> inner = MakeUdpTransport(60.0);
	std::vector<Sent> &sent;
};

// Many clients that answer as real ones do but keep nothing. Twenty share a socket.
class Crowd
{
public:
	Crowd(int count, int port) : clients(static_cast<std::size_t>(count))
	{
		server.port = static_cast<enet_uint16>(port);
		enet_address_set_host_ip(&server, "127.0.0.1");
		for (Client &client : clients)
		{
			if (hosts.size() < 2 || pending == share) // the first one sits alone
			{
				hosts.push_back(enet_host_create(nullptr, share, 3, 0, 0));
				pending = 0;
			}
			client.peer = enet_host_connect(hosts.back(), &server, 3, 0);
			client.peer->data = &client;
			++pending;
		}
	}
	~Crowd()
	{
		for (ENetHost *host : hosts)
			enet_host_destroy(host);
	}

	void Work(double now)
	{
		ENetEvent event;
		for (ENetHost *host : hosts)
			while (enet_host_service(host, &event, 0) > 0)
			{
				auto &client = *static_cast<Client *>(event.peer->data);
				if (event.type == ENET_EVENT_TYPE_CONNECT)
				{
					NetWriter hello;
					hello.Value(ProtocolNumber);
					hello.Value(std::uint64_t{0});
					Send(client, FirstLayerMessage, hello, true);
				}
				if (event.type != ENET_EVENT_TYPE_RECEIVE)
					continue;
				Take(client, {event.packet->data, event.packet->dataLength});
				enet_packet_destroy(event.packet);
			}
		// They don't all answer in the same frame.
		NetWriter receipt;
		for (std::size_t i = ++frame % 4; i < clients.size(); i += 4)
			if (receipt.Clear(); clients[i].stream.WriteReceipt(receipt, now))
				Send(clients[i], static_cast<std::uint16_t>(LayerMessage::Receipt), receipt, false);
		for (ENetHost *host : hosts)
			enet_host_flush(host);
	}

	// One who sends all that he can, and goes on when he is thrown out.
	void Flood()
	{
		if (clients[0].peer->state != ENET_PEER_STATE_CONNECTED)
		{
			std::array<std::uint8_t, 100> junk{};
			ENetBuffer buffer{junk.data(), junk.size()};
			for (int i = 0; i < 5000; ++i)
				enet_socket_send(hosts[0]->socket, &server, &buffer, 1);
			return;
		}
		NetWriter call;
		call.Value(ObjectId(1));
		call.Value(std::uint8_t{0});
		for (int i = 0; i < 5000; ++i)
		{
			Send(clients[0], static_cast<std::uint16_t>(LayerMessage::Call), call, i % 2 == 0);
			if (i % 20 == 0)
				enet_host_flush(hosts[0]);
		}
	}

private:
	static constexpr std::size_t share = 20;
	struct Client
	{
		ENetPeer *peer = nullptr;
		NetWriter unused;
		StateStream stream{unused, [](const NetWriter &) {}};
	};

	static void Send(Client &client, std::uint16_t id, const NetWriter &payload, bool isReliable)
	{
		NetWriter number, packet;
		number.Packed(id);
		packet.Packed(static_cast<std::uint32_t>(number.Size() + payload.Size()));
		packet.Append(number.Bytes());
		packet.Append(payload.Bytes());
		const std::uint32_t flags = isReliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED;
		ENetPacket *made = enet_packet_create(packet.Bytes().data(), packet.Size(), flags);
		if (enet_peer_send(client.peer, isReliable ? 0 : 2, made) != 0)
			enet_packet_destroy(made);
	}

	static void Take(Client &client, std::span<const std::uint8_t> packet)
	{
		for (NetReader reader(packet); !reader.IsAtEnd();)
		{
			NetReader message(reader.Take(reader.ReadPacked<std::uint32_t>()));
			const auto id = static_cast<LayerMessage>(message.ReadPacked<std::uint16_t>());
			if (id == LayerMessage::State)
				client.stream.Accept(client.stream.Open(message));
			if (id != LayerMessage::SceneChange)
				continue;
			NetWriter ready;
			ready.Value(message.Read<std::uint32_t>());
			Send(client, static_cast<std::uint16_t>(LayerMessage::Ready), ready, true);
		}
	}

	ENetAddress server{};
	std::vector<ENetHost *> hosts;
	std::vector<Client> clients;
	std::size_t pending = 0, frame = 0;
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
		manager->transportFactory = [this] { return std::make_unique<Listener>(sent); };
		manager->StartServer();
		crowd = std::make_unique<Crowd>(players, manager->Port());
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
		const double before = Used();
		peer.Frame(step);
		const double used = Used() - before;
		crowd->Work(peer->clock.UnscaledTime());
		return used;
	}

	double Frames(int count)
	{
		std::vector<double> times;
		while (count-- > 0)
			times.push_back(Frame());
		return Best(times);
	}

	std::vector<Sent> sent; // in the last frame
	TestPeer peer;
	NetworkGameManager *manager = nullptr;
	std::vector<Ref<Walker>> walkers;
	std::unique_ptr<Crowd> crowd;
};

// The same packets without all this.
double BareFrame(const std::vector<Sent> &sent, int players)
{
	ENetAddress any{ENET_HOST_ANY, 0};
	ENetHost *server = enet_host_create(&any, static_cast<std::size_t>(players), 3, 0, 0);
	std::vector<ENetHost *> clients;
	ENetAddress address{0, server->address.port};
	enet_address_set_host_ip(&address, "127.0.0.1");
	for (int i = 0; i < players; ++i)
	{
		if (i % 20 == 0)
			clients.push_back(enet_host_create(nullptr, 20, 3, 0, 0));
		enet_host_connect(clients.back(), &address, 3, 0);
	}
	const auto work = [](ENetHost *host)
	{
		ENetEvent event;
		while (enet_host_service(host, &event, 0) > 0)
			if (event.type == ENET_EVENT_TYPE_RECEIVE)
				enet_packet_destroy(event.packet);
	};
	const auto start = std::chrono::steady_clock::now();
	while (server->connectedPeers < static_cast<std::size_t>(players) &&
		   std::chrono::steady_clock::now() - start < std::chrono::seconds(20))
	{
		work(server);
		for (ENetHost *client : clients)
			work(client);
	}
	std::size_t total = 0;
	for (const Sent &packet : sent)
		total += packet.size;
	const std::vector<std::uint8_t> bytes(total, 7); // each player's are his own
	std::vector<double> times;
	for (int i = 0; i < 60; ++i)
	{
		const double before = Used();
		work(server);
		const std::uint8_t *next = bytes.data();
		for (const Sent &packet : sent)
		{
			const std::uint32_t flags =
				packet.channel == Channel::Reliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNSEQUENCED;
			enet_peer_send(&server->peers[packet.link], static_cast<std::uint8_t>(packet.channel),
						   enet_packet_create(next, packet.size, flags));
			next += packet.size;
		}
		enet_host_flush(server);
		times.push_back(Used() - before);
		for (ENetHost *client : clients)
			work(client);
	}
	for (ENetHost *client : clients)
		enet_host_destroy(client);
	enet_host_destroy(server);
	return Best(times);
}

std::size_t Bytes(const std::vector<Sent> &sent)
{
	std::size_t sum = 0;
	for (const Sent &packet : sent)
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
	const double whole = Best(many);
	const auto packets = world.sent;
	const double bare = BareFrame(packets, 1000);
	std::fprintf(stderr, "1,000 players: %.1f ms a frame, %zu packets of %zu bytes; bare %.1f ms\n", whole * 1e3,
				 packets.size(), Bytes(packets) / std::max<std::size_t>(packets.size(), 1), bare * 1e3);
	figures.Add("1,000 players and 5,000 others to the bare packets", whole / bare, 3.0);
	figures.Add("cost of a player among 1,000 to one among 100", whole / 1000.0 / (Best(few) / 104.0), 1.25);

	std::vector<double> quiet, loud;
	for (int i = 0; i < 100; ++i)
	{
		quiet.push_back(world.Frame());
		world.crowd->Flood();
		loud.push_back(world.Frame());
	}
	figures.Add("frame while one client floods the server to a quiet one", Best(loud) / Best(quiet), 1.2);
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
