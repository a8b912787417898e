// A mutation fuzzer for the server's message handlers: engine_net_fuzz [MESSAGES] [SEED].
//
// It records a real client's traffic, mutates it and sends it alternately from an object's owner and from another
// client. The server must not crash, and server-authoritative state must not change.
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "engine/core/text/Log.h"
#include "engine/net/transport/ClientEndpoint.h"
#include "tests/engine/net/replication/Hive.h"
#include "tests/support/RecordingTransport.h"

namespace Talvaro
{
namespace
{

using Bytes = std::vector<std::uint8_t>;

struct Message
{
	std::uint16_t id = 0;
	Bytes bytes;
};

// Message handlers like those of a game.
class Manager : public NetworkGameManager
{
public:
	static void Describe(ClassInfo<Manager> &c) { c.Base<NetworkGameManager>(); }
	long chatCount = 0;

private:
	void RegisterServerMessages() override
	{
		NetworkGameManager::RegisterServerMessages();
		Server()->messagesPerFrame = 1'000'000;
		Server()->rateLimits = RateLimits::None();
		RegisterServerMessage(101, &Manager::HandleChat);
		RegisterServerMessage(102, &Manager::HandleRequest);
	}
	void DeserializeClientReadyExtra(ConnectionId, NetReader &message) override { message.Read<std::vector<Comb>>(); }
	void HandleChat(ConnectionId, NetReader &message)
	{
		const auto channel = message.Read<std::uint8_t>();
		const auto text = message.Read<std::string>();
		const auto names = message.Read<std::map<std::string, std::vector<std::int32_t>>>();
		if (!message.HasFailed())
			chatCount += channel + text.size() + names.size() > 0;
	}
	void HandleRequest(ConnectionId sender, NetReader &message)
	{
		const auto header = message.Read<BaseAckMessage>();
		const auto position = message.Read<Vector3>();
		if (!message.HasFailed())
			Server()->Respond(sender, 102, header.ackId, AckResponseCode::Success, position);
	}
};

class Fuzzer
{
public:
	explicit Fuzzer(std::uint32_t seed) : random(seed), world(MakeSettings(packetLog))
	{
		owner = &world.Join();
		stranger = &world.Join();
		owned = world.Host().Spawn("Hive", *owner).Get<Hive>();
		unowned = world.Host().Spawn("Hive").Get<Hive>();
		for (Hive *hive : {owned, unowned})
		{
			hive->title = "untouched";
			hive->gold = 77;
			hive->combs.Add({5, 6});
			hive->notes.Add(9);
		}
		RecordCorpus();
	}

	// Returns false if protected state changed.
	bool Send(long count)
	{
		const std::string before = AuthoritativeState(*owned) + FullState(*unowned);
		const std::string whole = FullState(*owned);
		for (long i = 0; i < count; ++i)
		{
			const Message message = MakeMessage();
			ClientEndpoint *from = isOwnersTurn ? owner->Manager().Client() : stranger->Manager().Client();
			if (from)
				from->SendBytes(message.id, message.bytes, static_cast<Channel>(random() % 3));
		}
		world.Run(0.02f, 0.01f);
		const bool isSame =
			before == AuthoritativeState(*owned) + FullState(*unowned) && (isOwnersTurn || whole == FullState(*owned));
		if (!isSame)
			std::printf("changed by %s:\n%s\n%s\n%s\n", isOwnersTurn ? "the owner" : "a non-owner", before.c_str(),
						(AuthoritativeState(*owned) + FullState(*unowned)).c_str(), FullState(*owned).c_str());
		// Reconnects the clients that were kicked.
		for (TestWorld::Peer *peer : {owner, stranger})
			if (!peer->Manager().IsClientConnected())
				peer->Manager().StartClient("127.0.0.1", world.Host().Manager().Port());
		isOwnersTurn = !isOwnersTurn;
		return isSame;
	}

	// Sends packets with invalid framing, for which the server closes the connection.
	void SendNoise()
	{
		const auto transport = stranger->Manager().transportFactory();
		transport->Connect("127.0.0.1", world.Host().Manager().Port());
		Transport::Event event;
		while (transport->Poll(event))
			;
		for (int i = 0; i < 20; ++i)
			transport->Send(0, Channel::Reliable,
							i == 0 && random() % 2 ? Bytes(packetLog->begin()->second.front()) : Noise(64));
		world.Run(0.02f, 0.01f);
	}

	std::size_t CorpusSize() const { return corpus.size(); }
	long ChatCount() { return world.Host().App().scenes.First<Manager>()->chatCount; }

private:
	static TestWorld::Settings MakeSettings(std::shared_ptr<PacketLog> &packetLog)
	{
		packetLog = std::make_shared<PacketLog>();
		TestWorld::Settings settings = HiveWorld();
		settings.scene = "Meadow";
		settings.isServerOnly = true;
		settings.makeManager = [](SceneObject &object) -> NetworkGameManager & { return object.Add<Manager>(); };
		settings.wrap = [packetLog](std::unique_ptr<Transport> inner) -> std::unique_ptr<Transport>
		{ return std::make_unique<RecordingTransport>(std::move(inner), packetLog); };
		return settings;
	}

