/*
 * Plays a guest's requests against a host to check that the server carries them out once, refuses
 * those that don't hold, and sends the results back. The tests prepare the server's copy of the
 * guest's character, then act through the guest's own client methods, with their local checks, or
 * through Forge, which skips them. Neither side sees the other's changes until the session runs,
 * so Fill and Deliver mark the points after which both copies may be compared. Some tests change
 * and read the server's copy alone, for rules such as the experience lost at death.
 */
#include <gmock/gmock.h>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "character/records/ItemHotkeys.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "core/items/IItem.h"
#include "core/items/ItemAs.h"
#include "core/rules/DefaultGameplayRule.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/SimpleAreaBuffSkill.h"
#include "engine/core/text/Log.h"
#include "entity/character/CharacterRecoveryComponent.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "session/manager/MsgTypes.h"
#include "session/social/GuildService.h"
#include "tests/support/TestSession.h"
#include "world/dealing/PlayerDealing.h"
#include "world/player/PlayerItems.h"
#include "world/player/PlayerProgression.h"

using namespace Talvaro;

namespace
{

class PlayerRequests : public testing::Test
{
protected:
	using Bag = std::vector<std::pair<std::string, int>>; // item names and amounts

	static int Id(const std::string &name) { return BaseGameData::MakeDataId(name); }

	// Ends with a short run, so that the guest's copy also holds the new bag before a test sends
	// requests about its slots.
	void Fill(const Bag &bag)
	{
		player.NonEquipItems().Clear();
		for (const auto &[name, amount] : bag)
			player.NonEquipItems().Add(CharacterItem::Create(Id(name), 1, static_cast<std::int16_t>(amount)));
		FillEmptySlots(player, true);
		session.Run(0.15f, 0.05f);
	}
	// As the guest sees it, without trailing empty slots.
	Bag GuestsBag()
	{
		// The item lookups below must run as the guest, while `scope` keeps the rest of the test
		// on the host's side.
		const PeerScope guestScope(guest.App());
		Bag bag;
		for (const auto &item : guest.Player()->NonEquipItems())
			bag.emplace_back(IsEmptySlot(item) ? "" : item->GetItem()->Name(), item->amount);
		// Only the end is trimmed. A gap before an item stays as {"", 0}, so the expected bags
		// also state which slot an item is in.
		while (!bag.empty() && bag.back().first.empty())
			bag.pop_back();
		return bag;
	}
	// Calls a remote function as a modified client would, without the local checks.
	template <class T, class... Params, class... Args> void Forge(void (T::*function)(Params...), Args... args)
	{
		// T is deduced from the function pointer and picks the component to call. Params and Args
		// are deduced apart, so a plain 0 can be passed where the function takes an std::int16_t.
		BasePlayerCharacterEntity &own = *guest.Player();
		guest.Do([&] { own.GetNetworkIdentity().Call(*own.Get<T>(), function, args...); });
	}
	void Deliver() { session.Run(0.1f, 0.05f); }
	// The whole character but for the values that change with time.
	std::vector<std::uint8_t> Snapshot()
	{
		PlayerCharacterData record(player);
		record.currentPosition = Zero;
		// Reduced to alive or dead: recovering from 80 to 90 HP leaves 1 in both records, while
		// dying or being revived still shows as a change.
		record.currentHp = record.currentHp > 0;
		record.currentMp = record.currentFood = record.currentWater = record.currentPirodo = 0;
		NetWriter writer;
		record.Serialize(writer);
		return {writer.Bytes().begin(), writer.Bytes().end()};
	}
	GuildData &JoinGuild()
	{
		// The id in the character and the key of the guild must agree. Since try_emplace keeps an
		// existing entry, a second call would return the same guild with its skills.
		player.SetGuildId(3);
		return host.Manager().Guilds().guilds.try_emplace(3, 3, "Bells", player).first->second;
	}
	void Kill()
	{
		player.SetCurrentHp(0);
		player.Killed(nullptr);
	}

