/*
 * Drives the chat, party, guild, friend, reward and quick-button parts of the game's interface as
 * a player would, then compares the labels on screen with the state held by the host. A test works
 * on both sides of one session: clicks, keys and text go to the guest's HUD, while changes by the
 * other player are made in the host's services through OnHost, which then lets time pass so that
 * they reach the guest. Objects are found by name paths below the HUD, so renaming an object in a
 * scene breaks the tests that look for it. The steps within a test build on one another and mostly
 * cannot be reordered, because open windows, the keyboard focus and kept drafts carry over.
 */
#include <set>

#include <gmock/gmock.h>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterSkill.h"
#include "core/game/SocialSystemSetting.h"
#include "core/language/LanguageManager.h"
#include "core/skills/GuildSkill.h"
#include "core/util/GenericUtils.h"
#include "engine/ui/widgets/Dropdown.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/ScrollView.h"
#include "engine/visual/scene/Screen.h"
#include "session/manager/MsgTypes.h"
#include "session/social/ChatRouter.h"
#include "session/social/FriendService.h"
#include "session/social/GuildService.h"
#include "session/social/OnlineStatus.h"
#include "session/social/PartyService.h"
#include "tests/support/ControlYard.h"
#include "ui/character/stats/UICharacter.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/nameplates/UICharacterEntity.h"
#include "ui/game/chat/UIChatHandler.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "ui/game/social/CharacterAllianceIndicator.h"
#include "ui/game/social/UIGuild.h"
#include "ui/game/social/UIParty.h"
#include "world/player/PlayerProgression.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The guest "Guest" uses the HUD by mouse and keyboard; "Host" is the other player.
class SocialWindows : public testing::Test
{
protected:
	// The members are initialised before this body runs, so the guest's content is ready for the
	// two templates. GoogleTest makes a new fixture for each test, so no session is shared between
	// them.
	SocialWindows()
	{
		for (const char *persistent : {"Languages", "Dialogs"})
			Instantiate(*yard.guest->content.Template(persistent));
	}

	// Below the HUD, inactive objects included.
	static SceneObject &Find(const std::string &path)
	{
		// A step may skip levels, since it names a descendant of the object before it and not
		// necessarily a direct child. A step that isn't found throws with the whole path, which
		// fails the test at once instead of handing out a null reference.
		SceneObject *object = &BaseUISceneGameplay::Singleton()->Self();
		for (const std::string &step : Split(path, '/'))
			if (object = object->FindDescendant(step); !object)
				throw std::runtime_error("there is no " + path);
		return *object;
	}
	template <class T> T &Get(const std::string &path) { return *Find(path).Get<T>(); }
	// A hidden object gives false but a misspelt path throws, so expecting false can't pass merely
	// because of a wrong name.
	bool IsShown(const std::string &path) { return Find(path).IsActive(); }
	// What the player reads.
	std::string TextOf(const std::string &path) { return Plain(Get<Text>(path).GetText()); }
	// Gives the text as laid out, without markup that takes effect; tags typed by players stay in
	// it as characters. Zero-width spaces are invisible, so they go too, and expected strings can
	// be written without them. The erasing is done on code points because U+200B takes three bytes
	// in UTF-8.
	static std::string Plain(const std::string &text)
	{
		std::u32string shown = ToCodePoints(TextLayout(text, {}).PlainText());
		std::erase(shown, U'\u200B');
		return FromCodePoints(shown);
	}
	// The label `child` of each active entry.
	std::vector<std::string> Column(const std::string &list, const std::string &child)
	{
		// Inactive entries are left out, so an index into this result need not be the index of the
		// child in the list, which is what ClickEntry takes.
		std::vector<std::string> texts;
		for (SceneObject *entry : Find(list).Children())
			if (entry->IsActive())
				texts.push_back(Plain(entry->FindDescendant(child)->Get<Text>()->GetText()));
		return texts;
	}

	void Click(const SceneObject &object)
	{
		// A failed ASSERT leaves only this function, so the test goes on after it. The layout is
		// brought up to date first, because the click is aimed at a position, and entries that
		// were just added or moved would still have their old one.
		ASSERT_TRUE(object.IsActive()) << object.Name();
		yard.guest->Get<Ui>().LayoutNow();
		yard.Click(Vector2(object.Position()));
	}
	void Click(const std::string &path) { Click(Find(path)); }
	void ClickEntry(const std::string &list, int index, const std::string &child = {})
	{
		// Counts inactive children as well. In the party test Column lists only "Host" for the
		// plates, yet the plate to click is child 1, as child 0 is inactive.
		SceneObject *entry = Find(list).Child(index);
		Click(child.empty() ? *entry : *entry->FindDescendant(child));
	}
	// The text goes to whichever field has the focus, so a test must open or click a field first.
	void Type(const std::string &text)
	{
		yard.GetInput().FeedText(text);
		yard.Frame();
	}
	// Sets the whole text directly, needing neither focus nor keyboard, where Type adds to what is
	// there.
	void Replace(const std::string &field, const std::string &text) { Get<InputField>(field).SetText(text); }
	// Empty when no dialog is open, so comparing with "" checks that nothing is being asked.
	std::string Question()
	{
		UIMessageDialog &dialog = *UISceneGlobal::Singleton()->uiMessageDialog;
		return dialog.IsVisible() ? Plain(dialog.Description()) : std::string();
	}

