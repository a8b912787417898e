/*
 * Tests parties and guilds in whole sessions: players send requests, the host's services decide on
 * them, and the clients' copies are compared with the host's records. The fixture brings a host
 * and guests into the game, collects the message codes per player and offers helpers that send a
 * request and wait for the answer. A derived fixture lets twelve players send weighted random
 * requests over a poor link and compares the copies after each round. One separate test fixes the
 * bytes of the update messages. Players are numbered from 0, the host, and a test has to choose
 * between a player's own copy and the host's.
 */
#include <map>
#include <set>

#include <gtest/gtest.h>

#include "character/inventory/Inventory.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/BaseItem.h"
#include "session/social/FriendService.h"
#include "session/social/GuildService.h"
#include "session/social/OnlineStatus.h"
#include "session/social/PartyService.h"
#include "tests/support/RunLength.h"
#include "tests/support/TestSession.h"
#include "world/dealing/PlayerDealing.h"
#include "world/player/PlayerProgression.h"
#include "world/social/PlayerSocial.h"

using namespace Talvaro;

namespace
{

class Groups : public testing::Test
{
protected:
	using Peer = TestSession::Peer;
	using Codes = std::vector<int>;
	static constexpr float step = 0.1f;

	// The host is one of the players, so five means four guests. The listeners are added before
	// the wait, so codes that arrive while the players enter are recorded too.
	explicit Groups(int playerCount = 5)
	{
		for (int i = 1; i < playerCount; ++i)
			session.Add("Guest" + std::to_string(i)).Start(GameStartType::Client);
		for (const auto &peer : session.Peers())
		{
			// Puts the automatic save far beyond the length of a test.
			peer->Manager().autoSaveDuration = 1e9f;
			peer->Manager().onClientReceiveGameMessage.Add(nullptr, [this, key = peer.get()](GameMessage code)
														   { codes[key].push_back(static_cast<int>(code)); });
		}
		EXPECT_TRUE(session.RunUntil([&] { return AllAreIn(); }, 20.0f, step));
		// A guild costs 10 gold and no items here, whatever the content says, so tests can count
		// on the price.
		setting.createGuildRequireItems.clear();
		setting.createGuildRequiredGold = 10;
	}

	bool AllAreIn() const
	{
		return std::ranges::all_of(session.Peers(), [](const auto &peer) { return peer->Player() != nullptr; });
	}
	Peer &At(int index) { return *session.Peers()[static_cast<std::size_t>(index)]; }
	// The host's copy of a player. At(index).Player() is the player's own copy, which lags behind
	// until the messages arrive.
	BasePlayerCharacterEntity &OnServer(int index) { return *host.Copy(At(index)); }
	std::string Id(int index) { return At(index).Character().id; }
	ObjectId ObjectOf(int index) { return At(index).Player()->GetObjectId(); }
	// Three steps, 0.3 seconds in all, leave time for a request to reach the host and for the
	// answer to come back. Tests that add up waiting times rely on this length.
	void Deliver() { session.Run(3 * step, step); }
	// Sends a request and returns the codes that the sender receives.
	template <class... Params, class... Args>
	Codes Send(int index, bool (PlayerSocial::*request)(Params...), const Args &...args)
	{
		// Clears the codes of all players, so after a call a test can also look up what somebody
		// other than the sender received. The types of the arguments are deduced apart from those
		// of the request, which lets a plain literal stand for a string.
		codes.clear();
		At(index).Do([&] { (At(index).Player()->Social().*request)(args...); });
		Deliver();
		return codes[&At(index)];
	}
	// Makes the first player the leader of a new party and a new guild and adds the others to
	// both. It calls the services directly, so no invitations are involved. With one member the
	// loop has nothing to do.
	void Form(const std::vector<int> &members)
	{
		BasePlayerCharacterEntity &leader = OnServer(members[0]);
		parties.CreateParty(leader, true, false);
		guilds.CreateGuild(leader, "Bells");
		for (const int member : std::span(members).subspan(1))
		{
			parties.AddPartyMember(leader, OnServer(member));
			guilds.AddGuildMember(leader, OnServer(member));
		}
		Deliver();
	}
	void ChangeMap()
	{
		// Switches between the two maps, so repeated calls keep moving the players.
		const char *map = host->scenes.ActiveName() == "FieldScene" ? "Island" : "Field";
		host.Manager().WarpCharacter(*host.Player(), map, Zero);
	}

