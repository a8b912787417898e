#pragma once

#include <optional>

#include "core/maps/BaseMapInfo.h"

namespace Talvaro
{

class Faction;

// Decides which players are allies. Players are never each other's enemies.
enum class PvpMode
{
	None = 0,
	Pvp = 1,        // same party
	FactionPvp = 2, // same faction
	GuildPvp = 3,   // same guild
};

enum class OverrideRespawnPointMode
{
	None = 0,
	Override = 1,
};

struct OverrideRespawnPoint
{
	Faction *forFaction = nullptr; // null: characters without a faction
	BaseMapInfo *respawnMapInfo = nullptr;
	Vector3 respawnPosition = Zero;
	static void Describe(ClassInfo<OverrideRespawnPoint> &c);
};

class MapInfo : public BaseMapInfo
{
public:
	static void Describe(ClassInfo<MapInfo> &c);

	bool canReturnToSavePoint = false;
	PvpMode pvpMode = PvpMode::None;
	OverrideRespawnPointMode overrideRespawnPointMode = OverrideRespawnPointMode::None;
	std::vector<OverrideRespawnPoint> overrideRespawnPoints;

	void GetRespawnPoint(IPlayerCharacterData &playerCharacterData, std::string &mapName,
						 Vector3 &position) const override;

protected:
	bool IsPlayerAlly(IPlayerCharacterEntity &player, ICharacterEntity *target) const override;
	bool IsMonsterAlly(IMonsterCharacterEntity &monster, ICharacterEntity *target) const override;
	bool IsPlayerEnemy(IPlayerCharacterEntity &player, ICharacterEntity *target) const override;
	bool IsMonsterEnemy(IMonsterCharacterEntity &monster, ICharacterEntity *target) const override;
	bool IsTowerEnemy(IMonsterCharacterEntity &tower, IMonsterCharacterEntity *target) const override;
};

}
