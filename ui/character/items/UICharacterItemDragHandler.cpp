#include "ui/character/items/UICharacterItemDragHandler.h"

#include <algorithm>

#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/Window.h"
#include "engine/ui/widgets/WindowArea.h"
#include "ui/character/hotkeys/UICharacterHotkey.h"
#include "ui/character/items/UICharacterItem.h"
#include "ui/game/hud/BaseUISceneGameplay.h"

namespace Talvaro
{

namespace
{

// What a finger lets go just beside a window was meant for the window.
bool IsAtWindow(const WindowArea &area, Vector2 point)
{
	point.y = area.App().Get<Ui>().ScreenSize().y - point.y;
	const float margin = area.App().settings.isMobile ? Theme::TouchHeight : 0.0f;
	return std::ranges::any_of(area.OpenWindows(), [&](const Window *window)
							   { return window->GetRect().ScreenRect().Inset(-margin).Contains(point); });
}

}

void UICharacterItemDragHandler::Describe(ClassInfo<UICharacterItemDragHandler> &c)
{
	c.Base<UIDragHandler>();
}

UICharacterItem *UICharacterItemDragHandler::CacheUI() const
{
	return Get<UICharacterItem>();
}

void UICharacterItemDragHandler::SetupForLootItems(UICharacterItem &ui, ObjectId objectId)
{
	Setup(SourceLocation::LootItems, ui);
	sourceObjectId = objectId;
	ui.SetLootSource(objectId);
}

void UICharacterItemDragHandler::SetupForHotkey(UICharacterHotkey &ui)
{
	sourceLocation = SourceLocation::Hotkey;
	uiCharacterHotkey = &ui;
}

bool UICharacterItemDragHandler::CanDrag() const
{
	if (sourceLocation == SourceLocation::Hotkey)
		return uiCharacterHotkey.Get() != nullptr;
	if (sourceLocation == SourceLocation::LootItems)
		return true;
	return uiCharacterItem && uiCharacterItem->IndexOfData() >= 0 && NotEmptySlot(uiCharacterItem->GetCharacterItem());
}

bool UICharacterItemDragHandler::AcceptsDrag(const PointerEvent &event)
{
	pressedItem = CacheUI() ? CacheUI()->Handle() : ItemHandle();
	// A finger on an empty slot scrolls the list.
	return UIDragHandler::AcceptsDrag(event) && CanDrag();
}

void UICharacterItemDragHandler::OnBeginDrag(const PointerEvent &event)
{
	if (CacheUI() && !CacheUI()->Handle().IsSameItem(pressedItem))
		return;
	UIDragHandler::OnBeginDrag(event);
	if (!IsDragging() || sourceLocation == SourceLocation::Hotkey)
		return;
	auto &emptySlot = InLayout(*rootTransform).Add<Image>();
	emptySlot.SetBox(BoxVariant::Slot);
	App().Get<Ui>().PlaySound("PickUp");
}

void UICharacterItemDragHandler::OnEndDrag(const PointerEvent &event)
{
	const bool wasDragging = IsDragging();
	const BaseUISceneGameplay *hud = BaseUISceneGameplay::Singleton();
	const SceneObject *target = event.target; // may be the placeholder, which is about to go
	const auto *area = Self().GetInParents<WindowArea>();
	const bool isOverUi =
		(target && (!hud || hud->CountsAsUIObject(*target))) || (area && IsAtWindow(*area, event.position));
	UIDragHandler::OnEndDrag(event);
	if (wasDragging && !isDropped && !event.isCancelled && CanDrag())
		Release(isOverUi);
}

void UICharacterItemDragHandler::OnStart()
{
	UIDragHandler::OnStart();
	if (UICharacterItem *entry = CacheUI())
		rootTransform = &entry->CacheRoot();
}

void UICharacterItemDragHandler::Setup(SourceLocation location, UICharacterItem &ui)
{
	sourceLocation = location;
	uiCharacterItem = &ui;
}

void UICharacterItemDragHandler::Release(bool isOverUi)
{
	switch (sourceLocation)
	{
	case SourceLocation::NonEquipItems:
		if (!isOverUi)
			uiCharacterItem->OnClickDrop();
		break;
	case SourceLocation::EquipItems:
		if (isOverUi)
			uiCharacterItem->OnClickUnEquip();
		break;
	case SourceLocation::StorageItems:
		uiCharacterItem->OnClickMoveFromStorage();
		break;
	case SourceLocation::Hotkey:
		uiCharacterHotkey->RequestAssign(HotkeyType::None, {});
		break;
	case SourceLocation::LootItems:
		if (uiCharacterItem)
			uiCharacterItem->OnClickLootItem();
		break;
	}
}

}
