#include "core/items/EquipmentSet.h"

#include "core/game/GameDataMigration.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void EquipmentSet::Describe(ClassInfo<EquipmentSet> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&EquipmentSet::effects>();
}

bool EquipmentSet::Validate()
{
	bool hasChanged = false;
	for (EquipmentBonus &effect : effects)
		hasChanged |= GameDataMigration::MigrateArmor(effect.stats, effect.armors);
	return hasChanged;
}

void EquipmentSet::PrepareRelatesData()
{
	for (const EquipmentBonus &effect : effects)
	{
		GameInstance::AddDamageElements(effect.damages);
		GameInstance::AddSkills(effect.skills);
	}
}

}
