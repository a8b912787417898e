#pragma once

#include <optional>

#include "core/items/BaseItem.h"
#include "core/skills/Buff.h"

namespace Talvaro
{

// The legacy all-in-one item, whose behavior is selected by `itemType`. Four of its types have no class of their own:
// attribute increase, attribute reset, skill learning and skill reset.
class Item : public BaseItem,
			 public IAmmoItem,
			 public IArmorItem,
			 public IShieldItem,
			 public IWeaponItem,
			 public IPotionItem,
			 public IUsableItem,
			 public ICustomAimController,
			 public IBuildingItem,
			 public IPetItem,
			 public IMountItem,
			 public ISkillItem,
			 public ISocketEnhancerItem
{
public:
	enum class LegacyItemType : std::uint8_t
	{
		Junk = 0,
		Armor = 1,
		Weapon = 2,
		Shield = 3,
		Potion = 4,
		Ammo = 5,
		Building = 6,
		Pet = 7,
		SocketEnhancer = 8,
		Mount = 9,
		AttributeIncrease = 10,
		AttributeReset = 11,
		Skill = 12,
		SkillLearn = 13,
		SkillReset = 14,
	};

	static void Describe(ClassInfo<Item> &c);

	LegacyItemType itemType = LegacyItemType::Junk;
	// Equipment.
	EquipmentRequirement requirement;
	EquipmentSet *equipmentSet = nullptr;
	float maxDurability = 0.0f;
	bool destroyIfBroken = false;
	std::uint8_t maxSocket = 0;
	// Armor and shields.
	mutable ArmorType *armorType = nullptr;
	ArmorIncremental armorAmount;
	// Weapons.
	mutable WeaponType *weaponType = nullptr;
	DamageIncremental damageAmount;
	IncrementalMinMaxFloat harvestDamageAmount;
	float moveSpeedRateWhileAttacking = 0.0f;
	std::int16_t ammoCapacity = 0;
	BaseWeaponAbility *weaponAbility = nullptr;
	CrosshairSetting crosshairSetting{false, 3.0f, 5.0f, 8.0f, 10.0f, 50.0f};
	// Equipment bonuses; `increaseDamages` also applies to ammo.
	CharacterStatsIncremental increaseStats;
	CharacterStatsIncremental increaseStatsRate;
	std::vector<AttributeIncremental> increaseAttributes;
	std::vector<AttributeIncremental> increaseAttributesRate;
	std::vector<ResistanceIncremental> increaseResistances;
	std::vector<ArmorIncremental> increaseArmors;
	std::vector<DamageIncremental> increaseDamages;
	std::vector<SkillLevel> increaseSkillLevels;
	FireType fireType = FireType::SingleFire;
	Vector2 fireStagger{0.0f, 0.0f};
	std::uint8_t fireSpread = 0;
	std::vector<EquipmentModel> equipmentModels;
	std::vector<EquipmentModel> subEquipmentModels; // when held in the left hand
	// Other item types.
	Buff buff;
	AmmoType *ammoType = nullptr;
	Ref<IMonsterCharacterEntity> petEntity;
	EquipmentBonus socketEnhanceEffect;
	Ref<IVehicleEntity> mountEntity;
	AttributeAmount attributeAmount; // for AttributeIncrease
	SkillLevel skillLevel;           // for Skill and SkillLearn

	bool Validate() override;
	void PrepareRelatesData() override;
	std::string TypeTitle() const override;
	ItemType GetItemType() const override;

	AmmoType *GetAmmoType() const override { return ammoType; }
	const std::vector<DamageIncremental> &IncreaseDamages() const override { return increaseDamages; }
	ArmorType *GetArmorType() const override;   // falls back to the default type
	std::string EquipPosition() const override; // the name of its armor type
	const ArmorIncremental &GetArmorAmount() const override { return armorAmount; }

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
	const std::vector<SkillLevel> &IncreaseSkillLevels() const override { return increaseSkillLevels; }

	WeaponType *GetWeaponType() const override;     // falls back to the default type
	WeaponItemEquipType EquipType() const override; // of its weapon type
	const std::vector<EquipmentModel> &OffHandEquipmentModels() const override { return subEquipmentModels; }
	const DamageIncremental &GetDamageAmount() const override { return damageAmount; }
	const IncrementalMinMaxFloat &HarvestDamageAmount() const override { return harvestDamageAmount; }
	float MoveSpeedRateWhileAttacking() const override { return moveSpeedRateWhileAttacking; }
	std::int16_t AmmoCapacity() const override { return ammoCapacity; }
	BaseWeaponAbility *WeaponAbility() const override { return weaponAbility; }
	const CrosshairSetting &GetCrosshairSetting() const override { return crosshairSetting; }
	FireType GetFireType() const override { return fireType; }
	Vector2 FireStagger() const override { return fireStagger; }
	std::uint8_t FireSpread() const override { return fireSpread; }

	const Buff &GetBuff() const override { return buff; }
	Ref<IBuildingEntity> BuildingEntity() const override { return buildingEntity; }
	Ref<IMonsterCharacterEntity> PetEntity() const override { return petEntity; }
	Ref<IVehicleEntity> MountEntity() const override { return mountEntity; }
	BaseSkill *UsingSkill() const override { return skillLevel.skill; }
	std::int16_t UsingSkillLevel() const override { return skillLevel.level; }
	const EquipmentBonus &SocketEnhanceEffect() const override { return socketEnhanceEffect; }

	void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) override;
	bool HasCustomAimControls() const override;
	std::optional<Vector3> UpdateAimControls(Vector2 aimAxes, short skillLevel) override;
	void FinishAimControls(bool isCancel) override;

	// Sets this item up as the default (unarmed) weapon.
	Item &GenerateDefaultItem(WeaponType *type);

private:
	void UseOnPlayer(ICharacterEntity &character, std::int16_t itemIndex);

	mutable std::optional<AttributeAmounts> requireAttributeAmounts;
};

}