	static std::string Describe(const SocialGroupData &group)
	{
		// The set sorts the members, so two copies with the same members in a different order give
		// the same text.
		std::set<std::string> members;
		for (const SocialCharacterData &member : group.GetMembers())
			members.insert(member.id + "=" + member.characterName);
		return testing::PrintToString(std::tuple(group.id, group.leaderId, members));
	}
	static std::string DescribeParty(const PartyData *party)
	{
		// No party gives an empty text, which equals only the text of another missing party. A
		// client that still holds a party that was dissolved is found this way.
		return party ? Describe(*party) + testing::PrintToString(std::pair(party->shareExp, party->shareItem)) : "";
	}
	static std::string DescribeGuild(GuildData *guild)
	{
		if (!guild)
			return "";
		std::map<std::string, int> ranks;
		for (const std::string &id : guild->GetMemberIds())
			ranks[id] = guild->GetMemberRole(id);
		std::vector<std::tuple<std::string, bool, bool, int>> roles;
		for (const GuildRoleData &role : guild->GetRoles())
			roles.emplace_back(role.roleName, role.canInvite, role.canKick, role.shareExpPercentage);
		return Describe(*guild) + testing::PrintToString(std::tuple(guild->guildName, guild->guildMessage, guild->level,
																	guild->exp, guild->skillPoint, guild->gold,
																	guild->GetSkillLevels(), ranks, roles));
	}
	// Goes through all the groups even after a match, so that a player who is in two of them is
	// reported. Returns null for a player who is in none.
	template <class Group> static Group *GroupOf(std::map<std::int32_t, Group> &groups, const std::string &id)
	{
		Group *found = nullptr;
		for (auto &[groupId, group] : groups)
			if (group.IsMember(id))
			{
				EXPECT_FALSE(found) << id << " is in two groups";
				found = &group;
			}
		return found;
	}
	// Compares the host's tables with three things: each client's own party and guild, the ids and
	// the title on the player's own character, and the guild role on the host's copy. Every peer
	// needs a character here, so wait for AllAreIn first.
	void ExpectClientsInSync()
	{
		for (const auto &peer : session.Peers())
		{
			const BasePlayerCharacterEntity &player = *peer->Player();
			SCOPED_TRACE(player.Id());
			const PartyData *party = GroupOf(parties.parties, player.Id());
			GuildData *guild = GroupOf(guilds.guilds, player.Id());
			auto &clientParty = peer->Manager().Parties().clientParty;
			auto &clientGuild = peer->Manager().Guilds().clientGuild;
			EXPECT_EQ(DescribeParty(clientParty ? &*clientParty : nullptr), DescribeParty(party));
			EXPECT_EQ(DescribeGuild(clientGuild ? &*clientGuild : nullptr), DescribeGuild(guild));
			EXPECT_EQ(player.PartyId(), party ? party->id : 0);
			EXPECT_EQ(player.GuildId(), guild ? guild->id : 0);
			EXPECT_EQ(player.TitleB(), guild ? guild->guildName : "");
			EXPECT_EQ(host.Copy(*peer)->GuildRole(), guild ? guild->GetMemberRole(player.Id()) : 0);
		}
	}

	// Declared before the session and therefore destroyed after it, because the listeners of the
	// peers write into it.
	std::map<const Peer *, Codes> codes;
	TestSession session;
	// The members from here on are initialised from the session or the host, so their order of
	// declaration matters.
	Peer &host = session.Host();
	PartyService &parties = host.Manager().Parties();
	GuildService &guilds = host.Manager().Guilds();
	SocialSystemSetting &setting =
		host.Do([]() -> auto & { return *GameInstance::Singleton()->GetSocialSystemSetting(); });
	const std::int32_t song = BaseGameData::MakeDataId("MarchingSong");
};

// Twelve players send random requests over a bad link, while they leave, return and change the map.
class GroupsChaos : public Groups
{
protected:
	GroupsChaos() : Groups(12) {}