	// The order of these members matters: the peers come from the session and the character from
	// both peers. Destruction runs backwards, so the scope ends before the session it refers to.
	TestSession session;
	TestSession::Peer &host = session.Host(), &guest = session.Join();
	BasePlayerCharacterEntity &player = *host.Copy(guest); // the server's copy
	const PeerScope scope{host.App()};
};

}

TEST_F(PlayerRequests, SwapOrMerge)
{
	// The expected amounts rest on this limit: 30 moved onto 80 makes 110, so the target fills up
	// to 99 and 11 stay in the source.
	host->content.Find<BaseItem>("Wood")->maxStack = 99;
	const struct
	{
		const char *what;
		Bag before;
		std::int16_t from, to;
		Bag after;
		// Decides what becomes of a source that was merged completely. Without limited slots its
		// entry disappears and later items move up, so Wood merged from 0 into 2 ends at index 1.
		// With limited slots an empty slot remains.
		bool isSlotLimited = false;
	} cases[] = {
		{"overflow stays", {{"Wood", 30}, {"Wood", 80}}, 0, 1, {{"Wood", 11}, {"Wood", 99}}},
		{"source before target", {{"Wood", 10}, {"Axe", 1}, {"Wood", 20}}, 0, 2, {{"Axe", 1}, {"Wood", 30}}},
		{"a full stack swaps", {{"Wood", 99}, {"Wood", 5}}, 0, 1, {{"Wood", 5}, {"Wood", 99}}},
		{"different items", {{"Wood", 3}, {"Axe", 1}}, 1, 0, {{"Axe", 1}, {"Wood", 3}}},
		{"onto itself", {{"Wood", 3}}, 0, 0, {{"Wood", 3}}},
		{"limited slots", {{"Wood", 10}, {"Wood", 20}}, 0, 1, {{"", 0}, {"Wood", 30}}, true},
		{"into an empty slot", {{"Wood", 10}}, 0, 1, {{"", 0}, {"Wood", 10}}, true},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		// Must be set before Fill, which lays out the empty slots.
		GameInstance::Singleton()->inventorySystem =
			c.isSlotLimited ? InventorySystem::LimitSlots : InventorySystem::Simple;
		Fill(c.before);
		EXPECT_TRUE(guest.Do([&] { return guest.Player()->Items().RequestSwapOrMergeItem(c.from, c.to); }));
		Deliver();
		EXPECT_EQ(GuestsBag(), c.after);
	}
}

TEST_F(PlayerRequests, ItemsAreUsedOncePerUnit)
{
	Fill({{"RedPotion", 2}, {"Wood", 1}, {"FireScroll", 3}});
	PlayerItems &items = guest.Player()->Items();
	EXPECT_TRUE(guest.Do([&] { return items.RequestUseItem(0); }));
	EXPECT_FALSE(guest.Do([&] { return items.RequestUseItem(0); })) << "within the action delay";
	Deliver();
	EXPECT_EQ(GuestsBag(), (Bag{{"RedPotion", 1}, {"Wood", 1}, {"FireScroll", 3}}));

	// One potion is left for two calls, so the second must find nothing to use. The emptied slot
	// stays in place, which keeps the scrolls at index 2 for the calls below.
	for (int i = 0; i < 2; ++i)
		Forge(&PlayerItems::NetFuncUseItem, 0);
	// Two casts in a row may cost one scroll only, from 3 to 2, as the character is still busy
	// with the first.
	for (int i = 0; i < 2; ++i)
		Forge(&PlayerItems::NetFuncUseSkillItemWithAimPosition, 2, false, Vector3(0, 1, 9));
	Deliver();
	EXPECT_EQ(GuestsBag(), (Bag{{"", 0}, {"Wood", 1}, {"FireScroll", 2}}));
	EXPECT_TRUE(player.action.isAttackingOrUsingSkill);
}

