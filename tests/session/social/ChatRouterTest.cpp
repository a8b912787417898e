/*
 * Runs a host and several guests in one process and checks who receives a chat line, who may give
 * commands, whose name counts and how fast a player may talk. A listener on each peer adds that
 * peer's letter to one shared string, and Say sends a line, runs the session briefly, then returns
 * and empties the string. An expected value such as "ABH" is therefore the complete list of
 * hearers. The last tests cover the neighbouring services: the online status that clients ask for,
 * and the notices sent to a single connection.
 */
#include <gmock/gmock.h>

#include "session/manager/MsgTypes.h"
#include "session/social/ChatRouter.h"
#include "session/social/GuildService.h"
#include "session/social/OnlineStatus.h"
#include "session/social/PartyService.h"
#include "tests/support/TestSession.h"

using namespace Talvaro;

namespace
{

// Peers are known by a letter: H is the host, with GM rights. H, A and B stand together and F far away. A and F share a
// party, A and B a guild.
class Chat : public testing::Test
{
protected:
	using Peer = TestSession::Peer;

	// The groups are written straight into the host's tables, without requests. The table and the
	// ids on the characters are separate records, so both are set here and have to agree.
	Chat()
	{
		Listen('H', session.Host());
		Join('A', "Ada", 3.0f);
		Join('B', "Bo", -3.0f);
		Join('F', "Far", 40.0f);
		LanRpgNetworkManager &manager = session.Host().Manager();
		const PeerScope scope(session.Host().App());
		manager.Parties().parties.try_emplace(5, 5, false, false, OnHost('A')).first->second.AddMember(OnHost('F'));
		manager.Guilds().guilds.try_emplace(6, 6, "Bells", OnHost('A')).first->second.AddMember(OnHost('B'));
		OnHost('A').SetPartyId(5), OnHost('F').SetPartyId(5);
		OnHost('A').SetGuildId(6), OnHost('B').SetGuildId(6);
	}

	void Listen(char letter, Peer &peer)
	{
		peers[letter] = &peer;
		// The letter is added once per delivery, so a line that reached Ada twice would give
		// "AABH" instead of "ABH".
		peer.Manager().onClientReceiveChat.Add(nullptr, [this, letter](const ChatMessage &) { heard += letter; });
	}
	// The position is set before the peer enters. With samePlayer the new peer comes in as a
	// player who is already known, which is how a test makes somebody return on a second
	// connection.
	void Join(char letter, const std::string &name, float x, Peer *samePlayer = nullptr)
	{
		Peer &peer = session.Add(name);
		peer.Character().currentPosition.x = x;
		if (samePlayer)
			TestSession::SharePlayer(*samePlayer, peer);
		Listen(letter, session.Enter(peer));
	}
	// This is the host's copy of the character. Gold, rights and group ids changed through it are
	// the server's, not those of the peer's own copy.
	BasePlayerCharacterEntity &OnHost(char letter) { return *session.Host().Copy(*peers[letter]); }

	// Returns the letters of those who received the line, sorted.
	std::string Say(char letter, ChatChannel channel, const std::string &text = "hello", const std::string &to = {},
					std::optional<std::string> as = {})
	{
		// The sender's name is the peer's own unless the test passes another one to forge it. The
		// run lasts about three frames, and a line that takes longer would be counted for the next
		// call.
		Peer &peer = *peers[letter];
		peer.Do([&]
				{ peer.Manager().Chat().EnterChat(channel, text, as.value_or(peer.Character().characterName), to); });
		session.Run(0.1f, 1.0f / 30.0f);
		std::ranges::sort(heard);
		return std::exchange(heard, {});
	}

	TestSession session;
	std::map<char, Peer *> peers;
	std::string heard;
};

}

TEST_F(Chat, EachChannelReachesItsRecipientsOnce)
{
	const struct
	{
		char from;
		ChatChannel channel;
		const char *to, *heardBy;
	} cases[] = {
		{'A', ChatChannel::Local, "", "ABH"},       {'F', ChatChannel::Local, "", "F"},
		{'F', ChatChannel::Global, "", "ABFH"},     {'A', ChatChannel::Whisper, "Far", "AF"},
		{'B', ChatChannel::Whisper, "far", ""},     {'A', ChatChannel::Whisper, "Ada", "A"},
		{'F', ChatChannel::Party, "", "AF"},        {'B', ChatChannel::Party, "", ""},
		{'B', ChatChannel::Guild, "", "AB"},        {'F', ChatChannel::Guild, "", ""},
		{'H', ChatChannel::System, "", "ABFH"},     {'A', ChatChannel::System, "", ""},
		{'H', static_cast<ChatChannel>(6), "", ""},
	};
	// Ada at 3 is heard by Bo at -3 and by the host, but not by Far at 40. "far" finds nobody
	// because the case of a name counts, and a whisper to oneself arrives once.
	for (const auto &c : cases)
		EXPECT_EQ(Say(c.from, c.channel, "hello", c.to), c.heardBy) << c.from << " on " << static_cast<int>(c.channel);

	std::vector<GameMessage> notices;
	peers['H']->Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage code) { notices.push_back(code); });
	// The host is in neither group and names no recipient. The sender is told why the line went
	// nowhere.
	EXPECT_EQ(Say('H', ChatChannel::Party) + Say('H', ChatChannel::Guild) + Say('H', ChatChannel::Whisper), "");
	EXPECT_EQ(notices,
			  (std::vector{GameMessage::NotJoinedParty, GameMessage::NotJoinedGuild, GameMessage::NotFoundCharacter}));

	EXPECT_EQ(Say('A', ChatChannel::Global, "forged", "", "Host"), "");
	// This bypasses EnterChat and carries the id of a party that Bo is not in. The whisper that
	// follows also runs the session, so if the party had heard the line, the letters A and F would
	// turn up in its result.
	peers['B']->Manager().SendToServer(MsgTypes::Chat, ChatMessage{ChatChannel::Party, "spy", "Bo", "", 5});
	EXPECT_EQ(Say('B', ChatChannel::Whisper, "hello", "Bo"), "B") << "a forged party id is replaced";
}