	// Runs the action on the host's side, then lets 0.2 seconds pass, about four frames at the
	// yard's rate of 20, for the result to reach the guest. Use host.Do alone where the test waits
	// for a condition of its own.
	template <class F> void OnHost(F &&action)
	{
		host.Do(action);
		yard.Run(0.2f);
	}
	void GivePriceOfGuild(BasePlayerCharacterEntity &player)
	{
		// The gold is overwritten, not added to, so the player holds exactly the price; the
		// required items come on top of what they carry.
		player.SetGold(GuildData::SystemSetting().createGuildRequiredGold);
		IncreaseItems(player, GuildData::SystemSetting().createGuildRequireItems);
	}
	// Pays for the guild first, since the leader must own its price. The reference leads to the
	// host's own data, so a test can keep it and read later changes through it, as long as the
	// guild exists.
	GuildData &FoundGuild(BasePlayerCharacterEntity &leader, const std::string &name)
	{
		OnHost(
			[&]
			{
				GivePriceOfGuild(leader);
				Guilds().CreateGuild(leader, name);
			});
		return *Guilds().TryGetGuild(leader.GuildId());
	}
	GuildService &Guilds() { return host.Manager().Guilds(); }

	// Must stay above `host`, which refers to a part of it: members are initialised in the order
	// of their declaration.
	ControlYard yard{{.frameRate = 20.0f}};
	TestSession::Peer &host = yard.session.Host();
};

TEST_F(SocialWindows, CommandsPickTheChannelAndStayInTheField)
{
	using enum ChatChannel;
	// `left` is what stays in the field after sending: the command, ready for the next line. The
	// last of several commands wins, so "/a /g secret" goes to the guild. A command without a
	// message, such as "/p" or "/w Red Fox", is sent as ordinary local text. The Korean letters
	// are those on the keys A, P, G and W, for players who forgot to switch the keyboard, and the
	// field then keeps the Latin form.
	const struct
	{
		const char *typed;
		ChatChannel channel;
		const char *message, *receiver, *left;
	} cases[] = {
		{"  hello  there ", Local, "hello  there", "", ""},
		{"/a all of you", Global, "all of you", "", "/a "},
		{"/p go", Party, "go", "", "/p "},
		{"/g go", Guild, "go", "", "/g "},
		{"/p", Local, "/p", "", ""},
		{"/x go", Local, "/x go", "", ""},
		{"/w Host two words", Whisper, "two words", "Host", "/w Host "},
		{"/w Host", Local, "/w Host", "", ""},
		{"/w Red Fox a secret", Whisper, "a secret", "Red Fox", "/w Red Fox "},
		{"/w Red Fox Cub hi", Whisper, "hi", "Red Fox Cub", "/w Red Fox Cub "},
		{"/w Grey Owl over here", Whisper, "Owl over here", "Grey", "/w Grey "},
		{"/w Red Foxes run", Whisper, "Foxes run", "Red", "/w Red "},
		{"/w Red Fox", Local, "/w Red Fox", "", ""},
		{"/a /g secret", Guild, "secret", "", "/g "},
		{"/w Host /p go", Party, "go", "", "/p "},
		{"/s /gold 900", Local, "/gold 900", "", "/s "},
		{"/g /w Host two words", Whisper, "two words", "Host", "/w Host "},
		{"/ㅁ all of you", Global, "all of you", "", "/a "},
		{"/ㅔ go", Party, "go", "", "/p "},
		{"/ㅎ go", Guild, "go", "", "/g "},
		{"/ㅈ Host two words", Whisper, "two words", "Host", "/w Host "},
	};
	// Keeps the last line that arrived. A row that sent nothing would be compared with the row
	// before it, which shows because no two neighbouring rows expect the same.
	ChatMessage line;
	host.Manager().Server()->Handle(MsgTypes::Chat,
									[&](ConnectionId, NetReader &message) { line = message.Read<ChatMessage>(); });
	auto &chat = Get<UIChatHandler>("Chat");
	// Names with spaces are recognised only when the chat knows them: "Red Fox" from a received
	// line and "Red Fox Cub" from the friends. The longest known name that ends at a space is
	// taken, so "Red Foxes run" goes to "Red" with the message "Foxes run".
	chat.OnReceiveChat({.message = "hi", .sender = "Red Fox"});
	yard.guest.Manager().Friends().clientFriends.AddMember(
		SocialCharacterData{.id = "7", .characterName = "Red Fox Cub"});
	// Being a character in the session doesn't make a name known: "/w Grey Owl over here" must
	// still go to "Grey".
	OnHost([&] { host.Player()->SetCharacterName("Grey Owl"); });
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.typed);
		chat.ShowEnterChatField();
		chat.SetEnterChatMessage(c.typed);
		yard.Press(Key::Return);
		EXPECT_EQ(line.channel, c.channel);
		EXPECT_EQ(line.message, c.message);
		EXPECT_EQ(line.receiver, c.receiver);
		EXPECT_EQ(chat.EnterChatMessage(), c.left);
		EXPECT_FALSE(chat.EnterChatFieldVisible());
		EXPECT_EQ(TextOf("Chat/Open/Draft"), c.left);
		// The hint shows only while there is no draft, so a kept "/a " hides it.
		EXPECT_EQ(IsShown("Chat/Open/Hint"), std::string_view(c.left).empty());
	}
}

TEST_F(SocialWindows, ACharacterHasOneAllianceMarker)
{
	auto &indicator = SceneObject::Make(yard.guest.App(), "Alliance").Add<CharacterAllianceIndicator>();
	// The order matters below: index 0 is the marker for the player's own character and index 3
	// the neutral one for a stranger.
	const std::array markers{&indicator.owningIndicator, &indicator.allyIndicator, &indicator.enemyIndicator,
							 &indicator.neutralIndicator};
	for (Ref<SceneObject> *marker : markers)
		*marker = &SceneObject::Make(yard.guest.App(), "Marker");
	// Going to the own character and back shows that the earlier marker is switched off each time,
	// not just that the new one is switched on.
	for (const bool isOwn : {false, true, false})
	{
		indicator.characterEntity = isOwn ? &yard.Player() : yard.guest.Copy(host);
		yard.Run(0.6f);
		for (Ref<SceneObject> *marker : markers)
			EXPECT_EQ((*marker)->IsActive(), marker == markers[isOwn ? 0 : 3]);
	}
}

