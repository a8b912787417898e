// A LAN host with 200 players in 4 guilds of 50 and 25 parties of 8: the member refresh of each second, and a whole
// trade between two guests, compared with the same packets on ENet alone and the same files written directly.
// And what that refresh costs a client with an open guild window.

#include <array>
#include <chrono>
#include <cstdio>
#include <fcntl.h>
#include <functional>
#include <stdexcept>
#include <unistd.h>
#include <vector>

#include "apps/all_classes/AllClasses.h"
#include "benches/CrowdedHost.h"
#include "character/inventory/Inventory.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/BaseItem.h"
#include "engine/core/text/Log.h"
#include "engine/ui/layout/Ui.h"
#include "session/saves/SaveFiles.h"
#include "session/social/GuildService.h"
#include "session/social/OnlineStatus.h"
#include "session/social/PartyService.h"
#include "session/social/SocialMessages.h"
#include "tests/support/TestSession.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "ui/game/social/UIGuild.h"
#include "world/dealing/PlayerDealing.h"

using namespace Talvaro;

namespace
{

constexpr int playerCount = CrowdedHost::Players;

// The first player of each run founds the group and the rest join it. Player 73 joins the party of
// player 72 (73 - 73 % 8) and the guild of player 50 (73 - 73 % 50). Founding is made free first,
// so that no founder is refused for lack of items or gold.
void FormGroups(LanRpgNetworkManager &manager)
{
	SocialSystemSetting &setting = *GameInstance::Singleton()->GetSocialSystemSetting();
	setting.createGuildRequireItems.clear();
	setting.createGuildRequiredGold = 0;
	const auto players = manager.PlayerCharacters().GetPlayerCharacters();
	for (std::size_t i = 0; i < players.size(); ++i)
	{
		if (i % 8 == 0)
			manager.Parties().CreateParty(*players[i], true, true);
		else
			manager.Parties().AddPartyMember(*players[i - i % 8], *players[i]);
		if (i % 50 == 0)
			manager.Guilds().CreateGuild(*players[i], "Bell ringers");
		else
			manager.Guilds().AddGuildMember(*players[i - i % 50], *players[i]);
		if (players[i]->PartyId() == 0 || players[i]->GuildId() == 0)
			throw std::runtime_error("a player was refused");
	}
}

// Two real guests beside the crowd. Only the network and the saves run during a trade, no frames.
class Traders
{
public:
	// The packets of one request and of the server's answers.
	struct Exchange
	{
		std::size_t sender;
		std::size_t requestSize;
		// By guest, the sizes of the packets sent to it, in the order of sending.
		std::array<std::vector<std::size_t>, 2> answerSizes;
	};

