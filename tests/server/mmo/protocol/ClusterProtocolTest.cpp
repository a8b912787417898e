/*
 * Tests how the servers of a cluster talk to each other: the bytes of their messages, the hash
 * that proves a server, and what the central and chat servers do with registrations, user reports,
 * spawn requests and chat. Most tests run both roles in one peer on an in-memory network. A role
 * must be started before fakes connect to it; Join also registers them. Sent messages take effect
 * during Run, and Take then shows what a fake has received since the last Take.
 */
#include <gmock/gmock.h>

#include "character/social/ChatMessage.h"
#include "engine/core/object/EnumNames.h"
#include "engine/net/transport/LocalTransport.h"
#include "server/mmo/RegisterCluster.h"
#include "server/mmo/central/CentralNetworkManager.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "server/mmo/protocol/ClusterContext.h"
#include "server/mmo/protocol/ServerProof.h"
#include "session/social/SocialMessages.h"
#include "tests/support/TestPeer.h"

namespace Talvaro::MMO
{

namespace
{

using testing::ElementsAre;
using testing::IsEmpty;
using PeerType = CentralServerPeerType;
using Report = UpdateUserCharacterMessage::UpdateType;
using Lines = std::vector<std::string>;

// Gives the bytes as they travel, two lowercase digits each. Integers are little-endian, so -2 in
// four bytes reads feffffff.
template <class M> std::string Hex(const M &message)
{
	NetWriter writer;
	writer.Value(message);
	std::string hex;
	for (const std::uint8_t byte : writer.Bytes())
		hex += fmt::format("{:02x}", byte);
	return hex;
}

// Any other server, or a stranger. It notes what it is sent.
class FakeServer : public ClientEndpoint
{
public:
	FakeServer(Application &app, std::unique_ptr<Transport> ownedTransport)
		: ClientEndpoint(app, std::move(ownedTransport))
	{
		HandleResponses(MMOMessageTypes::ResponseAppServerRegister);
		HandleResponses(MMOMessageTypes::ResponseSpawnMap);
		Handle(MMOMessageTypes::ResponseAppServerAddress,
			   [this](ConnectionId sender, NetReader &message)
			   {
				   // This message arrives both as the answer to a request and unasked, as news of
				   // another server. CompleteRequest tells them apart by the ack header, which
				   // therefore has to be read first; only news is noted.
				   if (CompleteRequest(sender, message.Read<BaseAckMessage>(), message))
					   return;
				   const auto peer = message.Read<ResponseAppServerAddressMessage>().peerInfo;
				   received.push_back(PeerTypeName(peer.peerType) + peer.extra);
			   });
		Handle(MMOMessageTypes::RequestSpawnMap,
			   [this](ConnectionId, NetReader &message)
			   {
				   // Kept so that a test can answer later, or let the wrong sender answer with the
				   // right id.
				   spawnAckId = message.Read<BaseAckMessage>().ackId;
				   const auto request = message.Read<RequestSpawnMapMessage>();
				   received.push_back("Spawn " + request.mapId + " " + request.instanceId);
			   });
		Handle(MMOMessageTypes::UpdateMapUser,
			   [this](ConnectionId, NetReader &message)
			   {
				   const auto update = message.Read<UpdateUserCharacterMessage>();
				   received.push_back(fmt::format("{} {}", NameOf(update.type), update.data.id));
			   });
		Handle(MMOMessageTypes::Chat,
			   [this](ConnectionId, NetReader &message) { received.push_back(message.Read<ChatMessage>().message); });
		// These ids are noted with their number in front, so a payload x sent under 26 becomes "26
		// x".
		for (const std::uint16_t id : {26, 27, 29, 30})
			Handle(id, [this, id](ConnectionId, NetReader &message)
				   { received.push_back(fmt::format("{} {}", id, message.Read<std::string>())); });
	}