	// The peer must have a character. Targets are taken from what the client believes, which may
	// be out of date, and so the host also gets requests about groups that have changed meanwhile.
	void SendRandomRequest(Peer &peer)
	{
		const PeerScope peerScope(peer.App());
		PlayerSocial &social = peer.Player()->Social();
		// The upper bound of Range is excluded, so the index stays inside the array. Repeating a
		// value makes it likelier: role 1 comes up in three of seven draws.
		const auto pick = [&](auto... values)
		{ return std::array{values...}[random.Range(0, int{sizeof...(values)})]; };
		const auto coin = [&] { return random.Value() < 0.5f; };
		// Four times in five this picks a member of the player's own group, otherwise any of the
		// twelve. Most requests can then succeed, and outsiders still turn up.
		const auto memberOf = [&](const auto &group)
		{
			return group && random.Value() < 0.8f ? group->GetMemberIds()[random.Range(0, group->CountMember())]
												  : Id(random.Range(0, 12));
		};
		const std::string partyMember = memberOf(peer.Manager().Parties().clientParty);
		const std::string guildMember = memberOf(peer.Manager().Guilds().clientGuild);
		const BasePlayerCharacterEntity *other = At(random.Range(0, 12)).Player();
		const ObjectId target = other ? other->GetObjectId() : ObjectId{};
		// Besides two acceptable names there is one that is too short and one of 17 characters,
		// which is one too many. The same names serve for guilds, roles and searches.
		const std::string name = pick("X", "종지기", "Red {0} <b>", "Seventeen letters");
		const auto role = static_cast<std::uint8_t>(pick(0, 1, 1, 1, 2, 4, 200));
		const std::pair<float, std::function<void()>> requests[] = {
			{0.3f, [&] { social.RequestCreateParty(coin(), coin()); }},
			{1, [&] { social.RequestChangePartyLeader(partyMember); }},
			{1, [&] { social.RequestPartySetting(coin(), coin()); }},
			{3, [&] { social.RequestSendPartyInvitation(target); }},
			{4, [&] { social.RequestAcceptPartyInvitation(); }},
			{0.5f, [&] { social.RequestDeclinePartyInvitation(); }},
			{1, [&] { social.RequestKickFromParty(partyMember); }},
			{0.4f, [&] { social.RequestLeaveParty(); }},
			{0.4f, [&] { social.RequestCreateGuild(name); }},
			{0.5f, [&] { social.RequestChangeGuildLeader(guildMember); }},
			{1, [&] { social.RequestSetGuildMessage(std::string(pick(0, 140, 141), 'a')); }},
			{2, [&] { social.RequestSetGuildRole(role, name, coin(), coin(), pick(0, 15, 50)); }},
			{2, [&] { social.RequestSetGuildMemberRole(guildMember, role); }},
			{4, [&] { social.RequestSendGuildInvitation(target); }},
			{4, [&] { social.RequestAcceptGuildInvitation(); }},
			{0.5f, [&] { social.RequestDeclineGuildInvitation(); }},
			{1.5f, [&] { social.RequestKickFromGuild(guildMember); }},
			{0.3f, [&] { social.RequestLeaveGuild(); }},
			{1, [&] { peer.Player()->Progression().RequestAddGuildSkill(song); }},
			{0.3f, [&] { peer.Player()->Dealing().RequestSendDealingRequest(target); }},
			{0.3f, [&] { peer.Player()->Dealing().RequestAcceptDealingRequest(); }},
			{1, [&] { peer.Player()->Dealing().RequestCancelDealing(); }},
			{0.2f, [&] { social.RequestFindCharacters(name); }},
		};
		float roll = random.Value() * 30.2f; // the sum of the weights
		// Subtracts the weights in turn until the roll falls below zero. A roll of 5 goes to 4.7,
		// 3.7, 2.7 and -0.3, which selects the party invitation with its weight of 3. When a
		// request is added or its weight changed, the sum above must follow.
		for (const auto &[weight, send] : requests)
			if ((roll -= weight) < 0.0f)
				return send();
	}

	void ChangeServerState()
	{
		// The limits move while groups exist, so a group can be larger than the present limit. The
		// gold is drawn from 0 to 29, on both sides of the price of 10.
		setting.partyMemberCanKick = random.Value() < 0.3f;
		setting.maxPartyMember = random.Range(2, 5);
		setting.maxGuildMember = random.Range(3, 8);
		const auto players = host.Manager().PlayerCharacters().GetPlayerCharacters();
		if (players.empty())
			return;
		BasePlayerCharacterEntity &player = *players[random.Range(0, static_cast<int>(players.size()))];
		player.SetGold(random.Range(0, 30));
		if (random.Value() < 0.3f)
			IncreaseItems(player, {{fang, 1}});
		guilds.IncreaseGuildExp(player, random.Range(-20, 100));
		if (const GuildData *guild = player.Guild())
			guilds.SetGuildGold(*guild, random.Range(0, 1000));
	}