TEST_F(SocialWindows, ReturnOpensAndSendsTheChatUnlessItBelongsToAnotherField)
{
	auto &chat = Get<UIChatHandler>("Chat");
	// Return opens the field, but with only blanks in it a second Return neither sends nor closes.
	yard.Press(Key::Return);
	Type("   ");
	yard.Press(Key::Return);
	EXPECT_TRUE(chat.EnterChatFieldVisible()) << "a blank line";
	Type("/a 안녕하세");
	yard.GetInput().FeedComposition("요", 1);
	// The first Return sends the line including the syllable still being composed, and the second
	// opens the field again. It already holds "/a ", so the next text goes to everybody without a
	// new command. The click on Send must take the unfinished syllable along too.
	yard.Press(Key::Return);
	yard.Press(Key::Return);
	Type("또 만나");
	yard.GetInput().FeedComposition("요", 1);
	Click("Chat/Send");
	// In a long frame, the first syllable comes together with the Return that opens the chat.
	for (const bool isDown : {true, false})
		yard.GetInput().FeedKey(Key::Return, isDown);
	yard.GetInput().FeedComposition("네", 1);
	yard.Run(0.2f);
	// The first press sends "네", the second opens the field with the kept "/a ", and the third
	// finds no message behind the command, so the field stays open.
	for (int i = 0; i < 3; ++i)
		yard.Press(Key::Return);
	EXPECT_TRUE(chat.EnterChatFieldVisible()) << "the kept command alone";
	EXPECT_THAT(Column("Chat/Lines", "Words"),
				ElementsAre("(all) Guest: 안녕하세요", "(all) Guest: 또 만나요", "(all) Guest: 네"));

	// With another opening key Return still sends, but it no longer opens the closed chat.
	chat.enterChatKey = Key::F7;
	yard.Press(Key::F7);
	Type("sent");
	yard.Press(Key::Return);
	EXPECT_EQ(Column("Chat/Lines", "Words").back(), "(all) Guest: sent") << "whichever key opens it";
	yard.Press(Key::Return);
	EXPECT_FALSE(chat.EnterChatFieldVisible());
	chat.enterChatKey = Key::Return;

	// Clicking a line begins a whisper to its sender, here the guest themselves, and replaces the
	// kept "/a ".
	ClickEntry("Chat/Lines", 0);
	Type("psst");
	// Escape closes the field but keeps the draft, and it is used up by that, so the menu stays
	// shut.
	yard.Press(Key::Escape);
	EXPECT_EQ(chat.EnterChatMessage(), "/w Guest psst");
	EXPECT_FALSE(chat.EnterChatFieldVisible());
	EXPECT_FALSE(IsShown("Menu"));

	yard.Press(Key::L);
	Click("FriendsWindow/SearchTab");
	Click("FriendsWindow/Query");
	Type("Host");
	// This field takes Return as the order to search, so the chat must not open on the same press.
	yard.Press(Key::Return, 0.1f);
	EXPECT_FALSE(chat.EnterChatFieldVisible());
	EXPECT_THAT(Column("FriendsWindow/Found", "Name"), ElementsAre("Host"));
}

TEST_F(SocialWindows, TheChatShowsTheLastLinesAsTypedUntilTheSessionEnds)
{
	OnHost(
		[&]
		{
			// With the line after the loop this makes 31, one more than the chat shows, so "0"
			// drops out and "1" becomes the first.
			for (int i = 0; i < 30; ++i)
				host.Manager().Chat().EnterChat(ChatChannel::Global, std::to_string(i), "Host", "");
			// Placeholders and tags typed by a player must appear as they are, not be filled in or
			// colour the lines, and the line break becomes a space so that one message can't pass
			// for two.
			host.Manager().Chat().EnterChat(ChatChannel::Global, "{0}</color>\n<color=orange>Restart", "Host", "");
		});
	// The change of map destroys this chat and makes another. The reference turns null when the
	// old one is gone, which is what the wait below looks for.
	const Ref<UIChatHandler> before = &Get<UIChatHandler>("Chat");
	yard.Press(Key::Return);
	Type("Wait for");
	// Leaves a syllable unfinished when the map changes; it must end up in the draft, followed by
	// what is typed afterwards.
	yard.GetInput().FeedComposition("나", 1);
	yard.Frame();
	host.Do([&] { host.Manager().WarpCharacter(*host.Player(), "Island", Zero); });
	ASSERT_TRUE(yard.session.RunUntil([&] { return !before && yard.guest.Player(); }));
	yard.Run(0.2f);
	Type(" me");
	EXPECT_EQ(Get<UIChatHandler>("Chat").EnterChatMessage(), "Wait for나 me") << "typed across the change of map";
	const std::vector<std::string> lines = Column("Chat/Lines", "Words");
	ASSERT_EQ(lines.size(), 30u);
	EXPECT_EQ(lines.front(), "(all) Host: 1");
	EXPECT_EQ(lines.back(), "(all) Host: {0}</color> <color=orange>Restart");

	yard.guest.Manager().Leave();
	ASSERT_TRUE(yard.session.RunUntil([&] { return yard.guest.IsAtHome(); }));
	// The messages are kept apart from the chat object, which is how they outlast a change of map,
	// so they have to be cleared when the session ends.
	EXPECT_TRUE(UIChatHandler::ChatMessages().empty());
}

