#pragma once

#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/ui/layout/LayoutRect.h"

namespace Talvaro
{

class Window;

// Keeps the windows below its object off the edges of the screen, where a HUD has its gauges. Windows anchored Left
// form one column and all others a second, so that one of each can be used side by side. On a screen too small for
// that, the top and the right edge are covered first. The player can still drag a window anywhere.
class WindowArea : public Component
{
public:
	static void Describe(ClassInfo<WindowArea> &c);

	static constexpr float CardWidth = 300.0f;           // of an item's card beside its window
	static constexpr float CardRoom = CardWidth + 20.0f; // with the gaps, which a phone doesn't have

	// The default rectangle of a window that can shrink from `size` down to `minHeight`. Not clamped to the screen.
	UiRect Place(Anchor anchor, Vector2 size, float minHeight, Vector2 screen) const;

	// The open windows below its object, in no particular order. They add and remove themselves.
	const std::vector<Window *> &OpenWindows() const { return openWindows; }
	void Add(Window &window) { openWindows.push_back(&window); }
	void Remove(Window &window) { std::erase(openWindows, &window); }
	// The right edge of those that are anchored Left, which all others keep free; 0 if there are none.
	float LeftColumnEdge(Vector2 screen) const;

	float top = 0.0f, right = 0.0f, bottom = 0.0f; // reserved along these edges
	Vector2 corner{0.0f, 0.0f};                    // reserved at the top left
	// The part of `bottom` that even tall cards and windows at the left leave free. They rather cover the corner.
	float hotbar = 0.0f;
	Vector2 columnWidths{344.0f, 653.0f}; // of the widest windows anchored Left and Right
	Ref<SceneObject> leftCard;            // below the corner. While it is active, windows that fit stand on its right

private:
	float LeftColumnX(float width, Vector2 screen) const;

	std::vector<Window *> openWindows;
};

}
