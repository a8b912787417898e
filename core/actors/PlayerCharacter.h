#pragma once

#include <optional>
#include <string>

#include "core/actors/BaseCharacter.h"

namespace Talvaro
{

class BaseMapInfo;

// What a new character finds on a slot of the hotkey bar: a skill, or one of their starting items.
struct StartHotkey
{
	std::string hotkeyId;
	BaseSkill *skill = nullptr;
	BaseItem *item = nullptr;
	static void Describe(ClassInfo<StartHotkey> &c);
};

// A playable character class, a warrior for example.
class PlayerCharacter : public BaseCharacter
{
public:
	static void Describe(ClassInfo<PlayerCharacter> &c);

	std::vector<SkillLevel> skillLevels;
	std::vector<BaseSkill *> skills; // learnable skills
	// Starting equipment and inventory.
	BaseItem *rightHandEquipItem = nullptr;
	BaseItem *leftHandEquipItem = nullptr;
	std::vector<BaseItem *> armorItems;
	std::vector<ItemAmount> startItems;
	std::vector<StartHotkey> startHotkeys;
	BaseMapInfo *startMap = nullptr;

	// Removes starting equipment that can't be equipped together.
	bool Validate() override;
	void PrepareRelatesData() override;

	const std::vector<SkillLevel> &GetSkillLevels() const { return skillLevels; }
	const SkillLevels &CacheSkillLevels() const override;
	// Falls back to the first registered map.
	BaseMapInfo *StartMap() const;

private:
	mutable std::optional<SkillLevels> cacheSkillLevels;
};

}