TEST_F(SocialWindows, APartyIsCreatedRunAndLeft)
{
	yard.Press(Key::P);
	Click("PartyWindow/Create");
	// Chatting while the form is open must not confirm it: Return belongs to the chat until the
	// click on the form, after which it creates the party.
	Click("Chat/Open");
	Type("Who joins?");
	yard.Press(Key::Return);
	EXPECT_EQ(UIChatHandler::ChatMessages().back().message, "Who joins?");
	Click("PartyWindow/CreateForm/AskExp");
	yard.Press(Key::Return);
	OnHost([&] { host.Manager().Parties().AddPartyMember(yard.PlayerOnHost(), *host.Player()); });
	yard.Run(1.2f);
	EXPECT_THAT(Column("PartyWindow/Members", "Name"), ElementsAre("Guest", "Host"));
	EXPECT_THAT(Column("PartyPlates", "Name"), ElementsAre("Host"));
	ClickEntry("PartyPlates", 1);
	EXPECT_EQ(yard.Controller().SelectedEntity(), yard.guest.Copy(host));
	EXPECT_EQ(TextOf("PartyWindow/Amount"), "2/8 members");
	EXPECT_TRUE(IsShown("PartyWindow/SharesExp/Tick"));
	EXPECT_FALSE(IsShown("PartyWindow/SharesItems/Tick")) << "a party shares only what was asked for";

	Click("PartyWindow/Sharing");
	Click("PartyWindow/SettingForm/AskItems");
	Click("PartyWindow/SettingForm/Confirm");
	EXPECT_TRUE(UIParty::Party()->shareExp && UIParty::Party()->shareItem);

	ClickEntry("PartyWindow/Members", 1);
	EXPECT_TRUE(IsShown("PartyWindow/Member/Gauges")) << "online";
	Click("PartyWindow/Promote");
	EXPECT_EQ(Question(), "Make Host the party’s leader?");
	yard.Press(Key::Return);
	// The leader comes first, so the promotion swaps the two names. Position 1 stays selected and
	// now holds the guest, who has also lost the buttons that only a leader gets.
	EXPECT_THAT(Column("PartyWindow/Members", "Name"), ElementsAre("Host", "Guest"));
	EXPECT_EQ(TextOf("PartyWindow/Member"), "Guest") << "the selection keeps its position";
	for (const char *button : {"Sharing", "Promote", "Kick"})
		EXPECT_FALSE(IsShown(std::string("PartyWindow/") + button)) << button;
	// The Return that answered the question must not open the chat as well.
	EXPECT_FALSE(Get<UIChatHandler>("Chat").EnterChatFieldVisible());

	Click("PartyWindow/Leave");
	yard.Press(Key::Return);
	EXPECT_TRUE(IsShown("PartyWindow/Alone"));
	EXPECT_FALSE(IsShown("PartyWindow/Member"));
	EXPECT_THAT(Column("PartyPlates", "Name"), IsEmpty());
}

TEST_F(SocialWindows, AllPlatesShowHowWoundedAMemberIs)
{
	// Two objects for one character: `wounded` is the host's, with the true values, and `copy` is
	// what the guest knows of it.
	BasePlayerCharacterEntity &wounded = *host.Player(), &copy = *yard.guest.Copy(host);
	PartyService &parties = host.Manager().Parties();
	OnHost(
		[&]
		{
			// Raises the maximum, and guests don't see it.
			wounded.Skills().Add(CharacterSkill::Create(BaseGameData::MakeDataId("ThickSkin"), 9));
			wounded.Teleport({2.0f, 0.0f, 2.0f});
			parties.CreateParty(wounded, false, false);
		});
	yard.Controller().SelectEntity(&copy);

	// The cases build on each other in this order. Leaving the party must make the guest forget
	// the maximum again, or the guild case would prove nothing.
	const struct
	{
		const char *what;
		std::function<void()> change;
		bool isKnown;
	} cases[] = {
		{"a stranger", [] {}, false},
		{"in the party", [&] { parties.AddPartyMember(wounded, yard.PlayerOnHost()); }, true},
		{"a stranger again", [&] { parties.LeaveParty(yard.PlayerOnHost()); }, false},
		{"in the guild",
		 [&]
		 {
			 GivePriceOfGuild(wounded);
			 Guilds().CreateGuild(wounded, "Hearth");
			 Guilds().AddGuildMember(wounded, yard.PlayerOnHost());
		 },
		 true},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		OnHost(c.change);
		yard.Run(1.2f); // a summary each second
		OnHost([&] { wounded.SetCurrentHp(wounded.MaxHp() / 2); });
		EXPECT_EQ(copy.MaxHp() == wounded.MaxHp(), c.isKnown);
		// Measured against the rate of the guest's copy, not against one half, since a stranger's
		// true maximum is unknown to the guest. What counts is that the target window and the
		// plate over the head agree.
		const auto expected = testing::FloatNear(copy.HpRate(), 0.01f);
		EXPECT_THAT(Get<UICharacter>("TargetCharacter").uiGageHp.Rate(), expected);
		EXPECT_THAT(copy.GetInChildren<UICharacterEntity>()->uiGageHp.Rate(), expected);
	}
}