	// Returns the codes that were shown.
	std::set<int> Play(int requestCount, int restCount)
	{
		const PeerScope scope(host.App());
		session.Link() = {.delay = 0.15, .jitter = 0.03, .loss = 0.05};
		GameInstance::Singleton()->dealingRequestDuration = 1.0f;
		setting.createGuildRequireItems = {{fang, 1}};
		// The quota grows with the rounds: 2000 requests in three rounds pause after at least 666,
		// 1333 and 2000. In even rounds the flag starts as true, so the map can change only in odd
		// ones, and once at most.
		for (int sent = 0, rest = 1; rest <= restCount && !HasFailure(); ++rest)
		{
			for (bool hasChangedMap = rest % 2 == 0; sent < requestCount * rest / restCount; session.Run(step, step))
			{
				ChangeServerState();
				// The character is looked up again before the second request, because a player may
				// have none while entering or changing the map.
				for (const auto &peer : session.Peers())
					for (int i = 0; i < 2 && peer->Player(); ++i, ++sent)
						SendRandomRequest(*peer);
				// Draws a guest from 1 to 11, so the host never leaves. One who has left starts
				// again, and one who is there leaves in one case of twenty.
				Peer &guest = At(random.Range(1, 12));
				if (!guest.Manager().IsClient())
					guest.Start(GameStartType::Client);
				else if (random.Value() < 0.05f)
					guest.Do([&] { guest.Manager().Leave(); });
				// The flag takes the result of the draw inside the condition, so the chance of one
				// in ten is drawn again in each step until it succeeds.
				if (!hasChangedMap && host.Player() && (hasChangedMap = random.Value() < 0.1f))
					ChangeMap();
			}
			// The pause lets requests under way finish before the absent players start again. The
			// second pause, after all have arrived, lets the last updates reach them. Without
			// either, the comparison would find differences that are merely late.
			session.Run(1.5f, step);
			for (const auto &peer : session.Peers())
				if (!peer->Manager().IsClient())
					peer->Start(GameStartType::Client);
			EXPECT_TRUE(session.RunUntil([&] { return AllAreIn(); }, 20.0f, step));
			session.Run(1.5f, step);
			ExpectClientsInSync();
		}
		std::set<int> shown;
		for (const auto &[peer, received] : codes)
			shown.insert(received.begin(), received.end());
		return shown;
	}

	// The fixed seed makes the generator give the same series of numbers in each run.
	Random random{7};
	BaseItem *fang = host->content.Find<BaseItem>("WolfFang");
};

template <class Message> std::vector<std::uint8_t> BytesOf(const Message &message)
{
	NetWriter writer;
	writer.Value(message);
	return writer.Take();
}

}

// Pins the layout of the update messages, so a change of order or width on one side shows here.
// Numbers are written low byte first, and a text follows its length in four bytes.
TEST(SocialMessages, CarryOnlyTheFieldsOfTheirType)
{
	using Bytes = std::vector<std::uint8_t>;
	const SocialCharacterData ada{"a", "A", 5, 6, 7, 8, 9, 10};
	const auto member = [&](int type, bool isOnline)
	{
		return BytesOf(
			UpdateSocialMemberMessage{static_cast<UpdateSocialMemberMessage::UpdateType>(type), 4, isOnline, ada});
	};
	const auto party = [](int type) {
		return BytesOf(UpdatePartyMessage{static_cast<UpdatePartyMessage::UpdateType>(type), 4, true, false, "a"});
	};
	const auto guild = [](int type)
	{
		return BytesOf(UpdateGuildMessage{static_cast<UpdateGuildMessage::UpdateType>(type), 4, "n", "m", "a", 3, "r",
										  true, false, 50, 6, 7, 8, 9, 10});
	};
	EXPECT_EQ(member(1, false), (Bytes{1, 4, 0, 0, 0, 1, 0, 0, 0, 'a', 1, 0, 0, 0, 'A', 5, 0, 0, 0, 6, 0, 0}));
	// An online member adds the last four numbers, 7 to 10, at four bytes each. For one who is
	// offline they are left out.
	EXPECT_EQ(member(1, true).size(), member(1, false).size() + 16);
	EXPECT_EQ(member(2, true), (Bytes{2, 4, 0, 0, 0, 1, 0, 0, 0, 'a'}));
	EXPECT_EQ(member(3, true), (Bytes{3, 4, 0, 0, 0}));
	EXPECT_EQ(party(0), (Bytes{0, 4, 0, 0, 0, 1, 0, 1, 0, 0, 0, 'a'}));
	EXPECT_EQ(party(2), (Bytes{2, 4, 0, 0, 0, 1, 0}));
	EXPECT_EQ(guild(0), (Bytes{0, 4, 0, 0, 0, 1, 0, 0, 0, 'n', 1, 0, 0, 0, 'a'}));
	EXPECT_EQ(guild(3), (Bytes{3, 4, 0, 0, 0, 3, 1, 0, 0, 0, 'r', 1, 0, 50}));
	EXPECT_EQ(guild(4), (Bytes{4, 4, 0, 0, 0, 1, 0, 0, 0, 'a', 3}));
	// The order in the message need not be that of the fields: here the last field, 10, is written
	// ahead of the 6.
	EXPECT_EQ(guild(5), (Bytes{5, 4, 0, 0, 0, 10, 0, 0, 0, 6, 0}));
	EXPECT_EQ(guild(6), (Bytes{6, 4, 0, 0, 0, 6, 0, 7, 0, 0, 0, 8, 0}));
	EXPECT_EQ(BytesOf(UpdateSocialMembersMessage{}), Bytes(8));
}

