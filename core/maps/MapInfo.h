#pragma once

#include <optional>

#include "core/maps/BaseMapInfo.h"

namespace Talvaro
{

class Faction;

// Which players count as allies. Players never hurt each other.
enum class PvpMode
{
	None = 0,
	Pvp = 1,        // those of one party
	FactionPvp = 2, // of one faction
	GuildPvp = 3,   // of one guild
};

enum class OverrideRespawnPointMode
{
	None = 0,
	Override = 1,
};

struct OverrideRespawnPoint
{
	Faction *forFaction = nullptr; // none: for characters without one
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
