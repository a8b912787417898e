#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/ui/paint/Painter.h"

namespace Talvaro
{

class Canvas;
class CanvasGroup;
class Layout;
class ScrollView;
class Ui;
class Widget;

enum class Anchor
{
	Fill, // stretches over the parent; centred on an axis with a fixed size
	Center,
	Top,
	TopRight,
	Right,
	BottomRight,
	Bottom,
	BottomLeft,
	Left,
	TopLeft,
	FillTop, // full width, at the top
	FillRight,
	FillBottom,
	FillLeft,
	Beside, // next to the parent, top-aligned: to its right if it fits there, else on the side with more room
};

// The layout rectangle of an object under a canvas. It is added automatically; content lists it only to override
// defaults:
//   "LayoutRect": [52, 52]                                   a fixed size
//   "LayoutRect": {"anchor": "TopRight", "offset": [8, 8]}   a corner and the distance from it
// Rows, columns and grids arrange their children themselves; there `anchor` is the cross-axis alignment.
// The scene object's position is the rectangle's pivot, in screen pixels with the origin at the bottom left. Setting it
// moves the widget until a parent layout arranges it again.
class LayoutRect : public Component, private ObjectWatcher
{
public:
	static void Describe(ClassInfo<LayoutRect> &c);

	Anchor GetAnchor() const { return anchor; }
	void SetAnchor(Anchor value);
	// Inwards from the anchored edges; right and up from a centre anchor; the margin on a stretched axis.
	Vector2 Offset() const { return offset; }
	void SetOffset(Vector2 value);
	// 0 on an axis: sized by content.
	Vector2 FixedSize() const { return size; }
	void SetFixedSize(Vector2 value);
	// Excludes it from the parent's layout, so that only its anchor positions it.
	void SetIgnoresLayout(bool value);
	// Resets size, offset, pivot and scale so that it fills its parent.
	void Stretch();
	// Schedules a new arrangement without a repaint of its own layer.
	void InvalidatePosition() { Invalidate(PositionDirty); }
	// Schedules a repaint of the layer that it is part of, but not of its own.
	void InvalidateOpacity() { Invalidate(OpacityDirty); }

	// --- Layout results. Valid once the frame is drawn, or after Ui::LayoutNow.

	Vector2 Size() const { return {area.w, area.h}; } // in screen pixels
	// Ignores clipping by scroll views.
	bool Contains(Vector2 screenPoint) const;
	const UiRect &ScreenRect() const { return area; } // y down
	bool WasLaidOut() const { return isLaidOut; }

	// --- For layouts.

	// Measures the unscaled size for the given available width. Cached per layout pass.
	Vector2 PreferredSize(float width);
	// How much of its preferred height it can give up: the scroll views in it, if each keeps `minViewHeight`, and
	// whatever both grows and has a fixed and a minimum size.
	float ShrinkableHeight(float width, float minViewHeight);
	// Assigns its rectangle, relative to the parent's top left corner.
	void Arrange(const UiRect &slot);
	// Positions it by its anchor within `available`.
	void ArrangeByAnchor(const UiRect &available);
	float Grow() const { return grow; }
	bool IgnoresLayout() const { return ignoresLayout; }
	const std::vector<Widget *> &Widgets() const { return widgets; }
	template <class T> T *Find() const
	{
		for (Widget *widget : widgets)
			if (T *match = dynamic_cast<T *>(widget))
				return match;
		return nullptr;
	}

	void OnCreate() override;
	void OnDestroy() override;

private:
	friend class Ui;
	friend class FocusManager;
	friend class Widget;
	friend class PaintContext;

	enum DirtyFlag : unsigned char
	{
		PaintDirty = 1,
		PositionDirty = 2,
		LayoutDirty = 4,
		OpacityDirty = 8,
	};
	struct Child
	{
		SceneObject *object;
		std::uint64_t identity;
		LayoutRect *rect;
	};

	void Invalidate(unsigned flags);
	void MarkStale();
	void ObjectChanged(SceneObject &object, ObjectChange change) override;
	void ChildrenChanged(SceneObject &) override { MarkStale(); }
	// Update what is stale of the cached children and widgets, and return the accumulated dirty flags.
	unsigned SyncSelf();
	unsigned SyncDescendants();
	bool IsCacheValid() const;
	void RebuildCache();
	unsigned ReadTransform();
	bool TryTranslate();
	void Translate(Vector2 delta);
	void ApplyRect(const UiRect &requested);
	UiRect RectBeside(Vector2 own);
	void ArrangeContent();
	void WriteTransform();
	Vector2 InnerSize() const { return {area.w / scale, area.h / scale}; }

	// Settings.
	Anchor anchor = Anchor::Fill;
	Vector2 offset{0.0f, 0.0f}, size{0.0f, 0.0f}, pivot{0.5f, 0.5f};
	Vector2 minSize{0.0f, 0.0f}, maxSize{0.0f, 0.0f};
	// Weight with which it shares the free space of a row or column. In a column, a fixed size keeps its proportions.
	float grow = 0.0f;
	bool ignoresLayout = false;
	// Left, bottom, right and top as fractions of the parent. Overrides `anchor`.
	std::optional<Vector4> anchors;

	// Cached from the scene.
	std::vector<Child> children;               // active children only
	std::vector<LayoutRect *> managedChildren; // those that its layout arranges
	std::vector<Widget *> widgets;
	std::size_t componentCount = ~std::size_t{0};
	Layout *layout = nullptr;
	ScrollView *scroll = nullptr;
	Canvas *canvas = nullptr;
	CanvasGroup *group = nullptr;
	LayoutRect *parent = nullptr; // while laid out
	unsigned char dirty = LayoutDirty;
	bool isStale = true; // the above or the scene object may have changed since the last synchronisation
	bool hasStaleDescendant = true;

	// Layout results.
	UiRect area;
	float scale = 1.0f; // product of its own scale and its ancestors'
	bool isLaidOut = false;
	bool isMovedByCode = false;
	bool isSelfSized = false;     // windows and cards don't stretch
	bool isPureContainer = false; // paints nothing itself
	bool isInWorld = false;       // its transform is in world space
	std::uint32_t syncedVersion = 0;
	Vector3 syncedPosition{0.0f, 0.0f, 0.0f};   // local position at the last synchronisation
	Vector3 anchoredPosition{0.0f, 0.0f, 0.0f}; // local position before code moved it
	Vector3 syncedScale{1.0f, 1.0f, 1.0f};
	float measuredWidth = -1.0f;
	Vector2 preferred{0.0f, 0.0f};
	std::uint32_t measuredPass = 0;
};

}
