#pragma once

#include "ui/character/items/UIItemDropHandlers.h"

namespace Talvaro
{

class LayoutRect;

// An area that moves an item of the bag into the open storage. The server chooses the slot.
class UIStorageDropHandler : public UIItemDropArea
{
public:
	static void Describe(ClassInfo<UIStorageDropHandler> &c);

	Ref<LayoutRect> dropRect; // narrows the area; null: all of its own object

	void OnDrop(const PointerEvent &event) override;

protected:
	void OnItemDropped(UICharacterItem &entry) override;
};

}
