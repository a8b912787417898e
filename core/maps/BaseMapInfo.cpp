#include "core/maps/BaseMapInfo.h"

#include "character/records/IPlayerCharacterData.h"
#include "core/contracts/ICharacterEntity.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseMapInfo::Describe(ClassInfo<BaseMapInfo> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&BaseMapInfo::scene, &BaseMapInfo::startPosition, &BaseMapInfo::deadY>();
}

void BaseMapInfo::GetRespawnPoint(IPlayerCharacterData &playerCharacterData, std::string &mapName,
								  Vector3 &position) const
{
	mapName = playerCharacterData.RespawnMapName();
	position = playerCharacterData.RespawnPosition();
}

bool BaseMapInfo::IsAlly(ICharacterEntity *characterA, ICharacterEntity *characterB) const
{
	if (!characterA)
		return false;
	if (characterA == characterB)
		return true;
	if (auto *player = characterA->AsPlayer())
		return IsPlayerAlly(*player, characterB);
	if (auto *monster = characterA->AsMonster())
		return IsMonsterAlly(*monster, characterB);
	return false;
}

bool BaseMapInfo::IsEnemy(ICharacterEntity *characterA, ICharacterEntity *characterB) const
{
	if (!characterA || characterA == characterB)
		return false;
	if (auto *player = characterA->AsPlayer())
		return IsPlayerEnemy(*player, characterB);
	auto *monster = characterA->AsMonster();
	if (!monster || monster->IsInWoori())
		return false;
	if (monster->IsTower())
		return IsTowerEnemy(*monster, characterB ? characterB->AsMonster() : nullptr);
	return IsMonsterEnemy(*monster, characterB);
}

bool MapInfoExtension::IsSceneSet(const BaseMapInfo *mapInfo)
{
	return mapInfo && mapInfo->scene.IsSet();
}

std::string MapInfoExtension::GetSceneName(const BaseMapInfo *mapInfo)
{
	return IsSceneSet(mapInfo) ? mapInfo->scene.sceneName : std::string();
}

}
