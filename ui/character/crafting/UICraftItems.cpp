/*
 * Lists recipes from one of two sources, chosen by the crafter type when the list is shown. A
 * workbench supplies its own recipes, read at that moment, while those of the character are
 * gathered from its skills and gathered again after the skills change. Both end in UpdateData,
 * which fills the list and shows a separate object if it is empty.
 */
#include "ui/character/crafting/UICraftItems.h"

#include "core/skills/BaseSkill.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/buildings/WorkbenchEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UICraftItems::Describe(ClassInfo<UICraftItems> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICraftItems::uiCraftItemDialog, &UICraftItems::uiCraftItemPrefab, &UICraftItems::uiCraftItemContainer,
			 &UICraftItems::listEmptyObject>();
}

BaseGameEntity *UICraftItems::TargetEntity() const
{
	return targetEntity;
}

void UICraftItems::Show(CrafterType type, BaseGameEntity *target)
{
	// Stored before Show, because OnShowing picks the source of the recipes by them and each entry
	// receives them too.
	crafterType = type;
	targetEntity = target;
	Show();
}

void UICraftItems::UpdateData(const std::vector<ItemCraft> &itemCrafts)
{
	recipes.Fill(itemCrafts, {.bind = [&](UICraftItem &entry, const ItemCraft &recipe, int)
							  { entry.Setup(crafterType, targetEntity, recipe); }});
	SetActive(listEmptyObject, itemCrafts.empty());
}

void UICraftItems::OnShowing()
{
	if (crafterType == CrafterType::Character)
	{
		// The handler only sets a flag, so several skill changes in a row lead to one rebuild in
		// OnLateUpdate.
		Listen(LocalPlayerCharacter(), &BasePlayerCharacterEntity::onSkillsOperation,
			   [this] { areSkillsDirty = true; });
		UpdateCharacterRecipes();
	}
	else if (const auto *workbench = dynamic_cast<WorkbenchEntity *>(targetEntity.Get());
			 workbench && crafterType == CrafterType::Workbench)
		UpdateData(workbench->itemCrafts);
}

void UICraftItems::OnLateUpdate()
{
	if (crafterType == CrafterType::Workbench && IsVisible() && HasLocalPlayerLeft(targetEntity))
		Hide();
	else if (areSkillsDirty)
		UpdateCharacterRecipes();
}

void UICraftItems::UpdateCharacterRecipes()
{
	areSkillsDirty = false;
	std::vector<ItemCraft> known;
	// Without a player the list stays empty, and records that are null or have no skill are passed
	// over.
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		for (const Shared<CharacterSkill> &record : player->Skills())
			if (const BaseSkill *skill = record ? record->GetSkill() : nullptr; skill && skill->IsCraftItem())
				known.push_back(skill->GetItemCraft());
	UpdateData(known);
}

}
