#pragma once

#include <cstdint>

namespace Talvaro
{

enum class ItemType : std::uint8_t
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
	Skill = 10,
};

// Each enumerator's name is a localization key.
enum class UIItemTypeKeys : std::uint8_t
{
	UI_ITEM_TYPE_JUNK = 0,
	UI_ITEM_TYPE_SHIELD = 1,
	UI_ITEM_TYPE_POTION = 2,
	UI_ITEM_TYPE_AMMO = 3,
	UI_ITEM_TYPE_BUILDING = 4,
	UI_ITEM_TYPE_PET = 5,
	UI_ITEM_TYPE_SOCKET_ENHANCER = 6,
	UI_ITEM_TYPE_MOUNT = 7,
	UI_ITEM_TYPE_SKILL = 8,
};

// Which hands a weapon occupies.
enum class WeaponItemEquipType : std::uint8_t
{
	OneHand = 0,
	OneHandCanDual = 1,
	TwoHand = 2,
};

enum class FireType : std::uint8_t
{
	SingleFire = 0,
	Automatic = 1,
};

}
