#pragma once

// Reserved ids and titles. Save files and texts contain them verbatim, so the spelling must not change.
namespace Talvaro::GameDataConst
{

inline constexpr const char *EQUIP_POSITION_RIGHT_HAND = "<RIGHT_HAND>";
inline constexpr const char *EQUIP_POSITION_LEFT_HAND = "<LEFT_HAND>";
inline constexpr const char *DEFAULT_DAMAGE_ID = "<DEFAULT_DAMAGE>";
inline constexpr const char *DEFAULT_DAMAGE_TITLE = "Physical";
inline constexpr const char *DEFAULT_WEAPON_ID = "<DEFAULT_WEAPON>";
inline constexpr const char *DEFAULT_WEAPON_TITLE = "Default Weapon";
inline constexpr const char *UNKNOW_ARMOR_TYPE_ID = "<UNKNOW_ARMOR>";
inline constexpr const char *UNKNOW_ARMOR_TYPE_TITLE = "Unknow Armor";
inline constexpr const char *UNKNOW_WEAPON_TYPE_ID = "<UNKNOW_WEAPON>";
inline constexpr const char *UNKNOW_WEAPON_TYPE_TITLE = "Unknow Weapon";

}
