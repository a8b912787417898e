#pragma once

#include <array>
#include <span>
#include <string>

#include "engine/core/math/Maths.h"
#include "engine/ui/text/Font.h"

namespace Talvaro
{

class Picture;

// A part of the screen in logical pixels: all positions and sizes of the game are in them, those of Screen, Camera and
// Input too, and only a painter multiplies them by the display's scale. Other than in the rest of the game y points
// down here, as lines of text do, and the origin is the upper left corner.
struct Area
{
	float x = 0.0f, y = 0.0f, w = 0.0f, h = 0.0f;

	float Right() const { return x + w; }
	float Bottom() const { return y + h; }
	bool Contains(Vector2 point) const { return point.x >= x && point.y >= y && point.x < x + w && point.y < y + h; }
	Area Inset(float left, float top, float right, float bottom) const
	{
		return {x + left, y + top, w - left - right, h - top - bottom};
	}
	Area Inset(float all) const { return Inset(all, all, all, all); }
	Area Moved(float dx, float dy) const { return {x + dx, y + dy, w, h}; }
	Area Common(const Area &other) const; // without width or height when there is none
	bool operator==(const Area &) const = default;
};

// How a box looks.
struct BoxStyle
{
	Color top{0, 0, 0, 0}, bottom{0, 0, 0, 0}; // a gradient
	Color edge{0, 0, 0, 0};                    // a border inside the box
	Color light{0, 0, 0, 0};                   // a line below its upper border, for round corners
	std::array<float, 4> radii{};              // clockwise from the upper left
	float border = 1.0f;                       // width of the edge
	float notch = 0.0f;                        // depth of the cut in a ribbon's lower end
	bool isWoven = false;
	float shadowDrop = 0.0f, shadowBlur = 0.0f, shadow = 0.0f; // the last is its opacity
};

// A drawing of one colour on a square of 24: points "x y"; "~" before one only bends the line towards it, "," begins a
// new line. Lines have a width; with 0 they are filled instead.
struct SymbolShape
{
	std::string path;
	float lineWidth = 0.0f;
};

// One letter of a line of text.
struct Letter
{
	char32_t code = 0;
	float x = 0.0f; // from the line's beginning
	Color color;
};

// Draws what the widgets hold. What is painted between Begin and Keep is a canvas: it stays, at no cost, until it is
// painted again or dropped. Edges and base lines move to the nearest pixel of the display.
// The window has one that draws on the screen, tests have one that writes down what it is told.
class Painter
{
public:
	virtual ~Painter() = default;

	// For what is painted next.
	Area clip{-1e5f, -1e5f, 2e5f, 2e5f};
	float opacity = 1.0f;

	virtual void Box(const Area &area, const BoxStyle &fill) = 0;
	// `symbol` stays where it is in memory for as long as the painter lives.
	virtual void Symbol(const SymbolShape &symbol, const Area &area, Color color, float outline = 0.0f) = 0;
	// Fills the area; `part` says which part of the picture, as fractions of it from its upper left corner.
	virtual void Draw(const Picture &picture, const Area &area, Color tint = {}, const Area &part = {0, 0, 1, 1},
					  float degrees = 0.0f) = 0;
	// One line, y on its base line. `size` in logical pixels; with an outline all letters lie above all outlines.
	virtual void Line(std::span<const Letter> letters, float x, float y, Font font, float size,
					  float outline = 0.0f) = 0;

	// Ends a canvas and puts it in place of the one that had this number. Positions in it are relative to where Show
	// puts it. False when the painter ran out of room and dropped everything: then all canvases must be painted again.
	virtual bool Keep(int canvas) = 0;
	// Moves, fades and orders a kept canvas without painting it again. Higher orders lie above. Opacity 0 hides it.
	virtual void Show(int canvas, int order, float x, float y, float canvasOpacity) = 0;
	virtual void Drop(int canvas) = 0;

	// True once after the scale has changed, or whenever else the kept canvases were lost.
	virtual bool MustRepaint() { return false; }
};

}
