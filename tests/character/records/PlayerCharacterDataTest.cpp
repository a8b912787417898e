/*
 * Tests a character's record and the groups it joins: creation from class defaults, repair of
 * loaded data, spending and refunding of points, copying, quests, and the rules of parties and
 * guilds. Most tests build a small game, fill a record by hand, often with values that play
 * couldn't reach, call one rule and read the record back. The stat cache has a part in several of
 * them, as it must be dropped whenever attributes or equipment change.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "character/social/GuildData.h"
#include "character/social/PartyData.h"
#include "character/stats/CharacterDataCache.h"
#include "core/game/NewCharacterSetting.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemRefine.h"
#include "core/items/WeaponItem.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "tests/support/FakeEntities.h"
#include "tests/support/SmallGame.h"

namespace Talvaro
{

namespace
{

// The hero must already have the attribute, as the index found is used unchecked.
int AmountOf(PlayerCharacterData &hero, const char *attribute)
{
	return hero.attributes[IndexOfAttribute(hero, IdOf(attribute))]->amount;
}

}

TEST(PlayerCharacterData, NewCharactersGetClassDefaults)
{
	// The JSON texts are content added to the small game under these file names, and Find gets
	// them by name without the extension.
	SmallGame game(InventorySystem::LimitSlots,
				   {{"Start.json", R"({"class": "NewCharacterSetting", "startGold": 5, "etcItemTables": ["Table"],
						"startItems": [{"item": "Potion", "amount": 45}, {"item": "Stone", "amount": 20}]})"},
					{"Table.json", R"({"class": "ItemListTable", "tableItems": ["Arrow"]})"}});
	game.Game().newCharacterSetting = game.peer->content.Find<NewCharacterSetting>("Start");
	game.Game().cash = 8;
	PlayerCharacterData hero;
	// An unknown class leaves the record untouched.
	SetNewPlayerCharacterData(hero, "Nobody", 123, 4);
	EXPECT_TRUE(hero.characterName.empty());

	SetNewPlayerCharacterData(hero, "Mina", IdOf("Hero"), 4);
	EXPECT_EQ(hero.attributes.Count(), 3);
	EXPECT_EQ(hero.skills.Count(), 2);
	EXPECT_TRUE(hero.GetEquipWeapons()->GetRightHandWeaponItem());
	EXPECT_EQ(hero.equipItems.Count(), 1);
	// The health starts at the full maximum, which includes what attributes and equipment add.
	EXPECT_EQ(hero.currentHp, 100 + 50 + 30 + 50 + 15);
	EXPECT_EQ(hero.gold, 5);
	EXPECT_EQ(hero.userCash, 8);
	EXPECT_EQ(hero.currentMapName, "Meadow");
	EXPECT_EQ(hero.respawnPosition, Vector3(1.0f, 2.0f, 3.0f));
	// 10 slots: three stacks of potions and seven stones. Items from tables ignore the slot limit.
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Potion")), 45);
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Stone")), 7);
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Arrow")), 10);
}

TEST(PlayerCharacterData, ValidationRepairsOutdatedData)
{
	SmallGame game;
	PlayerCharacterData hero;
	game.MakeHero(hero);
	// Strength comes twice and Gone isn't in the game. The later Strength is kept, and the points
	// of the dropped records are paid back: 2 for the first Strength, 4 for Gone.
	for (const auto &[name, points] : {std::pair("Strength", 2), std::pair("Gone", 4), std::pair("Strength", 3)})
		hero.attributes.Add(CharacterAttribute::Create(IdOf(name), static_cast<std::int16_t>(points)));
	hero.skills.Add(CharacterSkill::Create(IdOf("Gone"), 6));
	// Only the helmet may be worn. The potions move to the bag and the item the game doesn't know
	// is dropped.
	hero.equipItems.Add(Item("Helmet"));
	hero.equipItems.Add(Item("Potion", 3));
	hero.equipItems.Add(Item("Gone"));
	// A ruby is no weapon, so it joins the potions in the bag and the hand gets the shared empty
	// item.
	hero.GetEquipWeapons()->rightHand = Item("Ruby");
	ValidateCharacterData(hero);

	EXPECT_EQ(hero.attributes.Count(), 3);
	EXPECT_EQ(AmountOf(hero, "Strength"), 3) << "the last one of the two";
	EXPECT_EQ(hero.statPoint, 2 + 4);
	// The class's own skills are filled in, while the unknown one is removed and its 6 levels come
	// back as points.
	EXPECT_EQ(hero.skills.Count(), 2);
	EXPECT_EQ(hero.skillPoint, 6);
	EXPECT_EQ(hero.equipItems.Count(), 1);
	EXPECT_EQ(hero.GetEquipWeapons()->rightHand, CharacterItem::Empty());
	EXPECT_EQ(hero.nonEquipItems.Count(), 2);
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Potion")), 3);
}

TEST(PlayerCharacterData, ValidationLeavesNothingThatTheGameCouldNotHaveMade)
{
	SmallGame game(InventorySystem::Simple, {{"Call.json", R"({"class": "Skill", "maxLevel": 4,
						"summon": {"duration": {"baseAmount": 60, "amountIncreaseEachLevel": 10}}})"}});
	PlayerCharacterData hero;
	game.MakeHero(hero);
	// Three equal buffs must shrink to one, or their effects would add up.
	for (int i = 0; i < 3; ++i)
	{
		hero.buffs.Add(CharacterBuff::Create(BuffType::PotionBuff, IdOf("Potion"), 9));
		// Far beyond any real duration but still finite, so an upper limit is what has to catch
		// it.
		hero.buffs[i]->buffRemainsDuration = 1e30f;
	}
	hero.skillUsages.Add(CharacterSkillUsage::Create(SkillUsageType::Skill, IdOf("Cut")));
	hero.skillUsages[0]->coolDownRemainsDuration = 1e30f;
	hero.summons.Add(CharacterSummon::Create(SummonType::Skill, IdOf("Call")));
	hero.summons[0]->summonRemainsDuration = 1e30f;
	// The lowest 16-bit value; a negative balance is raised to 0.
	hero.statPoint = hero.skillPoint = -32768;
	// The expected values after validation: the highest level of the item, its longest lock and
	// its number of sockets. A potion has no higher level and no lock.
	const struct
	{
		const char *item;
		int level;
		float lock;
		std::size_t sockets;
	} cases[] = {
		{"Sword", 4, 3.0f, 2},
		{"Whistle", 4, 60.0f, 0},
		{"Potion", 1, 0.0f, 0},
	};
	for (const auto &c : cases)
	{
		// Each item gets the same impossible level, so the differing results show that the limits
		// come from the item's own data.
		hero.nonEquipItems.Add(Item(c.item, 1, 32767));
		CharacterItem &item = *hero.nonEquipItems[hero.nonEquipItems.Count() - 1];
		item.lockRemainsDuration = 1e30f;
		// Only an item with sockets is given too many: the sword's 100 rubies are cut down to 2.
		item.sockets.assign(c.sockets > 0 ? 100 : 0, IdOf("Ruby"));
	}
	// A clone, because a shared record would be corrected through the bag and prove nothing about
	// the hand.
	hero.GetEquipWeapons()->rightHand = hero.nonEquipItems[0]->Clone();
	ValidateCharacterData(hero);

	ASSERT_EQ(hero.buffs.Count(), 1);
	EXPECT_EQ(hero.buffs[0]->buffRemainsDuration, 5.0f);
	EXPECT_EQ(hero.skillUsages[0]->coolDownRemainsDuration, 4.0f);
	// 60 seconds and 13 steps of 10 make 190, so the limit allows for more than the skill's own
	// maxLevel of 4.
	EXPECT_EQ(hero.summons[0]->summonRemainsDuration, 60.0f + 13 * 10);
	EXPECT_EQ(hero.statPoint, 0);
	EXPECT_EQ(hero.skillPoint, 0);
	EXPECT_EQ(hero.GetEquipWeapons()->rightHand->level, 4);
	// Matching by index relies on validation keeping the order of the bag.
	for (int i = 0; const auto &c : cases)
	{
		SCOPED_TRACE(c.item);
		const CharacterItem &item = *hero.nonEquipItems[i++];
		EXPECT_EQ(item.level, c.level);
		EXPECT_EQ(item.lockRemainsDuration, c.lock);
		EXPECT_EQ(item.sockets.size(), c.sockets);
	}
}

TEST(PlayerCharacterData, WhatLiesInHiddenWeaponSetsComesBackAsFarAsThereIsRoom)
{
	SmallGame game(InventorySystem::LimitSlots); // 10 slots, and two weapon sets in the windows
	PlayerCharacterData hero;
	game.MakeHero(hero);
	for (int i = 0; i < 8; ++i)
	{
		const auto set = std::make_shared<EquipWeapons>();
		set->rightHand = Item("Sword");
		set->leftHand = Item("Sword");
		hero.selectableEquipWeapons.Add(set);
	}
	// Points at a hidden set, which the player couldn't switch away from, so it goes back to 0.
	hero.equipWeaponSet = 7;
	ValidateCharacterData(hero);
	EXPECT_EQ(hero.equipWeaponSet, 0);
	// Two of the eight sets are shown. The other six hold 12 swords, of which 10 fit the bag, so
	// five sets are emptied and removed.
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Sword")), 10);
	EXPECT_EQ(hero.selectableEquipWeapons.Count(), 8 - 5) << "one of the hidden ones is still full";

	hero.nonEquipItems.Clear();
	// Once there is room a second validation brings back the last hidden pair, so nothing is lost
	// in between.
	ValidateCharacterData(hero);
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Sword")), 2);
	EXPECT_EQ(hero.selectableEquipWeapons.Count(), 2);
}

TEST(PlayerCharacterData, PointsAreSpentAndRefunded)
{
	SmallGame game;
	PlayerCharacterData hero;
	game.MakeHero(hero);
	GameMessage message;
	// An item index of -1 pays with points, any other with the item in that slot of the bag.
	const auto add = [&](const char *name, int amount, int itemIndex)
	{
		return AddAttribute(hero, message, IdOf(name), static_cast<std::int16_t>(amount),
							static_cast<std::int16_t>(itemIndex));
	};
	EXPECT_FALSE(add("Strength", 1, -1)) << "the class's age of 100 and no points";
	EXPECT_EQ(message, GameMessage::NotEnoughStatPoint);
	hero.statPoint = 3;
	EXPECT_TRUE(add("Wits", 1, -1));
	EXPECT_TRUE(add("Strength", 2, -1));
	// The points are used up as well, but the limit of the attribute is reported first.
	EXPECT_FALSE(add("Strength", 100, -1));
	EXPECT_EQ(message, GameMessage::AttributeReachedMaxAmount);
	EXPECT_FALSE(add("Wits", 5, 0)) << "there is no item to pay with";
	EXPECT_EQ(message, GameMessage::None);
	hero.nonEquipItems.Add(Item("Potion", 2));
	// One potion pays for all 5 levels, and no points are needed.
	EXPECT_TRUE(add("Wits", 5, 0));
	EXPECT_EQ(CountNonEquipItems(hero, IdOf("Potion")), 1);
	// Wits is 6 by now, and 6 + 32767 would turn negative in 16 bits.
	EXPECT_FALSE(add("Wits", 32767, 0)) << "would wrap";

	// A reset invalidates the stat cache and skips the first record.
	EXPECT_EQ(CharacterDataCacheManager::GetCaches(hero).MaxHp, 170);
	EXPECT_TRUE(ResetAttributes(hero, -1));
	EXPECT_EQ(CharacterDataCacheManager::GetCaches(hero).MaxHp, 150);
	EXPECT_EQ(hero.statPoint, 3 + 2);
	// Wits was added first, so it is the record the reset skips and keeps its 1 + 5.
	EXPECT_EQ(AmountOf(hero, "Wits"), 6);

	EXPECT_FALSE(AddSkill(hero, message, IdOf("Cut"), 1, -1));
	EXPECT_EQ(message, GameMessage::NotEnoughSkillPoint);
	hero.skillPoint = 1;
	EXPECT_TRUE(AddSkill(hero, message, IdOf("Cut"), 1, -1));
	// The skill can be paid for the same two ways: first with the one point, then with the last
	// potion.
	EXPECT_TRUE(AddSkill(hero, message, IdOf("Cut"), 1, 0));
	EXPECT_TRUE(hero.nonEquipItems.IsEmpty());
	EXPECT_TRUE(ResetSkills(hero, -1));
	EXPECT_EQ(hero.skillPoint, 3);
}

TEST(PlayerCharacterData, OnlyTimeRaisesAge)
{
	SmallGame game;
	PlayerCharacterData hero;
	game.MakeHero(hero);
	hero.statPoint = 50;
	GameMessage message;
	// Refused despite 50 points, both before the hero has an age and after.
	EXPECT_FALSE(AddAttribute(hero, message, IdOf("Age"), 1, -1));
	EXPECT_EQ(IncreaseAge(hero), 1);
	EXPECT_FALSE(AddAttribute(hero, message, IdOf("Age"), 1, -1));
	EXPECT_EQ(AmountOf(hero, "Age"), 1);
	// One below the 16-bit maximum. The first step reaches 32767; the next goes back by 99 to
	// 32668 instead of overflowing, and the result tells the change made.
	hero.attributes[0]->amount = 32766;
	EXPECT_EQ(IncreaseAge(hero), 1);
	EXPECT_EQ(IncreaseAge(hero), -99);
	EXPECT_EQ(AmountOf(hero, "Age"), 32668);
}

TEST(PlayerCharacterData, CloneIsShallowAndCopyIsDeep)
{
	SmallGame game;
	PlayerCharacterData hero;
	SetNewPlayerCharacterData(hero, "Mina", IdOf("Hero"), 4);
	hero.partyId = 3;
	PlayerCharacterData clone;
	CloneTo(hero, clone);
	EXPECT_EQ(clone.partyId, 3);
	// The clone shares the records, so changing an attribute through one changes the other too.
	EXPECT_EQ(clone.attributes[0], hero.attributes[0]);
	const PlayerCharacterData copy = hero;
	EXPECT_EQ(copy.partyId, 3);
	// A copy has records of its own with equal contents, down to the weapons inside the sets.
	EXPECT_NE(copy.attributes[0], hero.attributes[0]);
	EXPECT_EQ(*copy.equipItems[0], *hero.equipItems[0]);
	EXPECT_NE(copy.selectableEquipWeapons[0]->rightHand, hero.GetEquipWeapons()->rightHand);
	// Copying through the interface has to be just as deep.
	EXPECT_NE(PlayerCharacterData(static_cast<IPlayerCharacterData &>(hero)).skills[0], hero.skills[0]);

	// A list assigned to another character invalidates that character's cache when it changes.
	PlayerCharacterData other;
	other.SetDataId(IdOf("Hero"));
	other.equipItems = hero.equipItems;
	// Fills the cache of the second character, so the smaller value below can only come from a
	// cache that its own list dropped.
	const int maxHp = CharacterDataCacheManager::GetCaches(other).MaxHp;
	other.equipItems.Clear();
	EXPECT_LT(CharacterDataCacheManager::GetCaches(other).MaxHp, maxHp);
}

TEST(PlayerCharacterData, QuestsCountKillsAndItems)
{
	SmallGame game;
	PlayerCharacterData hero;
	game.MakeHero(hero);
	const auto quest = std::make_shared<CharacterQuest>();
	quest->dataId = IdOf("Hunt");
	bool isComplete;
	EXPECT_TRUE(quest->AddKillMonster(IdOf("Wolf"), 2));
	// A monster the quest doesn't ask for is refused and adds nothing.
	EXPECT_FALSE(quest->AddKillMonster(IdOf("Hero"), 2));
	EXPECT_EQ(quest->GetProgress(hero, 0, isComplete), 2);
	EXPECT_TRUE(isComplete);
	hero.nonEquipItems.Add(Item("Potion", 4));
	// Items aren't recorded in the quest but counted in the bag, so progress changes as soon as
	// the bag does. 4 potions aren't enough, 5 are.
	EXPECT_EQ(quest->GetProgress(hero, 1, isComplete), 4);
	EXPECT_FALSE(isComplete);
	EXPECT_FALSE(quest->IsAllTasksDone(hero));
	hero.nonEquipItems.Add(Item("Potion"));
	EXPECT_TRUE(quest->IsAllTasksDone(hero));
	EXPECT_EQ(quest->GetProgress(hero, 2, isComplete), 0);
}

TEST(PlayerCharacterData, OnlyWhatSavesHoldSetsTheFingerprintOfAGame)
{
	SmallGame game;
	auto &items = GameInstance::Items();
	auto &sword = dynamic_cast<WeaponItem &>(*items.Find(IdOf("Sword")));
	// The changes build on one another and aren't undone, as each is compared only with the state
	// right before it.
	const struct
	{
		const char *what;
		std::function<void()> change;
		bool isSame;
	} cases[] = {
		{"texts and prices", [&] { sword.title = "Blade", sword.sellPrice = 900; }, true},
		{"another load order",
		 [&]
		 {
			 // A copy, since the entries are needed after Clear to put them back in reverse order.
			 const std::vector entries(items.begin(), items.end());
			 items.Clear();
			 for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry)
				 items.Add(entry->first, entry->second);
		 },
		 true},
		{"another socket", [&] { ++sword.maxSocket; }, false},
		{"another item level", [&] { sword.itemRefine->levels.emplace_back(); }, false},
		{"a class without its skills", [] { GameInstance::PlayerCharacters().Find(IdOf("Hero"))->skills.clear(); },
		 false},
		{"another pet level", [&] { game.Game().expTree.push_back(9); }, false},
		{"no maps", [] { GameInstance::MapInfos().Clear(); }, false},
	};
	for (const auto &c : cases)
	{
		const std::uint64_t before = GetGameDataFingerprint();
		c.change();
		EXPECT_EQ(GetGameDataFingerprint() == before, c.isSame) << c.what;
	}
}

TEST(Groups, PartyListsLeaderThenOnlineMembers)
{
	SmallGame game;
	FakeSession session;
	// The member added last is the online one, so the expected order can't come from the order of
	// adding.
	session.onlineCharacterId = "c";
	PlayerCharacterData leader;
	game.MakeHero(leader);
	leader.id = "a";
	leader.characterName = "A";
	leader.currentHp = 9;
	PartyData party(1, true, false, leader);
	party.AddMember({.id = "b"});
	party.AddMember({.id = "c"});
	std::vector<SocialCharacterData> members;
	party.GetSortedMembers(members);
	EXPECT_EQ(members[0].characterName, "A");
	EXPECT_EQ(members[0].currentHp, 0) << "until the first update";
	EXPECT_EQ(members[1].id, "c");
	EXPECT_EQ(members[2].id, "b");
	// The party keeps its own copy of a member's data, so changes of the character show only after
	// this.
	party.UpdateMember(leader);
	EXPECT_EQ(party.GetLeader().currentHp, 9);
	EXPECT_TRUE(party.CanInvite("a"));
	EXPECT_FALSE(party.CanInvite("b"));
	// Someone who isn't a member can't lead, and the old leader stays.
	party.SetLeader("d");
	EXPECT_TRUE(party.IsLeader("a"));
}

TEST(Groups, GuildRolesStayConsistent)
{
	SmallGame game;
	GuildData guild(1, "Name", "a", {{"Master", true, true}, {"Officer", true, false}, {"Member"}});
	guild.AddMember({.id = "b"});
	// New members get the last role.
	EXPECT_EQ(guild.GetMemberRole("b"), 2);
	// Role 0 belongs to the leader and role 5 doesn't exist; both are ignored.
	for (const int role : {0, 5})
	{
		guild.SetMemberRole("b", static_cast<std::uint8_t>(role));
		EXPECT_EQ(guild.GetMemberRole("b"), 2);
	}
	guild.SetLeader("b");
	EXPECT_EQ(guild.GetMemberRole("b"), 0);
	// The former leader drops to the last role, so role 0 has one holder at a time.
	EXPECT_EQ(guild.GetMemberRole("a"), 2);
	guild.SetRole(1, "Officer", true, false, 90);
	// The share of 90 is cut to the limit of 20.
	EXPECT_EQ(guild.GetRole(1).shareExpPercentage, 20);
	EXPECT_FALSE(guild.RemoveMember("c"));

	// A guild saved before the limit existed.
	GuildData old(2, "Old", "a", {{"Master", true, true, 90}}), read;
	NetWriter writer;
	old.Serialize(writer);
	NetReader reader(writer.Bytes());
	// A share above the limit has to come out corrected after writing and reading, not only when
	// set through SetRole.
	read.Deserialize(reader);
	EXPECT_EQ(read.GetRole(0).shareExpPercentage, 20);

	// A guild made without roles gets default ones, the last of which is number 1.
	GuildData without(1, "a");
	without.AddMember({.id = "b"});
	EXPECT_EQ(without.GetMemberRole("b"), 1);
	EXPECT_TRUE(without.CanKick("a"));
	EXPECT_FALSE(without.CanInvite("b"));

	guild.AddSkillLevel(IdOf("March"));
	guild.AddSkillLevel(IdOf("Gone"));
	EXPECT_EQ(guild.MaxMember(), 55);
	// One point was spent, for March. The balance goes below zero because AddSkillLevel doesn't
	// ask for points, and the unknown skill costs nothing.
	EXPECT_EQ(guild.skillPoint, -1);
	EXPECT_EQ(guild.GetSkillLevel(IdOf("Gone")), 0);

	guild.exp = 50;
	guild.skillPoint = 0;
	// 50 + 300 is enough for two levels, which take 300 together. The remaining 50 stay, and each
	// level gives a skill point.
	game.Game().GetSocialSystemSetting()->IncreaseGuildExp(guild, 300);
	EXPECT_EQ(guild.level, 3);
	EXPECT_EQ(guild.exp, 50);
	EXPECT_EQ(guild.skillPoint, 2);
}

TEST(Groups, FoundingAGuildHasAPrice)
{
	SmallGame game;
	PlayerCharacterData hero;
	game.MakeHero(hero);
	SocialSystemSetting &setting = *game.Game().GetSocialSystemSetting();
	setting.createGuildRequireItems = {{GameInstance::Items().Find(IdOf("Ruby")), 1}};
	GameMessage message;
	// Short of both gold and the ruby; the gold is reported first.
	hero.gold = 999;
	EXPECT_FALSE(setting.CanCreateGuild(hero, message));
	EXPECT_EQ(message, GameMessage::NotEnoughGold);
	hero.gold = 1000;
	EXPECT_FALSE(setting.CanCreateGuild(hero, message));
	EXPECT_EQ(message, GameMessage::NotEnoughItems);
	hero.nonEquipItems.Add(Item("Ruby"));
	EXPECT_TRUE(setting.CanCreateGuild(hero, message));
	// Takes the price without founding anything, so the caller checks CanCreateGuild before.
	setting.DecreaseCreateGuildResource(hero);
	EXPECT_EQ(hero.gold, 0);
	EXPECT_TRUE(hero.nonEquipItems.IsEmpty());
}

}
