/*
 * Scrolls a column of children by one offset, counted in pixels from the top of the content.
 * Layout passes the content and view heights to UpdateExtents, which stores them and returns the
 * offset to use. Wheel, thumb, touch and the public setters end in ScrollTo, which clamps the
 * offset, requests a new layout and raises onValueChanged if it moved.
 */
#include "engine/ui/widgets/ScrollView.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro
{

void ScrollView::Describe(ClassInfo<ScrollView> &c)
{
	c.Base<Column>();
	c.Fields<&ScrollView::maxHeight, &ScrollView::hidesCutEntries, &ScrollView::sticksToBottom,
			 &ScrollView::onValueChanged>();
	c.Methods<&ScrollView::ScrollToTop, &ScrollView::ScrollToBottom>();
}

ScrollView::ScrollView()
{
	gap = 4.0f;
	isHitTarget = true;
}

float ScrollView::VerticalPosition() const
{
	const float range = contentHeight - viewHeight;
	// Without a real range the position reads as 1, the top, which also avoids a division by zero.
	return range > 0.5f ? 1.0f - offset / range : 1.0f;
}

void ScrollView::SetVerticalPosition(float value)
{
	ScrollTo((1.0f - Clamp01(value)) * std::max(0.0f, contentHeight - viewHeight));
}

void ScrollView::ScrollTo(float value)
{
	value = std::clamp(value, 0.0f, std::max(0.0f, contentHeight - viewHeight));
	if (value == offset)
		return;
	offset = value;
	InvalidateLayout();
	onValueChanged(VerticalPosition());
}

void ScrollView::ScrollIntoView(const SceneObject &object)
{
	const auto *inner = object.Get<LayoutRect>();
	if (!inner || !inner->WasLaidOut())
		return;
	const UiRect &all = GetRect().ScreenRect(), &part = inner->ScreenRect();
	// Both rectangles date from the last layout. With a view from 100 to 300 and an object from
	// 280 to 330, the offset grows by 30.
	if (part.y < all.y)
		ScrollTo(offset - (all.y - part.y));
	else if (part.Bottom() > all.Bottom())
		ScrollTo(offset + part.Bottom() - all.Bottom());
}

bool ScrollView::IsInView(const SceneObject &object) const
{
	const auto *inner = object.Get<LayoutRect>();
	if (!inner || !inner->WasLaidOut())
		return false;
	const UiRect &all = GetRect().ScreenRect(), &part = inner->ScreenRect();
	return part.Bottom() > all.y && part.y < all.Bottom();
}

Vector2 ScrollView::MeasureChildren(const Rects &children, float width)
{
	return Column::MeasureChildren(children, width);
}
void ScrollView::ArrangeChildren(const Rects &children, const UiRect &available)
{
	Column::ArrangeChildren(children, available);
}

float ScrollView::UpdateExtents(float content, float view)
{
	// Must be worked out before the new heights are stored. At offset 300, with content growing
	// from 500 to 540 in a view of 200, 300 >= 299 holds and the offset becomes 340. No event is
	// raised here.
	const bool wasAtEnd = sticksToBottom && offset >= contentHeight - viewHeight - 1.0f;
	contentHeight = content;
	viewHeight = view;
	const float maxOffset = std::max(0.0f, content - view);
	offset = wasAtEnd ? maxOffset : std::clamp(offset, 0.0f, maxOffset);
	return offset;
}

UiRect ScrollView::ThumbRect(Vector2 size) const
{
	const float length = std::max(24.0f, size.y * size.y / std::max(contentHeight, 1.0f));
	return {size.x + 9.0f, (size.y - length) * (1.0f - VerticalPosition()), 6.0f, length};
}

void ScrollView::PaintOverlay(PaintContext &context, Vector2 size)
{
	if (!HasScrollbar())
		return;
	const UiRect thumb = ThumbRect(size);
	const bool isPaper = context.surface == ThemeSurface::Paper;
	context.DrawBox({thumb.x, 0.0f, 6.0f, size.y}, Theme::Flat(Theme::Rgb(isPaper ? 0xCDB98F : 0x1C2523), 3.0f));
	context.DrawBox(thumb, Theme::Flat(Theme::Rgb(isPaper ? 0x9A7E50 : 0x6F8178), 3.0f));
}

void ScrollView::OnWheel(const PointerEvent &event)
{
	ScrollTo(offset - event.wheel.y * 60.0f);
}

bool ScrollView::AcceptsDrag(const PointerEvent &event)
{
	// The scrollbar lies outside the right edge, so a press beyond that edge takes the thumb.
	// OnDrag relies on this flag to choose between thumb and content.
	isThumbHeld = HasScrollbar() && event.position.x > GetRect().ScreenRect().Right();
	return isThumbHeld || (HasScrollbar() && event.pointer >= 0);
}

void ScrollView::OnBeginDrag(const PointerEvent &event) {}

void ScrollView::OnDrag(const PointerEvent &event)
{
	// The pointer's y points up.
	const float view = GetRect().Size().y;
	if (isThumbHeld)
		ScrollTo(offset - event.delta.y * contentHeight / std::max(view, 1.0f));
	else
		Swipe(event.delta.y);
}

void ScrollView::Swipe(float pixels)
{
	const float before = offset;
	ScrollTo(offset + pixels);
	// What the clamp swallowed goes to the next scroll view outwards: at offset 10, a swipe of -30
	// moves this one by -10 and hands on -20.
	const float rest = pixels - (offset - before);
	if (auto *outer = rest != 0.0f && Self().Parent() ? Self().Parent()->GetInParents<ScrollView>() : nullptr)
		outer->Swipe(rest);
}

void ScrollView::OnEndDrag(const PointerEvent &event)
{
	isThumbHeld = false;
}

}
