#include "core/items/MountItem.h"

#include "character/inventory/CharacterItem.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void MountItem::Describe(ClassInfo<MountItem> &c)
{
	c.Base<BaseItem>();
	c.Fields<&MountItem::mountEntity>();
}

void MountItem::UseItem(ICharacterEntity &character, std::int16_t itemIndex, const CharacterItem &characterItem)
{
	if (character.CanUseItem() && characterItem.level > 0)
		character.Mount(mountEntity);
}

void MountItem::PrepareRelatesData()
{
	GameInstance::AddVehicleEntities({mountEntity});
}

}
