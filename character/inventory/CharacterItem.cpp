/*
 * Creates, copies, inspects and serializes item stacks. A record holds a data id, and the typed
 * getters resolve it to a definition and cast that to the wanted interface; most other methods
 * branch on whether the result is null. Stat values are costly enough to be cached in the record,
 * and for equipment without sockets they are shared between records through a service of the
 * application. One template, Fields, defines the network layout for both directions.
 */
#include "character/inventory/CharacterItem.h"

#include <map>

#include "character/records/RecordSerialization.h"
#include "character/stats/StatValues.h"
#include "core/game/GameInstance.h"
#include "core/game/SocialSystemSetting.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemAs.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/util/GenericUtils.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

// Thousands of characters wear the same items without sockets. A service of the peer.
struct PlainEquipmentValues
{
	// An entry is made when the first item of that definition and level asks for it, and later
	// ones share it.
	std::map<std::pair<const BaseItem *, std::int16_t>, std::shared_ptr<const EquipmentValues>> byItemAndLevel;
};

// The item must be equipment, since its definition is dereferenced without a check.
std::shared_ptr<const EquipmentValues> MakeEquipmentValues(const CharacterItem &item)
{
	// Data id, level and sockets are stored with the result so that GetEquipmentValues can tell
	// later whether it still fits the record.
	auto values = std::make_shared<EquipmentValues>(EquipmentValues{
		item.dataId, item.level, item.sockets, StatValues(*item.GetEquipmentItem(), item.level), {}, {}});
	// Computed at rate 1 because the result may be shared by broken and intact items.
	// GetArmorAmount applies the rate of the single item.
	if (const IDefendEquipmentItem *armor = item.GetDefendItem())
		values->armor = ItemExtension::GetArmorAmount(armor, item.level, 1.0f);
	// Ids that do not resolve to an enhancer add nothing.
	for (const std::int32_t socket : item.sockets)
		if (const auto *enhancer = ItemAs<ISocketEnhancerItem>(GameInstance::Items().Find(socket)))
			values->fromSockets.Add(enhancer->SocketEnhanceEffect());
	return values;
}

template <class Stream, MaybeConst<CharacterItem> Record>
void Fields(Stream &stream, Record &record, bool isOwnerClient)
{
	// The flag goes first because it decides which fields follow. On reading, the value from the
	// stream takes the place of the argument.
	stream.Value(isOwnerClient);
	if (isOwnerClient)
		stream.Value(record.id);
	stream.Packed(record.dataId);
	stream.Packed(record.level);
	stream.Packed(record.amount);
	stream.Value(record.equipSlotIndex);
	if (isOwnerClient)
		stream.Value(record.lockRemainsDuration);
	// On reading, this looks up the data id that was read above, so the id must come before any
	// field that depends on the item type.
	if (record.GetEquipmentItem())
	{
		if (isOwnerClient)
		{
			stream.Value(record.durability);
			stream.Packed(record.exp);
		}
		if (record.GetWeaponItem())
			stream.Packed(record.ammo);
		PackedList<std::uint8_t>(stream, record.sockets);
	}
	if (isOwnerClient && record.GetPetItem())
		stream.Packed(record.exp);
}

}

const Shared<CharacterItem> &CharacterItem::Empty()
{
	static const auto empty = std::make_shared<CharacterItem>();
	return empty;
}

Shared<CharacterItem> CharacterItem::Create(std::int32_t dataId, std::int16_t level, std::int16_t amount)
{
	auto created = std::make_shared<CharacterItem>();
	created->id = GenericUtils::GetUniqueId();
	created->dataId = dataId;
	created->level = level;
	created->amount = amount;
	// An unknown data id is not refused: the record is still made, with its durability and lock
	// left at 0.
	if (const IEquipmentItem *equipment = created->GetEquipmentItem())
	{
		created->durability = equipment->MaxDurability();
		created->lockRemainsDuration = equipment->LockDuration();
	}
	return created;
}

Shared<CharacterItem> CharacterItem::Create(const BaseItem &item, std::int16_t level, std::int16_t amount)
{
	return Create(item.DataId(), level, amount);
}

Shared<CharacterItem> CharacterItem::CreateEmptySlot()
{
	// Each call makes a separate record with its own id, unlike the Empty sentinel, so one slot
	// can be filled without changing others. The amount of 0 makes IsEmptySlot true.
	return Create(0, 1, 0);
}

Shared<CharacterItem> CharacterItem::Clone() const
{
	return std::make_shared<CharacterItem>(*this);
}

Shared<CharacterItem> CharacterItem::CloneWithNewId() const
{
	auto created = Clone();
	created->id = GenericUtils::GetUniqueId();
	return created;
}

BaseItem *CharacterItem::FindItem() const
{
	item = dataId == 0 ? nullptr : GameInstance::Items().Find(dataId);
	// Storing 0 after a failed lookup makes GetItem search again for a nonzero id. It also keeps
	// the cached pointer null whenever the cached id is 0, which GetItem relies on for empty
	// slots.
	itemDataId = item ? dataId : 0;
	return item;
}

