#include "core/game/NewCharacterSetting.h"

#include "core/items/ItemTables.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void NewCharacterSetting::Describe(ClassInfo<NewCharacterSetting> &c)
{
	c.Base<Asset>();
	c.Fields<&NewCharacterSetting::startGold, &NewCharacterSetting::singleItemTables, &NewCharacterSetting::ammosTables,
			 &NewCharacterSetting::junk_Food_Skill_BuildingsTables, &NewCharacterSetting::skillItemTables,
			 &NewCharacterSetting::etcItemTables, &NewCharacterSetting::startItems>();
}

}