// 0 leads the party and the guild, 1 and 2 are officers, 3 is a recruit and 4 is in neither.
TEST_F(Groups, EachRefusalSendsOneCodeAndChangesNothing)
{
	using S = PlayerSocial;
	const PeerScope scope(host.App());
	Form({0, 1, 2, 3});
	guilds.SetGuildMemberRole(OnServer(0), Id(1), 1);
	guilds.SetGuildMemberRole(OnServer(0), Id(2), 1);
	GuildData &guild = guilds.guilds.at(1);
	const auto state = [&] { return DescribeParty(parties.TryGetParty(1)) + DescribeGuild(&guild); };
	// Taken before the refused requests and compared after them, so one comparison covers them
	// all, including those that are refused without a code.
	const std::string before = state();
	const std::uint8_t officer = 1, noRole = 5, share = 0;
	std::string hangul;
	// Sixteen syllables take 48 bytes in UTF-8 and are still accepted as a length, so the limit
	// counts characters. In the same way, one syllable of three bytes is too short a name.
	for (int i = 0; i < 16; ++i)
		hangul += "종";

	EXPECT_EQ(Send(1, &S::RequestCreateParty, true, true), Codes{34});
	EXPECT_EQ(Send(4, &S::RequestLeaveParty), Codes{35});
	EXPECT_EQ(Send(1, &S::RequestPartySetting, false, true), Codes{36});
	EXPECT_EQ(Send(0, &S::RequestChangePartyLeader, Id(4)), Codes{38});
	EXPECT_EQ(Send(1, &S::RequestSendPartyInvitation, ObjectOf(4)), Codes{30});
	EXPECT_EQ(Send(0, &S::RequestSendPartyInvitation, ObjectId{999}), Codes{3});
	EXPECT_EQ(Send(0, &S::RequestSendPartyInvitation, ObjectOf(0)), Codes{37});
	EXPECT_EQ(Send(0, &S::RequestKickFromParty, Id(0)), Codes{33});
	EXPECT_EQ(Send(1, &S::RequestKickFromParty, Id(1)), Codes{31});
	// The same request brought code 31 a moment ago and now brings 32, so the right to kick is
	// checked before the target.
	setting.partyMemberCanKick = true;
	EXPECT_EQ(Send(1, &S::RequestKickFromParty, Id(1)), Codes{32});
	EXPECT_EQ(Send(1, &S::RequestKickFromParty, Id(4)), Codes{38});

	EXPECT_EQ(Send(1, &S::RequestCreateGuild, "종"), Codes{62});
	EXPECT_EQ(Send(1, &S::RequestCreateGuild, hangul + "s"), Codes{63});
	EXPECT_EQ(Send(1, &S::RequestCreateGuild, hangul), Codes{46});
	// One gold short of the price of 10.
	OnServer(4).SetGold(9);
	EXPECT_EQ(Send(4, &S::RequestCreateGuild, "Pipes"), Codes{5});
	EXPECT_EQ(Send(4, &S::RequestLeaveGuild), Codes{47});
	const std::int32_t table = BaseGameData::MakeDataId("CommonTable");
	// Skills are requested through Progression and not through Social, so this repeats the steps
	// of Send.
	const auto learn = [&](int index)
	{
		codes.clear();
		At(index).Do([&] { At(index).Player()->Progression().RequestAddGuildSkill(table); });
		Deliver();
		return codes[&At(index)];
	};
	EXPECT_EQ(learn(1), Codes{48});
	EXPECT_EQ(learn(0), Codes{54});
	EXPECT_EQ(Send(1, &S::RequestSetGuildMemberRole, Id(3), officer), Codes{48});
	EXPECT_EQ(Send(0, &S::RequestSetGuildMemberRole, Id(4), officer), Codes{});
	EXPECT_EQ(Send(0, &S::RequestChangeGuildLeader, Id(4)), Codes{50});
	EXPECT_EQ(Send(0, &S::RequestSetGuildMessage, std::string(141, 'a')), Codes{67});
	EXPECT_EQ(Send(0, &S::RequestSetGuildRole, noRole, "", true, true, share), Codes{52});
	EXPECT_EQ(Send(0, &S::RequestSetGuildRole, officer, "a", true, true, share), Codes{65});
	EXPECT_EQ(Send(0, &S::RequestSetGuildRole, officer, hangul + "s", true, true, share), Codes{66});
	EXPECT_EQ(Send(3, &S::RequestSendGuildInvitation, ObjectOf(4)), Codes{41});
	EXPECT_EQ(Send(1, &S::RequestSendGuildInvitation, ObjectOf(3)), Codes{49});
	// The recruit has no right to kick, yet gets 44 for the leader and 42 for themselves. The
	// check for the leader therefore comes before the check of the right.
	EXPECT_EQ(Send(3, &S::RequestKickFromGuild, Id(0)), Codes{44});
	EXPECT_EQ(Send(3, &S::RequestKickFromGuild, Id(3)), Codes{42});
	EXPECT_EQ(Send(1, &S::RequestKickFromGuild, Id(1)), Codes{43});
	EXPECT_EQ(Send(1, &S::RequestKickFromGuild, Id(2)), Codes{45});
	EXPECT_EQ(Send(1, &S::RequestKickFromGuild, Id(4)), Codes{50});

	// Both groups have exactly four members and are now full. The invitations still go out, as the
	// limit is checked when they are accepted. The guild invitation is refused with 22 while the
	// one to the party is open, and passes once that has been answered.
	setting.maxPartyMember = setting.maxGuildMember = 4;
	EXPECT_EQ(Send(0, &S::RequestSendPartyInvitation, ObjectOf(4)), Codes{});
	EXPECT_EQ(Send(1, &S::RequestSendGuildInvitation, ObjectOf(4)), Codes{22});
	EXPECT_EQ(Send(4, &S::RequestAcceptPartyInvitation), Codes{39});
	EXPECT_EQ(Send(1, &S::RequestSendGuildInvitation, ObjectOf(4)), Codes{});
	EXPECT_EQ(Send(4, &S::RequestAcceptGuildInvitation), Codes{51});
	EXPECT_EQ(Send(4, &S::RequestAddFriend, Id(0)), Codes{1});
	EXPECT_EQ(Send(4, &S::RequestGetFriends), Codes{1});
	EXPECT_EQ(state(), before);

	// The counterpart to the refusals: an officer may kick a recruit, and the guild does change.
	EXPECT_EQ(Send(1, &S::RequestKickFromGuild, Id(3)), Codes{});
	EXPECT_FALSE(guild.IsMember(Id(3)));
	// Five is the highest level of this skill. The leader got 54 for the same request before and
	// now gets 53, so the level is checked before the points.
	guilds.ApplyChange({.type = UpdateGuildMessage::UpdateType::SetSkillLevel, .id = 1, .level = 5, .dataId = table});
	EXPECT_EQ(learn(0), Codes{53});
	ExpectClientsInSync();
}

