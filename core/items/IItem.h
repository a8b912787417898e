#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "character/stats/CharacterStats.h"
#include "core/items/Equipment.h"
#include "core/items/ItemType.h"
#include "core/rules/AmountMap.h"
#include "core/rules/Amounts.h"
#include "core/skills/ICustomAimController.h"
#include "engine/core/object/Object.h"

// The interfaces of item definitions. An item's ItemType, not its class, decides which of them apply, so cast with
// ItemAs:
//
//   if (auto *potion = ItemAs<IPotionItem>(item))
//       Drink(potion->GetBuff());
namespace Talvaro
{

class AmmoType;
class ArmorType;
class BaseWeaponAbility;
class CharacterItem;
class EquipmentSet;
class IBuildingEntity;
class ICharacterEntity;
class IMonsterCharacterEntity;
class IVehicleEntity;
class ItemRefine;
class SceneObject;
class WeaponType;
struct Buff;

class IItem
{
public:
	virtual ~IItem() = default;
	virtual int DataId() const = 0;
	virtual ItemType GetItemType() const = 0;
	virtual Ref<SceneObject> DropModel() const = 0; // template
	virtual int SellPrice() const = 0;
	virtual float Weight() const = 0;
	virtual std::int16_t MaxStack() const = 0;
	virtual ItemRefine *GetItemRefine() const = 0;
	virtual int MaxLevel() const = 0;
	virtual float LockDuration() const = 0; // seconds
	virtual int DismantleReturnGold() const = 0;
	virtual const std::vector<ItemAmount> &DismantleReturnItems() const = 0;
};

class IUsableItem : public virtual IItem
{
public:
	// Server: `itemIndex` is the index of `characterItem` in the character's non-equipped items.
	virtual void UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem) = 0;
};

class IPotionItem : public virtual IItem
{
public:
	virtual const Buff &GetBuff() const = 0;
};

class IAmmoItem : public virtual IItem
{
public:
	virtual AmmoType *GetAmmoType() const = 0;
	virtual const std::vector<DamageIncremental> &IncreaseDamages() const = 0;
};

class IBuildingItem : public virtual IItem
{
public:
	virtual Ref<IBuildingEntity> BuildingEntity() const = 0; // template
};

class IPetItem : public virtual IItem
{
public:
	virtual Ref<IMonsterCharacterEntity> PetEntity() const = 0; // template
};

class IMountItem : public virtual IItem
{
public:
	virtual Ref<IVehicleEntity> MountEntity() const = 0; // template
};

class ISkillItem : public virtual IItem
{
public:
	virtual BaseSkill *UsingSkill() const = 0;
	virtual std::int16_t UsingSkillLevel() const = 0;
};

class ISocketEnhancerItem : public virtual IItem
{
public:
	virtual const EquipmentBonus &SocketEnhanceEffect() const = 0;
};

class IEquipmentItem : public virtual IItem
{
public:
	virtual const EquipmentRequirement &Requirement() const = 0;
	virtual const AttributeAmounts &RequireAttributeAmounts() const = 0;
	virtual EquipmentSet *GetEquipmentSet() const = 0;
	virtual float MaxDurability() const = 0;
	virtual bool DestroyIfBroken() const = 0;
	virtual std::uint8_t MaxSocket() const = 0;
	virtual const std::vector<EquipmentModel> &EquipmentModels() const = 0;
	virtual const CharacterStatsIncremental &IncreaseStats() const = 0;
	virtual const CharacterStatsIncremental &IncreaseStatsRate() const = 0;
	virtual const std::vector<AttributeIncremental> &IncreaseAttributes() const = 0;
	virtual const std::vector<AttributeIncremental> &IncreaseAttributesRate() const = 0;
	virtual const std::vector<ResistanceIncremental> &IncreaseResistances() const = 0;
	virtual const std::vector<ArmorIncremental> &IncreaseArmors() const = 0;
	virtual const std::vector<DamageIncremental> &IncreaseDamages() const = 0;
	virtual const std::vector<SkillLevel> &IncreaseSkillLevels() const = 0;
};

class IDefendEquipmentItem : public virtual IEquipmentItem
{
public:
	virtual const ArmorIncremental &GetArmorAmount() const = 0;
};

class IArmorItem : public virtual IDefendEquipmentItem
{
public:
	virtual ArmorType *GetArmorType() const = 0;
	virtual std::string EquipPosition() const = 0;
};

class IShieldItem : public virtual IDefendEquipmentItem
{
};

class IWeaponItem : public virtual IEquipmentItem
{
public:
	virtual WeaponType *GetWeaponType() const = 0;
	virtual WeaponItemEquipType EquipType() const = 0;
	virtual const std::vector<EquipmentModel> &OffHandEquipmentModels() const = 0;
	virtual const DamageIncremental &GetDamageAmount() const = 0;
	virtual const IncrementalMinMaxFloat &HarvestDamageAmount() const = 0;
	virtual float MoveSpeedRateWhileAttacking() const = 0;
	virtual std::int16_t AmmoCapacity() const = 0; // rounds per magazine
	virtual BaseWeaponAbility *WeaponAbility() const = 0;
	virtual const CrosshairSetting &GetCrosshairSetting() const = 0;
	virtual FireType GetFireType() const = 0;
	virtual Vector2 FireStagger() const = 0;
	virtual std::uint8_t FireSpread() const = 0; // extra projectiles per shot
};

}