TEST_F(PlayerRequests, AScrollThatCannotBeCastIsKept)
{
	std::vector<GameMessage> messages;
	guest.Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage message) { messages.push_back(message); });
	Fill({{"FireScroll", 2}});
	// Delivered before the first press, so that the guest's own check already sees the missing
	// mana.
	player.SetCurrentMp(0);
	Deliver();
	// The presses come at about 0, 0.3 and 0.6 seconds, all within a second of the first message,
	// so just one message is expected.
	for (int press = 0; press < 3; ++press)
	{
		EXPECT_FALSE(guest.Do([&] { return guest.Player()->Items().RequestUseSkillItem(0, false); }));
		session.Run(0.3f, 0.05f);
	}
	EXPECT_THAT(messages, testing::ElementsAre(GameMessage::NotEnoughMp)) << "at the first press, once a second";

	Forge(&PlayerItems::NetFuncUseSkillItem, 0, false); // as if the mana was lost on the request's way
	Deliver();
	EXPECT_EQ(GuestsBag(), (Bag{{"FireScroll", 2}}));
}

TEST_F(PlayerRequests, EveryBuffGivesWhatItStates)
{
	player.SetLevel(60);
	// Natural recovery would mix with what the buffs give.
	player.Get<CharacterRecoveryComponent>()->SetComponentEnabled(false);
	using Value = std::pair<std::int32_t (ICharacterData::*)() const, void (ICharacterData::*)(std::int32_t)>;
	// The order here must match the list of expected values below, as both the reset and the
	// reading walk through this array.
	const Value values[] = {{&ICharacterData::CurrentHp, &ICharacterData::SetCurrentHp},
							{&ICharacterData::CurrentMp, &ICharacterData::SetCurrentMp},
							{&ICharacterData::CurrentPirodo, &ICharacterData::SetCurrentPirodo},
							{&ICharacterData::CurrentFood, &ICharacterData::SetCurrentFood},
							{&ICharacterData::CurrentWater, &ICharacterData::SetCurrentWater}};
	int tried = 0;
	const auto expectStated = [&](const BaseGameData &source, BuffType type, const Buff &buff)
	{
		constexpr std::int16_t level = 2;
		const BuffValues stated(buff, level);
		// Longer buffs are left out and not counted, which bounds the time the session has to run.
		if (stated.duration > 60.0f)
			return;
		++tried;
		// Each buff starts from 300, away from zero, because a value cut off at either end would
		// falsify the difference.
		for (const auto &[get, set] : values)
			(player.*set)(300);
		player.ApplyBuff(source.DataId(), type, level, nullptr);
		// The extra second lets the buff run out. The step doesn't divide a second evenly (about
		// 27.03 steps), so amounts lost or doubled by rounding between updates would show in the
		// total.
		session.Run(stated.duration + 1.0f, 0.037f);
		std::vector<int> given;
		// Recovery lowers pirodo, unlike the other values: a stated 20 turns 300 into 280 and is
		// read as -20, hence the minus sign in the expectation.
		for (const auto &[get, set] : values)
			given.push_back((player.*get)() - 300);
		EXPECT_THAT(given, testing::ElementsAre(stated.recoveryHp, stated.recoveryMp, -stated.recoveryPirodo,
												stated.recoveryFood, stated.recoveryWater))
			<< source.Name();
	};
	for (BaseItem *item : host->content.All<BaseItem>())
		if (const IPotionItem *potion = ItemAs<IPotionItem>(item))
			expectStated(*item, BuffType::PotionBuff, potion->GetBuff());
	for (const BaseSkill *skill : host->content.All<BaseSkill>())
		if (skill->IsBuff() && !skill->IsPassive())
			expectStated(*skill, BuffType::SkillBuff, skill->GetBuff());
	// Guards against passing because the loops found no buffs or skipped nearly all of them.
	EXPECT_GT(tried, 20);
}

TEST_F(PlayerRequests, AHealingCircleHealsItsAmountEachSecond)
{
	player.SetLevel(60);
	player.Get<CharacterRecoveryComponent>()->SetComponentEnabled(false);
	auto &circle = *host->content.Find<SimpleAreaBuffSkill>("HealingCircle");
	// The total must not depend on the frame time, so the circle is run with both a fine and a
	// coarse step.
	for (const float step : {0.037f, 0.21f})
	{
		player.SetCurrentHp(100);
		// Cast at the character's own position, so that it stands inside the circle. The 12
		// seconds must outlast the area: one that lasts 5 seconds and gives 10 HP would have to
		// add exactly 50.
		player.SkillComponent().StartSkill(circle, 1, false, player.Position());
		session.Run(12.0f, step);
		EXPECT_EQ(player.CurrentHp() - 100, circle.areaDuration.GetAmount(1) * circle.buff.recoveryHp.GetAmount(1));
	}
}