TEST_F(SocialWindows, OnlyFriendsInViewAreAskedFor)
{
	std::set<std::string> asked;
	// Collects the ids that the guest asks about. The set is never emptied, so the limit is 20
	// after scrolling, for two views, where it was 10 for the first.
	host.Manager().Server()->Handle(MsgTypes::NotifyOnlineCharacter, [&](ConnectionId, NetReader &message)
									{ asked.insert(message.Read<std::string>()); });
	auto &friends = yard.guest.Manager().Friends().clientFriends;
	for (int i = 100; i < 150; ++i)
		friends.AddMember(SocialCharacterData{.id = std::to_string(i), .characterName = "Red Fox"});
	yard.Press(Key::L);
	// Called by hand because the list was filled directly, without an answer from the host to
	// announce it.
	yard.guest.Manager().onClientUpdateFriends(friends);
	yard.Run(0.5f);
	EXPECT_TRUE(asked.contains("100") && asked.size() < 10) << asked.size();
	Get<ScrollView>("FriendsWindow/Friends").ScrollToBottom();
	yard.Run(0.5f);
	EXPECT_TRUE(asked.contains("149") && asked.size() < 20) << asked.size();
}

TEST_F(SocialWindows, AFullChatLeavesAFullPartyVisibleOnTheSmallestScreen)
{
	auto &screen = yard.guest->Get<Screen>();
	screen.width = 1024, screen.height = 600;
	OnHost(
		[&]
		{
			PartyService &parties = host.Manager().Parties();
			parties.CreateParty(yard.PlayerOnHost(), false, false);
			for (int i = 1; i < 8; ++i)
				parties.ApplyMemberChange({.id = 1, .data = {.id = std::to_string(i)}});
		});
	for (int i = 0; i < 10; ++i)
		Get<UIChatHandler>("Chat").OnReceiveChat({.message = "hi", .sender = "Host"});
	yard.Press(Key::Return);
	yard.Run(0.2f);
	yard.guest->Get<Ui>().LayoutNow();
	EXPECT_EQ(Column("PartyPlates", "Name").size(), 7u);
	const UiRect plates = Get<LayoutRect>("PartyPlates").ScreenRect();
	// Screen positions grow downwards, so the bottom edge of the plates may at most touch the top
	// edge of the chat.
	EXPECT_LE(plates.y + plates.h, Get<LayoutRect>("Chat").ScreenRect().y);
}

TEST_F(SocialWindows, SomebodyWithoutAPartyInvitesToANewOne)
{
	OnHost([&] { host.Manager().Parties().CreateParty(*host.Player(), false, false); }); // to invite the guest
	BaseUISceneGameplay::Singleton()->SetActivePlayerCharacter(yard.guest.Copy(host));
	yard.Run(0.2f);
	EXPECT_FALSE(IsShown("PlayerActivateMenu/InviteToParty"));
	Click("PlayerActivateMenu/InviteToNewParty");
	EXPECT_FALSE(IsShown("PlayerActivateMenu"));
	// The host accepts although they already have a party, and must end up in the guest's new one,
	// which shares nothing by default.
	OnHost([&] { host.Player()->Social().RequestAcceptPartyInvitation(); });
	ASSERT_TRUE(UIParty::Party());
	EXPECT_TRUE(UIParty::Party()->IsMember(host.Player()->Id()));
	EXPECT_FALSE(UIParty::Party()->shareExp || UIParty::Party()->shareItem);
}

TEST_F(SocialWindows, ARefusedNewPartyInvitesNobodyLater)
{
	// Makes the host's side believe that the guest has a party already, so the request to create
	// one is refused.
	OnHost([&] { yard.PlayerOnHost().SetPartyId(99); });
	BaseUISceneGameplay::Singleton()->SetActivePlayerCharacter(yard.guest.Copy(host));
	yard.Run(0.2f);
	Click("PlayerActivateMenu/InviteToNewParty");
	// Long enough for the pending invitation to be dropped. The party made afterwards by other
	// means must not set it off, so the list of requests holds nothing after "CreateParty".
	yard.session.Run(6.0f, 0.2f);
	OnHost(
		[&]
		{
			yard.PlayerOnHost().SetPartyId(0);
			host.Manager().Parties().CreateParty(yard.PlayerOnHost(), true, true);
		});
	yard.Run(0.5f);
	ASSERT_TRUE(UIParty::Party());
	EXPECT_THAT(yard.requests, ElementsAre("CreateParty"));
}

TEST_F(SocialWindows, InvitationsAreAnsweredOrLapse)
{
	FoundGuild(*host.Player(), "<color=red>{0}");
	OnHost([&] { host.Manager().Parties().CreateParty(*host.Player(), false, false); });
	// Takes the request as a pointer to a member function, so one helper serves both party and
	// guild invitations from the host to the guest.
	const auto invite = [&](auto request)
	{ OnHost([&] { (host.Player()->Social().*request)(yard.Player().GetObjectId()); }); };

	invite(&PlayerSocial::RequestSendPartyInvitation);
	EXPECT_EQ(TextOf("PartyInvitation/Name"), "Host");
	Click("PartyInvitation/Decline");
	EXPECT_THAT(Column("Messages", "Line"), ElementsAre(Localize(GameMessage::PartyInvitationDeclined)));

	yard.session.Run(5.0f, 0.5f); // the wait of a declined inviter
	invite(&PlayerSocial::RequestSendGuildInvitation);
	EXPECT_THAT(TextOf("GuildInvitation/Question"), HasSubstr("<color=red>{0}"));
	// Nobody answers, so the invitation closes by itself once its duration is over, and without a
	// message, unlike one that is declined.
	yard.session.Run(GameInstance::Singleton()->dealingRequestDuration + 0.5f, 0.5f);
	EXPECT_FALSE(IsShown("GuildInvitation"));
	EXPECT_THAT(Column("Messages", "Line"), IsEmpty());

	const auto markers = [&]
	{
		std::vector<std::string> names;
		// Looks at each marker's own switch, so the result doesn't depend on whether its parents
		// are active.
		for (SceneObject *marker : yard.guest.Copy(host)->Self().FindDescendant("Mark")->Children())
			if (marker->IsActiveSelf())
				names.push_back(marker->Name());
		return names;
	};
	EXPECT_THAT(markers(), ElementsAre("Neutral"));
	invite(&PlayerSocial::RequestSendGuildInvitation);
	Click("GuildInvitation/Accept");
	invite(&PlayerSocial::RequestSendPartyInvitation);
	// Made while the invitation is open: accepting must still work and take the guest into the
	// host's party.
	OnHost([&]
		   { host.Manager().Parties().CreateParty(yard.PlayerOnHost(), false, false); }); // they invited the host too
	Click("PartyInvitation/Accept");
	ASSERT_TRUE(UIGuild::Guild() && UIParty::Party());
	EXPECT_TRUE(UIParty::Party()->IsMember(host.Player()->Id()));
	yard.Run(0.5f);
	EXPECT_THAT(markers(), testing::Contains("Ally"));
	// This is about 30.4 m from the origin (21.5 times the square root of 2), just past the limit.
	OnHost([&] { host.Player()->Teleport({-21.5f, 0.0f, -21.5f}); });
	yard.Run(0.3f);
	EXPECT_THAT(markers(), IsEmpty()) << "beyond 30 m";
}

