#pragma once

#include "engine/core/object/Event.h"
#include "engine/ui/input/PointerEvents.h"
#include "engine/ui/layout/Layouts.h"

namespace Talvaro
{

// Shows a part of its children, which stand in a column, or as another layout of the same object says. Moved by the
// wheel, by its bar, by a finger, and by the keyboard's focus. It gives way where a window lacks room.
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
	// So that this object below it can be seen.
	void Show(const SceneObject &object);
	Event<float> onValueChanged; // the vertical position

	float height = 0.0f; // the most it wants; 0: all of its content

	bool HasBar() const { return contentHeight > viewHeight + 0.5f; }
	float Moved() const { return offset; }

	bool IsOnlyDefault() const override { return true; }
	Vector2 WishOfAll(const Places &children, float width) override;
	void PutAll(const Places &children, const Area &room) override;
	void PaintAbove(Brush &brush, Vector2 size) override;
	void OnWheel(const PointerEvent &event) override;
	bool TakesDrag(const PointerEvent &event) override; // fingers pull the content, a mouse only the thumb
	void OnBeginDrag(const PointerEvent &event) override;
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override;

	// Called while it is laid out: how high the content is and how much of it can be seen. Gives the way to move it up.
	float Fit(float content, float view);

private:
	void MoveTo(float value);
	Area Thumb(Vector2 size) const;

	float offset = 0.0f, contentHeight = 0.0f, viewHeight = 0.0f;
	bool followsEnd = false; // stays at the bottom when content is added
	bool isThumbHeld = false;
};

}
