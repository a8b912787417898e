#include "core/maps/MapInfo.h"

#include "character/records/IPlayerCharacterData.h"
#include "core/actors/Faction.h"
#include "core/actors/MonsterCharacter.h"
#include "core/contracts/ICharacterEntity.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void OverrideRespawnPoint::Describe(ClassInfo<OverrideRespawnPoint> &c)
{
	c.Fields<&OverrideRespawnPoint::forFaction, &OverrideRespawnPoint::respawnMapInfo,
			 &OverrideRespawnPoint::respawnPosition>();
}

void MapInfo::Describe(ClassInfo<MapInfo> &c)
{
	c.Base<BaseMapInfo>();
	c.Fields<&MapInfo::canReturnToSavePoint, &MapInfo::pvpMode, &MapInfo::overrideRespawnPointMode,
			 &MapInfo::overrideRespawnPoints>();
}

void MapInfo::GetRespawnPoint(IPlayerCharacterData &playerCharacterData, std::string &mapName, Vector3 &position) const
{
	BaseMapInfo::GetRespawnPoint(playerCharacterData, mapName, position);
	if (overrideRespawnPointMode != OverrideRespawnPointMode::Override)
		return;
	std::vector<const OverrideRespawnPoint *> points;
	for (const OverrideRespawnPoint &point : overrideRespawnPoints)
		if (point.respawnMapInfo &&
			(point.forFaction ? point.forFaction->DataId() : 0) == playerCharacterData.FactionId())
			points.push_back(&point);
	if (points.empty())
		return;
	const auto &chosen = *points[Application::Current().random.Range(0, static_cast<int>(points.size()))];
	mapName = chosen.respawnMapInfo->Id();
	position = chosen.respawnPosition;
}

namespace
{

bool IsSameGroup(int groupId, int otherGroupId)
{
	return groupId != 0 && groupId == otherGroupId;
}

}

bool MapInfo::IsPlayerAlly(IPlayerCharacterEntity &player, ICharacterEntity *target) const
{
	if (!target)
		return false;
	if (const auto *other = target->AsPlayer())
	{
		switch (pvpMode)
		{
		case PvpMode::GuildPvp:
			return IsSameGroup(other->GuildId(), player.GuildId());
		case PvpMode::FactionPvp:
			return IsSameGroup(other->FactionId(), player.FactionId());
		case PvpMode::Pvp:
			return IsSameGroup(other->PartyId(), player.PartyId());
		case PvpMode::None:
			return false;
		}
		return false;
	}
	const auto *monster = target->AsMonster();
	return monster && monster->IsSummoned() && monster->Summoner() && IsAlly(&player, monster->Summoner());
}

bool MapInfo::IsMonsterAlly(IMonsterCharacterEntity &monster, ICharacterEntity *target) const
{
	if (!target)
		return false;
	if (monster.IsSummoned())
		return target == monster.Summoner() || IsAlly(target, monster.Summoner());
	const auto *other = target->AsMonster();
	if (!other)
		return false;
	if (other->IsSummoned())
		return IsAlly(&monster, other->Summoner());
	return monster.GetMonsterCharacter() && other->GetMonsterCharacter() &&
		   monster.GetMonsterCharacter()->allyId == other->GetMonsterCharacter()->allyId;
}

bool MapInfo::IsPlayerEnemy(IPlayerCharacterEntity &player, ICharacterEntity *target) const
{
	const auto *monster = target ? target->AsMonster() : nullptr;
	if (!monster || monster->IsInWoori())
		return false;
	return !monster->Summoner() || monster->Summoner() != static_cast<ICharacterEntity *>(&player);
}

bool MapInfo::IsMonsterEnemy(IMonsterCharacterEntity &monster, ICharacterEntity *target) const
{
	if (!target)
		return false;
	if (monster.IsSummoned())
		return target != monster.Summoner() && IsEnemy(target, monster.Summoner());
	return target->AsPlayer() != nullptr;
}

bool MapInfo::IsTowerEnemy(IMonsterCharacterEntity &tower, IMonsterCharacterEntity *target) const
{
	return target && !target->IsSummoned();
}

}
