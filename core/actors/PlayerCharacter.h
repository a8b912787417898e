#pragma once

#include <optional>

#include "core/actors/BaseCharacter.h"

namespace Talvaro
{

class BaseMapInfo;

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
