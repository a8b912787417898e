#pragma once

#include "character/records/BuildingSaveData.h"
#include "character/records/CharacterQuest.h"
#include "character/records/PlayerCharacterData.h"
#include "core/contracts/BaseGameSaveSystem.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// A character with something in each of its lists.
inline PlayerCharacterData FullCharacter(const std::string &id)
{
	PlayerCharacterData character;
	character.id = id;
	character.characterName = "보니 \"B\"";
	character.dataId = -5;
	character.level = 12;
	character.currentHp = 77;
	character.userGold = 3;
	character.userCash = 40;
	character.currentMapName = "Meadow";
	character.currentPosition = {1.5f, -2.0f, 3.25f};
	character.mountDataId = 9;

	// A new object is made for each call, so two lists never share an item. The sockets hold a
	// zero between a positive and a negative number, so a lost sign, order or empty place would
	// show.
	const auto item = [](const char *itemId, std::int32_t dataId)
	{
		auto made = std::make_shared<CharacterItem>();
		made->id = itemId;
		made->dataId = dataId;
		made->amount = 3;
		made->durability = 0.5f;
		made->sockets = {4, 0, -6};
		return made;
	};
	for (int i = 0; i < 2; ++i)
	{
		auto weapons = std::make_shared<EquipWeapons>();
		weapons->rightHand = item("sword", 70 + i);
		weapons->leftHand = item("shield", 80 + i);
		character.selectableEquipWeapons.Add(weapons);
	}
	character.equipWeaponSet = 1;
	character.attributes.Add(CharacterAttribute::Create(1858829707, 100));
	character.skills.Add(CharacterSkill::Create(21, 2));
	character.skillUsages.Add(CharacterSkillUsage::Create(SkillUsageType::Skill, 21));
	character.buffs.Add(CharacterBuff::Create(BuffType::PotionBuff, 31, 1));
	character.equipItems.Add(item("helmet", 90));
	// Gives item0 to item29 with data ids 100 to 129. The temporary string lives until the end of
	// the statement, so the pointer is still valid while the lambda reads it.
	for (int i = 0; i < 30; ++i)
		character.nonEquipItems.Add(item(("item" + std::to_string(i)).c_str(), 100 + i));
	character.summons.Add(CharacterSummon::Create(SummonType::Pet, 41));
	auto hotkey = std::make_shared<CharacterHotkey>();
	hotkey->hotkeyId = "1";
	hotkey->relateId = "sword";
	character.hotkeys.Add(hotkey);
	auto quest = std::make_shared<CharacterQuest>();
	quest->dataId = 51;
	quest->killedMonsters = {{61, 2}, {-62, 5}};
	character.quests.Add(quest);
	// The second quest keeps its default values, so the list covers both a quest with kills and
	// one without.
	character.quests.Add(std::make_shared<CharacterQuest>());
	return character;
}

// A fake session manager with buildings and storages.
class SavedSession : public Component, public ISavedSession
{
public:
	static void Describe(ClassInfo<SavedSession> &c) { c.Base<Component>(); }

	std::string map = "Meadow";
	std::vector<BuildingSaveData> buildings;
	StorageItems storages;
	bool isStopped = false;

	void Build(const std::string &id, int hp)
	{
		BuildingSaveData building;
		building.id = id;
		building.dataId = 7;
		building.currentHp = hp;
		building.position = {1, 2, 3};
		building.rotation = FromEuler({0, 90, 0});
		building.isLocked = true;
		building.lockPassword = "$hash";
		building.processingTime = 2.5f;
		building.farmData = "wheat:3";
		buildings.push_back(building);
	}
	void Store(const std::string &owner, int dataId, int exp = 0)
	{
		auto item = std::make_shared<CharacterItem>();
		item->id = "gone";
		item->dataId = dataId;
		item->amount = 2;
		item->exp = exp;
		// A second call for the same owner adds to the same storage.
		storages[{StorageType::Building, owner}].Add(item);
	}

	std::string CurrentMapId() const override { return map; }
	StorageItems &Storages() override { return storages; }
	// The pointers lead into the vector itself. Adding or clearing buildings invalidates them, so
	// a caller must finish with the list before it restores anything.
	std::vector<const IBuildingSaveData *> Buildings() const override
	{
		std::vector<const IBuildingSaveData *> all;
		for (const BuildingSaveData &building : buildings)
			all.push_back(&building);
		return all;
	}
	void ClearBuildings() override { buildings.clear(); }
	void RestoreBuilding(const BuildingSaveData &building) override { buildings.push_back(building); }
	void StopHost() override { isStopped = true; }
};

}
