#pragma once

#include <array>
#include <span>
#include <string>

#include "engine/core/math/Maths.h"
#include "engine/ui/text/Font.h"

namespace Talvaro
{

class Picture;

// A rectangle in logical pixels. Screen, Camera and Input use logical pixels too; only the painter applies the display
// scale. Unlike in the rest of the game, the origin is at the top left and y points down.
struct UiRect
{
	float x = 0.0f, y = 0.0f, w = 0.0f, h = 0.0f;

	float Right() const { return x + w; }
	float Bottom() const { return y + h; }
	bool Contains(Vector2 point) const { return point.x >= x && point.y >= y && point.x < x + w && point.y < y + h; }
	UiRect Inset(float left, float top, float right, float bottom) const
	{
		return {x + left, y + top, w - left - right, h - top - bottom};
	}
	UiRect Inset(float all) const { return Inset(all, all, all, all); }
	UiRect Translated(float dx, float dy) const { return {x + dx, y + dy, w, h}; }
	UiRect Intersection(const UiRect &other) const; // empty if they don't overlap
	bool operator==(const UiRect &) const = default;
};

// Fill, border and shadow of a rounded rectangle.
struct BoxStyle
{
	Color top{0, 0, 0, 0}, bottom{0, 0, 0, 0}; // vertical gradient
	Color edge{0, 0, 0, 0};                    // inner border
	Color light{0, 0, 0, 0};                   // highlight under the top border
	std::array<float, 4> radii{};              // clockwise from the top left
	float border = 1.0f;                       // border width
	float notch = 0.0f;                        // depth of the notch in a ribbon's bottom edge
	bool isWoven = false;
	float shadowOffset = 0.0f, shadowBlur = 0.0f, shadow = 0.0f; // `shadow` is the opacity
};

// A monochrome vector icon on a 24 x 24 grid. The path lists points as "x y"; "~" marks a quadratic Bezier control
// point and "," starts a new contour. Contours are stroked with `lineWidth`, or filled if it is 0.
struct SymbolShape
{
	std::string path;
	float lineWidth = 0.0f;
};

// One character of a laid-out line of text.
struct PositionedGlyph
{
	char32_t code = 0;
	float x = 0.0f; // from the start of the line
	Color color;
};

// The rendering backend of the UI, in retained mode: everything drawn since the last CommitLayer forms a layer, which
// stays cached until it is replaced or dropped. Edges and baselines snap to display pixels.
// The client implements it with ScreenPainter; tests use a recording one.
class Painter
{
public:
	virtual ~Painter() = default;

	// Applied to subsequent draw calls.
	UiRect clip{-1e5f, -1e5f, 2e5f, 2e5f};
	float opacity = 1.0f;

	virtual void DrawBox(const UiRect &area, const BoxStyle &style) = 0;
	// `symbol` is cached by address and must outlive the painter.
	virtual void DrawSymbol(const SymbolShape &symbol, const UiRect &area, Color color, float outline = 0.0f) = 0;
	// Fills `area` with the region `uv` of the picture, in normalised coordinates from its top left.
	virtual void DrawPicture(const Picture &picture, const UiRect &area, Color tint = {},
							 const UiRect &uv = {0, 0, 1, 1}, float degrees = 0.0f) = 0;
	// `y` is the baseline and `size` is in logical pixels. All outlines are drawn below all glyphs.
	virtual void DrawTextLine(std::span<const PositionedGlyph> glyphs, float x, float y, Font font, float size,
							  float outline = 0.0f) = 0;

	// Finishes a layer, replacing any with the same id. Its coordinates are relative to the position given to
	// ShowLayer. Returns false if an atlas overflowed and all layers were dropped; they must then all be repainted.
	virtual bool CommitLayer(int layer) = 0;
	// Sets a layer's sort order (higher is on top), position and opacity without repainting it. Opacity 0 hides it.
	virtual void ShowLayer(int layer, int order, float x, float y, float layerOpacity) = 0;
	virtual void DropLayer(int layer) = 0;

	// True once after the cached layers were lost, for example because the display scale changed.
	virtual bool NeedsFullRepaint() { return false; }
};

}
