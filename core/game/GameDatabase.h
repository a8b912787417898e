#pragma once

#include <vector>

#include "core/game/BaseGameDatabase.h"

namespace Talvaro
{

class Attribute;
class BaseItem;
class BaseMapInfo;
class Faction;
class GuildSkill;
class IMonsterCharacterEntity;
class IPlayerCharacterEntity;
class IVehicleEntity;
class ItemListTable;

// Registers the listed assets and, transitively, their dependencies.
class GameDatabase : public BaseGameDatabase
{
public:
	static void Describe(ClassInfo<GameDatabase> &c);

	std::vector<Attribute *> attributes;
	std::vector<ItemListTable *> itemTables;
	std::vector<BaseItem *> items;
	std::vector<GuildSkill *> guildSkills;
	std::vector<Ref<IPlayerCharacterEntity>> playerCharacterEntities;   // templates
	std::vector<Ref<IMonsterCharacterEntity>> monsterCharacterEntities; // templates
	std::vector<Ref<IVehicleEntity>> vehicleEntities;                   // templates
	std::vector<BaseMapInfo *> mapInfos;
	std::vector<Faction *> factions;

	void LoadData(GameInstance &gameInstance) override;
};

}