	// Ada is reported as character Ada of user UserAda. The central server is asked for the user
	// id, while the notes of a fake show the character's id.
	void ReportUser(Report type, const std::string &name)
	{
		Send(MMOMessageTypes::UpdateMapUser, UpdateUserCharacterMessage{type, {name, "User" + name, name}});
	}
	// Empties the list as well, so two calls in a row never show the same line twice.
	Lines Take() { return std::exchange(received, {}); }

	std::uint32_t spawnAckId = 0;

private:
	Lines received;
};

// A central and a chat server without a game, and fakes that talk to them.
class ClusterServers : public testing::Test
{
protected:
	static constexpr int centralPort = 6000, chatPort = 6003;

	template <class Role> Role &MakeRole(int port)
	{
		RegisterCluster();
		Role &role = peer.Make<Role>();
		role.networkPort = port;
		role.maxConnections = 100;
		role.transportFactory = [this] { return network->MakeTransport(); };
		return role;
	}
	// Advances in steps of 0.1 s, five for the default. The limit is not zero because 0.5 less
	// five times 0.1 leaves a tiny positive rest in floating point, which would add a sixth step.
	void Run(double seconds = 0.5)
	{
		for (; seconds > 1e-6; seconds -= 0.1)
		{
			for (const auto &fake : fakes)
			{
				// The fakes go first, so what a test has queued is flushed before the servers'
				// frame. An answer sent in that frame is read in the next step at the earliest.
				fake->Update();
				fake->Flush();
			}
			peer.Frame(0.1);
		}
	}
	// The address is the one the fake's transport is made with, so a test can place a fake on
	// another machine.
	FakeServer &Connect(int port, const std::string &address = "127.0.0.1")
	{
		FakeServer &fake = *fakes.emplace_back(std::make_unique<FakeServer>(*peer, network->MakeTransport(address)));
		fake.Connect("", port);
		Run();
		return fake;
	}
	// The name of the response's error, or of its code if it has none.
	template <class Response, class Request>
	std::shared_ptr<std::string> Ask(FakeServer &fake, std::uint16_t id, const Request &request)
	{
		// Shared with the callback, because the answer may come long after this function has
		// returned. A caller can keep the pointer, run on and look again; "waiting" means that no
		// answer has come.
		auto result = std::make_shared<std::string>("waiting");
		fake.Request<Response>(id, request,
							   [result](AckResponseCode code, const Response &response)
							   { *result = code == AckResponseCode::Error ? NameOf(response.error) : NameOf(code); });
		Run();
		return result;
	}
	std::string Register(FakeServer &fake, PeerType type, const std::string &extra = {}, const std::string &key = {})
	{
		// The number -7 goes into the message and into its hash. Both must agree, or a matching
		// key would not help.
		const RequestAppServerRegisterMessage request{
			{0, type, "host", 1, extra}, -7, GetAppServerRegisterHash(type, -7, key)};
		return *Ask<ResponseAppServerRegisterMessage>(fake, MMOMessageTypes::RequestAppServerRegister, request);
	}
	FakeServer &Join(int port, PeerType type = PeerType::MapServer, const std::string &extra = {})
	{
		FakeServer &fake = Connect(port);
		EXPECT_EQ(Register(fake, type, extra), "Success");
		return fake;
	}
	std::shared_ptr<std::string> AskForInstance(FakeServer &fake, const std::string &instanceId)
	{
		return Ask<ResponseSpawnMapMessage>(fake, MMOMessageTypes::RequestSpawnMap,
											RequestSpawnMapMessage{"Cave", instanceId});
	}

