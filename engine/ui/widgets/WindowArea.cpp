/*
 * Works out a window's default rectangle from its anchor, its size and the screen edges reserved
 * for the HUD. Place chooses x first, since x decides which vertical limits apply. The left column
 * follows from the screen and the reserved widths, while a window anchored Right also makes way
 * for the open windows of the left column.
 */
#include "engine/ui/widgets/WindowArea.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/ui/widgets/Window.h"

namespace Talvaro
{

namespace
{

constexpr float gap = 8.0f, characterRoom = 120.0f; // left free on either side of the centre where possible

}

void WindowArea::Describe(ClassInfo<WindowArea> &c)
{
	c.Base<Component>();
	c.Fields<&WindowArea::top, &WindowArea::right, &WindowArea::bottom, &WindowArea::corner, &WindowArea::hotbar,
			 &WindowArea::columnWidths, &WindowArea::leftCard>();
}

float WindowArea::LeftColumnX(float width, Vector2 screen) const
{
	if (App().settings.isMobile)
		return 0.0f;
	const float centre = screen.x / 2.0f;
	// On a screen 1280 wide with right = 0 and the default column widths, a window 344 wide ends
	// at min(520, 619), so x is 176.
	const float x = std::min(centre - characterRoom, screen.x - right - columnWidths.y - gap) - width;
	if (x >= corner.x)
		return x;
	// Too narrow to clear the corner: the window stands beside an active card if it then ends
	// before the centre, else near the screen's edge.
	return leftCard && leftCard->IsActive() && corner.x + width + gap < centre ? corner.x : gap;
}

float WindowArea::LeftColumnEdge(Vector2 screen) const
{
	float edge = 0.0f;
	for (const Window *window : openWindows)
		if (window->GetRect().GetAnchor() == Anchor::Left)
			edge = std::max(edge, LeftColumnX(window->width, screen) + window->width);
	return edge;
}

UiRect WindowArea::Place(Anchor anchor, Vector2 size, float minHeight, Vector2 screen) const
{
	const float centre = screen.x / 2.0f, rightEdge = screen.x - right, bottomEdge = screen.y - bottom;
	float x = 0.0f;
	if (anchor == Anchor::Left)
		x = LeftColumnX(size.x, screen);
	else
	{
		x = std::min(anchor == Anchor::Center ? centre - size.x / 2.0f : centre + characterRoom, rightEdge - size.x);
		if (anchor != Anchor::Right)
			x = std::max(x, corner.x);
		else if (const float edge = LeftColumnEdge(screen); edge > 0.0f || x < corner.x)
			x = std::max(std::min(x, screen.x - CardRoom - size.x), edge + gap); // the card has no room on the left
	}

	// Not centred: nothing may move under the pointer when a list loses a row.
	const bool isBelowCorner = x < corner.x;
	const float highest = isBelowCorner ? corner.y : top, lowest = isBelowCorner ? screen.y - hotbar : bottomEdge;
	// minHeight wins over the room: with 300 free, a minimum of 400 and a size of 500, the height
	// is 400 and the top moves up by 100.
	const float height = std::min(size.y, std::max(lowest - highest, minHeight));
	return {x, std::min(highest, lowest - height), size.x, height};
}

}