TEST_F(SocialWindows, AMemberWhoRejoinsReadsTheGuildMessage)
{
	FoundGuild(*host.Player(), "Oak Ring");
	const auto join = [&]
	{
		OnHost([&] { host.Player()->Social().RequestSendGuildInvitation(yard.Player().GetObjectId()); });
		Click("GuildInvitation/Accept");
		yard.Run(0.3f);
	};
	yard.Press(Key::O);
	join();
	EXPECT_FALSE(IsShown("GuildWindow/Notice"));
	OnHost([&] { Guilds().SetGuildMessage(*host.Player(), "Meet at dusk"); });
	EXPECT_TRUE(IsShown("GuildWindow/Notice"));
	// The message doesn't change between leaving and joining again, so the guest gets it only if
	// it is sent on joining and not just when it is edited.
	OnHost([&] { Guilds().LeaveGuild(yard.PlayerOnHost()); });
	join();
	EXPECT_TRUE(IsShown("GuildWindow/Notice"));
	EXPECT_EQ(TextOf("GuildWindow/Message"), "Meet at dusk");
}

TEST_F(SocialWindows, WhoeverBecomesTheLeaderWhileLeavingIsAskedAgain)
{
	// Keeps the number rather than the reference, because the guild no longer exists at the end of
	// the test.
	const int id = FoundGuild(*host.Player(), "Oak Ring").id;
	OnHost([&] { Guilds().AddGuildMember(*host.Player(), yard.PlayerOnHost()); });
	yard.Press(Key::O);
	Click("GuildWindow/Leave");
	EXPECT_EQ(Question(), "Leave the guild?");
	OnHost([&] { Guilds().ChangeGuildLeader(*host.Player(), yard.Player().Id()); });
	// The first Yes answers a question that was put to a plain member. It must not end the guild,
	// but bring up the leader's question instead; only the second Yes ends it and leaves no
	// question open.
	for (const bool isMember : {true, false})
	{
		UISceneGlobal::Singleton()->uiMessageDialog->OnClickYes();
		yard.Run(0.3f);
		EXPECT_EQ(Guilds().TryGetGuild(id) != nullptr, isMember);
		EXPECT_EQ(Question(), isMember ? Localize("UI_GUILD_END_DESCRIPTION") : "");
	}
}

