#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "character/records/Shared.h"
#include "core/util/MinMaxFloat.h"

namespace Talvaro
{

class BaseItem;
class DamageElement;
class IAmmoItem;
class IArmorItem;
class IBuildingItem;
class ICharacterData;
class IDefendEquipmentItem;
class IEquipmentItem;
class IMountItem;
class IPetItem;
class IPotionItem;
class IShieldItem;
class ISkillItem;
class ISocketEnhancerItem;
class IUsableItem;
class IWeaponItem;
class NetReader;
class NetWriter;
struct EquipmentValues;

// One item stack: in an inventory, equipped, in a storage, in a trade or on the ground.
class CharacterItem
{
	// Cached definition for itemDataId. Declared first so that an inventory scan touches one cache line per record.
	mutable BaseItem *item = nullptr;
	mutable std::int32_t itemDataId = 0;

public:
	std::int32_t dataId = 0; // item definition; 0 for an empty slot
	std::int16_t level = 0;  // refine level of equipment, level of a pet
	std::int16_t amount = 0;
	std::string id;                  // globally unique; may be empty if the record was not made by Create
	std::uint8_t equipSlotIndex = 0; // index among equipment slots of the same type
	float durability = 0.0f;
	std::int32_t exp = 0;              // pets only
	float lockRemainsDuration = 0.0f;  // seconds until it can be used
	std::int16_t ammo = 0;             // rounds loaded, weapons only
	std::vector<std::int32_t> sockets; // data ids of the socketed enhancers

	// The process-wide "no item" sentinel. Compared by identity; must not be modified.
	static const Shared<CharacterItem> &Empty();

	// Assigns a new id. Equipment starts at full durability, with the lock duration of its definition.
	static Shared<CharacterItem> Create(std::int32_t dataId, std::int16_t level = 1, std::int16_t amount = 1);
	static Shared<CharacterItem> Create(const BaseItem &item, std::int16_t level = 1, std::int16_t amount = 1);
	// A placeholder that pads a slot-limited inventory.
	static Shared<CharacterItem> CreateEmptySlot();
	// A copy with the same values, including the id.
	Shared<CharacterItem> Clone() const;
	// A copy with a new id, for splitting a stack.
	Shared<CharacterItem> CloneWithNewId() const;

	// The definition from the current peer's registry. The typed getters return null if the item is of another type.
	BaseItem *GetItem() const { return itemDataId == dataId ? item : FindItem(); }
	IUsableItem *GetUsableItem() const;
	IEquipmentItem *GetEquipmentItem() const;
	IDefendEquipmentItem *GetDefendItem() const; // armor or shield
	IArmorItem *GetArmorItem() const;
	IWeaponItem *GetWeaponItem() const;
	IShieldItem *GetShieldItem() const;
	IPotionItem *GetPotionItem() const;
	IAmmoItem *GetAmmoItem() const;
	IBuildingItem *GetBuildingItem() const;
	IPetItem *GetPetItem() const;
	ISocketEnhancerItem *GetSocketEnhancerItem() const;
	IMountItem *GetMountItem() const;
	ISkillItem *GetSkillItem() const;

	std::int16_t GetMaxStack() const; // 0 for an unknown item
	float GetMaxDurability() const;   // 0 for items without durability
	bool IsFull() const;
	bool IsBroken() const;
	bool IsLock() const { return lockRemainsDuration > 0.0f; }
	void Lock(float duration) { lockRemainsDuration = duration; }
	bool IsAmmoEmpty() const;
	bool IsAmmoFull() const;
	int GetNextLevelExp() const; // pets only
	// 0 while it is broken, else 1.
	float GetEquipmentStatsRate() const;
	// The armor it provides, and the damage it deals when this character wields it. The element is null for other
	// items.
	std::pair<DamageElement *, float> GetArmorAmount() const;
	std::pair<DamageElement *, MinMaxFloat> GetDamageAmount(ICharacterData &character) const;

	// The stat bonuses of the item at its level, and those of its socketed enhancers. Null for non-equipment.
	const EquipmentValues *GetEquipmentValues() const;

	void Update(float deltaTime) { lockRemainsDuration -= deltaTime; }
	bool ShouldRemove() const { return false; }

	// Id, lock, durability and experience are sent to the owner only. The layout depends on the item type, so both
	// sides need the same item definitions. The overload without a flag asks the writer whether the recipient is the
	// owner.
	void Serialize(NetWriter &writer) const;
	void Serialize(NetWriter &writer, bool isOwnerClient) const;
	// Fields that the sender omitted keep their values.
	void Deserialize(NetReader &reader);

	// Compares the values and ignores the cached definition.
	bool operator==(const CharacterItem &other) const;

private:
	friend struct InventoryScan;
	bool HasCachedItem() const { return itemDataId == dataId && dataId != 0; }
	BaseItem *FindItem() const;

	mutable std::shared_ptr<const EquipmentValues> equipmentValues;
};

// True for null, the Empty sentinel, an unknown item or an amount of 0.
inline bool IsEmptySlot(const CharacterItem *item)
{
	return !item || item->amount < 1 || !item->GetItem();
}
inline bool IsEmptySlot(const Shared<CharacterItem> &item)
{
	return IsEmptySlot(item.get());
}
inline bool NotEmptySlot(const Shared<CharacterItem> &item)
{
	return !IsEmptySlot(item.get());
}

}
