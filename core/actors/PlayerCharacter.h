#pragma once

#include <optional>

#include "core/actors/BaseCharacter.h"

namespace Talvaro
{

class BaseMapInfo;

// A class that players choose, a warrior for example.
class PlayerCharacter : public BaseCharacter
{
public:
	static void Describe(ClassInfo<PlayerCharacter> &c);

	std::vector<SkillLevel> skillLevels;
	std::vector<BaseSkill *> skills; // that it can learn
	// What a new character wears and carries.
	BaseItem *rightHandEquipItem = nullptr;
	BaseItem *leftHandEquipItem = nullptr;
	std::vector<BaseItem *> armorItems;
	std::vector<ItemAmount> startItems;
	BaseMapInfo *startMap = nullptr;

	// Takes away starting equipment that can't be worn together.
	bool Validate() override;
	void PrepareRelatesData() override;

	const std::vector<SkillLevel> &GetSkillLevels() const { return skillLevels; }
	const SkillLevels &CacheSkillLevels() const override;
	// The first map of the game when it has none of its own.
	BaseMapInfo *StartMap() const;

private:
	mutable std::optional<SkillLevels> cacheSkillLevels;
};

}