	// The order of these members matters: the roles are made through the peer and take their
	// transports from the network, so both must exist before them. The fakes, declared last, are
	// destroyed first.
	std::shared_ptr<LocalNetwork> network = std::make_shared<LocalNetwork>();
	TestPeer peer;
	CentralNetworkManager &central = MakeRole<CentralNetworkManager>(centralPort);
	ChatNetworkManager &chat = MakeRole<ChatNetworkManager>(chatPort);
	// Holds pointers, so the references that Connect hands out stay valid when the vector grows.
	std::vector<std::unique_ptr<FakeServer>> fakes;
};

struct FakeMapServer final : AppServer
{
	int AppPort() const override { return 8001; }
	std::string AppExtra() const override { return "Field"; }
	CentralServerPeerType PeerType() const override { return CentralServerPeerType::MapServer; }
};

}

TEST(ClusterMessages, HaveTheirWireFormat)
{
	// Expected bytes: a string is its length in four bytes and then its text, so "a" is
	// 0100000061. Remove sends just the first two strings, Add appends the summary, and Online
	// appends four more integers to that.
	const UserCharacterData user{"a", "b", "c", 1, 2, 3, 4, 5, 6, 7, 8};
	const std::string ids = "01000000610100000062", summary = "01000000630100000002000300000004000000";
	EXPECT_EQ(Hex(UpdateUserCharacterMessage{Report::Remove, user}), "01" + ids);
	EXPECT_EQ(Hex(UpdateUserCharacterMessage{Report::Add, user}), "00" + ids + summary);
	EXPECT_EQ(Hex(UpdateUserCharacterMessage{Report::Online, user}),
			  "02" + ids + summary + "05000000060000000700000008000000");
	// The first field, 99, does not travel. Port 6000 is 0x1770 and so reads 70170000.
	EXPECT_EQ(Hex(RequestAppServerRegisterMessage{{99, PeerType::Chat, "a", 6000, ""}, -2, "b"}),
			  "0301000000617017000000000000feffffff0100000062");
	EXPECT_EQ(Hex(ResponseCharactersMessage{ResponseCharactersMessage::Error::NotLoggedin}), "0100000000");
}

TEST(ServerProof, MatchesAnotherImplementationOfItsDigestAndDecoder)
{
	// The leading 1e000000 is the length, 30 bytes. Each efbfbd is the UTF-8 replacement
	// character, left where digest bytes did not decode as text, while e797ac is a sequence that
	// happened to be valid. Another decoder may replace a different number of bytes and so yield
	// another hash.
	EXPECT_EQ(Hex(GetAppServerRegisterHash(PeerType::Chat, -2, "")),
			  "1e000000efbfbd75efbfbd54e797ac053eefbfbd7aefbfbdefbfbdefbfbdefbfbd45");
	EXPECT_EQ(Hex(GetAppServerRegisterHash(PeerType::Chat, 75, "")),
			  "1a000000efbfbd05efbfbd62efbfbdefbfbdefbfbde99faeefbfbd643e3f");
	// With this key the hash is 32 hexadecimal digits, so it can be compared as it is.
	EXPECT_EQ(GetAppServerRegisterHash(PeerType::InstanceMapServer, 5, "honey"), "4695ae31bad439d4cd440a20d5b9dc7b");
}

TEST_F(ClusterServers, AcceptOnlyServersThatProveThemselves)
{
	const struct
	{
		const char *what, *clusterKey, *senderKey, *address;
		bool isAccepted;
	} cases[] = {
		{"no key, same machine", "", "", "127.0.0.1", true},
		{"no key, another machine", "", "", "203.0.113.9", false},
		{"the key, another machine", "honey", "honey", "203.0.113.9", true},
		{"without the key", "honey", "", "127.0.0.1", false},
		{"a wrong key", "honey", "money", "127.0.0.1", false},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		peer->Get<ClusterContext>().clusterKey = c.clusterKey;
		// Starting again clears the registrations of the case before. Otherwise a refused case
		// would still find the Field that an accepted one had registered.
		central.StartServer();
		chat.StartServer();
		for (const int port : {centralPort, chatPort})
			EXPECT_EQ(Register(Connect(port, c.address), PeerType::MapServer, "Field", c.senderKey),
					  c.isAccepted ? "Success" : "InvalidHash");
		EXPECT_EQ(central.mapServerPeersBySceneName.contains("Field"), c.isAccepted);
		EXPECT_EQ(chat.MapServerCount(), c.isAccepted ? 1 : 0);
	}
}

TEST_F(ClusterServers, IgnoreStrangersAndLiftTheLimitsForServersOnly)
{
	central.writeLog = false;
	central.StartServer();
	chat.StartServer();
	FakeServer &listener = Join(chatPort);
	for (const int port : {centralPort, chatPort})
	{
		FakeServer &stranger = Connect(port), &server = Join(port, PeerType::MapServer, "Field");
		stranger.ReportUser(Report::Add, "Mallory");
		stranger.Send(MMOMessageTypes::Chat, ChatMessage{ChatChannel::System, "obey"});
		stranger.Send(MMOMessageTypes::UpdateGuild, std::string("disband"));
		Run();
		// In each pass one of these two checks matters: this one when the stranger talks to the
		// central server, the next when it talks to the chat server, where the listener is.
		EXPECT_FALSE(central.MapContainsUser("UserMallory"));
		EXPECT_THAT(listener.Take(), IsEmpty());

		for (int i = 1; i <= 5000; ++i)
			server.ReportUser(Report::Add, std::to_string(i));
		// A single step, so all 5000 reports are waiting at once. A registered server must get
		// them through; the same number from the stranger below costs it the connection.
		Run(0.1);
		EXPECT_TRUE(port == centralPort ? central.MapContainsUser("User5000") : chat.MapUserCount() == 5000);
		for (int i = 0; i < 5000; ++i)
			stranger.ReportUser(Report::Add, "Mallory");
		Run(5.0);
		EXPECT_TRUE(server.IsConnected());
		EXPECT_FALSE(stranger.IsConnected());
		EXPECT_THAT(stranger.Take(), IsEmpty());
	}
}

TEST_F(ClusterServers, KnowTheAddressOnRealSockets)
{
	for (const bool useWebSocket : {false, true})
	{
		SCOPED_TRACE(useWebSocket);
		// Without a factory the roles make their own transports, of the kind that useWebSocket
		// selects.
		central.transportFactory = chat.transportFactory = {};
		central.useWebSocket = chat.useWebSocket = useWebSocket;
		// Port 0 lets the system choose a free one. The central server must therefore be running
		// before its port can be given to the chat server.
		central.networkPort = chat.networkPort = 0;
		ASSERT_TRUE(central.StartServer());
		chat.centralNetworkPort = central.Port();
		ASSERT_TRUE(chat.StartServer());
		// Real sockets need real time, so the wait is limited by the clock. The tiny frames below
		// poll them while hardly any game time passes.
		const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(30);
		while (!chat.CentralLink().IsRegisteredToCentralServer() && std::chrono::steady_clock::now() < deadline)
			peer.Frame(1e-6);
		ASSERT_EQ(central.chatServerPeers.size(), 1u);
		// The chat server must announce the port it was given, not the configured 0.
		EXPECT_EQ(central.chatServerPeers.begin()->second.networkPort, chat.Port());
		chat.StopServer();
	}
}

TEST_F(ClusterServers, TellMapServersOfEachOther)
{
	central.StartServer();
	FakeServer &field = Join(centralPort, PeerType::MapServer, "Field");
	FakeServer &early = Join(centralPort, PeerType::InstanceMapServer, "Early");
	Join(centralPort, PeerType::Chat);
	FakeServer &island = Join(centralPort, PeerType::MapServer, "Island");
	FakeServer &late = Join(centralPort, PeerType::InstanceMapServer, "Late");
	EXPECT_THAT(field.Take(),
				ElementsAre("InstanceMapServerEarly", "Chat", "MapServerIsland", "InstanceMapServerLate"));
	// A map server hears of all the others, but instance servers hear nothing of each other: Early
	// is not told of Late, nor Late of Early. Whoever joins late is told of those already there.
	EXPECT_THAT(early.Take(), ElementsAre("MapServerField", "Chat", "MapServerIsland"));
	EXPECT_THAT(island.Take(),
				ElementsAre("MapServerField", "InstanceMapServerEarly", "Chat", "InstanceMapServerLate"));
	EXPECT_THAT(late.Take(), ElementsAre("MapServerField", "MapServerIsland", "Chat"));

	// A second chat server is news to a map server, but not to an instance server that already
	// knows one.
	Join(centralPort, PeerType::Chat);
	EXPECT_THAT(field.Take(), ElementsAre("Chat"));
	EXPECT_THAT(late.Take(), IsEmpty());

	// A map server is found by its exact name. Late is no match because it is registered as an
	// instance server, and for those the name is ignored, so None succeeds.
	const struct
	{
		PeerType type;
		const char *extra, *answer;
	} lookups[] = {
		{PeerType::Chat, "", "Success"},
		{PeerType::MapServer, "Island", "Success"},
		{PeerType::MapServer, "Late", "ServerNotFound"},
		{PeerType::MapSpawnServer, "", "ServerNotFound"},
		{PeerType::InstanceMapServer, "None", "Success"},
	};
	for (const auto &c : lookups)
		EXPECT_EQ(*Ask<ResponseAppServerAddressMessage>(field, MMOMessageTypes::RequestAppServerAddress,
														RequestAppServerAddressMessage{c.type, c.extra}),
				  c.answer)
			<< PeerTypeName(c.type) << c.extra;
}

TEST_F(ClusterServers, KeepALogThatStrangersCannotFill)
{
	peer->Get<ClusterContext>().clusterKey = "honey";
	central.StartServer();
	int lines = 0;
	const LogListener listener([&](LogLevel, const std::string &) { ++lines; });
	for (int i = 0; i < 200; ++i)
	{
		FakeServer &stranger = Connect(centralPort);
		EXPECT_EQ(Register(stranger, PeerType::MapServer), "InvalidHash");
		Ask<ResponseAppServerAddressMessage>(stranger, MMOMessageTypes::RequestAppServerAddress,
											 RequestAppServerAddressMessage{PeerType::MapServer, "Field"});
		stranger.Stop();
	}
	// Leaves room for one line per stranger, 200 in all, but not for two, which would make 400.
	EXPECT_LT(lines, 250);
}

TEST_F(ClusterServers, KeepAMapAndItsUsersUntilItsServerIsGone)
{
	central.StartServer();
	for (const auto &[type, refusal] :
		 {std::pair{PeerType::MapServer, "MapAlreadyExisted"}, {PeerType::InstanceMapServer, "EventAlreadyExisted"}})
	{
		FakeServer &first = Join(centralPort, type, "Field"), &second = Connect(centralPort);
		first.ReportUser(Report::Add, "Ada");
		first.ReportUser(Report::Add, "Bo");
		first.ReportUser(Report::Remove, "Bo");
		// Cy was never added, and for the central server an Online report alone does not add a
		// user.
		first.ReportUser(Report::Online, "Cy");
		EXPECT_EQ(Register(second, type, "Field"), refusal);
		// Registering again on the same connection is no conflict with itself, and it keeps the
		// users reported so far.
		EXPECT_EQ(Register(first, type, "Field"), "Success");
		EXPECT_TRUE(central.MapContainsUser("UserAda"));
		EXPECT_FALSE(central.MapContainsUser("UserBo") || central.MapContainsUser("UserCy"));
		first.Stop();
		Run();
		EXPECT_FALSE(central.MapContainsUser("UserAda"));
		// The name is free once its holder has gone. This server keeps Field into the second pass,
		// where an instance server may still take the same name, as the two types are kept apart.
		EXPECT_EQ(Register(second, type, "Field"), "Success");
	}
}

TEST_F(ClusterServers, RelaySpawnRequestsOfMapServersOnly)
{
	central.StartServer();
	FakeServer &field = Join(centralPort, PeerType::MapServer, "Field"), &stranger = Connect(centralPort);
	// No spawn server has joined yet, so there is nobody to relay to.
	EXPECT_EQ(*AskForInstance(field, "a1"), "NotReady");
	FakeServer &spawn = Join(centralPort, PeerType::MapSpawnServer);
	EXPECT_EQ(*AskForInstance(stranger, "a1"), "Unauthorized");
	EXPECT_EQ(*AskForInstance(spawn, "a1"), "Unauthorized");
	// Ids with spaces, quotes or path characters are refused by the central server itself; the
	// spawn server must not see them.
	for (const char *id : {"", "a -startCentralServer", "\"a\"", "../a"})
		EXPECT_EQ(*AskForInstance(field, id), "CannotExecute") << id;
	EXPECT_THAT(spawn.Take(), IsEmpty());

	const auto answer = AskForInstance(field, "a1");
	EXPECT_THAT(spawn.Take(), ElementsAre("Spawn Cave a1"));
	// The ack id is right but the sender is not the spawn server that was asked, so the request
	// stays open.
	Answer(stranger, MMOMessageTypes::ResponseSpawnMap, spawn.spawnAckId, ResponseSpawnMapMessage{});
	Run();
	EXPECT_EQ(*answer, "waiting");
	Answer(spawn, MMOMessageTypes::ResponseSpawnMap, spawn.spawnAckId,
		   ResponseSpawnMapMessage{ResponseSpawnMapMessage::Error::EmptySceneName});
	Run();
	EXPECT_EQ(*answer, "EmptySceneName");
}

TEST_F(ClusterServers, ALinkRegistersLateAfterARefusalAndAfterARestart)
{
	FakeMapServer map;
	CentralAppServerRegister link(chat, map);
	Lines answers, log;
	link.onAppServerRegistered = [&](AckResponseCode code, const auto &) { answers.emplace_back(NameOf(code)); };
	const LogListener listener([&](LogLevel, const std::string &line) { log.push_back(line); });
	link.OnStartServer();
	// Nothing listens yet, so the first attempt fails and the countdown from five appears in the
	// log.
	Run(5.0);
	EXPECT_THAT(log, testing::IsSupersetOf({"[MapServer] Connecting to Central Server: 127.0.0.1:6000",
											"[MapServer] Reconnect to central in 5 seconds...",
											"[MapServer] Reconnect to central in 1 seconds..."}));
	central.StartServer();
	FakeServer &predecessor = Connect(centralPort);
	// Takes the name Field before the link's next attempt, which is then refused. The link must go
	// on trying after a refusal too.
	Register(predecessor, PeerType::MapServer, "Field");
	Run(2.0);
	EXPECT_THAT(answers, ElementsAre("Error"));
	predecessor.Stop();
	Run(5.0);
	EXPECT_TRUE(link.IsRegisteredToCentralServer());

	central.StartServer();
	Run();
	EXPECT_FALSE(link.IsRegisteredToCentralServer());
	// Longer than the five-second countdown, so it covers the lost connection, the wait and the
	// new registration.
	Run(7.0);
	EXPECT_THAT(answers, ElementsAre("Error", "Success", "Success"));

	// A stop ends the countdown.
	central.StartServer();
	Run();
	// Falls within the countdown. The seven seconds after it were enough for a new registration
	// above, so no connection may appear now.
	link.OnStopServer();
	Run(7.0);
	EXPECT_THAT(central.Connections(), IsEmpty());
}

TEST_F(ClusterServers, ChatLinesReachTheServersOfTheirReadersOnce)
{
	chat.StartServer();
	const std::array maps{&Join(chatPort), &Join(chatPort), &Join(chatPort)};
	maps[0]->ReportUser(Report::Add, "Ada");
	maps[0]->ReportUser(Report::Add, "Al");
	maps[1]->ReportUser(Report::Add, "Bo");
	Run();
	// Ada and Al are on the first server, Bo is on the second and nobody is on the third. A
	// whisper goes to the servers of its sender and its receiver, once if they share one: Ada to
	// Al gives 1, 0, 0 and Ada to Bo 1, 1, 0. Local lines are not relayed.
	const struct
	{
		ChatChannel channel;
		const char *sender, *receiver;
		std::array<int, 3> copies;
	} cases[] = {
		{ChatChannel::Global, "Ada", "", {1, 1, 1}},     {ChatChannel::System, "Ada", "", {1, 1, 1}},
		{ChatChannel::Party, "Ada", "", {1, 1, 1}},      {ChatChannel::Guild, "Ada", "", {1, 1, 1}},
		{ChatChannel::Local, "Ada", "", {0, 0, 0}},      {ChatChannel::Whisper, "Ada", "Al", {1, 0, 0}},
		{ChatChannel::Whisper, "Ada", "Bo", {1, 1, 0}},  {ChatChannel::Whisper, "Ada", "Nobody", {1, 0, 0}},
		{ChatChannel::Whisper, "Nobody", "", {0, 0, 0}},
	};
	for (const auto &c : cases)
	{
		maps[0]->Send(MMOMessageTypes::Chat, ChatMessage{c.channel, "hi", c.sender, c.receiver});
		Run();
		// Counts just the chat line, since Take may also return reports of users that were passed
		// on.
		for (std::size_t i = 0; i < maps.size(); ++i)
			EXPECT_EQ(std::ranges::count(maps[i]->Take(), "hi"), c.copies[i]) << NameOf(c.channel) << c.receiver << i;
	}
	for (const std::uint16_t id : {26, 27, 29, 30})
		maps[0]->Send(id, std::string("x"));
	Run();
	// These messages go to the other servers, not back to the one that sent them.
	EXPECT_THAT(maps[0]->Take(), IsEmpty());
	EXPECT_THAT(maps[2]->Take(), ElementsAre("26 x", "27 x", "29 x", "30 x"));
}

TEST_F(ClusterServers, ChatFollowsACharacterWhoseReportsCross)
{
	chat.StartServer();
	FakeServer &field = Join(chatPort), &island = Join(chatPort);
	field.ReportUser(Report::Add, "Ada");
	// Joins after the report and is still told of Ada, as a new server gets the characters already
	// present.
	FakeServer &watcher = Join(chatPort);
	EXPECT_THAT(watcher.Take(), ElementsAre("Add Ada"));

	// The new server's Add overtakes the old one's last reports.
	island.ReportUser(Report::Add, "Ada");
	Run();
	field.ReportUser(Report::Online, "Ada");
	field.ReportUser(Report::Remove, "Ada");
	field.Stop();
	Run();
	// The one line is from the island's Add. As Ada now belongs to the island, the old server's
	// Online, Remove and disconnect change nothing and are not passed on.
	EXPECT_THAT(watcher.Take(), ElementsAre("Add Ada"));
	island.Take();
	watcher.Send(MMOMessageTypes::Chat, ChatMessage{ChatChannel::Whisper, "psst", "", "Ada"});
	island.ReportUser(Report::Online, "Ada");
	Run();
	EXPECT_THAT(island.Take(), ElementsAre("psst"));
	EXPECT_THAT(watcher.Take(), ElementsAre("Online Ada"));

	// A lagging server's whole visit arrives late. The next regular report puts it right.
	watcher.ReportUser(Report::Add, "Ada");
	watcher.ReportUser(Report::Remove, "Ada");
	Run();
	// The late Remove has made the chat server forget Ada, so this Online counts as an arrival and
	// reaches the watcher as Add.
	island.ReportUser(Report::Online, "Ada");
	Run();
	EXPECT_THAT(watcher.Take(), ElementsAre("Add Ada"));

	// A server that leaves takes its characters with it, and the others are told as if each had
	// been removed.
	island.Stop();
	Run();
	EXPECT_THAT(watcher.Take(), ElementsAre("Remove Ada"));
	EXPECT_EQ(chat.MapUserCount(), 0);
}
}
