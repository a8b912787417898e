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
struct StatValues;

// One stack of items that somebody owns: in a bag, worn, in a hand, in a storage, in a trade or on the ground.
class CharacterItem
{
	// The definition of itemDataId. It stands here so that who walks over a bag reads one piece of each record.
	mutable BaseItem *item = nullptr;
	mutable std::int32_t itemDataId = 0;

public:
	std::int32_t dataId = 0; // of the definition; 0 for an empty slot
	std::int16_t level = 0;  // refine level of equipment, level of a pet
	std::int16_t amount = 0;
	std::string id;                  // unique among all items; may be empty on records made without a factory
	std::uint8_t equipSlotIndex = 0; // which of several equal places of the body it is worn at
	float durability = 0.0f;
	std::int32_t exp = 0;              // of a pet
	float lockRemainsDuration = 0.0f;  // seconds until it may be used
	std::int16_t ammo = 0;             // loaded into a weapon
	std::vector<std::int32_t> sockets; // data ids of the enhancers in it

	// Stands for "no item". One for the whole process: compared by identity, never written to.
	static const Shared<CharacterItem> &Empty();

	// With a new id; equipment comes in full repair and locked for as long as its definition says.
	static Shared<CharacterItem> Create(std::int32_t dataId, std::int16_t level = 1, std::int16_t amount = 1);
	static Shared<CharacterItem> Create(const BaseItem &item, std::int16_t level = 1, std::int16_t amount = 1);
	// Pads a bag whose number of slots is limited.
	static Shared<CharacterItem> CreateEmptySlot();
	// A record of its own with the same values, the id included.
	Shared<CharacterItem> Clone() const;
	// The same for a part that is split off and lives on beside the rest: with a new id.
	Shared<CharacterItem> CloneWithNewId() const;

	// The definition in the current peer's registry, as what it is; none when it isn't that.
	BaseItem *GetItem() const { return itemDataId == dataId ? item : FindItem(); }
	bool IsKnown() const { return (itemDataId == dataId && dataId != 0) || FindItem(); }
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
	float GetMaxDurability() const;   // 0 for what doesn't wear
	bool IsFull() const;
	bool IsBroken() const;
	bool IsLock() const { return lockRemainsDuration > 0.0f; }
	void Lock(float duration) { lockRemainsDuration = duration; }
	bool IsAmmoEmpty() const;
	bool IsAmmoFull() const;
	int GetNextLevelExp() const; // of a pet
	// 0 while it is broken, else 1.
	float GetEquipmentStatsRate() const;
	// What it protects from, and how much; what it deals in this character's hand. No element for other items.
	std::pair<DamageElement *, float> GetArmorAmount() const;
	std::pair<DamageElement *, MinMaxFloat> GetDamageAmount(ICharacterData &character) const;

	// What it adds to who wears it, at its level, and what the enhancers in its sockets add. Nothing for other items.
	const StatValues &GetIncreases() const;
	const StatValues &GetSocketsIncreases() const;

	void Update(float deltaTime) { lockRemainsDuration -= deltaTime; }
	bool ShouldRemove() const { return false; }

	// Id, lock, durability and experience travel to the owner only. Which fields follow depends on the kind of item, so
	// both sides must know the same items.
	// Without a flag the writer tells who gets it: the owner, unless a synced list sends it to others.
	void Serialize(NetWriter &writer) const;
	void Serialize(NetWriter &writer, bool isOwnerClient) const;
	// What the other side left out keeps its value.
	void Deserialize(NetReader &reader);

	// The same values; what a record knows of its definition does not count.
	bool operator==(const CharacterItem &other) const;

private:
	BaseItem *FindItem() const;
	const EquipmentValues *GetEquipmentValues() const;

	mutable std::shared_ptr<const EquipmentValues> equipmentValues;
};

// No record, the shared empty one, one whose item nobody knows or whose amount is 0.
inline bool IsEmptySlot(const CharacterItem *item)
{
	return !item || item->amount < 1 || !item->IsKnown();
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
