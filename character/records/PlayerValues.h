#pragma once

#include <string_view>

#include "character/records/PlayerCharacterData.h"

namespace Talvaro
{

// What the server database has of a value, in its table `characters`.
enum class PlayerColumn
{
	None,
	Saved,  // written by every save
	Loaded, // read with the character, but written by other statements
};

// A plain value of a player's character: `record.*value.field`, `(character.*value.get)()`.
template <class Field, class Getter, class Setter> struct PlayerValue
{
	constexpr PlayerValue(std::string_view name, Field field, Getter get, Setter set,
						  PlayerColumn column = PlayerColumn::Saved, bool isSent = true)
		: name(name), field(field), get(get), set(set), column(column), isSent(isSent)
	{
	}

	std::string_view name; // of the column; a position has three, which add X, Y and Z
	Field field;           // of PlayerCharacterData
	Getter get;            // of IPlayerCharacterData, like the setter
	Setter set;
	PlayerColumn column;
	bool isSent; // with the whole character, by SerializeCharacterData
};

// The table of a player's values: everything but the lists. Whatever copies, sends or stores a character calls this, so
// a value cannot be forgotten in one of these places. docs/database.md tells how to add one.
//
// The order is that of the wire form and of the columns. Save files have their own (session/saves/SaveRecords.h).
template <class Visit> void ForEachPlayerValue(Visit visit)
{
	using Record = PlayerCharacterData;
	using Data = IPlayerCharacterData;
	using enum PlayerColumn;
	visit(PlayerValue("id", &Record::id, &Data::Id, &Data::SetId, Loaded));
	visit(PlayerValue("dataId", &Record::dataId, &Data::DataId, &Data::SetDataId));
	visit(PlayerValue("entityId", &Record::entityId, &Data::EntityId, &Data::SetEntityId));
	visit(PlayerValue("factionId", &Record::factionId, &Data::FactionId, &Data::SetFactionId));
	visit(PlayerValue("characterName", &Record::characterName, &Data::CharacterName, &Data::SetCharacterName));
	visit(PlayerValue("level", &Record::level, &Data::Level, &Data::SetLevel));
	visit(PlayerValue("exp", &Record::exp, &Data::Exp, &Data::SetExp));
	visit(PlayerValue("currentHp", &Record::currentHp, &Data::CurrentHp, &Data::SetCurrentHp));
	visit(PlayerValue("currentMp", &Record::currentMp, &Data::CurrentMp, &Data::SetCurrentMp));
	visit(PlayerValue("currentPirodo", &Record::currentPirodo, &Data::CurrentPirodo, &Data::SetCurrentPirodo));
	visit(PlayerValue("currentFood", &Record::currentFood, &Data::CurrentFood, &Data::SetCurrentFood));
	visit(PlayerValue("currentWater", &Record::currentWater, &Data::CurrentWater, &Data::SetCurrentWater));
	// Sent after the lists, with the weapon sets.
	visit(PlayerValue("equipWeaponSet", &Record::equipWeaponSet, &Data::EquipWeaponSet, &Data::SetEquipWeaponSet, Saved,
					  false));
	visit(PlayerValue("statPoint", &Record::statPoint, &Data::StatPoint, &Data::SetStatPoint));
	visit(PlayerValue("skillPoint", &Record::skillPoint, &Data::SkillPoint, &Data::SetSkillPoint));
	visit(PlayerValue("gold", &Record::gold, &Data::Gold, &Data::SetGold));
	// These belong to the account.
	visit(PlayerValue("userGold", &Record::userGold, &Data::UserGold, &Data::SetUserGold, None));
	visit(PlayerValue("userCash", &Record::userCash, &Data::UserCash, &Data::SetUserCash, None));
	// These belong to the party and the guild.
	visit(PlayerValue("partyId", &Record::partyId, &Data::PartyId, &Data::SetPartyId, Loaded, false));
	visit(PlayerValue("guildId", &Record::guildId, &Data::GuildId, &Data::SetGuildId, Loaded, false));
	visit(PlayerValue("guildRole", &Record::guildRole, &Data::GuildRole, &Data::SetGuildRole, Loaded, false));
	visit(PlayerValue("sharedGuildExp", &Record::sharedGuildExp, &Data::SharedGuildExp, &Data::SetSharedGuildExp,
					  Loaded, false));
	visit(PlayerValue("currentMapName", &Record::currentMapName, &Data::CurrentMapName, &Data::SetCurrentMapName));
	visit(PlayerValue("currentPosition", &Record::currentPosition, &Data::CurrentPosition, &Data::SetCurrentPosition));
	visit(PlayerValue("respawnMapName", &Record::respawnMapName, &Data::RespawnMapName, &Data::SetRespawnMapName));
	visit(PlayerValue("respawnPosition", &Record::respawnPosition, &Data::RespawnPosition, &Data::SetRespawnPosition));
	visit(PlayerValue("mountDataId", &Record::mountDataId, &Data::MountDataId, &Data::SetMountDataId));
	// The time of the last save, which the database keeps as `updateAt`.
	visit(PlayerValue("lastUpdate", &Record::lastUpdate, &Data::LastUpdate, &Data::SetLastUpdate, None));
}

}