TEST_F(PlayerRequests, PointsAreSpentOnce)
{
	std::vector<GameMessage> messages;
	guest.Manager().onClientReceiveGameMessage.Add(nullptr, [&](GameMessage message) { messages.push_back(message); });
	player.SetLevel(20);
	player.SetStatPoint(1);
	player.SetSkillPoint(1);
	// Age must be refused without costing the only point, so the first Strength still gets it and
	// the second finds none left.
	for (const char *attribute : {"Age", "Strength", "Strength"})
		Forge(&PlayerProgression::NetFuncAddAttribute, Id(attribute));
	for (int i = 0; i < 2; ++i)
		Forge(&PlayerProgression::NetFuncAddSkill, Id("SwordCut"));
	Deliver();

	BasePlayerCharacterEntity &own = *guest.Player();
	EXPECT_EQ(own.Attributes()[IndexOfAttribute(own, Id("Age"))]->amount, 0);
	EXPECT_EQ(own.Attributes()[IndexOfAttribute(own, Id("Strength"))]->amount, 1);
	EXPECT_EQ(own.Skills()[IndexOfSkill(own, Id("SwordCut"))]->level, 1);
	EXPECT_EQ(own.StatPoint(), 0);
	EXPECT_EQ(own.SkillPoint(), 0);
	// Also shows that the refused Age sends no message, and that the refusals arrive in the order
	// of the calls.
	EXPECT_THAT(messages, testing::ElementsAre(GameMessage::NotEnoughStatPoint, GameMessage::NotEnoughSkillPoint));
}

TEST_F(PlayerRequests, AGuildSkillMustBeLearnedActiveAndReady)
{
	// Returns how many skill usages are recorded after the call, so a refused use leaves the
	// number as it was.
	const auto use = [&](const char *skill)
	{
		Forge(&PlayerProgression::NetFuncUseGuildSkill, Id(skill));
		Deliver();
		return player.SkillUsages().Count();
	};
	EXPECT_EQ(use("MarchingSong"), 0);
	GuildData &guild = JoinGuild();
	EXPECT_EQ(use("MarchingSong"), 0);
	guild.SetSkillLevel(Id("MarchingSong"), 2);
	guild.SetSkillLevel(Id("CommonTable"), 1);
	// Learned, but not a skill that can be used actively.
	EXPECT_EQ(use("CommonTable"), 0);
	EXPECT_EQ(use("MarchingSong"), 1);
	// Still 1: the second use comes before the skill is ready again and adds no usage.
	EXPECT_EQ(use("MarchingSong"), 1);
	EXPECT_GE(IndexOfBuff(player, Id("MarchingSong"), BuffType::GuildSkillBuff), 0);
}

