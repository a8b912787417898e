#pragma once

#include "engine/ui/layout/Widget.h"

namespace Talvaro
{

class BaseItem;

// Shows an item's rarity as up to four stitches, so that it doesn't depend on colour alone. The rank is that of the
// theme's rarity colour which the item's refine table uses for titles.
class UIItemRank : public Widget
{
public:
	static void Describe(ClassInfo<UIItemRank> &c);
	UIItemRank() { isHitTarget = false; }

	bool isHorizontal = false; // otherwise they rise from the bottom left corner

	int Rank() const { return rank; }
	void SetItem(const BaseItem *item);

	void Paint(PaintContext &context, Vector2 size) override;

private:
	int rank = 0;
};

}
