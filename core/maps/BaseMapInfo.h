#pragma once

#include <string>

#include "core/game/BaseGameData.h"
#include "core/scene/SceneReference.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

class ICharacterEntity;
class IMonsterCharacterEntity;
class IPlayerCharacterData;
class IPlayerCharacterEntity;

// A playable map: its scene and its ally and enemy rules. Relations are evaluated from the first character's point of
// view and need not be symmetric.
class BaseMapInfo : public BaseGameData
{
public:
	static void Describe(ClassInfo<BaseMapInfo> &c);

	SceneReference scene;
	Vector3 startPosition = Zero;
	float deadY = -100.0f; // kill plane height

	const SceneReference &Scene() const { return scene; }
	Vector3 StartPosition() const { return startPosition; }
	float DeadY() const { return deadY; }

	// Where a dead player respawns.
	virtual void GetRespawnPoint(IPlayerCharacterData &playerCharacterData, std::string &mapName,
								 Vector3 &position) const;

	bool IsAlly(ICharacterEntity *characterA, ICharacterEntity *characterB) const;
	bool IsEnemy(ICharacterEntity *characterA, ICharacterEntity *characterB) const;

protected:
	virtual bool IsPlayerAlly(IPlayerCharacterEntity &player, ICharacterEntity *target) const = 0;
	virtual bool IsMonsterAlly(IMonsterCharacterEntity &monster, ICharacterEntity *target) const = 0;
	virtual bool IsPlayerEnemy(IPlayerCharacterEntity &player, ICharacterEntity *target) const = 0;
	virtual bool IsMonsterEnemy(IMonsterCharacterEntity &monster, ICharacterEntity *target) const = 0;
	virtual bool IsTowerEnemy(IMonsterCharacterEntity &tower, IMonsterCharacterEntity *target) const = 0;
};

namespace MapInfoExtension
{
bool IsSceneSet(const BaseMapInfo *mapInfo);
std::string GetSceneName(const BaseMapInfo *mapInfo); // empty without a scene
}

}