TEST_F(SocialWindows, WhatTheLeaderOfFiftyTypesSurvivesMembersComingAndGoing)
{
	OnHost([&] { GivePriceOfGuild(yard.PlayerOnHost()); });
	yard.Press(Key::O);
	Click("GuildWindow/Create");
	Click("GuildWindow/NewName");
	// The kept part has 16 characters, so the last two syllables are dropped whole, and the tag
	// and placeholder stay as typed.
	Type("<b> {0} 달빛 가득한 마을길"); // cut at the limit
	yard.Press(Key::Return);
	EXPECT_EQ(TextOf("GuildWindow/GuildName"), "<b> {0} 달빛 가득한 마");
	const int id = yard.Player().GuildId();
	// Changes the guild's list directly on the host, with members who have no player behind them.
	// The id doubles as the name, so a test can refer to a member by what the list shows.
	const auto change = [&](UpdateSocialMemberMessage::UpdateType type, int number)
	{
		const std::string name = "Member " + std::to_string(number);
		Guilds().ApplyMemberChange({.type = type, .id = id, .data = {.id = name, .characterName = name}});
	};
	using enum UpdateSocialMemberMessage::UpdateType;
	OnHost(
		[&]
		{
			for (int i = 1; i < 50; ++i)
				change(Add, i);
		});
	EXPECT_EQ(TextOf("GuildWindow/Amount"), "50/50 members");

	Click("GuildWindow/RolesTab");
	ClickEntry("GuildWindow/Roles", 3);
	Click("GuildWindow/EditRole");
	Replace("GuildWindow/RoleName", "");
	Click("GuildWindow/RoleForm/Confirm");
	EXPECT_EQ(Question(), "Enter a name for the role.");
	yard.Press(Key::Return);
	Replace("GuildWindow/RoleName", "Scout");
	// Each of these must be refused with the form left open, so that the next value can be tried
	// without starting over.
	for (const char *share : {"", "-1", "256"})
	{
		Replace("GuildWindow/Percentage", share);
		Click("GuildWindow/RoleForm/Confirm");
		EXPECT_EQ(Question(), "The share of experience must be a number.") << share;
		yard.Press(Key::Return);
	}
	Replace("GuildWindow/Percentage", "15");
	Click("GuildWindow/CanKick");
	Click("GuildWindow/MessageField");
	// Half of the message is typed before the members change and half after, so a redraw that
	// refilled the form or took the focus would spoil the result.
	Type("Meet at ");

	int updates = 0;
	yard.guest.Manager().onClientUpdateGuild.Add(&yard.Player(), [&](GuildData *) { ++updates; });
	for (int i = 1; i < 4; ++i)
	{
		// One leaves and one joins, so the guild stays full at 50 while the list shifts. Members 1
		// to 3 are gone afterwards, which puts "Member 4" right behind the leader.
		OnHost([&] { change(Remove, i), change(Add, 50 + i); });
		yard.Run(0.3f);
	}
	EXPECT_GT(updates, 50) << "a pass of member updates came too";
	Type("dusk");
	yard.Press(Key::Return);
	Click("GuildWindow/RoleForm/Confirm");
	const GuildData &guild = *Guilds().TryGetGuild(id);
	EXPECT_EQ(guild.guildMessage, "Meet at dusk");
	// The single click on CanKick turned the second right on; the first was never touched.
	EXPECT_EQ(guild.GetRole(3), (GuildRoleData{"Scout", false, true, 15}));

	Click("GuildWindow/MembersTab");
	ClickEntry("GuildWindow/Members", 1);
	Click("GuildWindow/ChangeRole");
	Get<Dropdown>("GuildWindow/Choice").SetValue(0);
	Click("GuildWindow/MemberRoleForm/Confirm");
	EXPECT_EQ(Question(), "There is no such role.");
	yard.Press(Key::Return);
	Get<Dropdown>("GuildWindow/Choice").SetValue(3);
	Click("GuildWindow/MemberRoleForm/Confirm");
	EXPECT_EQ(Column("GuildWindow/Members", "Role")[1], "Scout");

	// The question keeps the member that it names, although another takes their place in the list.
	ClickEntry("GuildWindow/Members", 1);
	Click("GuildWindow/Kick");
	EXPECT_THAT(Question(), HasSubstr("Member 4 "));
	// Being online moves "Member 40" up to position 1, so the selected position now shows them
	// while the question still names "Member 4". Return must remove the one who was named, leaving
	// 49 of 50.
	yard.guest.Manager().Online().NotifyOnlineCharacter("Member 40");
	ASSERT_TRUE(yard.session.RunUntil([&] { return TextOf("GuildWindow/Member") == "Member 40"; }, 1.5f));
	yard.Press(Key::Return);
	EXPECT_FALSE(guild.IsMember("Member 4"));
	EXPECT_EQ(guild.CountMember(), 49);

	Click("GuildWindow/Leave");
	EXPECT_THAT(Question(), HasSubstr("will be lost")) << "the leader ends the guild";
}

TEST_F(SocialWindows, RoleNamesAreTranslatedButStoredAsTheyWere)
{
	const GuildData &guild = FoundGuild(yard.PlayerOnHost(), "Hearth");
	LanguageManager::ChangeLanguage("KOR");
	yard.Press(Key::O);
	Click("GuildWindow/RolesTab");
	ClickEntry("GuildWindow/Roles", 3);
	Click("GuildWindow/EditRole");
	// The field shows the translation, but confirming without editing the name must store "Member"
	// again, or the role would stay Korean for players of other languages.
	EXPECT_EQ(Get<InputField>("GuildWindow/RoleName").GetText(), "길드원");
	yard.Run(0.4f);
	Click("GuildWindow/CanKick");
	Click("GuildWindow/RoleForm/Confirm");
	yard.Run(0.2f);
	EXPECT_EQ(guild.GetRoles()[3], (GuildRoleData{"Member", false, true, 10}));
}

TEST_F(SocialWindows, GuildSkillsAreRaisedAndUsed)
{
	GuildData &guild = FoundGuild(yard.PlayerOnHost(), "Hearth");
	const std::vector<int> &tree = GuildData::SystemSetting().guildExpTree;
	yard.Press(Key::O);
	Click("GuildWindow/SkillsTab");
	SceneObject &song = *Find("GuildWindow/Skills").Child(1);
	ASSERT_EQ(song.Get<UIGuildSkill>()->GetGuildSkill()->Id(), "MarchingSong");
	const auto offers = [&](const char *child) { return song.FindDescendant(child)->IsActive(); };
	EXPECT_FALSE(offers("Raise")) << "no skill point";

	// Enough for two levels with 7 left over, which count towards the third. The two levels give
	// two skill points: after the first raise the skill can't be used yet, and after the second no
	// point is left to raise it.
	OnHost([&] { Guilds().IncreaseGuildExp(yard.PlayerOnHost(), tree[0] + tree[1] + 7); });
	EXPECT_EQ(TextOf("GuildWindow/ExpText"), "7/" + FormatNumber(tree[2]));
	ClickEntry("GuildWindow/Skills", 1, "Raise");
	EXPECT_FALSE(offers("Use")) << "level 1";
	ClickEntry("GuildWindow/Skills", 1, "Raise");
	EXPECT_FALSE(offers("Raise"));
	yard.Run(0.4f);
	ClickEntry("GuildWindow/Skills", 1, "Use");
	yard.Run(0.5f);
	EXPECT_TRUE(offers("Seconds"));
	// Accepts 0.9801 to 0.9999, so the cooldown must have begun to run down but be nearly full
	// after half a second.
	EXPECT_NEAR(song.FindDescendant("Cooling")->Get<Image>()->Fill(), 0.99f, 0.0099f);

	ClickEntry("GuildWindow/Skills", 0);
	EXPECT_FALSE(IsShown("SkillCard/Now")) << "not learned";
	EXPECT_EQ(TextOf("SkillCard/Next/MaxMember"), "Places for members +5");
	EXPECT_FALSE(IsShown("SkillCard/Next/ExpGain") || IsShown("SkillCard/Next/Buff"));

	OnHost([&] { Guilds().IncreaseGuildExp(yard.PlayerOnHost(), 1000000); });
	// At the highest level nothing more is needed and the value is 0, so the text shows the last
	// step of the table as full instead of "/0".
	EXPECT_EQ(guild.GetNextLevelExp(), 0);
	EXPECT_EQ(TextOf("GuildWindow/ExpText"), FormatNumber(tree.back()) + '/' + FormatNumber(tree.back()));
}

