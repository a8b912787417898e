/*
 * Lets a character mount the vehicle that the item names, and registers that vehicle's template
 * with the game instance.
 */
#include "core/MountItem.h"

#include "character/CharacterItem.h"
#include "core/EntityTemplates.h"
#include "core/GameInstance.h"
#include "core/ICharacterEntity.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void MountItem::Describe(ClassInfo<MountItem> &c)
{
	c.Base<BaseItem>();
	c.Field("mountEntity", &MountItem::mountEntity);
}

void MountItem::UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem)
{
	// An item at level 0 or below does nothing, and the caller isn't told.
	if (character.CanUseItem() && characterItem.level > 0)
		character.Mount(mountEntity);
}

void MountItem::PrepareRelatesData()
{
	GameInstance::AddVehicleEntities({mountEntity});
}

}