	explicit Traders(CrowdedHost &value) : host(value)
	{
		for (LanPeer &guest : guests)
		{
			const PeerScope scope(*guest.peer);
			PlayerCharacterData character = host.MakeCharacter(guest.peer);
			character.gold = 1000;
			character.nonEquipItems.Add(CharacterItem::Create(BaseGameData::MakeDataId("Greatsword")));
			guest.manager->autoSaveDuration = 1e9f;
			guest.Start(GameStartType::Client, character, host.manager->Port());
		}
		// A guest has no character of its own until the host has let it in. The limit turns a
		// failed connection into an error instead of an endless loop.
		for (int i = 0; !Player(0) || !Player(1); ++i)
		{
			if (i == 20'000)
				throw std::runtime_error("the guests did not connect");
			Frame();
		}
	}

	void Frame()
	{
		const PeerScope scope(*host.peer);
		host.Frame();
		for (LanPeer &guest : guests)
			guest.peer.Frame(LanPeer::FrameTime);
	}
	// Takes in what the server sent and returns the acknowledgements, without running a game
	// frame.
	void Poll()
	{
		for (LanPeer &guest : guests)
		{
			const PeerScope scope(*guest.peer);
			guest.manager->Client()->Update();
			guest.manager->Client()->Flush();
		}
	}

	// A sword for gold, from the request until both files are on the disk. Seller and buyer take turns.
	double Trade()
	{
		Frame();
		exchanges.clear();
		const std::size_t buyer = seller;
		// The roles swap before each trade, so guest 1 sells first. Gold goes from 1,000 each to
		// 900 and 1,100 and back again, so neither guest runs out of gold or swords however often
		// this is repeated.
		seller = 1 - seller;
		const int gold = Player(seller)->Gold();
		// Looked up anew for each trade, because swords leave and enter the inventories and the
		// slot may change.
		const auto slot =
			static_cast<std::int16_t>(IndexOfNonEquipItem(*Player(seller), BaseGameData::MakeDataId("Greatsword")));
		const double time = Measure(
			[&]
			{
				Send(seller, &PlayerDealing::RequestSendDealingRequest, Player(buyer)->GetObjectId());
				Send(buyer, &PlayerDealing::RequestAcceptDealingRequest);
				Send(seller, &PlayerDealing::RequestSetDealingItem, slot, std::int16_t{1});
				Send(buyer, &PlayerDealing::RequestSetDealingGold, 100);
				// Both sides lock before either confirms. With the four requests above this makes
				// eight exchanges.
				for (const auto request : {&PlayerDealing::RequestLockDealing, &PlayerDealing::RequestConfirmDealing})
					for (const std::size_t sender : {seller, buyer})
						Send(sender, request);
				for (std::size_t i = 0; i < guests.size(); ++i) // reading waits for the write
					files[i] = guests[i].peer->Get<SaveFiles>().Read(Player(i)->Id() + ".sav")->value();
			});
		// This is the seller's own client, so the check also proves that the server's answers
		// arrived there.
		if (Player(seller)->Gold() != gold + 100)
			throw std::runtime_error("the trade failed");
		return time;
	}

	// Of the last trade.
	std::vector<Exchange> exchanges;
	std::array<std::string, 2> files;

private:
	BasePlayerCharacterEntity *Player(std::size_t index) const
	{
		return guests[index].manager->PlayerCharacters().owningCharacter;
	}

	// Carries one request all the way: the guest sends it, the server handles it and answers, and
	// both guests read the answers. Only then may the next request follow, as it builds on the
	// state that this one left.
	template <class Request, class... Args> void Send(std::size_t sender, Request request, Args... args)
	{
		LanPeer &guest = guests[sender];
		// Both records are emptied first, so that what they hold afterwards belongs to this
		// request alone.
		guest.sent.clear();
		host.sent.clear();
		{
			const PeerScope scope(*guest.peer);
			(Player(sender)->Dealing().*request)(args...);
			guest.manager->Client()->Flush();
		}
		Endpoint &server = *host.manager->Server();
		server.Update();
		server.Flush();
		// Throws if the guest sent nothing, for example because its client refused the request.
		Exchange &exchange = exchanges.emplace_back(Exchange{sender, guest.sent.at(0).size, {}});
		// The server may also have sent to the crowd. Only packets on the links of the two guests
		// are kept.
		for (const SentPacket &packet : host.sent)
			for (std::size_t i = 0; i < guests.size(); ++i)
				if (packet.link == server.LinkOf(guests[i].manager->Client()->Id()))
					exchange.answerSizes[i].push_back(packet.size);
		Poll();
	}

	CrowdedHost &host;
	std::array<LanPeer, 2> guests;
	std::size_t seller = 0;
};

// Baseline: an ENet server with as many clients, which replays a trade's packets and writes its files.
class BareTrade
{
public:
	BareTrade()
	{
		// Port 0 lets the system choose a free one, which is read back below for the clients.
		ENetAddress address{ENET_HOST_ANY, 0};
		server = enet_host_create(&address, playerCount, 3, 0, 0);
		address.port = server->address.port;
		enet_address_set_host_ip(&address, "127.0.0.1");
		// The two traders connect first, so they are the server's first peers.
		for (const std::size_t count : {1, 1, 66, 66, 66})
		{
			// The counts add up to 200, the server's limit. Waiting for each host before making
			// the next keeps the traders at peers 0 and 1, on which Replay relies.
			const std::size_t wanted = server->connectedPeers + count;
			ENetHost *client = clients.emplace_back(enet_host_create(nullptr, count, 3, 0, 0));
			for (std::size_t i = 0; i < count; ++i)
				enet_host_connect(client, &address, 3, 0);
			// An ENet connection takes several messages in both directions, so the two ends are
			// served in turn until the server has them all.
			while (server->connectedPeers < wanted)
				Service(client), Service(server);
		}
	}
	~BareTrade()
	{
		for (ENetHost *client : clients)
			enet_host_destroy(client);
		enet_host_destroy(server);
	}

