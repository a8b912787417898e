#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// An item without a use of its own; it is sold, dismantled or used as a crafting material.
class JunkItem : public BaseItem
{
public:
	static void Describe(ClassInfo<JunkItem> &c);

	std::string TypeTitle() const override { return GetTypeText(UIItemTypeKeys::UI_ITEM_TYPE_JUNK); }
	ItemType GetItemType() const override { return ItemType::Junk; }
};

}