TEST_F(Groups, OnlyTheInvitedJoin)
{
	using S = PlayerSocial;
	const PeerScope scope(host.App());
	Form({0});
	Form({1});
	const auto isInNoGroup = [&](int index)
	{ return OnServer(index).PartyId() == 0 && OnServer(index).GuildId() == 0; };

	// Neither a request to trade, nor an invitation of the other kind, is an invitation.
	OnServer(2).Dealing().NetFuncSendDealingRequest(ObjectOf(0));
	Send(2, &S::RequestAcceptGuildInvitation), Send(2, &S::RequestAcceptPartyInvitation);
	OnServer(2).Dealing().NetFuncCancelDealing();
	// The invitee accepts the wrong kind and the inviter accepts their own invitation. Neither
	// uses it up, as the invitee can still decline it and both are told so.
	Send(0, &S::RequestSendPartyInvitation, ObjectOf(2));
	Send(2, &S::RequestAcceptGuildInvitation), Send(0, &S::RequestAcceptPartyInvitation);
	EXPECT_TRUE(isInNoGroup(2));
	EXPECT_EQ(Send(2, &S::RequestDeclinePartyInvitation), Codes{29});
	EXPECT_EQ(codes[&host], Codes{29});

	// The inviter has moved on to somebody else's party.
	session.Run(5.0f, 0.5f); // the wait of a declined inviter
	Send(0, &S::RequestSendPartyInvitation, ObjectOf(2));
	// The invitation was for the party that player 0 led. Accepting it must not put player 2 into
	// the party of player 1, where the inviter is now an ordinary member.
	parties.LeaveParty(OnServer(0));
	parties.AddPartyMember(OnServer(1), OnServer(0));
	EXPECT_EQ(Send(2, &S::RequestAcceptPartyInvitation), Codes{38});

	// Several may be invited at once, until the invitations lapse.
	GameInstance::Singleton()->dealingRequestDuration = 2.0f;
	for (const int invitee : {2, 3, 4})
		Send(1, &S::RequestSendGuildInvitation, ObjectOf(invitee));
	Send(4, &S::RequestAcceptGuildInvitation), Send(3, &S::RequestAcceptGuildInvitation);
	session.Run(0.8f, step);
	EXPECT_TRUE(codes[&At(1)].empty() && codes[&At(2)].empty());
	EXPECT_EQ(Send(2, &S::RequestAcceptGuildInvitation), Codes{});
	EXPECT_TRUE(isInNoGroup(2));
	// Members are kept in the order in which they accepted, so 4 comes before 3.
	EXPECT_EQ(guilds.guilds.at(2).GetMemberIds(), (std::vector{Id(1), Id(4), Id(3)}));
	ExpectClientsInSync();
}