	// Records a normal session as the fuzzer's corpus.
	void RecordCorpus()
	{
		packetLog->clear();
		world.Run(0.3f);
		Hive &copy = *owner->Get<Hive>(owned->GetObjectId());
		for (int i = 0; i < 100; ++i)
		{
			copy.aim = Vector3(static_cast<float>(i), 1, 2);
			copy.target = static_cast<std::uint32_t>(i);
			copy.Take(0);
			copy.Hum(0);
			NetWriter chat;
			chat.Value(std::uint8_t{1});
			chat.Value(std::string("chat"));
			chat.Value(std::map<std::string, std::vector<std::int32_t>>{{"Ann", {1, 2, 3000}}, {"Bob", {}}});
			owner->Manager().SendToServer(101, chat);
			owner->Manager().Client()->Request(102, Vector3(1, 2, 3), [](AckResponseCode, NetReader &) {});
			world.Run(0.05f);
		}
		owned->bees = 0;
		for (const auto &[link, packets] : *packetLog)
			for (const Bytes &packet : packets)
			{
				NetReader reader(packet);
				while (!reader.IsAtEnd())
				{
					NetReader message(reader.ReadBytes(reader.ReadPacked<std::uint32_t>()));
					const auto id = message.ReadPacked<std::uint16_t>();
					corpus.push_back({id, Bytes(message.Remaining().begin(), message.Remaining().end())});
				}
			}
	}

	// Server-authoritative state.
	static std::string AuthoritativeState(const Hive &hive)
	{
		return fmt::format("{}|{}|{}|{}|{}|{}|{}|", hive.title.Value(), hive.gold.Value(), hive.isFull.Value(),
						   hive.combs.Count(), hive.combs[0].secret, hive.notes.Count(), hive.buzzes);
	}
	static std::string FullState(const Hive &hive)
	{
		return AuthoritativeState(hive) + fmt::format("{}|{}|{}|{}|{}|{}|{}|{}", hive.bees.Value(), hive.taken,
													  hive.hums, hive.stings, hive.target.Value(), hive.aim->x,
													  hive.Position().x, hive.GetNetworkIdentity().Owner());
	}

	Bytes Noise(std::size_t maxSize)
	{
		Bytes bytes(random() % maxSize);
		for (std::uint8_t &byte : bytes)
			byte = static_cast<std::uint8_t>(random());
		return bytes;
	}

	Message MakeMessage()
	{
		Message message = corpus[random() % corpus.size()];
		Bytes &bytes = message.bytes;
		const std::uint32_t mutation = random() % 8;
		if (mutation == 0)
			message = {static_cast<std::uint16_t>(random() % 260), Noise(40)};
		if (mutation == 1)
			message.id = static_cast<std::uint16_t>(random() % 260);
		if (mutation == 2 && !bytes.empty())
			bytes.resize(random() % bytes.size());
		if (mutation == 3)
		{
			const Bytes more = Noise(20);
			bytes.insert(bytes.begin() + static_cast<std::ptrdiff_t>(random() % (bytes.size() + 1)), more.begin(),
						 more.end());
		}
		constexpr std::uint8_t extremes[] = {0, 1, 0x7F, 0x80, 0xFF, 0xFE, 0xF9, 0xFB};
		if (mutation >= 4 && !bytes.empty())
			for (std::uint32_t i = 0; i <= mutation - 4; ++i)
				bytes[random() % bytes.size()] =
					random() % 2 ? extremes[random() % std::size(extremes)] : static_cast<std::uint8_t>(random());
		return message;
	}

	std::mt19937 random;
	std::shared_ptr<PacketLog> packetLog;
	TestWorld world;
	TestWorld::Peer *owner = nullptr, *stranger = nullptr;
	Ref<Hive> owned, unowned;
	std::vector<Message> corpus;
	bool isOwnersTurn = false;
};

int Run(long count, std::uint32_t seed)
{
	SetLogLevel(LogLevel::Error);
	Fuzzer fuzzer(seed);
	constexpr long round = 1000;
	for (long sent = 0; sent < count; sent += round)
	{
		if (!fuzzer.Send(round))
			return 1;
		if (sent / round % 20 == 0)
			fuzzer.SendNoise();
	}
	// Guards against a vacuous pass: enough messages must have reached a handler.
	const long chatCount = fuzzer.ChatCount();
	std::printf("%ld messages mutated from a corpus of %zu, %ld chat messages parsed: server state unchanged\n", count,
				fuzzer.CorpusSize(), chatCount);
	return chatCount > count / 100 ? 0 : 1;
}

}
}

int main(int argc, char **argv)
{
	return Talvaro::Run(argc > 1 ? std::atol(argv[1]) : 200'000,
						argc > 2 ? static_cast<std::uint32_t>(std::atol(argv[2])) : 1);
}