	// Repeats the latest trade, so one must have run before: until then there are no exchanges and
	// the files are empty.
	double Replay(const Traders &traders)
	{
		// Clears the acknowledgements left from the previous replay before the clock starts.
		Service(server);
		for (ENetHost *client : clients)
			Service(client);
		Service(server);
		return Measure(
			[&]
			{
				for (const Traders::Exchange &exchange : traders.exchanges)
				{
					Send(clients[exchange.sender]->peers[0], exchange.requestSize);
					enet_host_flush(clients[exchange.sender]);
					Service(server);
					for (std::size_t i = 0; i < 2; ++i)
						for (const std::size_t size : exchange.answerSizes[i])
							Send(server->peers[i], size);
					enet_host_flush(server);
					Service(clients[0]), Service(clients[1]);
				}
				WriteFile(folders[0], traders.files[0]), WriteFile(folders[1], traders.files[1]);
			});
	}

private:
	static void Service(ENetHost *host)
	{
		// A timeout of 0 handles what is there and does not wait. Received packets belong to the
		// caller, who must destroy them.
		for (ENetEvent event; enet_host_service(host, &event, 0) > 0;)
			if (event.type == ENET_EVENT_TYPE_RECEIVE)
				enet_packet_destroy(event.packet);
	}
	void Send(ENetPeer &peer, std::size_t size) const
	{
		// ENet copies the bytes, so one payload serves for all packets. Only the size matters, and
		// it must not exceed the payload's 64 KiB.
		enet_peer_send(&peer, 0, enet_packet_create(payload.data(), size, ENET_PACKET_FLAG_RELIABLE));
	}
	// As durable as a save: written, synced, renamed, and the folder synced.
	static void WriteFile(const TestFolder &folder, const std::string &bytes)
	{
		const auto temporary = folder.Path() / "new", target = folder.Path() / "character";
		const int file = open(temporary.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
		const int directory = open(folder.Path().c_str(), O_RDONLY);
		// The order makes it durable. The content is synced before the rename, so that the final
		// name never stands for a half-written file, and syncing the folder then secures the
		// rename itself. The first failure skips the rest.
		const bool isWritten = write(file, bytes.data(), bytes.size()) == std::ssize(bytes) && fsync(file) == 0 &&
							   std::rename(temporary.c_str(), target.c_str()) == 0 && fsync(directory) == 0;
		close(file);
		close(directory);
		if (!isWritten)
			throw std::runtime_error("the file was not written");
	}

	ENetHost *server = nullptr;
	std::vector<ENetHost *> clients;
	std::array<TestFolder, 2> folders;
	std::vector<std::uint8_t> payload = std::vector<std::uint8_t>(64 * 1024, 7);
};

// Opens a member that is not public. The pointer taken through this struct still has the type of a
// member of OnlineStatus, so it can be called on the manager's existing object, and no OnlinePass
// is ever created.
struct OnlinePass : OnlineStatus
{
	using OnlineStatus::UpdateOnlineCharacters;
};

// Like the baseline, each sample includes the acknowledgements of the previous one.
double MeasurePass(CrowdedHost &host, Traders &traders)
{
	LanRpgNetworkManager &manager = *host.manager;
	std::vector<double> times;
	traders.Frame();
	for (int i = 0; i < 60; ++i)
	{
		// The crowd, the guests and the host's own client read the previous refresh here, outside
		// the measured part. The server then finds their acknowledgements waiting.
		host.crowd->Update(host.peer->clock.UnscaledTime());
		traders.Poll();
		manager.Client()->Update();
		host.sent.clear();
		times.push_back(MeasureThreadCpu(
			[&]
			{
				manager.Server()->Update();
				(manager.Online().*&OnlinePass::UpdateOnlineCharacters)();
				manager.Server()->Flush();
			}));
	}
	// The record was emptied before the last pass, so it must hold exactly one packet for each
	// player. The baseline sends these same packets.
	if (host.sent.size() != playerCount)
		throw std::runtime_error("the refresh did not reach everybody");
	return Median(times);
}

// A guest's open guild window with 50 members online, whose hit points all change. Both sides include the layout and
// leave out the painting, which would be the same.
class OpenGuildWindow
{
public:
	OpenGuildWindow()
	{
		GuildData &guild = guest.Manager().Guilds().clientGuild.emplace(1, "Bell ringers", guest.Player()->Id());
		guest.Player()->SetGuildId(guild.id);
		// The founder is already a member, so 49 more make 50.
		for (int i = 1; i < 50; ++i)
			guild.AddMember(SocialCharacterData{.id = "Character" + std::to_string(i)});
		window->Show();
	}

