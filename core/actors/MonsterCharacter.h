#pragma once

#include <functional>
#include <optional>

#include "core/actors/BaseCharacter.h"
#include "core/items/ItemDrop.h"
#include "core/rules/DamageInfo.h"
#include "core/skills/MonsterSkill.h"

namespace Talvaro
{

class IMonsterCharacterEntity;

enum class MonsterCharacteristic
{
	Normal = 0,
	Aggressive = 1, // attacks on sight
	Assist = 2,     // helps its allies
};

// A monster type. Its values are specified for `defaultLevel`, not for level 1.
class MonsterCharacter : public BaseCharacter
{
public:
	static void Describe(ClassInfo<MonsterCharacter> &c);

	std::int16_t defaultLevel = 1;
	MonsterCharacteristic characteristic = MonsterCharacteristic::Normal;
	std::uint16_t allyId = 0; // monsters with the same id are allies
	float wanderMoveSpeed = 0.0f;
	float visualRange = 5.0f; // metres
	bool isprey = false;
	bool isbird = false;
	bool isfish = false;
	bool iswaveMonster = false;
	std::vector<MonsterSkill> monsterSkills;
	DamageInfo damageInfo;
	DamageIncremental damageAmount;
	float moveSpeedRateWhileAttacking = 0.0f;
	int randomExpMin = 0, randomExpMax = 0;
	int randomGoldMin = 0, randomGoldMax = 0;
	std::uint8_t maxDropItems = 5;
	std::vector<ItemDrop> randomItems;
	ItemDropTable *itemDropTable = nullptr;

	void PrepareRelatesData() override;

	// Rebased to level 1, so that they yield the specified values at `defaultLevel`. Computed on first use and cached.
	const CharacterStatsIncremental &Stats() const override;
	const std::vector<AttributeIncremental> &Attributes() const override;
	const std::vector<ResistanceIncremental> &Resistances() const override;
	const std::vector<ArmorIncremental> &Armors() const override;
	const DamageIncremental &GetDamageAmount() const;
	const SkillLevels &CacheSkillLevels() const override;

	const DamageInfo &GetDamageInfo() const { return damageInfo; }
	float MoveSpeedRateWhileAttacking() const { return moveSpeedRateWhileAttacking; }

	int RandomExp() const;
	int RandomGold() const;
	const std::vector<ItemDrop> &CacheRandomItems() const;
	void RandomItems(const std::function<void(BaseItem *item, std::int16_t amount)> &onRandomItem) const;
	std::vector<ItemDrop> GetRandomItems() const;
	// Rolls for a skill to use now. Returns false if none is chosen.
	bool RandomSkill(IMonsterCharacterEntity &entity, BaseSkill *&skill, std::int16_t &level);

private:
	mutable std::optional<CharacterStatsIncremental> adjustStats;
	mutable std::optional<std::vector<AttributeIncremental>> adjustAttributes;
	mutable std::optional<std::vector<ResistanceIncremental>> adjustResistances;
	mutable std::optional<std::vector<ArmorIncremental>> adjustArmors;
	mutable std::optional<DamageIncremental> adjustDamageAmount;
	mutable std::optional<SkillLevels> cacheSkillLevels;
	mutable std::optional<std::vector<ItemDrop>> cacheRandomItems;
	std::vector<MonsterSkill> shuffledSkills;
};

}
