/*
 * Tests chat, parties, guilds and friends across several map servers, which hear of each other's
 * changes through a chat server and share one database. Tests join players, act through OnServer
 * or the client's requests, call Rest until nothing is under way and then ExpectAgreement, which
 * compares the copies on servers and clients with the stored rows. Several break saving, slow the
 * links or cut off the chat server between these steps. At the end, a random run lets many players
 * warp, talk and change groups at once, and checks the same agreement at every rest along with the
 * delivery of each line.
 */
#include <array>
#include <map>
#include <random>
#include <set>

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "character/inventory/Inventory.h"
#include "core/game/GameInstance.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/BaseItem.h"
#include "core/maps/WarpPortalDatabase.h"
#include "core/skills/GuildSkill.h"
#include "server/mmo/instance/MMOServerInstance.h"
#include "server/mmo/map/MapGuildService.h"
#include "server/mmo/map/MapPartyService.h"
#include "session/social/ChatRouter.h"
#include "session/social/FriendService.h"
#include "session/social/OnlineStatus.h"
#include "tests/support/RunLength.h"
#include "tests/support/TestCluster.h"
#include "world/player/PlayerProgression.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro::MMO
{

namespace
{

// Everything about a group that its copies must agree on, as text.
std::string Summary(const SocialGroupData *group)
{
	// A missing group has a text too, so "no party" on a client equals "no row" in the database.
	if (!group)
		return "none";
	const std::vector<std::string> ids = group->GetMemberIds();
	// Sorted, because copies may have got their members in a different order. The roles further
	// down follow the same order and so stay comparable.
	const std::set<std::string> members(ids.begin(), ids.end());
	std::string text = fmt::format("{} led by {}: {}", group->id, group->leaderId, fmt::join(members, " "));
	if (const auto *party = dynamic_cast<const PartyData *>(group))
		return text + fmt::format(", shares {} {}", party->shareExp, party->shareItem);
	GuildData guild = dynamic_cast<const GuildData &>(*group);
	text += fmt::format(", {} \"{}\" {}/{}/{}, roles", guild.guildName, guild.guildMessage, guild.level, guild.exp,
						guild.skillPoint);
	for (const std::string &id : members)
		text += fmt::format(" {}", guild.GetMemberRole(id));
	for (const GuildRoleData &role : guild.GetRoles())
		text += fmt::format(" {}:{}:{}", role.roleName, role.canInvite, role.canKick);
	// Skills of level 0 are left out: a copy that lists one and a copy that lacks it mean the
	// same.
	for (const auto &[dataId, level] : guild.GetSkillLevels())
		if (level > 0)
			text += fmt::format(" {}={}", dataId, level);
	return text;
}

class MapSocialTest : public testing::Test
{
protected:
	using Client = TestCluster::Client;
	using Player = BasePlayerCharacterEntity;

	static constexpr int startGold = 100000, startFangs = 50;

	struct Inbox
	{
		std::map<std::string, int> lines; // how often each text has arrived
		std::vector<GameMessage> messages;
	};

	// With the price of several guilds.
	Client &Join(const std::string &name, const std::string &mapId = "Field")
	{
		// Enter comes before the handlers, so the inbox holds what arrives once the player is in
		// the world. Gold and fangs are put into the character's data before that.
		Client &client =
			cluster.Enter(cluster.Add(name, mapId,
									  [](PlayerCharacterData &character)
									  {
										  character.gold = startGold;
										  IncreaseItems(character, CharacterItem::Create(Fang(), 1, startFangs));
									  }));
		// References into a std::map stay valid while others are added, so the handlers can keep
		// this one although more players join later.
		Inbox &inbox = inboxes[&client];
		MapNetworkManager &map = client.Map();
		map.onClientReceiveChat.Add(&map, [&inbox](const ChatMessage &line) { ++inbox.lines[line.message]; });
		map.onClientReceiveGameMessage.Add(&map, [&inbox](GameMessage code) { inbox.messages.push_back(code); });
		return client;
	}
	static BaseItem &Fang() { return *GameInstance::Items().Find(BaseGameData::MakeDataId("WolfFang")); }

	// Runs `action` on the client's map server.
	void OnServer(Client &client, const std::function<void(MapNetworkManager &, Player &)> &action)
	{
		auto &server = *cluster.ServerOf(client);
		server.Do([&] { action(server.Map(), *cluster.OnServer(client)); });
	}
	void Warp(Client &client, const std::string &mapId, WarpPortalType type = WarpPortalType::Default)
	{
		OnServer(client, [&](auto &map, Player &player) { map.WarpCharacter(type, player, mapId, {0, 0, 20}); });
	}
	void Say(Client &client, ChatChannel channel, const std::string &text, const std::string &receiver = {})
	{
		client.Do([&] { client.Map().Chat().EnterChat(channel, text, client.username, receiver); });
	}
	// A party and a guild of the same members, who are all on one server.
	void FormGroups(Client &leader, std::initializer_list<Client *> members)
	{
		OnServer(leader,
				 [&](auto &map, Player &player)
				 {
					 map.Parties().CreateParty(player, false, false);
					 map.Guilds().CreateGuild(player, "Guild" + leader.username);
				 });
		// The groups exist only once their creation is stored; before that, there is nothing to
		// add a member to.
		Rest(0.0f);
		for (Client *member : members)
			OnServer(leader,
					 [&](auto &map, Player &player)
					 {
						 map.Parties().AddPartyMember(player, *cluster.OnServer(*member));
						 map.Guilds().AddGuildMember(player, *cluster.OnServer(*member));
					 });
	}

	// Both halves must be there and belong to the same connection. During a warp the client may
	// still have the player of the last map while the next server already has a new entity.
	bool IsInWorld(const Client &client) const
	{
		const Player *entity = cluster.OnServer(client);
		return entity && !entity->IsWarping() && client.Player() &&
			   client.Player()->GetConnectionId() == entity->GetConnectionId();
	}
	// Waits until all players are in the world and no server has a group change pending. A message
	// on its way doesn't show in either, so the cluster then runs on for the given time, and the
	// second wait covers whatever those messages set off.
	void Rest(float seconds = 1.5f)
	{
		const auto isQuiet = [&]
		{
			return std::ranges::all_of(cluster.Clients(), [&](Client *client) { return IsInWorld(*client); }) &&
				   std::ranges::all_of(
					   cluster.Servers(), [](auto *server)
					   { return server->Map().MapParties().IsSettled() && server->Map().MapGuilds().IsSettled(); });
		};
		ASSERT_TRUE(cluster.RunUntil(isQuiet));
		cluster.Run(seconds);
		ASSERT_TRUE(cluster.RunUntil(isQuiet));
	}

	Shared<GuildData> StoredGuild(std::int32_t id)
	{
		return cluster.Database().ReadGuild(id, GuildData::SystemSetting().guildMemberRoles);
	}
	// Every server, client and the database know the same players and groups.
	void ExpectAgreement()
	{
		const PeerScope scope(cluster.Operator().App());
		const std::vector<Client *> clients = cluster.Clients();
		EXPECT_EQ(cluster.ChatServer()->Chat().MapUserCount(), std::ssize(clients));
		for (auto *server : cluster.Servers())
		{
			MapNetworkManager &map = server->Map();
			// A server without a chat link can't hear of the others' changes, so it isn't
			// compared.
			if (!map.IsChatConnected())
				continue;
			SCOPED_TRACE(map.onlineScene);
			// Each server knows the users of the whole world, not only its own.
			EXPECT_EQ(map.usersById.size(), clients.size());
			for (Client *client : clients)
				EXPECT_TRUE(map.Online().IsCharacterOnline(client->characterId)) << client->username;
			// Only the groups a server happens to know are compared. One that has ended but is
			// still kept there fails too, as its row gives "none".
			for (const auto &[id, party] : map.Parties().parties)
				EXPECT_EQ(Summary(&party), Summary(cluster.Database().ReadParty(id).get()));
			for (const auto &[id, guild] : map.Guilds().guilds)
				EXPECT_EQ(Summary(&guild), Summary(StoredGuild(id).get()));
		}
		for (Client *client : clients)
		{
			SCOPED_TRACE(client->username);
			const auto stored = cluster.StoredCharacter(*client);
			EXPECT_TRUE(cluster.CentralServer()->Central().MapContainsUser(client->userId));
			// The ids are compared as well as the texts: an entity could lack its group although
			// the client shows one.
			EXPECT_EQ(cluster.OnServer(*client)->PartyId(), stored->partyId);
			EXPECT_EQ(cluster.OnServer(*client)->GuildId(), stored->guildId);
			const auto &party = client->Map().Parties().clientParty;
			const auto &guild = client->Map().Guilds().clientGuild;
			EXPECT_EQ(Summary(party ? &*party : nullptr), Summary(cluster.Database().ReadParty(stored->partyId).get()));
			EXPECT_EQ(Summary(guild ? &*guild : nullptr), Summary(StoredGuild(stored->guildId).get()));
		}
	}

	std::map<const Client *, Inbox> inboxes; // outlives the cluster's events
	TestCluster cluster{{.maps = {"Field", "Island", "Cave"}}};
};

TEST_F(MapSocialTest, LinesReachTheirReadersOnEveryMap)
{
	Client &admin = cluster.Add("Admin");
	// The level has to be in the table before the admin enters, as later tests of the right depend
	// on what was loaded.
	cluster.Database().AcquireConnection()->Run("UPDATE userlogin SET userLevel=1 WHERE id='UserAdmin'", {});
	cluster.Enter(admin);
	Client &ada = Join("Ada"), &bo = Join("Bo"), &cy = Join("Cy", "Island");
	FormGroups(ada, {&bo});
	Warp(bo, "Island");
	Rest();

	// sender is the name the client claims, which in the last two cases isn't its own. All lines
	// name Cy as receiver, but only the whisper has a use for it.
	const struct
	{
		const char *text;
		Client &from;
		const char *sender;
		ChatChannel channel;
		std::set<Client *> readers;
	} cases[] = {
		{"local", bo, "Bo", ChatChannel::Local, {&bo, &cy}},
		{"global", ada, "Ada", ChatChannel::Global, {&ada, &bo, &cy}},
		{"whisper", ada, "Ada", ChatChannel::Whisper, {&ada, &cy}},
		{"party", ada, "Ada", ChatChannel::Party, {&ada, &bo}},
		{"guild", bo, "Bo", ChatChannel::Guild, {&ada, &bo}},
		{"no party", cy, "Cy", ChatChannel::Party, {}},
		{"system", admin, "Admin", ChatChannel::System, {&ada, &bo, &cy}},
		{"system without the right", ada, "Ada", ChatChannel::System, {}},
		{"in another's name", ada, "Admin", ChatChannel::System, {}},
		{"in the name of one elsewhere", cy, "Ada", ChatChannel::Global, {}},
	};
	for (const auto &c : cases)
		c.from.Do([&] { c.from.Map().Chat().EnterChat(c.channel, c.text, c.sender, "Cy"); });
	// A whisper to somebody who doesn't exist gives the sender a message and no line, not even
	// their own.
	ada.Do([&] { ada.Map().Chat().EnterChat(ChatChannel::Whisper, "lost", "Ada", "Nobody"); });
	cluster.Run(1.0f);
	EXPECT_EQ(std::ranges::count(inboxes[&ada].messages, GameMessage::NotFoundCharacter), 1);
	EXPECT_FALSE(inboxes[&ada].lines["lost"]);
	// Compares a count with true or false, so a reader must have the line exactly once and anybody
	// else not at all. A line delivered twice fails as well.
	for (const auto &c : cases)
		for (Client *reader : {&ada, &bo, &cy})
			EXPECT_EQ(inboxes[reader].lines[c.text], c.readers.contains(reader)) << c.text << ", " << reader->username;
}

TEST_F(MapSocialTest, OfTwoGuildsWithOneNameOnlyOneIsFoundedAndPaid)
{
	Client &ada = Join("Ada"), &bo = Join("Bo", "Island");
	// The first name has a Cyrillic letter in place of the Latin a and is refused as ambiguous.
	// The others race: Ada and Bo ask on different servers, so neither server alone can tell that
	// the name is taken.
	for (const auto &[founder, name] :
		 {std::pair{&ada, "W\u0430rdens"}, {&ada, "Wardens"}, {&bo, "Wardens"}, {&ada, "Wardens"}})
		founder->Do([&] { founder->Player()->Social().RequestCreateGuild(name); });
	Rest(3.0f);
	EXPECT_EQ(std::ranges::count(inboxes[&ada].messages, GameMessage::AmbiguousName), 1);

	EXPECT_EQ(cluster.Database().FindGuildName("Wardens"), 1);
	// Either may win, but exactly one of them must.
	ASSERT_NE(ada.Player()->GuildId() > 0, bo.Player()->GuildId() > 0);
	const PeerScope scope(cluster.Operator().App());
	for (Client *founder : {&ada, &bo})
	{
		const bool hasFounded = founder->Player()->GuildId() > 0;
		const auto stored = cluster.StoredCharacter(*founder);
		// Checks the row and the client's copy alike. The founder has 100000 - 150 = 99850 gold
		// and 50 - 3 = 47 fangs; the other has everything back.
		for (IPlayerCharacterData *data : std::array<IPlayerCharacterData *, 2>{stored.get(), founder->Player()})
		{
			EXPECT_EQ(data->Gold(), startGold - (hasFounded ? 150 : 0));
			EXPECT_EQ(CountNonEquipItems(*data, Fang().DataId()), startFangs - (hasFounded ? 3 : 0));
		}
		// The loser is told once. If that is Ada, her repeated request must not bring a second
		// message.
		EXPECT_EQ(std::ranges::count(inboxes[founder].messages, GameMessage::ExistedGuildName), hasFounded ? 0 : 1);
	}
	ExpectAgreement();
}

TEST_F(MapSocialTest, FailedCreationsLeaveNoGroupAndCostNothing)
{
	Client &ada = Join("Ada");
	// Only the two group tables are broken. Characters can still be stored, so a price that was
	// taken would show in Ada's row.
	for (const char *table : {"party", "guild"})
		cluster.Database().AcquireConnection()->Run(
			fmt::format("ALTER TABLE {} RENAME COLUMN leaderId TO broken", table), {});
	FormGroups(ada, {});
	Rest(3.0f);

	// One message for the party and one for the guild, and nothing else.
	EXPECT_EQ(inboxes[&ada].messages, std::vector(2, GameMessage::ServiceNotAvailable));
	EXPECT_EQ(ada.Player()->PartyId() + ada.Player()->GuildId(), 0);
	EXPECT_EQ(ada.Player()->Gold(), startGold);
	EXPECT_EQ(cluster.StoredCharacter(ada)->gold, startGold);
}

TEST_F(MapSocialTest, AChangeThatCannotBeStoredIsUndoneAndBothSidesAreTold)
{
	Client &ada = Join("Ada"), &bo = Join("Bo");
	FormGroups(ada, {&bo});
	// The membership must be stored before saving breaks, or the kick would not be the only change
	// that fails.
	Rest();
	cluster.BreakSaves();
	OnServer(ada, [](auto &map, Player &player) { map.Guilds().KickFromGuild(player, "IdBo"); });
	cluster.Run(1.0f);
	cluster.MendSaves();
	Rest();

	// Bo is back in the guild. Both are told: the one who kicked and the one who had been kicked.
	EXPECT_EQ(bo.Player()->GuildId(), ada.Player()->GuildId());
	for (const Client *client : {&ada, &bo})
		EXPECT_EQ(std::ranges::count(inboxes[client].messages, GameMessage::ServiceNotAvailable), 1);
	ExpectAgreement();
}

TEST_F(MapSocialTest, AcceptingAnInvitationLeavesAPartyOfOneInTheSameStep)
{
	Client &ada = Join("Ada"), &bo = Join("Bo", "Island");
	// Each gets a party of one, so that Bo has something to leave when he joins Ada's.
	for (Client *client : {&ada, &bo})
		OnServer(*client, [](auto &map, Player &player) { map.Parties().CreateParty(player, false, false); });
	Rest();
	Warp(bo, "Field"); // the other server still knows their party
	Rest();
	// Bo's own party, kept to check later that it has ended everywhere.
	const std::int32_t own = bo.Player()->PartyId();
	const auto join = [&]
	{ OnServer(ada, [&](auto &map, Player &player) { map.Parties().AddPartyMember(player, *cluster.OnServer(bo)); }); };

	// Leaving one party and joining the other must fail together. If only the first were undone or
	// stored, Bo would end up in both or in none.
	cluster.BreakSaves();
	join();
	cluster.Run(1.0f);
	cluster.MendSaves();
	Rest();
	EXPECT_EQ(bo.Player()->PartyId(), own) << "what can't be stored is undone";
	ExpectAgreement();

	join();
	Rest();
	EXPECT_EQ(bo.Player()->PartyId(), ada.Player()->PartyId());
	// The party of one is gone from the table and from every server, including the one Bo came
	// from.
	EXPECT_FALSE(cluster.Database().ReadParty(own));
	for (auto *server : cluster.Servers())
		EXPECT_FALSE(server->Map().Parties().TryGetParty(own));
	ExpectAgreement();
}

TEST_F(MapSocialTest, ChangesThatCrossEndInOneState)
{
	Client &ada = Join("Ada"), &bo = Join("Bo"), &cy = Join("Cy", "Island");
	FormGroups(ada, {&bo});
	Warp(bo, "Island");
	FormGroups(cy, {});
	Rest();
	// Longer than the 0.1 seconds between the next steps, so each server acts before it has heard
	// what the other just did.
	cluster.Link().delay = 0.15;

	// Bo leaves, unaware that they have just been made leader.
	OnServer(ada, [](auto &map, Player &player) { map.Parties().ChangePartyLeader(player, "IdBo"); });
	cluster.Run(0.1f);
	OnServer(bo, [](auto &map, Player &player) { map.Parties().LeaveParty(player); });
	// Ada kicks Bo, who is in Cy's guild by then.
	OnServer(bo,
			 [&](auto &map, Player &player)
			 {
				 // Both happen on the server that Bo and Cy share. Ada's server still has Bo in
				 // her guild when it kicks him 0.1 seconds later.
				 map.Guilds().LeaveGuild(player);
				 map.Guilds().AddGuildMember(*cluster.OnServer(cy), player);
			 });
	cluster.Run(0.1f);
	OnServer(ada, [](auto &map, Player &player) { map.Guilds().KickFromGuild(player, "IdBo"); });
	Rest();

	ExpectAgreement();
	// Both are in the party or both are out of it. What must not happen is that one server ends it
	// while the other carries on.
	EXPECT_EQ(bo.Player()->PartyId(), ada.Player()->PartyId());
	// The late kick was meant for Ada's guild and must not remove Bo from the one he has joined
	// since.
	EXPECT_EQ(bo.Player()->GuildId(), cy.Player()->GuildId());

	OnServer(bo, [](auto &map, Player &player) { map.Parties().LeaveParty(player); });
	Rest();
	EXPECT_EQ(ada.Player()->PartyId(), 0) << "the leader's leaving ends the party";
	ExpectAgreement();
}

TEST_F(MapSocialTest, GroupsEndWhenTheirLeaderDeletesTheirCharacter)
{
	Client &ada = Join("Ada"), &bo = Join("Bo");
	ASSERT_TRUE(cluster.ConnectToCentral(ada));
	// The token has to be confirmed on this connection before the central server is asked to
	// delete a character.
	cluster.Await<ResponseValidateAccessTokenMessage>(
		ada, [&](auto done) { ada.Central().RequestValidateAccessToken(ada.userId, ada.accessToken, done); });
	ada.Do([&] { ada.Central().RequestDeleteCharacter(ada.characterId, {}); });
	cluster.Run(1.0f);
	FormGroups(ada, {&bo}); // the deletion waits until Ada has left the world
	Rest();
	// The smaller of the two ids is above 0 only if both are, so Bo is in the party and in the
	// guild.
	EXPECT_GT(std::min(bo.Player()->PartyId(), bo.Player()->GuildId()), 0);
	ada.Do([&] { ada.Map().StopClient(); });
	cluster.Run(2.0f);
	EXPECT_EQ(bo.Player()->PartyId(), 0);
	EXPECT_EQ(bo.Player()->GuildId(), 0);
}

TEST_F(MapSocialTest, GuildProgressAddsUpAndSurvivesALostChatServer)
{
	Client &ada = Join("Ada"), &bo = Join("Bo");
	FormGroups(ada, {&bo});
	Warp(bo, "Island");
	Rest();
	// Adds experience on whichever server the member is on at the time, so the gains come from two
	// servers with copies of their own.
	const auto gain = [&](Client &member, int exp)
	{ OnServer(member, [&](auto &map, Player &player) { map.Guilds().IncreaseGuildExp(player, exp); }); };
	// The column is renamed away for the first gain and back before the second, so a failed job
	// lies right before one that works.
	for (const char *columns : {"exp TO broken", "broken TO exp"}) // the first job fails
	{
		cluster.Database().AcquireConnection()->Command(fmt::format("ALTER TABLE guild RENAME COLUMN {}", columns));
		gain(ada, 15);
		cluster.Run(0.1f);
	}
	gain(bo, 30);
	Rest();
	// The second level is earned elsewhere while the first point is spent.
	gain(bo, 105);
	// The gain is in the database before Ada's server spends the point, but no step of the cluster
	// has run, so that server still works with its older copy.
	cluster.MapServer("Island")->Instance().Database()->Jobs().Wait();
	OnServer(ada, [](auto &map, Player &player)
			 { map.Guilds().AddGuildSkill(player, (*GameInstance::GuildSkills().begin()).first); });
	Rest();
	const GuildData &guild = *bo.Map().Guilds().clientGuild;
	// Two levels bring two points, of which one is spent. A gain that was lost or counted twice
	// would change the 5 left over.
	EXPECT_EQ(std::tuple(guild.level, guild.exp, guild.skillPoint, guild.GetSkillLevels().size()),
			  std::tuple(3, 5, 1, 1u));
	ExpectAgreement();

	cluster.Kill(*cluster.ChatServer());
	// Made while no server can tell another. Bo is on a different map, so he can only learn of it
	// once chat is back.
	OnServer(ada, [](auto &map, Player &player) { map.Guilds().KickFromGuild(player, "IdBo"); });
	cluster.Run(1.0f);
	Say(ada, ChatChannel::Guild, "unheard");
	cluster.Run(1.0f);
	EXPECT_THAT(inboxes[&ada].messages, testing::Contains(GameMessage::ServiceNotAvailable));
	cluster.StartChat();
	ASSERT_TRUE(cluster.RunUntil([&] { return cluster.IsReady(); }));
	Rest(2.5f);
	EXPECT_EQ(bo.Player()->GuildId(), 0);
	ExpectAgreement();
}

TEST_F(MapSocialTest, ChangesOnAMapWithoutChatLinkReachTheOthersOnceItIsBack)
{
	Client &ada = Join("Ada"), &bo = Join("Bo");
	FormGroups(ada, {&bo});
	Warp(bo, "Island");
	Rest();
	OnServer(ada,
			 [](MapNetworkManager &map, Player &)
			 {
				 ClientEndpoint &link = *map.ChatLink().Client();
				 // Cuts only this server's link. The chat server itself and the other maps go on.
				 link.Disconnect(link.Connections().front());
			 });
	cluster.Run(1.0f);
	OnServer(ada,
			 [](auto &map, Player &player)
			 {
				 // Ending a group is the harder case for the other server: afterwards there is
				 // nothing to send, so it has to notice that the party is gone.
				 map.Parties().LeaveParty(player); // which ends it
				 map.Guilds().IncreaseGuildExp(player, 5);
			 });
	ASSERT_TRUE(cluster.RunUntil([&] { return cluster.IsReady(); }));
	Rest();
	EXPECT_EQ(bo.Player()->PartyId(), 0);
	ExpectAgreement();
}

// Random requests of players who keep warping, over bad links.
class OneWorldTest : public MapSocialTest
{
protected:
	static constexpr float step = 0.05f;
	static constexpr double calmTime = 2.0; // seconds around a line without a change that could affect its readers

	// One line of chat as it was sent. A receiver is drawn for each, but counts only for whispers.
	struct Line
	{
		std::string text;
		ChatChannel channel;
		Client *sender, *receiver;
		double time;
	};
	// A player's state in each step.
	struct Sample
	{
		double time;
		bool isInWorld;
		std::int32_t partyId, guildId;
	};

	// A number from 0 to count - 1, so the count must not be 0. Roll(2) serves as a coin toss.
	int Roll(std::size_t count) { return static_cast<int>(random() % count); }

	// Moves on by one step and notes where everybody stands. Only time spent in here is in the
	// history; plain runs of the cluster leave a gap.
	void Step()
	{
		cluster.Run(step, step);
		for (Client *client : cluster.Clients())
		{
			const Player *player = cluster.OnServer(*client);
			history[client].push_back(
				{cluster.Time(), IsInWorld(*client), player ? player->PartyId() : 0, player ? player->GuildId() : 0});
		}
	}

	void SendRandomRequest(Client &client)
	{
		const std::vector<Client *> clients = cluster.Clients();
		// Tries up to three more times to find somebody on the same server, since most invitations
		// would otherwise go to players who are out of reach. It may still be another server's
		// player, or the client itself.
		Client *other = clients[Roll(clients.size())];
		for (int i = 0; i < 3 && cluster.ServerOf(*other) != cluster.ServerOf(client); ++i)
			other = clients[Roll(clients.size())];
		const ObjectId otherObject = cluster.OnServer(*other) ? cluster.OnServer(*other)->GetObjectId() : ObjectId{};
		// A member of the client's group or, without a group, just anybody, so that requests about
		// strangers are sent too.
		const auto anyOf = [&](const auto &group)
		{ return group ? group->GetMembers()[Roll(group->GetMembers().size())].id : other->characterId; };
		const std::string partyMember = anyOf(client.Map().Parties().clientParty),
						  guildMember = anyOf(client.Map().Guilds().clientGuild);
		// Each text is used for one request only, which is what lets the inboxes count a single
		// line.
		const std::string text = fmt::format("T{}", ++requests);
		const auto role = static_cast<std::uint8_t>(Roll(5));
		PlayerSocial &social = client.Player()->Social();

		// The number is a weight: they add up to 173, so a line of chat is tried in 60 of 173
		// requests, about 35 percent. Accepting outweighs inviting and leaving is rare, so that
		// groups grow and don't dissolve at once.
		const std::pair<int, std::function<void()>> choices[] = {
			{60,
			 [&]
			 {
				 if (std::ranges::any_of(lines, [&](const Line &line)
										 { return line.sender == &client && cluster.Time() - line.time < 2.0; }))
					 return; // more would be refused
				 lines.push_back({text, static_cast<ChatChannel>(1 + Roll(4)), &client, clients[Roll(clients.size())],
								  cluster.Time()});
				 Say(client, lines.back().channel, text, lines.back().receiver->username);
			 }},
			{2, [&] { social.RequestCreateParty(Roll(2), Roll(2)); }},
			{12, [&] { social.RequestSendPartyInvitation(otherObject); }},
			{20, [&] { social.RequestAcceptPartyInvitation(); }},
			{4, [&] { social.RequestChangePartyLeader(partyMember); }},
			{4, [&] { social.RequestPartySetting(Roll(2), Roll(2)); }},
			{3, [&] { social.RequestKickFromParty(partyMember); }},
			{2, [&] { social.RequestLeaveParty(); }},
			{2, [&] { social.RequestCreateGuild(fmt::format("Guild{}", Roll(12))); }},
			{12, [&] { social.RequestSendGuildInvitation(otherObject); }},
			{20, [&] { social.RequestAcceptGuildInvitation(); }},
			{4, [&] { social.RequestChangeGuildLeader(guildMember); }},
			{3, [&] { social.RequestSetGuildMessage(text); }},
			{3, [&] { social.RequestSetGuildRole(role, text, true, Roll(2), 10); }},
			{4, [&] { social.RequestSetGuildMemberRole(guildMember, role); }},
			{3, [&] { social.RequestKickFromGuild(guildMember); }},
			{1, [&] { social.RequestLeaveGuild(); }},
			{3, [&]
			 { client.Player()->Progression().RequestAddGuildSkill((*GameInstance::GuildSkills().begin()).first); }},
			{4,
			 [&] { OnServer(client, [](auto &map, Player &player) { map.Guilds().IncreaseGuildExp(player, 25); }); }},
			{3, [&] { social.RequestAddFriend(other->characterId); }},
			{2, [&] { social.RequestRemoveFriend(other->characterId); }},
			{2, [&] { social.RequestFindCharacters(other->username); }},
		};
		std::vector<int> weights;
		for (const auto &choice : choices)
			weights.push_back(choice.first);
		client.Do(choices[std::discrete_distribution<>(weights.begin(), weights.end())(random)].second);
	}

	void WarpAnywhere(Client &client)
	{
		++warps;
		// Somebody outside an instance enters one in about half of the cases while there are fewer
		// than two. Any other warp goes to one of the three maps, possibly the one the player is
		// on.
		if (cluster.Instances().size() < 2 && !cluster.ServerOf(client)->Map().IsInstanceMap() && Roll(2) == 0)
			Warp(client, "Cave", WarpPortalType::EnterInstance);
		else
			Warp(client, std::array{"Field", "Island", "Cave"}[Roll(3)]);
	}

	// The player's group for this line's channel; nothing if they warped or changed it around that time.
	std::optional<std::int32_t> CalmGroupOf(const Client *client, const Line &line)
	{
		// Collects the groups seen within 2 seconds before and after the line. With party 3 in
		// each sample the answer is 3; if one of them shows 0, the player joined or left around
		// then and there is no answer. Never having had a party is calm too and gives 0.
		std::set<std::int32_t> groups;
		for (const Sample &sample : history[client])
			if (std::abs(sample.time - line.time) <= calmTime)
			{
				if (!sample.isInWorld)
					return std::nullopt;
				// Channels without a group count as group 1, which everybody shares.
				groups.insert(line.channel == ChatChannel::Party   ? sample.partyId
							  : line.channel == ChatChannel::Guild ? sample.guildId
																   : 1);
			}
		return groups.size() == 1 ? std::optional(*groups.begin()) : std::nullopt;
	}

	void ExpectLinesArrivedOnce()
	{
		// Empties the list while going through it, so each line is judged once, at the first rest
		// after it was sent.
		for (const Line &line : std::exchange(lines, {}))
			for (const auto senderGroup = CalmGroupOf(line.sender, line); Client * reader : cluster.Clients())
			{
				const int count = inboxes[reader].lines[line.text];
				const auto readerGroup = CalmGroupOf(reader, line);
				const bool mayRead =
					line.channel != ChatChannel::Whisper || reader == line.sender || reader == line.receiver;
				// A whisper to somebody between two maps is refused.
				const bool hasReceiver = line.channel != ChatChannel::Whisper || CalmGroupOf(line.receiver, line);
				// If sender and reader were calm, the result is certain: with both in party 3 the
				// count is 1, with the reader in party 4 it is 0. Otherwise the line may have
				// arrived or not, but not twice and not to somebody a whisper wasn't for.
				if (senderGroup && readerGroup && hasReceiver)
					EXPECT_EQ(count, mayRead && *senderGroup > 0 && senderGroup == readerGroup)
						<< line.text << " on channel " << static_cast<int>(line.channel) << ", " << reader->username;
				else
					EXPECT_LE(count, mayRead) << line.text << ", " << reader->username;
				// Counts the deliveries that were really proven, for the check at the end of the
				// run.
				certainDeliveries += senderGroup && readerGroup && count > 0;
			}
		history.clear();
	}

	void ExpectFriendsAsStored()
	{
		for (Client *client : cluster.Clients())
			client->Do([&] { client->Player()->Social().RequestGetFriends(); });
		// The answers travel over the slow and lossy links, so they get time to arrive.
		cluster.Run(2.0f, step);
		for (Client *client : cluster.Clients())
		{
			std::vector<std::string> stored;
			for (const SocialCharacterData &row : cluster.Database().ReadFriends(client->characterId))
				stored.push_back(row.id);
			// Compares the lists in order, so a friend listed twice or in another place fails too.
			EXPECT_EQ(client->Map().Friends().clientFriends.GetMemberIds(), stored) << client->username;
		}
	}

	// Without --gtest_shuffle the factor is 0, so each run makes the same choices. With it, they
	// follow the seed of the test run.
	std::mt19937 random{
		static_cast<std::uint32_t>(testing::UnitTest::GetInstance()->random_seed() * GTEST_FLAG_GET(shuffle))};
	std::vector<Line> lines;
	std::map<const Client *, std::vector<Sample>> history;
	int requests = 0, warps = 0, certainDeliveries = 0;
};

TEST_F(OneWorldTest, EverybodyAgreesAtEveryRest)
{
	for (int i = 0; i < RunLength(8, 18); ++i)
		Join(fmt::format("Bot{}", i), std::array{"Field", "Island", "Cave"}[i % 3]);
	// Set after everybody has joined, so that only the run itself has delays and lost messages.
	cluster.Link() = {.delay = 0.15, .loss = 0.05};
	Warp(*cluster.Clients().front(), "Cave", WarpPortalType::EnterInstance);

	int rests = 0;
	std::size_t sharedGroups = 0;
	// Stops after the first rest with a failure, as later ones would mostly repeat it.
	while (requests < RunLength(800, 20000) && !HasFailure())
	{
		// In each step of 0.05 seconds a player warps with a chance of 1 in 300, about once in 15
		// seconds, and otherwise sends a request in one of three. Who isn't in the world is passed
		// over, because a request needs the client's player.
		for (const int end = requests + RunLength(400, 1000); requests < end; Step())
			for (Client *client : cluster.Clients())
				if (IsInWorld(*client) && Roll(300) == 0)
					WarpAnywhere(*client);
				else if (IsInWorld(*client) && Roll(3) == 0)
					SendRandomRequest(*client);
		// Goes on without new requests until the time after the last line is in the history as
		// well. Without that, its readers would be judged by half of the samples.
		for (const double end = cluster.Time() + calmTime; cluster.Time() < end;)
			Step();
		Rest(2.0f);
		SCOPED_TRACE(fmt::format("rest {}", ++rests));
		// The lines come last, because checking them clears the history.
		ExpectFriendsAsStored();
		ExpectAgreement();
		ExpectLinesArrivedOnce();
		for (Client *client : cluster.Clients())
			sharedGroups +=
				client->Map().Parties().clientParty && client->Map().Parties().clientParty->CountMember() > 1;
	}
	// Keeps the run from passing without proof: if players were hardly ever calm, almost every
	// line would be uncertain and nothing could fail.
	EXPECT_GT(certainDeliveries, requests / 10);
	RecordProperty("counts", fmt::format("{} requests, {} warps, {} rests, {} certain deliveries, {} in parties",
										 requests, warps, rests, certainDeliveries, sharedGroups));
}

}

}
