/*
 * Sizes and places the children of a rectangle in rows, columns, grids or along an arc.
 * MeasureChildren returns the size that the content needs at a given width, and ArrangeChildren
 * later divides the real rectangle and hands each child its slot through LayoutRect::Arrange. Row
 * and Grid use the same width calculation in both steps, so that measured and final sizes agree.
 * Row and Column also report how much height their children can give up, which a column draws on
 * when it overflows.
 */
#include "engine/ui/layout/Layouts.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/core/object/Describe.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/widgets/Image.h"
#include "engine/ui/widgets/ScrollView.h"

namespace Talvaro
{

namespace
{

float StartOffset(Justify justify, float freeSpace)
{
	return justify == Justify::Center ? freeSpace / 2.0f : justify == Justify::End ? freeSpace : 0.0f;
}

// With a gap of 8 and 60 free, four children end up 8 + 60 / 3 = 28 apart. A single child has no
// gap to widen.
float GapFor(Justify justify, float gap, float freeSpace, std::size_t count)
{
	return justify == Justify::SpaceBetween && count > 1 ? gap + freeSpace / static_cast<float>(count - 1) : gap;
}

// Offset on the cross axis of a child of size `preferred` within `available`.
float CrossAxisOffset(Anchor anchor, Anchor start, Anchor end, float available, float preferred)
{
	// Any anchor other than these two centres the child: 40 within 100 goes to 0, 60 or 30.
	if (anchor == start)
		return 0.0f;
	return anchor == end ? available - preferred : (available - preferred) / 2.0f;
}

}

void Layout::Describe(ClassInfo<Layout> &c)
{
	c.Base<Widget>();
	c.Fields<&Layout::padding>();
}

// --- Row

void Row::Describe(ClassInfo<Row> &c)
{
	c.Base<Layout>();
	c.Fields<&Row::gap, &Row::justify, &Row::hasEqualWidths, &Row::hasUnderline>();
}

std::vector<float> Row::Widths(const Rects &children, float width) const
{
	// `children` must not be empty, as the unsigned count would wrap around here. The callers in
	// Row return early in that case.
	const float gaps = gap * static_cast<float>(children.size() - 1);
	std::vector<float> widths;
	if (hasEqualWidths)
		return std::vector<float>(children.size(), (width - gaps) / static_cast<float>(children.size()));
	float used = gaps, totalGrow = 0.0f;
	for (LayoutRect *child : children)
	{
		widths.push_back(child->PreferredSize(width).x);
		used += widths.back();
		totalGrow += child->Grow();
	}
	float freeSpace = width - used;
	// With 300 available and no gap, widths of 100 and 50 that grow by 1 and 2 share the free 150
	// and both become 150.
	if (freeSpace >= 0.0f && totalGrow > 0.0f)
		for (std::size_t i = 0; i < children.size(); ++i)
			widths[i] += freeSpace * children[i]->Grow() / totalGrow;
	// On overflow, growing children shrink first, then all, in proportion to their widths. Texts get an ellipsis.
	for (const bool onlyGrowing : {true, false})
	{
		float shrinkable = 0.0f;
		for (std::size_t i = 0; i < children.size(); ++i)
			shrinkable += onlyGrowing && children[i]->Grow() == 0.0f ? 0.0f : widths[i];
		// With 180 available, a growing child of 100 and a fixed one of 200 overflow by 120. The
		// first pass takes 100 from the growing one, the second the other 20 from the fixed one. A
		// result of 0 also skips the division by an empty `shrinkable`.
		const float taken = std::min(-freeSpace, shrinkable);
		if (taken <= 0.0f)
			continue;
		for (std::size_t i = 0; i < children.size(); ++i)
			if (!onlyGrowing || children[i]->Grow() > 0.0f)
				widths[i] -= taken * widths[i] / shrinkable;
		freeSpace += taken;
	}
	return widths;
}

Vector2 Row::MeasureChildren(const Rects &children, float width)
{
	Vector2 result{0.0f, 0.0f};
	if (children.empty())
		return result;
	float widest = 0.0f;
	for (LayoutRect *child : children)
	{
		const Vector2 preferred = child->PreferredSize(width);
		result.x += preferred.x;
		widest = std::max(widest, preferred.x);
	}
	if (hasEqualWidths)
		result.x = widest * static_cast<float>(children.size());
	result.x += gap * static_cast<float>(children.size() - 1);
	// A child's height can depend on its width, so heights are taken at the widths that the
	// children will really get.
	const auto widths = Widths(children, std::min(width, std::max(result.x, 0.0f)));
	for (std::size_t i = 0; i < children.size(); ++i)
		result.y = std::max(result.y, children[i]->PreferredSize(widths[i]).y);
	return result;
}

void Row::ArrangeChildren(const Rects &children, const UiRect &available)
{
	if (children.empty())
		return;
	const auto widths = Widths(children, available.w);
	float freeSpace = available.w - gap * static_cast<float>(children.size() - 1);
	for (const float width : widths)
		freeSpace -= width;
	// After an overflow the row starts at the left edge, whatever `justify` says.
	freeSpace = std::max(freeSpace, 0.0f);
	float x = available.x + StartOffset(justify, freeSpace);
	const float step = GapFor(justify, gap, freeSpace, children.size());
	for (std::size_t i = 0; i < children.size(); ++i)
	{
		LayoutRect &child = *children[i];
		const Anchor anchor = child.GetAnchor();
		const auto *image = child.Find<Image>();
		const bool fillsHeight = anchor == Anchor::FillLeft || (image && image->Box() == BoxVariant::Line);
		const float height = fillsHeight ? available.h : std::min(child.PreferredSize(widths[i]).y, available.h);
		child.Arrange({x, available.y + CrossAxisOffset(anchor, Anchor::Top, Anchor::Bottom, available.h, height),
					   widths[i], height});
		x += widths[i] + step;
	}
}

float Row::ShrinkableHeight(const Rects &children, float width, float minViewHeight)
{
	if (children.empty())
		return 0.0f;
	const auto widths = Widths(children, width);
	float tallest = 0.0f, least = 0.0f;
	for (std::size_t i = 0; i < children.size(); ++i)
	{
		const float height = children[i]->PreferredSize(widths[i]).y;
		tallest = std::max(tallest, height);
		// The row is as tall as its tallest child. If one of 200 can give up 80 and one of 150
		// nothing, the row can give up just 50.
		least = std::max(least, height - children[i]->ShrinkableHeight(widths[i], minViewHeight));
	}
	return tallest - least;
}

void Row::Paint(PaintContext &context, Vector2 size)
{
	if (!hasUnderline)
		return;
	context.DrawBox({0.0f, size.y - 1.0f, size.x, 1.0f}, Theme::Flat(Theme::Rgb(0x121817, 0.6f)));
}

// --- Column

void Column::Describe(ClassInfo<Column> &c)
{
	c.Base<Layout>();
	c.Fields<&Column::gap, &Column::justify>();
}

Vector2 Column::MeasureChildren(const Rects &children, float width)
{
	Vector2 result{0.0f, children.empty() ? 0.0f : gap * static_cast<float>(children.size() - 1)};
	for (LayoutRect *child : children)
	{
		const Vector2 preferred = child->PreferredSize(width);
		result.x = std::max(result.x, preferred.x);
		result.y += preferred.y;
	}
	return result;
}

void Column::ArrangeChildren(const Rects &children, const UiRect &available)
{
	if (children.empty())
		return;
	std::vector<float> heights;
	float freeSpace = available.h - gap * static_cast<float>(children.size() - 1), totalGrow = 0.0f;
	for (LayoutRect *child : children)
	{
		heights.push_back(child->PreferredSize(available.w).y);
		freeSpace -= heights.back();
		totalGrow += child->Grow();
	}
	// Scroll views absorb overflow, also those further down. They take the free space if no child grows.
	const auto weightOf = [&](const std::size_t i)
	{
		// On overflow, the weight is the height that the child can lose, not a share.
		if (freeSpace < 0.0f)
			return children[i]->ShrinkableHeight(available.w, 0.0f);
		if (totalGrow > 0.0f)
			return children[i]->Grow();
		return justify == Justify::Start && children[i]->Find<ScrollView>() ? heights[i] : 0.0f;
	};
	std::vector<float> weights;
	for (std::size_t i = 0; i < children.size(); ++i)
		weights.push_back(weightOf(i));
	if (const float totalWeight = std::accumulate(weights.begin(), weights.end(), 0.0f); totalWeight > 0.0f)
	{
		// A child loses at most its own weight: 100 too much with weights of 60 and 20 takes 80,
		// and the other 20 overflow. With 90 free, growth of 1 and 2 adds 30 and 60.
		const float taken = std::max(freeSpace, -totalWeight);
		for (std::size_t i = 0; i < children.size(); ++i)
			heights[i] += taken * weights[i] / totalWeight;
		freeSpace = 0.0f;
	}
	freeSpace = std::max(freeSpace, 0.0f);
	float y = available.y + StartOffset(justify, freeSpace);
	const float step = GapFor(justify, gap, freeSpace, children.size());
	for (std::size_t i = 0; i < children.size(); ++i)
	{
		LayoutRect &child = *children[i];
		const Anchor anchor = child.GetAnchor();
		const bool isFilled = anchor == Anchor::Fill && child.FixedSize().x <= 0.0f;
		float width = isFilled || anchor == Anchor::FillTop ? available.w : child.PreferredSize(available.w).x;
		// Keeps the proportions of the fixed size: 100 x 50 stretched to a height of 80 becomes
		// 160 wide, if there is room.
		if (const Vector2 size = child.FixedSize(); child.Grow() > 0.0f && size.x > 0.0f && size.y > 0.0f)
			width = size.x * heights[i] / size.y;
		width = std::min(width, available.w);
		// Under the default anchor, a child that has its own width stays at the left instead of
		// being centred.
		const float x = anchor == Anchor::Fill && !isFilled
							? 0.0f
							: CrossAxisOffset(anchor, Anchor::Left, Anchor::Right, available.w, width);
		child.Arrange({available.x + x, y, width, heights[i]});
		y += heights[i] + step;
	}
}

float Column::ShrinkableHeight(const Rects &children, float width, float minViewHeight)
{
	float height = 0.0f;
	for (LayoutRect *child : children)
		height += child->ShrinkableHeight(width, minViewHeight);
	return height;
}

// --- Grid

void Grid::Describe(ClassInfo<Grid> &c)
{
	c.Base<Layout>();
	c.Fields<&Grid::columns, &Grid::cell, &Grid::gap>();
}

int Grid::ColumnCount(float width) const
{
	if (columns > 0)
		return columns;
	// n columns need only n - 1 gaps, hence the extra gap: cells of 48 with gaps of 8 in 216 give
	// 224.1 / 56, so 4. The 0.1 absorbs rounding, and the upper limit keeps the cast within the
	// range of int.
	return std::max(1, static_cast<int>((std::min(width, 1e5f) + gap.x + 0.1f) / (std::max(cell.x, 1.0f) + gap.x)));
}

Vector2 Grid::CellSize(float width) const
{
	if (cell.x > 0.0f)
		return cell;
	const auto count = static_cast<float>(ColumnCount(width));
	// Three columns in 320 with gaps of 10 are 100 wide each.
	return {(width - gap.x * (count - 1.0f)) / count, cell.y};
}

Vector2 Grid::MeasureChildren(const Rects &children, float width)
{
	// Rounds up, so that 7 children in 3 columns take 3 rows.
	const int count = static_cast<int>(children.size()), columnCount = ColumnCount(width),
			  rowCount = (count + columnCount - 1) / columnCount;
	const Vector2 size = CellSize(width);
	if (count == 0)
		return {0.0f, 0.0f};
	// Automatic columns that stay empty don't count towards the width, but a set number does.
	const int used = columns > 0 ? columnCount : std::min(columnCount, count);
	return {static_cast<float>(used) * (size.x + gap.x) - gap.x,
			static_cast<float>(rowCount) * (size.y + gap.y) - gap.y};
}

void Grid::ArrangeChildren(const Rects &children, const UiRect &available)
{
	const int columnCount = ColumnCount(available.w);
	const Vector2 size = CellSize(available.w);
	for (std::size_t i = 0; i < children.size(); ++i)
	{
		const int column = static_cast<int>(i) % columnCount, row = static_cast<int>(i) / columnCount;
		children[i]->Arrange({available.x + static_cast<float>(column) * (size.x + gap.x),
							  available.y + static_cast<float>(row) * (size.y + gap.y), size.x, size.y});
	}
}

// --- RadialLayoutGroup

void RadialLayoutGroup::Describe(ClassInfo<RadialLayoutGroup> &c)
{
	c.Base<Layout>();
	c.Fields<&RadialLayoutGroup::StartFrom, &RadialLayoutGroup::Offset, &RadialLayoutGroup::Radius,
			 &RadialLayoutGroup::Arc>();
}

Vector2 RadialLayoutGroup::MeasureChildren(const Rects &children, float width)
{
	float widest = 0.0f;
	for (LayoutRect *child : children)
		widest = std::max({widest, child->PreferredSize(width).x, child->PreferredSize(width).y});
	// Children are centred on the circle, so half of one sticks out on either side: a radius of
	// 100 and a child of 40 need 240.
	return Vector2(Radius * 2.0f + widest);
}

void RadialLayoutGroup::ArrangeChildren(const Rects &children, const UiRect &available)
{
	// Indexed by the value of `StartFrom`, so the order must match that enumeration.
	const float starts[] = {90.0f, 180.0f, 0.0f, 270.0f};
	for (LayoutRect *child : children)
	{
		// Each sibling index goes an eighth of `Arc` further clockwise if it is positive. From 90
		// degrees with an arc of 360 and no other rotation, index 2 lands at 0, to the right of
		// the centre.
		const float degrees = starts[static_cast<int>(StartFrom)] + Self().EulerAngles().z + Offset -
							  Arc * 0.125f * static_cast<float>(child->Self().SiblingIndex());
		const float angle = degrees * 3.14159265f / 180.0f;
		const Vector2 size = child->PreferredSize(available.w);
		// The sine is subtracted because y points down in the slot.
		child->Arrange({available.x + available.w / 2.0f + Radius * std::cos(angle) - size.x / 2.0f,
						available.y + available.h / 2.0f - Radius * std::sin(angle) - size.y / 2.0f, size.x, size.y});
	}
}

}
