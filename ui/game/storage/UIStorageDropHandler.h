#pragma once

#include "ui/character/items/UICharacterItem.h"
#include "ui/character/items/UIItemDropHandlers.h"

namespace Talvaro
{

// An area that moves an item of the bag into the open storage. The server chooses the slot.
class UIStorageDropHandler : public UIItemDropArea
{
public:
	static void Describe(ClassInfo<UIStorageDropHandler> &c) { c.Base<UIItemDropArea>(); }

protected:
	void OnItemDropped(UICharacterItem &entry) override { entry.OnClickMoveToStorage(); }
};

}
