#pragma once

#include <optional>

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Base class of weapons, armor and shields. Bonuses scale with the item's level.
class BaseEquipmentItem : public BaseItem, public virtual IEquipmentItem
{
public:
	static void Describe(ClassInfo<BaseEquipmentItem> &c);

	EquipmentRequirement requirement;
	EquipmentSet *equipmentSet = nullptr;
	float maxDurability = 0.0f; // 0: indestructible
	bool destroyIfBroken = false;
	std::uint8_t maxSocket = 0;
	std::vector<EquipmentModel> equipmentModels;
	CharacterStatsIncremental increaseStats;
	CharacterStatsIncremental increaseStatsRate;
	std::vector<AttributeIncremental> increaseAttributes;
	std::vector<AttributeIncremental> increaseAttributesRate;
	std::vector<ResistanceIncremental> increaseResistances;
	std::vector<ArmorIncremental> increaseArmors;
	std::vector<DamageIncremental> increaseDamages;
	std::vector<SkillLevel> increaseSkillLevels;

	void PrepareRelatesData() override;

	const EquipmentRequirement &Requirement() const override { return requirement; }
	const AttributeAmounts &RequireAttributeAmounts() const override;
	EquipmentSet *GetEquipmentSet() const override { return equipmentSet; }
	float MaxDurability() const override { return maxDurability; }
	bool DestroyIfBroken() const override { return destroyIfBroken; }
	std::uint8_t MaxSocket() const override { return maxSocket; }
	const std::vector<EquipmentModel> &EquipmentModels() const override { return equipmentModels; }
	const CharacterStatsIncremental &IncreaseStats() const override { return increaseStats; }
	const CharacterStatsIncremental &IncreaseStatsRate() const override { return increaseStatsRate; }
	const std::vector<AttributeIncremental> &IncreaseAttributes() const override { return increaseAttributes; }
	const std::vector<AttributeIncremental> &IncreaseAttributesRate() const override { return increaseAttributesRate; }
	const std::vector<ResistanceIncremental> &IncreaseResistances() const override { return increaseResistances; }
	const std::vector<ArmorIncremental> &IncreaseArmors() const override { return increaseArmors; }
	const std::vector<DamageIncremental> &IncreaseDamages() const override { return increaseDamages; }
	const std::vector<SkillLevel> &IncreaseSkillLevels() const override { return increaseSkillLevels; }

private:
	mutable std::optional<AttributeAmounts> requireAttributeAmounts;
};

}
