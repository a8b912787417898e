// Sends a server what no honest client would: engine_net_fuzz [MESSAGES] [SEED].
//
// Traffic of a real client is recorded, changed at random and sent to every handler, once by a stranger and once by the
// owner of an object. Nothing that only the server may change may change, and nothing may break.
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "engine/core/text/Log.h"
#include "engine/net/transport/ClientEndpoint.h"
#include "tests/engine/net/replication/Hive.h"
#include "tests/support/Recorder.h"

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

// Handlers as games have them.
class Manager : public NetworkGameManager
{
public:
	static void Describe(ClassInfo<Manager> &c) { c.Base<NetworkGameManager>(); }
	long heard = 0;

private:
	void RegisterServerMessages() override
	{
		NetworkGameManager::RegisterServerMessages();
		Server()->messagesPerFrame = 1'000'000;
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
			heard += channel + text.size() + names.size() > 0;
	}
	void HandleRequest(ConnectionId sender, NetReader &message)
	{
		const auto envelope = message.Read<BaseAckMessage>();
		const auto place = message.Read<Vector3>();
		if (!message.HasFailed())
			Server()->Respond(sender, 102, envelope.ackId, AckResponseCode::Success, place);
	}
};

class Attack
{
public:
	explicit Attack(std::uint32_t seed) : random(seed), world(MakeSettings(record))
	{
		owner = &world.Join();
		stranger = &world.Join();
		owned = world.Host().Spawn("Hive", *owner).Get<Hive>();
		free = world.Host().Spawn("Hive").Get<Hive>();
		for (Hive *hive : {owned, free})
		{
			hive->title = "untouched";
			hive->gold = 77;
			hive->combs.Add({5, 6});
			hive->notes.Add(9);
		}
		RecordPlay();
	}

	// False when the server's state has changed.
	bool Send(long count)
	{
		const std::string before = Protected(*owned) + Everything(*free);
		const std::string whole = Everything(*owned);
		for (long i = 0; i < count; ++i)
		{
			const Message message = MakeMessage();
			ClientEndpoint *from = isOwnersTurn ? owner->Manager().Client() : stranger->Manager().Client();
			if (from)
				from->SendBytes(message.id, message.bytes, static_cast<Channel>(random() % 3));
		}
		world.Run(0.02f, 0.01f);
		const bool isSame =
			before == Protected(*owned) + Everything(*free) && (isOwnersTurn || whole == Everything(*owned));
		if (!isSame)
			std::printf("changed by %s:\n%s\n%s\n%s\n", isOwnersTurn ? "the owner" : "a stranger", before.c_str(),
						(Protected(*owned) + Everything(*free)).c_str(), Everything(*owned).c_str());
		// Whoever was thrown out comes back.
		for (TestWorld::Peer *peer : {owner, stranger})
			if (!peer->Manager().IsClientConnected())
				peer->Manager().StartClient("127.0.0.1", world.Host().Manager().Port());
		isOwnersTurn = !isOwnersTurn;
		return isSame;
	}

	// Packets that are no messages at all. The server ends such a connection.
	void SendNoise()
	{
		const auto transport = stranger->Manager().transportFactory();
		transport->Connect("127.0.0.1", world.Host().Manager().Port());
		Transport::Event event;
		while (transport->Poll(event))
			;
		for (int i = 0; i < 20; ++i)
			transport->Send(0, Channel::Reliable,
							i == 0 && random() % 2 ? Bytes(record->begin()->second.front()) : Noise(64));
		world.Run(0.02f, 0.01f);
	}

	std::size_t RecordedCount() const { return recorded.size(); }
	long HeardCount() { return world.Host().App().scenes.First<Manager>()->heard; }

private:
	static TestWorld::Settings MakeSettings(std::shared_ptr<Record> &record)
	{
		record = std::make_shared<Record>();
		TestWorld::Settings settings = HiveWorld();
		settings.scene = "Meadow";
		settings.isServerOnly = true;
		settings.makeManager = [](SceneObject &object) -> NetworkGameManager & { return object.Add<Manager>(); };
		settings.wrap = [record](std::unique_ptr<Transport> inner) -> std::unique_ptr<Transport>
		{ return std::make_unique<Recorder>(std::move(inner), record); };
		return settings;
	}

