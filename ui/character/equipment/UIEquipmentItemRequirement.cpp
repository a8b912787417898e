/*
 * Shows what an item demands of its wearer in a level label, a class label and a list of attribute
 * amounts. UpdateData fills all three from the entry's item, and a null item counts as one without
 * demands.
 */
#include "ui/character/equipment/UIEquipmentItemRequirement.h"

#include "core/actors/PlayerCharacter.h"
#include "core/items/IItem.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UIEquipmentItemRequirement::Describe(ClassInfo<UIEquipmentItemRequirement> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIEquipmentItemRequirement::formatKeyRequireLevel,
			 &UIEquipmentItemRequirement::formatKeyRequireLevelNotEnough,
			 &UIEquipmentItemRequirement::formatKeyRequireClass, &UIEquipmentItemRequirement::uiTextRequireLevel,
			 &UIEquipmentItemRequirement::uiTextRequireClass, &UIEquipmentItemRequirement::uiRequireAttributeAmounts>();
}

void UIEquipmentItemRequirement::UpdateData()
{
	const IEquipmentItem *item = Data();
	const int level = item ? item->Requirement().level : 0;
	uiTextRequireLevel.SetActive(level > 0);
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// Reaching the level exactly is enough: level 5 meets a requirement of 5. Without a local
	// player the level counts as not reached.
	const bool isEnough = player && player->Level() >= level;
	uiTextRequireLevel.Format(isEnough ? formatKeyRequireLevel : formatKeyRequireLevelNotEnough, level);

	const PlayerCharacter *characterClass = item ? item->Requirement().character : nullptr;
	uiTextRequireClass.SetActive(characterClass != nullptr);
	if (characterClass)
		uiTextRequireClass.Format(formatKeyRequireClass, characterClass->Title());

	// The call is made for a null item too, with an empty list, so that the view is told when the
	// item goes away.
	ShowAmounts(uiRequireAttributeAmounts, item ? item->RequireAttributeAmounts() : AttributeAmounts(),
				UIAttributeAmounts::DisplayType::Requirement, false, item != nullptr);
}

}
