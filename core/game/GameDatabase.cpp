#include "core/game/GameDatabase.h"

#include "core/actors/Faction.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemTables.h"
#include "core/maps/BaseMapInfo.h"
#include "core/rules/Attribute.h"
#include "core/skills/GuildSkill.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void GameDatabase::Describe(ClassInfo<GameDatabase> &c)
{
	c.Base<BaseGameDatabase>();
	c.Fields<&GameDatabase::attributes, &GameDatabase::itemTables, &GameDatabase::items, &GameDatabase::guildSkills,
			 &GameDatabase::playerCharacterEntities, &GameDatabase::monsterCharacterEntities,
			 &GameDatabase::vehicleEntities, &GameDatabase::mapInfos, &GameDatabase::factions>();
}

void GameDatabase::LoadData(GameInstance &gameInstance)
{
	GameInstance::AddAttributes(attributes);
	for (const ItemListTable *table : itemTables)
		if (table)
			GameInstance::AddItems(table->tableItems);
	GameInstance::AddItems(items);
	GameInstance::AddGuildSkills(guildSkills);
	GameInstance::AddCharacterEntities({playerCharacterEntities.begin(), playerCharacterEntities.end()});
	GameInstance::AddCharacterEntities({monsterCharacterEntities.begin(), monsterCharacterEntities.end()});
	GameInstance::AddVehicleEntities(vehicleEntities);
	GameInstance::AddMapInfos(mapInfos);
	GameInstance::AddFactions(factions);
	gameInstance.LoadedGameData();
}

}