	// Somebody plays for a while; the clients' packets are what the attack is made of.
	void RecordPlay()
	{
		record->clear();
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
		for (const auto &[link, packets] : *record)
			for (const Bytes &packet : packets)
			{
				NetReader reader(packet);
				while (!reader.IsAtEnd())
				{
					NetReader message(reader.Take(reader.ReadPacked<std::uint32_t>()));
					const auto id = message.ReadPacked<std::uint16_t>();
					recorded.push_back({id, Bytes(message.Rest().begin(), message.Rest().end())});
				}
			}
	}

	// The server decides on these alone.
	static std::string Protected(const Hive &hive)
	{
		return fmt::format("{}|{}|{}|{}|{}|{}|{}|", hive.title.Value(), hive.gold.Value(), hive.isFull.Value(),
						   hive.combs.Count(), hive.combs[0].secret, hive.notes.Count(), hive.buzzes);
	}
	static std::string Everything(const Hive &hive)
	{
		return Protected(hive) + fmt::format("{}|{}|{}|{}|{}|{}|{}|{}", hive.bees.Value(), hive.taken, hive.hums,
											 hive.stings, hive.target.Value(), hive.aim->x, hive.Position().x,
											 hive.Identity().Owner());
	}

	Bytes Noise(std::size_t most)
	{
		Bytes bytes(random() % most);
		for (std::uint8_t &byte : bytes)
			byte = static_cast<std::uint8_t>(random());
		return bytes;
	}

	Message MakeMessage()
	{
		Message message = recorded[random() % recorded.size()];
		Bytes &bytes = message.bytes;
		const std::uint32_t way = random() % 8;
		if (way == 0)
			message = {static_cast<std::uint16_t>(random() % 260), Noise(40)};
		if (way == 1)
			message.id = static_cast<std::uint16_t>(random() % 260);
		if (way == 2 && !bytes.empty())
			bytes.resize(random() % bytes.size());
		if (way == 3)
		{
			const Bytes more = Noise(20);
			bytes.insert(bytes.begin() + static_cast<std::ptrdiff_t>(random() % (bytes.size() + 1)), more.begin(),
						 more.end());
		}
		constexpr std::uint8_t extremes[] = {0, 1, 0x7F, 0x80, 0xFF, 0xFE, 0xF9, 0xFB};
		if (way >= 4 && !bytes.empty())
			for (std::uint32_t i = 0; i <= way - 4; ++i)
				bytes[random() % bytes.size()] =
					random() % 2 ? extremes[random() % std::size(extremes)] : static_cast<std::uint8_t>(random());
		return message;
	}

	std::mt19937 random;
	std::shared_ptr<Record> record;
	TestWorld world;
	TestWorld::Peer *owner = nullptr, *stranger = nullptr;
	Ref<Hive> owned, free;
	std::vector<Message> recorded;
	bool isOwnersTurn = false;
};

int Run(long count, std::uint32_t seed)
{
	SetLogLevel(LogLevel::Error);
	Attack attack(seed);
	constexpr long round = 1000;
	for (long sent = 0; sent < count; sent += round)
	{
		if (!attack.Send(round))
			return 1;
		if (sent / round % 20 == 0)
			attack.SendNoise();
	}
	// Most are nonsense, but a server that hears nothing proves nothing.
	const long heard = attack.HeardCount();
	std::printf("%ld messages made of %zu recorded ones, %ld chat lines among them: the server stands, unchanged\n",
				count, attack.RecordedCount(), heard);
	return heard > count / 100 ? 0 : 1;
}

}
}

int main(int argc, char **argv)
{
	return Talvaro::Run(argc > 1 ? std::atol(argv[1]) : 200'000,
						argc > 2 ? static_cast<std::uint32_t>(std::atol(argv[2])) : 1);
}