IUsableItem *CharacterItem::GetUsableItem() const
{
	return ItemAs<IUsableItem>(GetItem());
}
IEquipmentItem *CharacterItem::GetEquipmentItem() const
{
	return ItemAs<IEquipmentItem>(GetItem());
}
IDefendEquipmentItem *CharacterItem::GetDefendItem() const
{
	return ItemAs<IDefendEquipmentItem>(GetItem());
}
IArmorItem *CharacterItem::GetArmorItem() const
{
	return ItemAs<IArmorItem>(GetItem());
}
IWeaponItem *CharacterItem::GetWeaponItem() const
{
	return ItemAs<IWeaponItem>(GetItem());
}
IShieldItem *CharacterItem::GetShieldItem() const
{
	return ItemAs<IShieldItem>(GetItem());
}
IPotionItem *CharacterItem::GetPotionItem() const
{
	return ItemAs<IPotionItem>(GetItem());
}
IAmmoItem *CharacterItem::GetAmmoItem() const
{
	return ItemAs<IAmmoItem>(GetItem());
}
IBuildingItem *CharacterItem::GetBuildingItem() const
{
	return ItemAs<IBuildingItem>(GetItem());
}
IPetItem *CharacterItem::GetPetItem() const
{
	return ItemAs<IPetItem>(GetItem());
}
ISocketEnhancerItem *CharacterItem::GetSocketEnhancerItem() const
{
	return ItemAs<ISocketEnhancerItem>(GetItem());
}
IMountItem *CharacterItem::GetMountItem() const
{
	return ItemAs<IMountItem>(GetItem());
}
ISkillItem *CharacterItem::GetSkillItem() const
{
	return ItemAs<ISkillItem>(GetItem());
}

std::int16_t CharacterItem::GetMaxStack() const
{
	const BaseItem *definition = GetItem();
	return definition ? definition->MaxStack() : 0;
}

float CharacterItem::GetMaxDurability() const
{
	const IEquipmentItem *equipment = GetEquipmentItem();
	return equipment ? equipment->MaxDurability() : 0.0f;
}

bool CharacterItem::IsFull() const
{
	return amount == GetMaxStack();
}

bool CharacterItem::IsBroken() const
{
	// An item without durability has a maximum of 0 and so never counts as broken, although its
	// durability is 0 too.
	return GetMaxDurability() > 0.0f && durability <= 0.0f;
}

bool CharacterItem::IsAmmoEmpty() const
{
	const IWeaponItem *weapon = GetWeaponItem();
	return weapon && weapon->AmmoCapacity() > 0 && ammo == 0;
}

bool CharacterItem::IsAmmoFull() const
{
	const IWeaponItem *weapon = GetWeaponItem();
	// What takes no ammo counts as full here and as not empty in IsAmmoEmpty, so neither check
	// calls for loading it.
	return !weapon || weapon->AmmoCapacity() <= 0 || ammo >= weapon->AmmoCapacity();
}

int CharacterItem::GetNextLevelExp() const
{
	return GetPetItem() ? SocialSystemSetting::GetNextLevelExp(GameInstance::Singleton()->ExpTree(), level) : 0;
}

float CharacterItem::GetEquipmentStatsRate() const
{
	return GameInstance::Singleton()->GameplayRule()->GetEquipmentStatsRate(*this);
}

std::pair<DamageElement *, float> CharacterItem::GetArmorAmount() const
{
	const EquipmentValues *values = GetEquipmentValues();
	if (!values || !values->armor)
		return {};
	// The rate is applied at each call, so a change in durability needs no new cached values:
	// armor of 40 gives 40 at rate 1 and 0 at rate 0.
	return {values->armor->first, values->armor->second * GetEquipmentStatsRate()};
}

std::pair<DamageElement *, MinMaxFloat> CharacterItem::GetDamageAmount(ICharacterData &character) const
{
	const IWeaponItem *weapon = GetWeaponItem();
	return weapon ? ItemExtension::GetDamageAmount(weapon, level, GetEquipmentStatsRate(), &character)
				  : std::pair<DamageElement *, MinMaxFloat>{};
}

const EquipmentValues *CharacterItem::GetEquipmentValues() const
{
	// The fields are public and change without notice, so the cache is checked by comparing
	// values. Refining from level 3 to 4 fails the level test and leads to new values.
	if (equipmentValues && equipmentValues->dataId == dataId && equipmentValues->level == level &&
		equipmentValues->sockets == sockets)
		return equipmentValues.get();
	if (!GetEquipmentItem())
		return nullptr;
	if (sockets.empty())
	{
		// The index operator inserts a null pointer for a new key, and the reference lets the
		// lines below fill that entry in place.
		auto &shared = Application::Current().Get<PlainEquipmentValues>().byItemAndLevel[{GetItem(), level}];
		if (!shared)
			shared = MakeEquipmentValues(*this);
		equipmentValues = shared;
	}
	else
		equipmentValues = MakeEquipmentValues(*this);
	// The record keeps the values alive. A later call after a change of data id, level or sockets
	// may release them, so callers should not hold on to the pointer.
	return equipmentValues.get();
}

void CharacterItem::Serialize(NetWriter &writer) const
{
	Serialize(writer, writer.IsForOwner());
}

void CharacterItem::Serialize(NetWriter &writer, bool isOwnerClient) const
{
	Fields(writer, *this, isOwnerClient);
}

void CharacterItem::Deserialize(NetReader &reader)
{
	// The false is only a starting value, which Fields overwrites with the sender's flag.
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record, false); });
}

bool CharacterItem::operator==(const CharacterItem &other) const
{
	// The id takes part, so a stack and its CloneWithNewId copy differ. The lock time is compared
	// exactly, so a running countdown also makes two copies unequal.
	return id == other.id && dataId == other.dataId && level == other.level && amount == other.amount &&
		   equipSlotIndex == other.equipSlotIndex && durability == other.durability && exp == other.exp &&
		   lockRemainsDuration == other.lockRemainsDuration && ammo == other.ammo && sockets == other.sockets;
}

}
