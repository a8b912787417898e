#include "ui/game/storage/UIStorageDropHandler.h"

#include "engine/ui/layout/LayoutRect.h"
#include "ui/character/items/UICharacterItem.h"

namespace Talvaro
{

void UIStorageDropHandler::Describe(ClassInfo<UIStorageDropHandler> &c)
{
	c.Base<UIItemDropArea>();
	c.Field("dropRect", &UIStorageDropHandler::dropRect);
}

void UIStorageDropHandler::OnDrop(const PointerEvent &event)
{
	if (!dropRect || dropRect->Contains(event.position))
		UIItemDropArea::OnDrop(event);
}

void UIStorageDropHandler::OnItemDropped(UICharacterItem &entry)
{
	entry.OnClickMoveToStorage();
}

}
