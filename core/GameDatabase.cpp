/*
 * Registers the lists that content has assigned to this database with GameInstance, then reports
 * that loading is done. Only what these lists name is added here, in contrast to
 * ResourcesFolderGameDatabase, which takes everything the content holds.
 */
#include "core/GameDatabase.h"

#include "core/Attribute.h"
#include "core/BaseItem.h"
#include "core/BaseMapInfo.h"
#include "core/EntityTemplates.h"
#include "core/Faction.h"
#include "core/GameInstance.h"
#include "core/GuildSkill.h"
#include "core/ICharacterEntity.h"
#include "core/ItemTables.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void GameDatabase::Describe(ClassInfo<GameDatabase> &c)
{
	c.Base<BaseGameDatabase>();
	c.Field("attributes", &GameDatabase::attributes);
	c.Field("itemTables", &GameDatabase::itemTables);
	c.Field("items", &GameDatabase::items);
	c.Field("guildSkills", &GameDatabase::guildSkills);
	c.Field("playerCharacterEntities", &GameDatabase::playerCharacterEntities);
	c.Field("monsterCharacterEntities", &GameDatabase::monsterCharacterEntities);
	c.Field("vehicleEntities", &GameDatabase::vehicleEntities);
	c.Field("mapInfos", &GameDatabase::mapInfos);
	c.Field("factions", &GameDatabase::factions);
}

void GameDatabase::LoadData(GameInstance &gameInstance)
{
	GameInstance::AddAttributes(attributes);
	// A table slot may be null and is then skipped. Tables go in before the database's own items.
	for (const ItemListTable *table : itemTables)
		if (table)
			GameInstance::AddItems(table->tableItems);
	GameInstance::AddItems(items);
	GameInstance::AddGuildSkills(guildSkills);
	// The braces build a temporary list from the iterator range, converting each element to the
	// type that AddCharacterEntities takes.
	GameInstance::AddCharacterEntities({playerCharacterEntities.begin(), playerCharacterEntities.end()});
	GameInstance::AddCharacterEntities({monsterCharacterEntities.begin(), monsterCharacterEntities.end()});
	GameInstance::AddVehicleEntities(vehicleEntities);
	GameInstance::AddMapInfos(mapInfos);
	GameInstance::AddFactions(factions);
	// Stays last, because it announces that the data above is registered.
	gameInstance.LoadedGameData();
}

}
