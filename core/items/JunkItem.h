#pragma once

#include "core/items/BaseItem.h"

namespace Talvaro
{

// Only to be sold, dismantled or worked into something.
class JunkItem : public BaseItem
{
public:
	static void Describe(ClassInfo<JunkItem> &c);

	std::string TypeTitle() const override { return TextOf(UIItemTypeKeys::UI_ITEM_TYPE_JUNK); }
	Talvaro::ItemType ItemType() const override { return Talvaro::ItemType::Junk; }
};

}
