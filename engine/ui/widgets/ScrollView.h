#pragma once

#include "engine/core/object/Event.h"
#include "engine/ui/input/PointerEvents.h"
#include "engine/ui/layout/Layouts.h"

namespace Talvaro
{

// Clips its children and scrolls them vertically by wheel, scrollbar, touch drag or keyboard focus. They form a column
// unless the object has another layout. It shrinks when its parent column overflows.
class ScrollView : public Column, public IWheel, public IDrag
{
public:
	static void Describe(ClassInfo<ScrollView> &c);
	ScrollView();

	// 1 at the top, 0 at the bottom.
	float VerticalPosition() const;
	void SetVerticalPosition(float value);
	void ScrollToTop() { SetVerticalPosition(1.0f); }
	void ScrollToBottom() { SetVerticalPosition(0.0f); }
	void ScrollBy(float pixels) { ScrollTo(offset + pixels); } // positive: towards the bottom
	// Scrolls just far enough to make this descendant visible.
	void ScrollIntoView(const SceneObject &object);
	bool IsInView(const SceneObject &object) const; // any part of this descendant, as last laid out
	Event<float> onValueChanged; // the vertical position

	float maxHeight = 0.0f;       // limits the preferred height; 0: unlimited
	bool hidesCutEntries = false; // an entry that the bottom edge would cut isn't painted until it fits

	bool HasScrollbar() const { return contentHeight > viewHeight + 0.5f; }
	float ScrollOffset() const { return offset; }

	bool IsFallback() const override { return true; }
	Vector2 MeasureChildren(const Rects &children, float width) override;
	void ArrangeChildren(const Rects &children, const UiRect &available) override;
	void PaintOverlay(PaintContext &context, Vector2 size) override;
	void OnWheel(const PointerEvent &event) override;
	bool AcceptsDrag(const PointerEvent &event) override; // touches drag the content, the mouse only the thumb
	void OnBeginDrag(const PointerEvent &event) override;
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override;

	// Called during layout with the content and viewport heights. Returns the clamped scroll offset.
	float UpdateExtents(float content, float view);

private:
	void ScrollTo(float value);
	void Swipe(float pixels); // past its end, the list around this one scrolls on
	UiRect ThumbRect(Vector2 size) const;

	float offset = 0.0f, contentHeight = 0.0f, viewHeight = 0.0f;
	bool sticksToBottom = false; // stays at the bottom when content is added
	bool isThumbHeld = false;
};

}