TEST_F(Groups, WhoeverHasNoOtherMemberInTheirPartyCanJoinAnother)
{
	using S = PlayerSocial;
	const PeerScope scope(host.App());
	// Four leaders without members, until player 3 joins player 2 and then goes offline. An
	// offline member still counts, so player 2 is not free to join another party.
	for (const int leader : {0, 1, 2, 4})
		parties.CreateParty(OnServer(leader), false, false);
	parties.AddPartyMember(OnServer(2), OnServer(3));
	At(3).Do([&] { At(3).Manager().Leave(); });
	Deliver();
	EXPECT_EQ(Send(0, &S::RequestSendPartyInvitation, ObjectOf(0)), Codes{37});
	EXPECT_EQ(Send(0, &S::RequestSendPartyInvitation, ObjectOf(2)), Codes{37}) << "their member is offline";

	// What was true for the invitation may have changed by the answer; a refusal leaves the player in their party.
	setting.maxPartyMember = 1;
	EXPECT_EQ(Send(0, &S::RequestSendPartyInvitation, ObjectOf(4)), Codes{});
	EXPECT_EQ(Send(4, &S::RequestAcceptPartyInvitation), Codes{39});
	setting.maxPartyMember = 8;
	Send(0, &S::RequestSendPartyInvitation, ObjectOf(4));
	// Puts a member into the party of player 4 while the invitation is open. The check on
	// acceptance must notice that the player is no longer alone and keep them as leader.
	parties.ApplyMemberChange({.id = OnServer(4).PartyId(), .data = {.id = Id(3)}});
	EXPECT_EQ(Send(4, &S::RequestAcceptPartyInvitation), Codes{34});
	EXPECT_TRUE(parties.TryGetParty(OnServer(4).PartyId())->IsLeader(Id(4)));

	// Two who invite each other.
	EXPECT_EQ(Send(0, &S::RequestSendPartyInvitation, ObjectOf(1)), Codes{});
	EXPECT_EQ(Send(1, &S::RequestSendPartyInvitation, ObjectOf(0)), Codes{22});
	EXPECT_EQ(Send(1, &S::RequestAcceptPartyInvitation), Codes{});
	EXPECT_EQ(parties.TryGetParty(OnServer(0).PartyId())->GetMemberIds(), (std::vector{Id(0), Id(1)}));
	// There were four parties. The one that player 1 led alone is gone after the move, and no
	// empty party stays behind.
	EXPECT_EQ(parties.parties.size(), 3u);
}

