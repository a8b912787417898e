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
	Fill, // all of the parent's room, or its middle where it has a size
	Center,
	Top,
	TopRight,
	Right,
	BottomRight,
	Bottom,
	BottomLeft,
	Left,
	TopLeft,
	FillTop, // the whole width, at the top
	FillRight,
	FillBottom,
	FillLeft,
	Beside, // outside of the parent, level with its top, on the side that has more room
};

// The rectangle of an object below a canvas. Every such object has one; a file writes it only to say something:
//   "Place": [52, 52]                                        a size
//   "Place": {"anchor": "TopRight", "offset": [8, 8]}        a corner, and the distance from it
// Rows, columns and grids place their children themselves; there `anchor` says where a child stands across the row.
//
// The scene object's own position is the rectangle's pivot, in pixels of the screen, origin at the bottom left. Writing
// it moves the widget, until a row or column places it again.
class Place : public Component
{
public:
	static void Describe(ClassInfo<Place> &c);

	Talvaro::Anchor GetAnchor() const { return anchor; }
	void SetAnchor(Talvaro::Anchor value);
	// In from the anchored sides; from the middle right and up. Where a side is filled: the room left free there.
	Vector2 Offset() const { return offset; }
	void SetOffset(Vector2 value);
	// 0 in a direction: as large as the content.
	Vector2 WantedSize() const { return size; }
	void SetWantedSize(Vector2 value);
	Vector2 Pivot() const { return pivot; }
	void SetPivot(Vector2 value);
	// Share of the room that is left in a row or column.
	void SetGrow(float value);
	// Free of the row or column that its parent makes: stands by its anchor alone.
	void SetFree(bool value);
	// Takes all of its parent's room, whatever it was before, at scale 1.
	void Stretch();
	// It stands elsewhere, but looks the same.
	void Moved() { changes |= Move; }

	// --- What came of it. Up to date when the frame is drawn, or after Ui::LayoutNow.

	Vector2 Size() const { return {area.w, area.h}; } // on the screen
	// "Is this point of the screen inside?", also for points outside of what a scroll view shows.
	bool Contains(Vector2 screenPoint) const;
	const Area &OnScreen() const { return area; } // y down
	bool WasLaidOut() const { return hasArea; }

	// --- For layouts.

	// The size it would like to have in a room of this width, its scale not counted.
	Vector2 Wish(float width);
	// Its part of the parent, from the parent's upper left corner.
	void Put(const Area &part);
	// Where its anchor puts it in this room.
	void PutByAnchor(const Area &room);
	float Grow() const { return grow; }
	bool IsFree() const { return isFree; }
	const std::vector<Widget *> &Widgets() const { return widgets; }
	template <class T> T *Find() const
	{
		for (Widget *widget : widgets)
			if (T *found = dynamic_cast<T *>(widget))
				return found;
		return nullptr;
	}

	void OnDestroy() override;

private:
	friend class Ui;
	friend class KeyFocus;
	friend class Widget;
	friend class Brush;

	enum Change : unsigned char
	{
		Paint = 1,
		Move = 2,
		Arrange = 4,
	};
	struct Child
	{
		SceneObject *object;
		std::uint64_t identity;
		Place *place;
	};

	// Brings the lists below up to date with the scene, and tells what changed here since the last time.
	unsigned UpdateSelf(); // without what is below
	unsigned UpdateBelow();
	bool Matches() const;
	void Build();
	unsigned FollowObject();
	void PutAt(const Area &part);
	void ArrangeContent();
	void WriteObject();
	Vector2 InnerSize() const { return {area.w / scale, area.h / scale}; }

	// Settings.
	Talvaro::Anchor anchor = Talvaro::Anchor::Fill;
	Vector2 offset{0.0f, 0.0f}, size{0.0f, 0.0f}, pivot{0.5f, 0.5f};
	Vector2 least{0.0f, 0.0f}, most{0.0f, 0.0f};
	float grow = 0.0f;
	bool isFree = false; // of the row or column that its parent makes
	// Left, bottom, right and top as parts of the parent, in place of the anchor.
	std::optional<Vector4> anchors;

	// The scene as it was last seen.
	std::vector<Child> children; // active ones
	std::vector<Widget *> widgets;
	std::size_t componentCount = ~std::size_t{0};
	Layout *layout = nullptr;
	ScrollView *scroll = nullptr;
	Canvas *canvas = nullptr;
	CanvasGroup *group = nullptr;
	Place *parent = nullptr; // while laid out
	unsigned char changes = Arrange;

	// The result.
	Area area;
	float scale = 1.0f; // all scales above, and the own one
	bool hasArea = false;
	bool isMovedByCode = false;
	bool isSelfSized = false; // fills no room: windows and cards
	bool isPlain = false;     // shows nothing itself
	bool isInWorld = false;   // its object stands in the world, not on the screen
	std::uint32_t seenVersion = 0;
	Vector3 written{0.0f, 0.0f, 0.0f};    // the object's place below its parent, as last seen here
	Vector3 anchoredAt{0.0f, 0.0f, 0.0f}; // where it stood before code moved it
	Vector3 writtenScale{1.0f, 1.0f, 1.0f};
	float wishWidth = -1.0f;
	Vector2 wish{0.0f, 0.0f};
	std::uint32_t wishPass = 0;
};

}
