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
	c.Field("height", &ScrollView::height);
	c.Field("followsEnd", &ScrollView::followsEnd);
	c.Event("onValueChanged", &ScrollView::onValueChanged);
	c.Operation("ScrollToTop", &ScrollView::ScrollToTop);
	c.Operation("ScrollToBottom", &ScrollView::ScrollToBottom);
}

ScrollView::ScrollView()
{
	gap = 4.0f;
	catchesPointer = true;
}

float ScrollView::VerticalPosition() const
{
	const float way = contentHeight - viewHeight;
	return way > 0.5f ? 1.0f - offset / way : 1.0f;
}

void ScrollView::SetVerticalPosition(float value)
{
	MoveTo((1.0f - Clamp01(value)) * std::max(0.0f, contentHeight - viewHeight));
}

void ScrollView::MoveTo(float value)
{
	value = std::clamp(value, 0.0f, std::max(0.0f, contentHeight - viewHeight));
	if (value == offset)
		return;
	offset = value;
	Changed();
	onValueChanged(VerticalPosition());
}

void ScrollView::Show(const SceneObject &object)
{
	const auto *inner = object.Get<Talvaro::Place>();
	if (!inner || !inner->WasLaidOut())
		return;
	const Area &all = Rect().OnScreen(), &part = inner->OnScreen();
	if (part.y < all.y)
		MoveTo(offset - (all.y - part.y));
	else if (part.Bottom() > all.Bottom())
		MoveTo(offset + part.Bottom() - all.Bottom());
}

Vector2 ScrollView::WishOfAll(const Places &children, float width)
{
	return Column::WishOfAll(children, width);
}
void ScrollView::PutAll(const Places &children, const Area &room)
{
	Column::PutAll(children, room);
}

float ScrollView::Fit(float content, float view)
{
	const bool wasAtEnd = followsEnd && offset >= contentHeight - viewHeight - 1.0f;
	contentHeight = content;
	viewHeight = view;
	const float most = std::max(0.0f, content - view);
	offset = wasAtEnd ? most : std::clamp(offset, 0.0f, most);
	return offset;
}

Area ScrollView::Thumb(Vector2 size) const
{
	const float length = std::max(24.0f, size.y * size.y / std::max(contentHeight, 1.0f));
	return {size.x + 9.0f, (size.y - length) * (1.0f - VerticalPosition()), 6.0f, length};
}

void ScrollView::PaintAbove(Brush &brush, Vector2 size)
{
	if (!HasBar())
		return;
	const Area thumb = Thumb(size);
	const bool isPaper = brush.material == Material::Paper;
	brush.Box({thumb.x, 0.0f, 6.0f, size.y}, Theme::Flat(Theme::Rgb(isPaper ? 0xCDB98F : 0x1C2523), 3.0f));
	brush.Box(thumb, Theme::Flat(Theme::Rgb(isPaper ? 0x9A7E50 : 0x6F8178), 3.0f));
}

void ScrollView::OnWheel(const PointerEvent &event)
{
	MoveTo(offset - event.wheel.y * 60.0f);
}

bool ScrollView::TakesDrag(const PointerEvent &event)
{
	isThumbHeld = HasBar() && event.position.x > Rect().OnScreen().Right();
	return isThumbHeld || event.pointer >= 0;
}

void ScrollView::OnBeginDrag(const PointerEvent &event) {}

void ScrollView::OnDrag(const PointerEvent &event)
{
	// The pointer's y points up.
	const float view = Rect().Size().y;
	if (isThumbHeld)
		MoveTo(offset - event.delta.y * contentHeight / std::max(view, 1.0f));
	else
		MoveTo(offset + event.delta.y);
}

void ScrollView::OnEndDrag(const PointerEvent &event)
{
	isThumbHeld = false;
}

}
