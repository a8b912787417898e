#include "core/game/NewCharacterSetting.h"

#include "core/items/ItemTables.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void NewCharacterSetting::Describe(ClassInfo<NewCharacterSetting> &c)
{
	c.Base<Asset>();
	c.Field("startGold", &NewCharacterSetting::startGold);
	c.Field("singleItemTables", &NewCharacterSetting::singleItemTables);
	c.Field("ammosTables", &NewCharacterSetting::ammosTables);
	c.Field("junk_Food_Skill_BuildingsTables", &NewCharacterSetting::junk_Food_Skill_BuildingsTables);
	c.Field("skillItemTables", &NewCharacterSetting::skillItemTables);
	c.Field("etcItemTables", &NewCharacterSetting::etcItemTables);
	c.Field("startItems", &NewCharacterSetting::startItems);
}

}
