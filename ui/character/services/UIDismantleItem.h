#pragma once

#include "ui/character/items/UIItemDropHandlers.h"
#include "ui/character/services/BaseUICharacterItemByIndex.h"

namespace Talvaro
{

class UIItemAmounts;

// Shows what a whole stack of the inventory yields when it is dismantled, and requests that.
class UIDismantleItem : public BaseUICharacterItemByIndex
{
public:
	static void Describe(ClassInfo<UIDismantleItem> &c);

	UILocaleKeySetting formatKeyReturnGold = UIFormatKeys::UI_FORMAT_GOLD;
	Ref<UIItemAmounts> uiReturnItems;
	TextRef uiTextReturnGold;
	Ref<SceneObject> cannotDismantleObject; // active for an item that is worn, or of a type that the game excludes

	bool CanDismantle() const;

	void OnClickDismantle();

protected:
	bool UpdateOperation() override;
};

// An area that chooses the item dropped on it for dismantling.
class UIDismantleItemDropHandler : public UIItemDropArea
{
public:
	static void Describe(ClassInfo<UIDismantleItemDropHandler> &c) { c.Base<UIItemDropArea>(); }

protected:
	void OnItemDropped(UICharacterItem &entry) override;
};

}