TEST_F(Chat, CommandsNeedTheSendersOwnRight)
{
	Join('N', "Host", 60.0f); // the host's namesake
	// Without the right, a command is passed on as an ordinary line and no gold changes. At 60 the
	// namesake is heard by nobody else, as even Far is 20 away.
	EXPECT_EQ(Say('A', ChatChannel::Local, "/gold 900"), "ABH");
	EXPECT_EQ(Say('N', ChatChannel::Local, "/gold 900"), "N");
	EXPECT_EQ(Say('N', ChatChannel::System), "");
	for (const char letter : {'H', 'A', 'N'})
		EXPECT_NE(OnHost(letter).Gold(), 900);

	// With the right, the command is carried out and not shown to anybody. The gold goes to the
	// character of the sending connection, although another one bears the same name.
	EXPECT_EQ(Say('H', ChatChannel::Local, "/gold 900"), "");
	EXPECT_EQ(OnHost('H').Gold(), 900);
	EXPECT_NE(OnHost('N').Gold(), 900);

	OnHost('N').userLevel = 1;
	EXPECT_EQ(Say('N', ChatChannel::Local, "/gold 800"), "");
	EXPECT_EQ(OnHost('H').Gold(), 900);
	EXPECT_EQ(OnHost('N').Gold(), 800);
}

TEST_F(Chat, ANameStaysWithWhoeverBoreItFirst)
{
	Join('N', "Ada", 60.0f);
	// The newcomer speaks first, so a lookup that favoured the latest speaker would send the
	// whisper to N and return "FN".
	const auto whisper = [&]
	{
		Say('N', ChatChannel::Local);
		return Say('F', ChatChannel::Whisper, "hello", "Ada");
	};
	EXPECT_EQ(whisper(), "AF");
	EXPECT_EQ(Say('N', ChatChannel::Whisper, "hello", "Far"), "FN");
	EXPECT_EQ(Say('N', ChatChannel::Party) + Say('N', ChatChannel::Guild), "") << "the groups are of the first";

	// Ada is the last to arrive on the next map.
	Peer &host = session.Host();
	// Ada gets no frames in this loop, so she stays behind while the others change the map. The
	// whisper is sent at frame 120 of 150, four seconds in. It must reach neither Ada nor her
	// namesake, since the name is still hers.
	host.Do([&] { host.Manager().WarpCharacter(*host.Player(), "Island", {0, 0, 0}); });
	for (int frame = 0; frame < 150; ++frame)
	{
		if (frame == 120)
			peers['F']->Do([&]
						   { peers['F']->Manager().Chat().EnterChat(ChatChannel::Whisper, "hello", "Far", "Ada"); });
		for (const char letter : {'H', 'F', 'N'})
			peers[letter]->Frame(1.0 / 30.0);
	}
	ASSERT_TRUE(peers['N']->Player() && peers['F']->Player());
	EXPECT_EQ(heard, "");
	session.Run(3.0f);
	EXPECT_EQ(whisper(), "AF");
	// Once the first bearer has left the session, the name passes to the one who remains.
	session.Remove(*peers['A']);
	session.Run(1.0f);
	EXPECT_EQ(whisper(), "FN");
}

