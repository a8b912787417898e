#pragma once

#include "core/items/BaseItem.h"
#include "core/items/ItemExtension.h"

namespace Talvaro
{

namespace Detail
{

using ItemTypePredicate = bool (*)(const IItem &);
template <class T> constexpr ItemTypePredicate MatchesItemType = nullptr;
template <> inline constexpr ItemTypePredicate MatchesItemType<IUsableItem> = ItemExtension::IsUsable;
template <> inline constexpr ItemTypePredicate MatchesItemType<IEquipmentItem> = ItemExtension::IsEquipment;
template <> inline constexpr ItemTypePredicate MatchesItemType<IDefendEquipmentItem> = ItemExtension::IsDefendEquipment;
template <> inline constexpr ItemTypePredicate MatchesItemType<IArmorItem> = ItemExtension::IsArmor;
template <> inline constexpr ItemTypePredicate MatchesItemType<IWeaponItem> = ItemExtension::IsWeapon;
template <> inline constexpr ItemTypePredicate MatchesItemType<IShieldItem> = ItemExtension::IsShield;
template <> inline constexpr ItemTypePredicate MatchesItemType<IPotionItem> = ItemExtension::IsPotion;
template <> inline constexpr ItemTypePredicate MatchesItemType<IAmmoItem> = ItemExtension::IsAmmo;
template <> inline constexpr ItemTypePredicate MatchesItemType<IBuildingItem> = ItemExtension::IsBuilding;
template <> inline constexpr ItemTypePredicate MatchesItemType<IPetItem> = ItemExtension::IsPet;
template <> inline constexpr ItemTypePredicate MatchesItemType<ISocketEnhancerItem> = ItemExtension::IsSocketEnhancer;
template <> inline constexpr ItemTypePredicate MatchesItemType<IMountItem> = ItemExtension::IsMount;
template <> inline constexpr ItemTypePredicate MatchesItemType<ISkillItem> = ItemExtension::IsSkill;

}

// Casts to an item interface, or returns null if the item's ItemType doesn't match. Unlike dynamic_cast it rejects
// interfaces that the class implements but its ItemType doesn't use.
template <class T> T *ItemAs(BaseItem *item)
{
	static_assert(Detail::MatchesItemType<T> != nullptr);
	return item && Detail::MatchesItemType<T>(*item) ? item->Type().Cast<T>(item) : nullptr;
}

}
