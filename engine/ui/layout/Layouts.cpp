#include "engine/ui/layout/Layouts.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/widgets/Image.h"
#include "engine/ui/widgets/ScrollView.h"

namespace Talvaro
{

namespace
{

float FirstAt(Spread spread, float left)
{
	return spread == Spread::Center ? left / 2.0f : spread == Spread::End ? left : 0.0f;
}

float GapFor(Spread spread, float gap, float left, std::size_t count)
{
	return spread == Spread::Between && count > 1 ? gap + left / static_cast<float>(count - 1) : gap;
}

// A child of the size `wish` across a row or column of `room`.
float Across(Anchor anchor, Anchor start, Anchor end, float room, float wish)
{
	if (anchor == start)
		return 0.0f;
	return anchor == end ? room - wish : (room - wish) / 2.0f;
}

}

void Layout::Describe(ClassInfo<Layout> &c)
{
	c.Base<Widget>();
	c.Field("padding", &Layout::padding);
}

// --- Row

void Row::Describe(ClassInfo<Row> &c)
{
	c.Base<Layout>();
	c.Field("gap", &Row::gap);
	c.Field("spread", &Row::spread);
	c.Field("isEven", &Row::isEven);
	c.Field("isLined", &Row::isLined);
}

std::vector<float> Row::Widths(const Places &children, float width) const
{
	const float gaps = gap * static_cast<float>(children.size() - 1);
	std::vector<float> widths;
	if (isEven)
		return std::vector<float>(children.size(), (width - gaps) / static_cast<float>(children.size()));
	float used = gaps, grows = 0.0f;
	for (Talvaro::Place *child : children)
	{
		widths.push_back(child->Wish(width).x);
		used += widths.back();
		grows += child->Grow();
	}
	float left = width - used;
	if (left >= 0.0f && grows > 0.0f)
		for (std::size_t i = 0; i < children.size(); ++i)
			widths[i] += left * children[i]->Grow() / grows;
	// What can grow gives way first, then all; texts end in "…".
	for (const bool onlyGrowing : {true, false})
	{
		float givers = 0.0f;
		for (std::size_t i = 0; i < children.size(); ++i)
			givers += onlyGrowing && children[i]->Grow() == 0.0f ? 0.0f : widths[i];
		const float taken = std::min(-left, givers);
		if (taken <= 0.0f)
			continue;
		for (std::size_t i = 0; i < children.size(); ++i)
			if (!onlyGrowing || children[i]->Grow() > 0.0f)
				widths[i] -= taken * widths[i] / givers;
		left += taken;
	}
	return widths;
}

Vector2 Row::WishOfAll(const Places &children, float width)
{
	Vector2 result{0.0f, 0.0f};
	if (children.empty())
		return result;
	float widest = 0.0f;
	for (Talvaro::Place *child : children)
	{
		const Vector2 wish = child->Wish(width);
		result.x += wish.x;
		widest = std::max(widest, wish.x);
	}
	if (isEven)
		result.x = widest * static_cast<float>(children.size());
	result.x += gap * static_cast<float>(children.size() - 1);
	const auto widths = Widths(children, std::min(width, std::max(result.x, 0.0f)));
	for (std::size_t i = 0; i < children.size(); ++i)
		result.y = std::max(result.y, children[i]->Wish(widths[i]).y);
	return result;
}

void Row::PutAll(const Places &children, const Area &room)
{
	if (children.empty())
		return;
	const auto widths = Widths(children, room.w);
	float left = room.w - gap * static_cast<float>(children.size() - 1);
	for (const float width : widths)
		left -= width;
	left = std::max(left, 0.0f);
	float x = room.x + FirstAt(spread, left);
	const float step = GapFor(spread, gap, left, children.size());
	for (std::size_t i = 0; i < children.size(); ++i)
	{
		Talvaro::Place &child = *children[i];
		const Anchor anchor = child.GetAnchor();
		const auto *image = child.Find<Image>();
		const bool isHigh = anchor == Anchor::FillLeft || (image && image->Box() == BoxLook::Line);
		const float height = isHigh ? room.h : std::min(child.Wish(widths[i]).y, room.h);
		child.Put({x, room.y + Across(anchor, Anchor::Top, Anchor::Bottom, room.h, height), widths[i], height});
		x += widths[i] + step;
	}
}

void Row::Paint(Brush &brush, Vector2 size)
{
	if (!isLined)
		return;
	brush.Box({0.0f, size.y - 1.0f, size.x, 1.0f}, Theme::Flat(Theme::Rgb(0x121817, 0.6f)));
}

// --- Column

void Column::Describe(ClassInfo<Column> &c)
{
	c.Base<Layout>();
	c.Field("gap", &Column::gap);
	c.Field("spread", &Column::spread);
}

Vector2 Column::WishOfAll(const Places &children, float width)
{
	Vector2 result{0.0f, children.empty() ? 0.0f : gap * static_cast<float>(children.size() - 1)};
	for (Talvaro::Place *child : children)
	{
		const Vector2 wish = child->Wish(width);
		result.x = std::max(result.x, wish.x);
		result.y += wish.y;
	}
	return result;
}

void Column::PutAll(const Places &children, const Area &room)
{
	if (children.empty())
		return;
	std::vector<float> heights;
	float left = room.h - gap * static_cast<float>(children.size() - 1), grows = 0.0f, givers = 0.0f;
	for (Talvaro::Place *child : children)
	{
		heights.push_back(child->Wish(room.w).y);
		left -= heights.back();
		grows += child->Grow();
		if (child->Find<ScrollView>())
			givers += heights.back();
	}
	// Lists give way first, and take what is left when nobody else wants it.
	const bool listsGrow = grows == 0.0f && givers > 0.0f && spread == Spread::Start;
	for (std::size_t i = 0; i < children.size(); ++i)
	{
		if (left > 0.0f && grows > 0.0f)
			heights[i] += left * children[i]->Grow() / grows;
		else if ((left < 0.0f && givers > 0.0f) || listsGrow)
			if (children[i]->Find<ScrollView>())
				heights[i] = std::max(0.0f, heights[i] + left * heights[i] / givers);
	}
	if (grows > 0.0f || listsGrow)
		left = 0.0f;
	left = std::max(left, 0.0f);
	float y = room.y + FirstAt(spread, left);
	const float step = GapFor(spread, gap, left, children.size());
	for (std::size_t i = 0; i < children.size(); ++i)
	{
		Talvaro::Place &child = *children[i];
		const Anchor anchor = child.GetAnchor();
		const bool isFilled = anchor == Anchor::Fill && child.WantedSize().x <= 0.0f;
		const float width = isFilled || anchor == Anchor::FillTop ? room.w : std::min(child.Wish(room.w).x, room.w);
		const float x =
			anchor == Anchor::Fill && !isFilled ? 0.0f : Across(anchor, Anchor::Left, Anchor::Right, room.w, width);
		child.Put({room.x + x, y, width, heights[i]});
		y += heights[i] + step;
	}
}

// --- Grid

void Grid::Describe(ClassInfo<Grid> &c)
{
	c.Base<Layout>();
	c.Field("columns", &Grid::columns);
	c.Field("cell", &Grid::cell);
	c.Field("gap", &Grid::gap);
}

int Grid::ColumnsIn(float width) const
{
	if (columns > 0)
		return columns;
	return std::max(1, static_cast<int>((std::min(width, 1e5f) + gap.x + 0.1f) / (std::max(cell.x, 1.0f) + gap.x)));
}

Vector2 Grid::CellIn(float width) const
{
	if (cell.x > 0.0f)
		return cell;
	const auto count = static_cast<float>(ColumnsIn(width));
	return {(width - gap.x * (count - 1.0f)) / count, cell.y};
}

Vector2 Grid::WishOfAll(const Places &children, float width)
{
	const int count = static_cast<int>(children.size()), wide = ColumnsIn(width), high = (count + wide - 1) / wide;
	const Vector2 size = CellIn(width);
	if (count == 0)
		return {0.0f, 0.0f};
	const int used = columns > 0 ? wide : std::min(wide, count);
	return {static_cast<float>(used) * (size.x + gap.x) - gap.x, static_cast<float>(high) * (size.y + gap.y) - gap.y};
}

void Grid::PutAll(const Places &children, const Area &room)
{
	const int wide = ColumnsIn(room.w);
	const Vector2 size = CellIn(room.w);
	for (std::size_t i = 0; i < children.size(); ++i)
	{
		const int column = static_cast<int>(i) % wide, row = static_cast<int>(i) / wide;
		children[i]->Put({room.x + static_cast<float>(column) * (size.x + gap.x),
						  room.y + static_cast<float>(row) * (size.y + gap.y), size.x, size.y});
	}
}

// --- RadialLayoutGroup

void RadialLayoutGroup::Describe(ClassInfo<RadialLayoutGroup> &c)
{
	c.Base<Layout>();
	c.Field("StartFrom", &RadialLayoutGroup::StartFrom);
	c.Field("Offset", &RadialLayoutGroup::Offset);
	c.Field("Radius", &RadialLayoutGroup::Radius);
	c.Field("Arc", &RadialLayoutGroup::Arc);
}

Vector2 RadialLayoutGroup::WishOfAll(const Places &children, float width)
{
	float widest = 0.0f;
	for (Talvaro::Place *child : children)
		widest = std::max({widest, child->Wish(width).x, child->Wish(width).y});
	return Vector2(Radius * 2.0f + widest);
}

void RadialLayoutGroup::PutAll(const Places &children, const Area &room)
{
	const float starts[] = {90.0f, 180.0f, 0.0f, 270.0f};
	for (Talvaro::Place *child : children)
	{
		const float degrees = starts[static_cast<int>(StartFrom)] + Self().EulerAngles().z + Offset -
							  Arc * 0.125f * static_cast<float>(child->Self().SiblingIndex());
		const float angle = degrees * 3.14159265f / 180.0f;
		const Vector2 size = child->Wish(room.w);
		child->Put({room.x + room.w / 2.0f + Radius * std::cos(angle) - size.x / 2.0f,
					room.y + room.h / 2.0f - Radius * std::sin(angle) - size.y / 2.0f, size.x, size.y});
	}
}

}
