#include "ui/character/items/UINonEquipItems.h"

#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "engine/ui/widgets/Toggle.h"

namespace Talvaro
{

void UINonEquipItems::Describe(ClassInfo<UINonEquipItems> &c)
{
	c.Base<UIItemPanel>();
	c.Fields<&UINonEquipItems::uiCharacterItemPrefab, &UINonEquipItems::uiCharacterItemContainer,
			 &UINonEquipItems::filterCategories, &UINonEquipItems::filterItemTypes>();
}

void UINonEquipItems::Refill()
{
	if (!Character())
		return items.Clear();
	const GameInstance *game = GameInstance::Singleton();
	UIItemList::Filter filter;
	if (!game || !game->IsLimitInventorySlot() || !filterCategories.empty() || !filterItemTypes.empty())
		filter = [this](const Shared<CharacterItem> &item) { return item && PassesFilters(item->GetItem()); };
	items.Fill(Character()->NonEquipItems(), InventoryType::NonEquipItems, Character(), filter);
}

bool UINonEquipItems::PassesFilters(const BaseItem *item) const
{
	const auto passes = [](const auto &filter, const auto &value)
	{ return filter.empty() || std::ranges::find(filter, value) != filter.end(); };
	return item && (item->category.empty() || passes(filterCategories, item->category)) &&
		   passes(filterItemTypes, item->GetItemType());
}

// --- UIItemFilterTab

void UIItemFilterTab::Describe(ClassInfo<UIItemFilterTab> &c)
{
	c.Base<Component>();
	c.MainField<&UIItemFilterTab::filterItemTypes>();
	c.Fields<&UIItemFilterTab::filterCategories, &UIItemFilterTab::panel>();
}

void UIItemFilterTab::OnCreate()
{
	if (!panel)
		panel = GetInParents<UINonEquipItems>();
	if (auto *toggle = Get<Toggle>())
		toggle->onValueChanged.Add(this, &UIItemFilterTab::OnToggled);
}

void UIItemFilterTab::OnToggled(bool isOn)
{
	if (!isOn || !panel)
		return;
	panel->filterCategories = filterCategories;
	panel->filterItemTypes = filterItemTypes;
	panel->UpdateData(panel->Character());
}

}