	double TakeUpdates()
	{
		// The messages are written before the clock starts, so that only reading and showing them
		// is measured.
		std::vector<std::vector<std::uint8_t>> messages;
		for (const SocialCharacterData &member : NextMembers())
		{
			NetWriter writer;
			writer.Value(UpdateSocialMemberMessage{UpdateSocialMemberMessage::UpdateType::Update, 1, true, member});
			messages.push_back(writer.Take());
		}
		return Time(
			[&]
			{
				for (const std::vector<std::uint8_t> &message : messages)
				{
					NetReader reader(message);
					guest.Manager().Guilds().HandleUpdateGuildMemberAtClient(NoConnection, reader);
				}
				(window->*&Frame::OnUpdate)();
			});
	}
	double Redraw()
	{
		// The data changes outside the measured part. What is timed is one redraw of the whole
		// window.
		for (const SocialCharacterData &member : NextMembers())
			UIGuild::Guild()->UpdateMember(member);
		return Time([&] { window->UpdateGuildUIs(UIGuild::Guild()); });
	}

private:
	struct Frame : UIGuild
	{
		using UIGuild::OnUpdate;
	};

	std::vector<SocialCharacterData> NextMembers()
	{
		// Runs from 1 to 500 and then starts again at 1. Two calls in a row never give the same
		// value, so every row has something to redraw.
		hp = hp % 500 + 1;
		// A copy: the guild keeps its old values until the caller passes these on.
		std::vector<SocialCharacterData> members = UIGuild::Guild()->GetMembers();
		for (SocialCharacterData &member : members)
		{
			member = {member.id, "Name of " + member.id, guest.Player()->DataId(), 12, hp, 500, 40, 80};
			guest.Manager().Online().NotifyOnlineCharacter(member.id);
		}
		return members;
	}
	double Time(const std::function<void()> &work)
	{
		const double time = MeasureThreadCpu(
			[&]
			{
				work();
				guest->Get<Ui>().LayoutNow();
			});
		// Row 49 is the last of 50. As the hit points are new in each sample, a row left over from
		// the previous one cannot pass.
		const UISocialCharacter *last = window->MemberList().GetManager().Get(49);
		if (!last || last->Member().currentHp != hp)
			throw std::runtime_error("the window was not redrawn");
		return time;
	}

	// The order of these members matters. The guest comes from the session, and its scope must be
	// entered before the window is looked up through the singleton. On destruction the scope is
	// left before the session goes.
	TestSession session{{.hasControllers = true}};
	TestSession::Peer &guest = session.Join();
	PeerScope scope{guest.App()};
	UIGuild *window = BaseUISceneGameplay::Singleton()->Self().GetInChildren<UIGuild>(true);
	int hp = 0;
};
}

int main()
{
	RegisterAllClasses();
	SetLogLevel(LogLevel::Error);
	CrowdedHost host(2);
	host.isWalking = false;
	// Puts autosaves out of reach, so that none falls into a sample.
	host.manager->autoSaveDuration = 1e9f;
	Traders traders(host);
	const PeerScope scope(*host.peer);
	FormGroups(*host.manager);
	// Lets the messages about the new groups go out before anything is measured.
	for (int i = 0; i < 40; ++i)
		traders.Frame();

	BenchReport report;
	report.CompareMedians(
		"social: member refresh of 200 players / bare ENet", 3.0, [&] { return MeasurePass(host, traders); },
		[&]
		{
			// Uses the packets that the latest pass left in the record, so a pass must have run
			// before. The links are renumbered from 0 to 199 for the bare server.
			std::vector<SentPacket> packets = host.sent;
			for (std::size_t i = 0; i < packets.size(); ++i)
				packets[i].link = static_cast<LinkId>(i);
			return Median(BareEnetFrameTimes(packets, playerCount));
		},
		7);
	BareTrade bare;
	report.CompareMedians(
		"social: a trade / its packets and file writes", 1.5, [&] { return traders.Trade(); },
		[&] { return bare.Replay(traders); }, 101);
	OpenGuildWindow guild;
	report.CompareMedians(
		"social: guild window, 50 member updates / one redraw", 1.5, [&] { return guild.TakeUpdates(); },
		[&] { return guild.Redraw(); }, 201);
	return report.Status();
}
