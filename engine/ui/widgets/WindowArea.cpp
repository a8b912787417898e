#include "engine/ui/widgets/WindowArea.h"

#include <algorithm>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void WindowArea::Describe(ClassInfo<WindowArea> &c)
{
	c.Base<Component>();
	c.Field("top", &WindowArea::top);
	c.Field("right", &WindowArea::right);
	c.Field("bottom", &WindowArea::bottom);
	c.Field("corner", &WindowArea::corner);
	c.Field("hotbar", &WindowArea::hotbar);
	c.Field("columnWidths", &WindowArea::columnWidths);
}

UiRect WindowArea::Place(Anchor anchor, Vector2 size, float minHeight, Vector2 screen) const
{
	constexpr float gap = 8.0f, characterRoom = 120.0f; // left free on either side of the centre where possible
	const float centre = screen.x / 2.0f, rightEdge = screen.x - right, bottomEdge = screen.y - bottom;
	float x = 0.0f;
	if (anchor == Anchor::Left)
	{
		x = std::min(centre - characterRoom, rightEdge - columnWidths.y - gap) - size.x;
		if (x < corner.x)
			x = gap;
	}
	else
	{
		x = std::min(anchor == Anchor::Center ? centre - size.x / 2.0f : centre + characterRoom, rightEdge - size.x);
		x = std::max(x, anchor == Anchor::Right ? columnWidths.x + 2.0f * gap : corner.x);
	}

	const float topEdge = x < corner.x ? corner.y : top, room = bottomEdge - topEdge;
	const float height = std::min(size.y, std::max(room, minHeight));
	if (height <= room)
		return {x, topEdge + (room - height) / 2.0f, size.x, height};
	return {x, x < corner.x ? std::min(topEdge, screen.y - hotbar - height) : bottomEdge - height, size.x, height};
}

}