TEST_F(Groups, MembersGetTheWholeGuildWhenTheyJoinReturnOrChangeTheMap)
{
	const PeerScope scope(host.App());
	const int gold = OnServer(1).Gold();
	Form({1, 2, 3});
	EXPECT_EQ(OnServer(1).Gold(), gold - 10);
	GuildData &guild = guilds.guilds.at(1);
	// The experience for the first level plus 5 gives level 2 with 5 left over, and one skill
	// point. The first request for the skill spends it and the second is refused with 54.
	guilds.IncreaseGuildExp(OnServer(2), setting.guildExpTree[0] + 5);
	guilds.AddGuildSkill(OnServer(1), song);
	guilds.AddGuildSkill(OnServer(1), song);
	guilds.SetGuildGold(guild, 77);
	// The share of 50 is cut to 20, as the check below shows.
	guilds.SetGuildRole(OnServer(1), 2, "Ringer", true, false, 50);
	guilds.ChangeGuildLeader(OnServer(1), Id(2));
	// The new leader has to add player 4, since player 1 fell to the lowest role with the change.
	// Player 4 joins the guild but not the party.
	guilds.AddGuildMember(OnServer(2), OnServer(4));
	Deliver();
	EXPECT_EQ(codes[&At(1)], Codes{54});
	EXPECT_EQ(std::tuple(guild.level, guild.exp, guild.skillPoint, guild.GetSkillLevel(song)), std::tuple(2, 5, 0, 1));
	EXPECT_EQ(guild.GetRole(2).shareExpPercentage, 20);
	EXPECT_EQ(OnServer(1).GuildRole(), guild.LowestMemberRole());
	ExpectClientsInSync();

	// The refresh of each second carries hp for members who are online, and none for the others.
	At(3).Do([&] { At(3).Manager().Leave(); });
	session.Run(3.5f, step);
	// The party lists its members as 1, 2, 3, so index 0 is player 1 and index 2 is player 3, who
	// has just left.
	const auto &seen = At(2).Manager().Parties().clientParty->GetMembers();
	EXPECT_EQ(seen.at(0).currentHp, OnServer(1).CurrentHp());
	EXPECT_EQ(seen.at(2).maxHp, 0);
	session.Enter(At(3));
	Deliver();
	ExpectClientsInSync();

	// The first to arrive kicks one who is still between the maps.
	ChangeMap();
	// Removes player 4 directly in the host's record during the change of map. The client may miss
	// that update, so what it receives on arrival has to put it right.
	guilds.ApplyMemberChange({.type = UpdateSocialMemberMessage::UpdateType::Remove, .id = 1, .data = {.id = Id(4)}});
	Deliver();
	ASSERT_TRUE(session.RunUntil([&] { return AllAreIn(); }, 20.0f, step));
	Deliver();
	ExpectClientsInSync();

	// Player 1 leads the party and player 2 the guild. When the leader leaves, the group ends for
	// the others as well, so both tables are empty.
	Send(1, &PlayerSocial::RequestLeaveParty), Send(2, &PlayerSocial::RequestLeaveGuild);
	EXPECT_TRUE(parties.parties.empty() && guilds.guilds.empty());
	ExpectClientsInSync();
}

// The answers to a client's own questions may come too late on a slow link.
TEST_F(Groups, MembersCountAsOnlineWithoutAQuestion)
{
	Form({0, 1, 2});
	const std::string id = Id(2);
	const OnlineStatus &host = At(0).Manager().Online(), &guest = At(1).Manager().Online();
	session.Run(1.2f, step);
	bool wasOnline = true;
	// The guest never calls RequestOnlineCharacter here, so the status must come from the regular
	// news about group members. The condition returns false to make the run last the full four
	// seconds.
	session.RunUntil(
		[&]
		{
			wasOnline &= guest.IsCharacterOnline(id);
			return false;
		},
		4.0f, step);
	EXPECT_TRUE(wasOnline);
	session.Remove(At(2));
	session.Run(5.0f, step);
	EXPECT_FALSE(host.IsCharacterOnline(id));
	EXPECT_FALSE(guest.IsCharacterOnline(id));
}

TEST_F(Groups, SearchFindsExactNamesOfOthers)
{
	// Three players now share the name, the one who searches included. The result leaves out the
	// searcher, and the case of the name counts.
	host.Do([&] { OnServer(2).SetCharacterName("Guest1"), OnServer(3).SetCharacterName("Guest1"); });
	const auto find = [&](const std::string &name)
	{
		Send(1, &PlayerSocial::RequestFindCharacters, name);
		return At(1).Manager().Friends().clientFoundCharacters.GetMemberIds();
	};
	EXPECT_EQ(find("Guest1"), (std::vector{Id(2), Id(3)}));
	EXPECT_EQ(find("Guest4"), std::vector{Id(4)});
	EXPECT_TRUE(find("guest4").empty());
}

TEST_F(GroupsChaos, ClientsAgreeWithTheServer)
{
	const std::set<int> shown = Play(RunLength(2000, 20'000), RunLength(3, 20));
	// The shorter run may miss the rarer codes, so it asks just for a number of different ones.
	// That still shows that the random requests reach many kinds of refusal.
	EXPECT_GT(shown.size(), 17u); // 20 at present
	if (!IsLongRun())
		return;
	// Only the long run meets every refusal.
	for (const int code : {3,  5,  6,  22, 30, 31, 32, 33, 34, 35, 36, 37, 38, 39, 41, 42, 43,
						   44, 45, 46, 47, 48, 49, 50, 51, 52, 53, 54, 62, 63, 65, 66, 67})
		EXPECT_TRUE(shown.contains(code)) << code;
}
