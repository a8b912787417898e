/*
 * Gives an item as one of its kind interfaces, but only if ItemExtension agrees that the item is
 * of that kind. ItemAs picks the IsOfKind specialization for the wanted interface, and on success
 * lets the item's runtime type do the cast.
 */
#pragma once

#include "core/BaseItem.h"
#include "core/ItemExtension.h"

namespace Talvaro
{

namespace Detail
{

// Deleted, so that asking for an interface without a specialization below fails to compile. A new
// kind needs its own specialization here.
template <class T> bool IsOfKind(const IItem &item) = delete;
template <> inline bool IsOfKind<IUsableItem>(const IItem &item)
{
	return ItemExtension::IsUsable(item);
}
template <> inline bool IsOfKind<IEquipmentItem>(const IItem &item)
{
	return ItemExtension::IsEquipment(item);
}
template <> inline bool IsOfKind<IDefendEquipmentItem>(const IItem &item)
{
	return ItemExtension::IsDefendEquipment(item);
}
template <> inline bool IsOfKind<IArmorItem>(const IItem &item)
{
	return ItemExtension::IsArmor(item);
}
template <> inline bool IsOfKind<IWeaponItem>(const IItem &item)
{
	return ItemExtension::IsWeapon(item);
}
template <> inline bool IsOfKind<IShieldItem>(const IItem &item)
{
	return ItemExtension::IsShield(item);
}
template <> inline bool IsOfKind<IPotionItem>(const IItem &item)
{
	return ItemExtension::IsPotion(item);
}
template <> inline bool IsOfKind<IAmmoItem>(const IItem &item)
{
	return ItemExtension::IsAmmo(item);
}
template <> inline bool IsOfKind<IBuildingItem>(const IItem &item)
{
	return ItemExtension::IsBuilding(item);
}
template <> inline bool IsOfKind<IPetItem>(const IItem &item)
{
	return ItemExtension::IsPet(item);
}
template <> inline bool IsOfKind<ISocketEnhancerItem>(const IItem &item)
{
	return ItemExtension::IsSocketEnhancer(item);
}
template <> inline bool IsOfKind<IMountItem>(const IItem &item)
{
	return ItemExtension::IsMount(item);
}
template <> inline bool IsOfKind<ISkillItem>(const IItem &item)
{
	return ItemExtension::IsSkill(item);
}

}

// The item as what its type says it is, or none. A class may have more properties than its type lets it use.
template <class T> T *ItemAs(BaseItem *item)
{
	// The null test comes first because IsOfKind takes a reference. A class that implements
	// IWeaponItem but isn't a weapon by its type gives null here.
	return item && Detail::IsOfKind<T>(*item) ? item->Type().Cast<T>(item) : nullptr;
}

}
