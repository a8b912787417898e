#pragma once

#include "core/items/BaseItem.h"
#include "core/items/ItemExtension.h"

namespace Talvaro
{

namespace Detail
{

using KindTest = bool (*)(const IItem &);
template <class T> constexpr KindTest IsOfKind = nullptr;
template <> inline constexpr KindTest IsOfKind<IUsableItem> = ItemExtension::IsUsable;
template <> inline constexpr KindTest IsOfKind<IEquipmentItem> = ItemExtension::IsEquipment;
template <> inline constexpr KindTest IsOfKind<IDefendEquipmentItem> = ItemExtension::IsDefendEquipment;
template <> inline constexpr KindTest IsOfKind<IArmorItem> = ItemExtension::IsArmor;
template <> inline constexpr KindTest IsOfKind<IWeaponItem> = ItemExtension::IsWeapon;
template <> inline constexpr KindTest IsOfKind<IShieldItem> = ItemExtension::IsShield;
template <> inline constexpr KindTest IsOfKind<IPotionItem> = ItemExtension::IsPotion;
template <> inline constexpr KindTest IsOfKind<IAmmoItem> = ItemExtension::IsAmmo;
template <> inline constexpr KindTest IsOfKind<IBuildingItem> = ItemExtension::IsBuilding;
template <> inline constexpr KindTest IsOfKind<IPetItem> = ItemExtension::IsPet;
template <> inline constexpr KindTest IsOfKind<ISocketEnhancerItem> = ItemExtension::IsSocketEnhancer;
template <> inline constexpr KindTest IsOfKind<IMountItem> = ItemExtension::IsMount;
template <> inline constexpr KindTest IsOfKind<ISkillItem> = ItemExtension::IsSkill;

}

// The item as what its type says it is, or none. A class may have more properties than its type lets it use.
template <class T> T *ItemAs(BaseItem *item)
{
	static_assert(Detail::IsOfKind<T> != nullptr);
	return item && Detail::IsOfKind<T>(*item) ? item->Type().Cast<T>(item) : nullptr;
}

}
