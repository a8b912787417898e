#pragma once

#include "engine/ui/layout/Widget.h"

namespace Talvaro
{

class BaseItem;

// Shows an item's rarity, the rank of its refine table, as up to four stitches: it must not depend on colour alone.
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