TEST_F(SocialWindows, FriendsAreAskedForAtEachOpeningAndChangedAfterAQuestion)
{
	yard.Press(Key::L);
	EXPECT_THAT(Column("Messages", "Line"), ElementsAre("This service is not available."));
	OnHost(
		[&]
		{
			// Stands in for the list that this host can't supply. "away" has no name and gets the
			// title for unknown characters.
			host.Manager().Friends().SendUpdateFriendsToClient(
				yard.guest.Connection(),
				std::vector<SocialCharacterData>{{.id = "away"}, {.id = host.Player()->Id(), .characterName = "Host"}});
		});
	yard.Run(1.7f);
	EXPECT_THAT(Column("FriendsWindow/Friends", "Name"), ElementsAre(LanguageManager::GetUnknowTitle(), "Host"));
	EXPECT_FALSE(Find("FriendsWindow/Friends").Child(0)->FindDescendant("Online")->IsActive());
	EXPECT_TRUE(Find("FriendsWindow/Friends").Child(1)->FindDescendant("Online")->IsActive());
	ClickEntry("FriendsWindow/Friends", 1);
	Click("FriendsWindow/Remove");
	yard.Press(Key::Return);

	Click("FriendsWindow/SearchTab");
	Replace("FriendsWindow/Query", "Host");
	Click("FriendsWindow/Search");
	ClickEntry("FriendsWindow/Found", 0);
	Click("FriendsWindow/Add");
	EXPECT_EQ(Question(), "Add Host to your friends?");
	yard.Press(Key::Return);
	// Closes and opens the window again, which accounts for the second "GetFriends" at the end of
	// the requests.
	yard.Press(Key::L);
	yard.Press(Key::L);
	Click("FriendsWindow/FriendsTab");
	EXPECT_THAT(Column("FriendsWindow/Friends", "Name"), testing::SizeIs(2)) << "a LAN host has no list, so it stays";
	EXPECT_THAT(yard.requests, ElementsAre("GetFriends", "RemoveFriend", "FindCharacters", "AddFriend", "GetFriends"));

	Click("FriendsWindow/SearchTab");
	OnHost(
		[&]
		{
			host.Manager().Friends().SendUpdateFoundCharactersToClient(
				yard.guest.Connection(),
				{{.id = yard.PlayerOnHost().Id(), .characterName = "Guest"}, {.id = "7", .characterName = "Guesty"}});
		});
	EXPECT_THAT(Column("FriendsWindow/Found", "Name"), ElementsAre("Guesty")) << "nobody befriends themselves";
}

TEST_F(SocialWindows, RewardsPopUpUnlessThereIsNothingToName)
{
	BaseGameNetworkManager &session = yard.guest.Manager();
	session.onNotifyRewardExp(1500);
	session.onNotifyRewardGold(7); // the rule pays rewards in cash
	// Amounts of zero and the unknown item give no line, so seven notices leave four. Two rewards
	// of the same item stay separate lines and aren't added up.
	session.onNotifyRewardExp(0);
	session.onNotifyRewardGold(0);
	session.onNotifyRewardItem(12345, 1); // unknown
	session.onNotifyRewardItem(GenericUtils::GenerateHashId("WolfFang"), 2);
	session.onNotifyRewardItem(GenericUtils::GenerateHashId("WolfFang"), 3);
	EXPECT_THAT(Column("Messages", "Line"),
				ElementsAre("+1,500 experience", "+7 cash", "Wolf Fang × 2", "Wolf Fang × 3"));
}

TEST_F(SocialWindows, QuickButtonPagesAreUnlockedByTheirAttribute)
{
	// Page 3 is inferred when neither of the others is shown.
	const auto page = [&] { return IsShown("Hotkeys/Page1") ? 1 : IsShown("Hotkeys/Page2") ? 2 : 3; };
	// A round lists the pages that successive presses lead to. With one point the first page turns
	// to itself, with two it goes to 2 and back, and with three it goes through 2 and 3 before
	// returning to 1.
	for (const std::vector<int> &round : {std::vector{1}, {2, 1}, {2, 3, 1}}) // with 1 to 3 points
	{
		for (const int next : round)
		{
			Click("Hotkeys/Turn" + std::to_string(page()));
			EXPECT_EQ(page(), next);
		}
		EXPECT_EQ(Column("Messages", "Line").size(), 1u) << "only the first press named what was missing";
		OnHost(
			[&]
			{
				// Gives one point and tries to spend it at once. The first two rounds use it to
				// unlock a page; after the third the attribute is full, so the point is left over.
				yard.PlayerOnHost().SetStatPoint(1);
				yard.PlayerOnHost().Progression().NetFuncAddAttribute(GenericUtils::GenerateHashId("qqq"));
			});
	}
	EXPECT_EQ(yard.PlayerOnHost().StatPoint(), 1) << "a fourth point would open nothing";
}

}