TEST_F(PlayerRequests, HotkeysAreReplacedAndBounded)
{
	player.Hotkeys().Clear();
	// 300 different keys are sent, of which only the first 255 may be kept.
	for (int i = 0; i < 300; ++i)
		Forge(&PlayerProgression::NetFuncAssignHotkey, std::to_string(i), HotkeyType::Skill, "Heal");
	Forge(&PlayerProgression::NetFuncAssignHotkey, "7", HotkeyType::Item, "Axe");
	// An overlong id must be refused without harming the binding made just before, so key 7 still
	// holds the Axe below.
	Forge(&PlayerProgression::NetFuncAssignHotkey, "7", HotkeyType::Item, std::string(100'000, 'x'));
	session.Run(1.0f, 0.05f);
	// Had the Axe been added instead of replacing the old entry, it would not be at index 7, where
	// key 7 came in the order of assignment.
	EXPECT_EQ(guest.Player()->Hotkeys().Count(), 255);
	EXPECT_EQ(*guest.Player()->Hotkeys()[7], (CharacterHotkey{"7", HotkeyType::Item, "Axe"}));
}

TEST_F(PlayerRequests, AsManyPetsFollowAsTheAttributeSays)
{
	for (BaseItem *item : host->content.All<BaseItem>())
	{
		if (!ItemAs<IPetItem>(item))
			continue;
		SCOPED_TRACE(item->Name());
		// Two items of the same kind are used, though only one pet may follow. Nothing clears the
		// summons between items, so the count of 1 must also hold when the next kind is called.
		Fill({{item->Name(), 1}, {item->Name(), 1}});
		for (const int slot : {0, 1})
			Forge(&PlayerItems::NetFuncUseItem, static_cast<std::int16_t>(slot));
		Deliver();
		// Stops the test here on failure, since the next line reads the first summon.
		ASSERT_EQ(player.Summons().Count(), 1);
		EXPECT_TRUE(player.Summons()[0]->CacheEntity()) << "it is a pet without an animal";
	}
}

TEST_F(PlayerRequests, APetsItemKeepsItsHotkeys)
{
	player.Attributes()[IndexOfAttribute(player, Id("Pet"))]->amount = 1; // beside the class's one
	// The attribute was changed directly in the list, so the cached totals have to be rebuilt
	// before two pets are allowed.
	player.ForceMakeCaches();
	Fill({{"PetWhistle", 1}, {"PetWhistle", 1}});
	// Reads the bag at the time of the call, so after the pets are sent back it gives the id of
	// the whistle that is in the slot then.
	const auto itemId = [&](int slot) { return player.NonEquipItems()[slot]->id; };
	player.Hotkeys().Clear();
	for (const auto &[key, slot] : {std::pair{"1", 0}, {"2", 1}, {"3", 0}})
		Forge(&PlayerProgression::NetFuncAssignHotkey, key, HotkeyType::Item, itemId(slot));
	for (const int slot : {0, 1})
		Forge(&PlayerItems::NetFuncUseItem, static_cast<std::int16_t>(slot));
	Deliver();
	ASSERT_EQ(player.Summons().Count(), 2);

	for (const auto &pet : player.Summons())
		guest.Do([&] { guest.Player()->RequestUnSummon(pet->objectId); });
	Deliver();
	ASSERT_EQ(GuestsBag(), (Bag{{"PetWhistle", 1}, {"PetWhistle", 1}}));
	std::vector<std::string> bound;
	for (const auto &hotkey : guest.Player()->Hotkeys())
		bound.push_back(LocateHotkeyItem(*guest.Player(), hotkey->relateId).item->id);
	// Keys 1 and 3 were bound to one whistle and key 2 to the other, yet all must now lead to the
	// whistle in slot 0.
	EXPECT_THAT(bound, testing::Each(itemId(0))) << "the first of its kind, as long as its own isn't there";
}

TEST_F(PlayerRequests, TheNextPotionsGetTheHotkeyOfTheLastOne)
{
	Fill({{"RedPotion", 1}, {"RedPotion", 1}});
	player.Hotkeys().Clear();
	const std::string next = player.NonEquipItems()[1]->id;
	Forge(&PlayerProgression::NetFuncAssignHotkey, "3", HotkeyType::Item, player.NonEquipItems()[0]->id);
	for (const std::int16_t slot : {0, 1})
	{
		Forge(&PlayerItems::NetFuncUseItem, slot);
		Deliver();
		// After the first use the key must lead to the second potion. After the second use that
		// potion is gone as well, so its id must no longer be found.
		EXPECT_EQ(LocateHotkeyItem(player, player.Hotkeys()[0]->relateId).item->id == next, slot == 0);
		// Lets the action delay pass, or the next use would be refused.
		session.Run(2.0f, 0.05f);
	}
	ASSERT_EQ(GuestsBag(), Bag());
	// A new stack with an id the hotkey has never held, so it can only be found by its kind.
	IncreaseItems(player, CharacterItem::Create(Id("RedPotion"), 1, 3));
	Deliver();
	EXPECT_EQ(LocateHotkeyItem(*guest.Player(), guest.Player()->Hotkeys()[0]->relateId).item->id,
			  player.NonEquipItems()[0]->id);
}

TEST_F(PlayerRequests, AHotkeyMeansItsOwnItemOrElseATwin)
{
	Fill({{"Axe", 1}, {"Axe", 1}});
	// Shared pointers keep both axes alive while they are taken out of the bag and put back.
	const Shared<CharacterItem> twin = player.NonEquipItems()[0], own = player.NonEquipItems()[1];
	player.Hotkeys().Clear();
	player.Hotkeys().Add(std::make_shared<CharacterHotkey>(CharacterHotkey{"7", HotkeyType::Item, own->id}));
	ValidateCharacterData(player); // as in an older save
	// Searches anew on each call, so it follows the moves between bag and hand below.
	const auto shown = [&] { return LocateHotkeyItem(player, player.Hotkeys()[0]->relateId).item->id; };
	EXPECT_EQ(shown(), own->id);
	player.NonEquipItems().RemoveAt(1);
	EXPECT_EQ(shown(), twin->id);
	player.GetEquipWeapons()->rightHand = twin;
	player.NonEquipItems().Clear();
	EXPECT_EQ(shown(), twin->id) << "now in hand";
	// With the twin still in hand, the hotkey's own item must win again as soon as it is back.
	IncreaseItems(player, own);
	EXPECT_EQ(shown(), own->id);
}

TEST_F(PlayerRequests, ForgedCallsChangeNothing)
{
	Fill({{"RedPotion", 2}, {"FireScroll", 2}, {"Wood", 1}});
	// Points and a learned guild skill are given so that the calls below can't be refused merely
	// for lack of them.
	player.SetStatPoint(5);
	player.SetSkillPoint(5);
	JoinGuild().SetSkillLevel(Id("MarchingSong"), 1);
	const auto expectNoChange = [&](const char *what, const std::function<void()> &forge)
	{
		// Taken anew for each case, so the changes made between cases, such as the death, don't
		// count. The calls are made twice, in case only a repetition does harm.
		const auto before = Snapshot();
		forge();
		forge();
		Deliver();
		EXPECT_EQ(Snapshot(), before) << what;
	};
	const auto itemCalls = [&](std::int16_t potion, std::int16_t scroll)
	{
		Forge(&PlayerItems::NetFuncUseItem, potion);
		Forge(&PlayerItems::NetFuncUseSkillItem, scroll, false);
		Forge(&PlayerItems::NetFuncUseSkillItemWithAimPosition, scroll, true, Zero);
	};
	const auto idCalls = [&](int attribute, int skill, int guildSkill)
	{
		Forge(&PlayerProgression::NetFuncAddAttribute, attribute);
		Forge(&PlayerProgression::NetFuncAddSkill, skill);
		Forge(&PlayerProgression::NetFuncAddGuildSkill, guildSkill);
		Forge(&PlayerProgression::NetFuncUseGuildSkill, guildSkill);
	};
	const auto swap = [&](std::int16_t from, std::int16_t to)
	{ Forge(&PlayerItems::NetFuncSwapOrMergeItem, from, to); };

	// Below the first slot, just past the three items, and the largest index the type can hold.
	for (const std::int16_t index : {-1, 3, 32767})
		expectNoChange("bad index", [&] { itemCalls(index, index), swap(index, 0), swap(0, index); });
	// Slot 2 holds Wood, which is neither a potion nor a skill item.
	expectNoChange("not usable", [&] { itemCalls(2, 2); });
	expectNoChange("unknown id", [&] { idCalls(0, -1, 12345); });
	// Snapshot leaves out the position, so a respawn that moved the character is caught by the
	// separate check of x.
	player.Teleport({9, 0, 9});
	expectNoChange("alive", [&] { Forge(&BasePlayerCharacterEntity::NetFuncRespawn); });
	EXPECT_GT(player.Position().x, 8.0f);
	host.Do(
		[&]
		{
			// Brings the two characters together before the dealing is requested and accepted.
			host.Player()->Teleport(player.Position());
			host.Player()->Dealing().NetFuncSendDealingRequest(player.GetObjectId());
			player.Dealing().NetFuncAcceptDealingRequest();
		});
	expectNoChange("trading", [&] { swap(0, 1), swap(1, 2); });
	// Ended before the next case, so that there only death can be the reason for a refusal.
	host.Do([&] { player.Dealing().NetFuncCancelDealing(); });
	Kill();
	Deliver();
	// The slots and ids are valid ones here, unlike in the cases above.
	expectNoChange(
		"dead",
		[&] { itemCalls(0, 1), swap(0, 1), swap(1, 2), idCalls(Id("Strength"), Id("SwordCut"), Id("MarchingSong")); });
}

TEST_F(PlayerRequests, RandomCallsAndMessagesLeaveOthersUnchanged)
{
	// With limits in place, many of the messages might never reach the code under test.
	host.Manager().Server()->rateLimits = RateLimits::None();
	const PlayerCharacterData before(*host.Player());
	// The fixed seed repeats the same sequence in each run, so a failure can be reproduced.
	Random random(11);
	const LogListener noErrors([](LogLevel level, const std::string &line)
							   { EXPECT_NE(level, LogLevel::Error) << line; });
	for (int i = 0; i < 6000; ++i)
	{
		NetWriter message;
		// Three of four messages are calls, 4500 of the 6000. One in 16 of all messages is aimed
		// at the host's character, which the guest doesn't own.
		const bool isCall = i % 4 != 0;
		if (isCall)
		{
			message.Value(i % 16 == 1 ? host.Player()->GetObjectId() : player.GetObjectId());
			message.Value(static_cast<std::uint8_t>(random.Range(0, 130)));
		}
		// Mostly small numbers, so that indices, counts and enums are often valid.
		for (int size = random.Range(0, 40); size > 0; --size)
			message.Value(static_cast<std::uint8_t>(random.Value() < 0.6f ? 0 : random.Range(0, i % 2 ? 4 : 256)));
		guest.Manager().SendToServer(isCall ? 211 : random.Range(MsgTypes::GameMessage, MsgTypes::NotifyRewardItem + 1),
									 message);
		// Delivers in batches of 100, so that later messages meet the state left by earlier ones.
		if (i % 100 == 99)
			Deliver();
	}
	EXPECT_TRUE(guest.Manager().IsClientConnected());
	EXPECT_EQ(player.userLevel, 0);
	// The sum is compared because banking only moves gold from one to the other; it may shrink but
	// not grow.
	EXPECT_LE(player.Gold() + player.UserGold(), before.gold); // it may have banked or spent some
	EXPECT_EQ(host.Player()->NonEquipItems().Count(), before.nonEquipItems.Count());
	EXPECT_EQ(host.Player()->Hotkeys().Count(), before.hotkeys.Count());
}

TEST_F(PlayerRequests, DeathCostsExperience)
{
	// The cast to a reference throws if another rule is in use, which fails the test at once.
	auto &rule = dynamic_cast<DefaultGameplayRule &>(*GameInstance::Singleton()->GameplayRule());
	GuildData &guild = JoinGuild();
	player.SetLevel(5); // the next level takes 600
	const struct
	{
		float loss, guildBonus;
		// The loss is a share of the 600 for the next level: 10 % takes 60, but never below 0. A
		// bonus of 25 % leaves 7.5 %, or 45, so 500 becomes 455. A bonus above 100 % must not turn
		// into a gain. In the last case both factors are negative, and their product of 5 % would
		// take 30 if the two weren't bounded separately.
		int before, after;
	} cases[] = {
		{10, 0, 500, 440}, {10, 0, 50, 0}, {10, 25, 500, 455}, {10, 150, 500, 500}, {-10, 150, 500, 500}};
	for (const auto &c : cases)
	{
		rule.expLostPercentageWhenDeath = c.loss;
		guild.DecreaseExpLostPercentage = c.guildBonus;
		player.SetExp(c.before);
		Kill();
		EXPECT_EQ(player.Exp(), c.after) << c.loss << " % less " << c.guildBonus << " %";
		// Brings the character back to life, so that the next case starts with a new death.
		player.Respawn();
	}
}