TEST_F(Chat, AFloodIsDroppedAndNobodyIsDisconnected)
{
	int notices = 0, lines = 0;
	peers['A']->Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage code)
														 { notices += code == GameMessage::TooMuchChat; });
	peers['B']->Manager().onClientReceiveChat.Add(nullptr, [&](const ChatMessage &) { ++lines; });
	EXPECT_EQ(Say('A', ChatChannel::Global, std::string(200 * 3, 'x')), "ABFH") << "as long as the chat window allows";
	EXPECT_EQ(Say('A', ChatChannel::Global, std::string(900'000, 'x')), "");
	EXPECT_EQ(Say('A', ChatChannel::Whisper, "hello", std::string(5'000, 'x')), "");
	// Two lines were refused for their length, one for its text and one for its recipient's name,
	// and each brought a notice.
	EXPECT_EQ(notices, 2);
	for (int i = 0; i < 4; ++i)
		Say('A', ChatChannel::Global);
	EXPECT_EQ(lines, 5) << "a quick answer";
	for (int second = 0; second < 20; ++second)
		for (int i = 0; i < 10; ++i)
			Say('A', ChatChannel::Global);
	// Five lines pass at once. The 200 attempts then take 20 seconds and about 10 more pass, which
	// is one in two seconds.
	EXPECT_NEAR(lines, 5 + 10, 1);
	// Of the 205 attempts of normal length, those that Bo did not hear brought one notice each.
	// With 15 heard, that is 2 + 205 - 15 = 192.
	EXPECT_EQ(notices, 2 + 5 + 200 - lines);
	EXPECT_EQ(Say('B', ChatChannel::Global), "ABFH") << "the others have their own allowance";
	EXPECT_TRUE(peers['A']->Manager().IsClientConnected());

	// The same player returns on another connection with the allowance used up. Twenty attempts
	// take two seconds, which earns one or two lines, while a fresh allowance would let five
	// through.
	Join('R', "Ada", 3.0f, peers['A']);
	lines = 0;
	for (int i = 0; i < 20; ++i)
		Say('R', ChatChannel::Global);
	EXPECT_LE(lines, 2) << "a new connection brings no new allowance";
}

TEST_F(Chat, APlayerWhoIsBackReplacesTheirOldConnection)
{
	// The party and the guild belong to the player and not to the connection, so the new peer
	// hears both and the old one loses its character.
	Join('R', "Ada", 3.0f, peers['A']);
	EXPECT_EQ(Say('F', ChatChannel::Party), "FR");
	EXPECT_FALSE(peers['A']->Player());
	EXPECT_EQ(Say('F', ChatChannel::Whisper, "hello", "Ada"), "FR");
	EXPECT_EQ(Say('R', ChatChannel::Party), "FR");
	EXPECT_EQ(Say('R', ChatChannel::Guild), "BR");
}

TEST(OnlineStatus, AClientLearnsWhoIsOnlineByAsking)
{
	TestSession session;
	auto &asker = session.Join("Asker"), &other = session.Join("Other");
	const std::string id = other.Character().id;
	OnlineStatus &status = asker.Manager().Online();
	// Asks in every frame, as a member list does. Returns whether the answer was "online" throughout.
	const auto askFor = [&](float seconds)
	{
		bool wasOnline = true;
		// The condition returns false on purpose, so the session runs for the full time and a
		// single frame with the answer "offline" is enough to spoil the result.
		session.RunUntil(
			[&]
			{
				status.RequestOnlineCharacter(id);
				wasOnline &= status.IsCharacterOnline(id);
				return false;
			},
			seconds);
		return wasOnline;
	};
	session.Run(1.1f, 0.1f);
	// The first frames pass before the host has answered, and until then the other player counts
	// as offline.
	EXPECT_FALSE(askFor(0.2f));
	EXPECT_TRUE(askFor(4.0f));
	session.Remove(other);
	askFor(4.1f);
	EXPECT_FALSE(status.IsCharacterOnline(id));

	int requests = 0;
	// Replaces the host's handler with a counter, so no answers come back. The client is asked in
	// every frame for 4.6 seconds and still sends three requests, so it spaces them out itself.
	session.Host().Manager().Server()->Handle(MsgTypes::NotifyOnlineCharacter,
											  [&](ConnectionId, NetReader &) { ++requests; });
	askFor(4.6f);
	EXPECT_EQ(requests, 3);
}

TEST(SessionNotices, ReachOnlyTheirRecipient)
{
	TestSession session;
	auto &guest = session.Join();
	std::string log;
	// All peers write to one log, so a notice that also reached the host would appear there twice.
	// The values 70000 and 300 do not fit into two bytes and one byte, and -9 needs its sign.
	for (const auto &peer : session.Peers())
	{
		LanRpgNetworkManager &manager = peer->Manager();
		manager.onClientReceiveGameMessage.Add(nullptr, [&](GameMessage code)
											   { log += fmt::format("code {};", static_cast<int>(code)); });
		manager.onNotifyRewardExp.Add(nullptr, [&](int exp) { log += fmt::format("exp {};", exp); });
		manager.onNotifyRewardGold.Add(nullptr, [&](int gold) { log += fmt::format("gold {};", gold); });
		manager.onNotifyRewardItem.Add(nullptr,
									   [&](int id, short amount) { log += fmt::format("item {} {};", id, amount); });
	}
	LanRpgNetworkManager &server = session.Host().Manager();
	server.SendServerGameMessage(guest.Connection(), GameMessage::NoAmmo);
	server.SendNotifyRewardExp(guest.Connection(), 70000);
	server.SendNotifyRewardGold(guest.Connection(), 3);
	server.SendNotifyRewardItem(guest.Connection(), -9, 300);
	// The amount is missing here. The expected log has no second item, so an incomplete notice is
	// dropped whole instead of being reported with a made-up amount.
	server.SendToClient(guest.Connection(), MsgTypes::NotifyRewardItem, std::int32_t{1}); // cut off
	session.Run(0.1f);
	EXPECT_EQ(log, "code 60;exp 70000;gold 3;item -9 300;");
}
