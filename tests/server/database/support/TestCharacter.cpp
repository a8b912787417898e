/*
 * Builds characters whose fields follow from an id and a number alone, and turns characters into
 * text so that two of them can be compared as strings. NumberOf joins the two: it takes the gold
 * it finds as the number, builds the character that this number would give and compares both
 * texts. A field is checked only if Describe prints it, and it tells two saves apart only if
 * MakeCharacter derives it from the number.
 */
#include "tests/server/database/support/TestCharacter.h"

#include <fmt/core.h>

#include "engine/core/text/Log.h"

namespace Talvaro::MMO
{

namespace
{

// Takes the record by value, so a loop's local is copied and the character's list does not share
// it.
template <class T> Shared<T> Make(T record)
{
	return std::make_shared<T>(std::move(record));
}

// The number goes into exp and into the last socket, so that both a single value and a list reveal
// which save they come from.
Shared<CharacterItem> MakeItem(const std::string &id, int dataId, int number)
{
	auto item = std::make_shared<CharacterItem>();
	item->id = id;
	item->dataId = dataId;
	item->level = 3;
	item->amount = 20;
	item->equipSlotIndex = 1;
	// 99.9 has no exact binary form, and fmt prints a float with just enough digits to restore it,
	// so a rounding on the way through the database shows in the text.
	item->durability = 99.9f;
	item->exp = number;
	item->lockRemainsDuration = 0.1f;
	item->ammo = 30;
	item->sockets = {12, -5, number};
	return item;
}

// MakeItem("a", 1, 7) gives "a:1 level 3 x20 slot 1 99.9 exp 7 lock 0.1 ammo 30 [12 -5 7 ]". An
// item without sockets ends in "[]".
std::string Describe(const CharacterItem &item)
{
	std::string text =
		fmt::format("{}:{} level {} x{} slot {} {} exp {} lock {} ammo {} [", item.id, item.dataId, item.level,
					item.amount, item.equipSlotIndex, item.durability, item.exp, item.lockRemainsDuration, item.ammo);
	for (const int socket : item.sockets)
		text += fmt::format("{} ", socket);
	return text + "]\n";
}

}

PlayerCharacterData MakeCharacter(const std::string &id, int number)
{
	PlayerCharacterData character;
	character.id = id;
	character.dataId = -1234567890;
	character.entityId = 77;
	character.factionId = -5;
	character.characterName = "용사 " + id;
	character.level = 32000;
	character.exp = number;
	character.currentHp = 101;
	character.currentMp = 102;
	character.currentPirodo = 103;
	character.currentFood = 104;
	character.currentWater = 105;
	character.equipWeaponSet = 1;
	character.statPoint = 106;
	character.skillPoint = 107;
	// NumberOf takes the number from here, so gold must hold it unchanged.
	character.gold = number;
	character.currentMapName = "Town";
	character.currentPosition = {0.1f, -1234.567f, 3e-7f};
	character.respawnMapName = "Field";
	character.respawnPosition = {1.0f, 2.0f, 3.0f};
	character.mountDataId = 9;

	// The right hand of the second set only: the first is read back empty.
	character.selectableEquipWeapons.Add(std::make_shared<EquipWeapons>());
	character.selectableEquipWeapons.Add(std::make_shared<EquipWeapons>());
	character.selectableEquipWeapons[1]->rightHand = MakeItem(id + "sword", 1, number);
	character.equipItems.Add(MakeItem(id + "helmet", 2, number));
	character.equipItems.Add(MakeItem(id + "ring", 3, number));
	for (int i = 0; i < 5; ++i)
		character.nonEquipItems.Add(MakeItem(fmt::format("{}bag{}", id, i), 0, number)); // empty slots

	for (int i = 0; i < 3; ++i)
	{
		CharacterAttribute attribute;
		// The ids fall, 10, 9, 8, so records that come back sorted by id instead of in list order
		// change the text.
		attribute.dataId = 10 - i;
		// The number may outgrow 16 bits when a worker saves in a loop, so it wraps: 30001 is
		// stored as 1.
		attribute.amount = static_cast<std::int16_t>(number % 30000);
		character.attributes.Add(Make(attribute));

		CharacterSkill skill;
		skill.dataId = 20 - i;
		skill.level = static_cast<std::int16_t>(number % 30000);
		character.skills.Add(Make(skill));

		CharacterSkillUsage usage;
		usage.type = i == 0 ? SkillUsageType::GuildSkill : SkillUsageType::Skill;
		usage.dataId = -30;
		usage.dataId += i;
		usage.coolDownRemainsDuration = static_cast<float>(number) + 0.1f * static_cast<float>(i);
		character.skillUsages.Add(Make(usage));

		CharacterBuff buff;
		// The three buffs share a dataId and differ in type, so a key without the type would merge
		// them.
		buff.type = static_cast<BuffType>(i);
		buff.dataId = -1500;
		buff.level = 5;
		buff.buffRemainsDuration = static_cast<float>(number) + 0.25f * static_cast<float>(i);
		character.buffs.Add(Make(buff));

		CharacterHotkey hotkey;
		hotkey.hotkeyId = fmt::format("{}", i);
		hotkey.type = static_cast<HotkeyType>(i);
		hotkey.relateId = fmt::format("{}", number);
		character.hotkeys.Add(Make(hotkey));

		CharacterQuest quest;
		quest.dataId = 40 - i;
		quest.isComplete = i == 1;
		quest.killedMonsters = {{-101, number}, {202, 1}};
		character.quests.Add(Make(quest));
	}
	for (const SummonType type : {SummonType::Pet, SummonType::Skill})
	{
		const auto summon = std::make_shared<CharacterSummon>();
		summon->type = type;
		summon->dataId = 50;
		summon->summonRemainsDuration = 1.5f;
		summon->level = 7;
		summon->exp = number;
		summon->currentHp = 8;
		summon->currentMp = 9;
		character.summons.Add(summon);
	}
	return character;
}

// With gold 5 from one save and exp 4 from another, the expected character has exp 5, the texts
// differ and the result is -1.
int NumberOf(PlayerCharacterData &character)
{
	PlayerCharacterData expected = MakeCharacter(character.id, character.gold);
	const std::string is = Describe(character), should = Describe(expected);
	if (is == should)
		return character.gold;
	LogError("[Test] A mixture:\n{}\nin place of\n{}", is, should);
	return -1;
}

// Lists are printed in their own order, so reordered records count as a difference. lastUpdate is
// not printed; a test that cares about it must check it separately.
std::string Describe(PlayerCharacterData &c)
{
	std::string text =
		fmt::format("{} {} {} {} {} level {} exp {} hp {} {} {} {} {} set {} points {} {} gold {}\n", c.id, c.dataId,
					c.entityId, c.factionId, c.characterName, c.level, c.exp, c.currentHp, c.currentMp, c.currentPirodo,
					c.currentFood, c.currentWater, c.equipWeaponSet, c.statPoint, c.skillPoint, c.gold);
	// The first pair fixes the element type, which lets the second be written in bare braces.
	for (const auto &[map, position] :
		 {std::pair(c.currentMapName, c.currentPosition), {c.respawnMapName, c.respawnPosition}})
		text += fmt::format("{} {} {} {}\n", map, position.x, position.y, position.z);
	text += fmt::format("mount {} party {} guild {} {} {}\n", c.mountDataId, c.partyId, c.guildId, c.guildRole,
						c.sharedGuildExp);
	// Both hands are dereferenced, so an empty hand must still be an item object and not null.
	for (const auto &set : c.selectableEquipWeapons)
		text += "right " + Describe(*set->rightHand) + "left " + Describe(*set->leftHand);
	for (const auto &item : c.equipItems)
		text += "worn " + Describe(*item);
	for (const auto &item : c.nonEquipItems)
		text += "bag " + Describe(*item);
	for (const auto &attribute : c.attributes)
		text += fmt::format("attribute {} {}\n", attribute->dataId, attribute->amount);
	for (const auto &skill : c.skills)
		text += fmt::format("skill {} {}\n", skill->dataId, skill->level);
	for (const auto &usage : c.skillUsages)
		text += fmt::format("usage {} {} {}\n", static_cast<int>(usage->type), usage->dataId,
							usage->coolDownRemainsDuration);
	for (const auto &buff : c.buffs)
		text += fmt::format("buff {} {} {}\n", buff->GetKey(), buff->level, buff->buffRemainsDuration);
	for (const auto &summon : c.summons)
		text += fmt::format("summon {} {} {} {} {} {} {}\n", static_cast<int>(summon->type), summon->dataId,
							summon->summonRemainsDuration, summon->level, summon->exp, summon->currentHp,
							summon->currentMp);
	for (const auto &hotkey : c.hotkeys)
		text += fmt::format("hotkey {} {} {}\n", hotkey->hotkeyId, static_cast<int>(hotkey->type), hotkey->relateId);
	for (const auto &quest : c.quests)
	{
		text += fmt::format("quest {} {}", quest->dataId, quest->isComplete);
		for (const auto &[monster, count] : quest->killedMonsters)
			text += fmt::format(" {}:{}", monster, count);
		text += "\n";
	}
	return text;
}

}
