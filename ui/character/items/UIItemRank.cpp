#include "ui/character/items/UIItemRank.h"

#include <algorithm>

#include "core/items/BaseItem.h"
#include "core/items/ItemRefine.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

constexpr int highestRank = static_cast<int>(ColorRole::Fabled) - static_cast<int>(ColorRole::Common);

ColorRole ColorRoleOfRank(int rank)
{
	return static_cast<ColorRole>(static_cast<int>(ColorRole::Common) + rank);
}

int RankOf(const BaseItem *item)
{
	return item && item->itemRefine ? std::clamp(item->itemRefine->rank, 0, highestRank) : 0;
}

}

void UIItemRank::Describe(ClassInfo<UIItemRank> &c)
{
	c.Base<Widget>();
	c.Fields<&UIItemRank::isHorizontal>();
}

void UIItemRank::SetItem(const BaseItem *item)
{
	if (const int value = RankOf(item); std::exchange(rank, value) != value)
		InvalidatePaint();
}

void UIItemRank::Paint(PaintContext &context, Vector2 size)
{
	const BoxStyle stitch = Theme::Flat(context.ColorOf(ColorRoleOfRank(rank)), 1.5f);
	for (int i = 0; i < rank; ++i)
	{
		const auto step = static_cast<float>(i);
		context.DrawBox(isHorizontal ? UiRect{12.0f * step, (size.y - 3.0f) / 2.0f, 9.0f, 3.0f}
									 : UiRect{6.0f, size.y - 12.0f - 10.0f * step, 3.0f, 7.0f},
						stitch);
	}
}

}
