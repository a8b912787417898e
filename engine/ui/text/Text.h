#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/ui/layout/Widget.h"
#include "engine/ui/text/TextLayout.h"

namespace Talvaro
{

// How a widget wants the text of its own object to stand: the label of a button, the title of a window.
struct TextFrame
{
	Area area;
	TextStyle style = TextStyle::Body;
	Color color;
	float align = 0.0f, alignDown = 0.5f;
	int lines = 1;
	bool isContent = true; // counts when the object is measured
};

// UTF-8 with colour tags: "Text": "Hello <color=red>world</color>". On the object of a button, a window or the like it
// is its label or title, and looks like one unless told otherwise.
class Text : public Widget
{
public:
	static void Describe(ClassInfo<Text> &c);
	Text() { catchesPointer = false; }

	const std::string &GetText() const { return text; }
	void SetText(std::string value);
	TextStyle Style() const { return style.value_or(TextStyle::Body); }
	void SetStyle(TextStyle value);
	void SetInk(Ink value);
	// A colour of one's own, in place of the theme's.
	void SetColor(std::optional<Color> value);
	void SetAlign(float value); // 0 left, 0.5 centred, 1 right

	// As it stands now: "…" in place of what has no room.
	bool IsCut() const { return isCut; }

	Vector2 Wish(float width) override;
	int Depth() const override { return 4; }
	void Paint(Brush &brush, Vector2 size) override;

private:
	const TextLayout &LayOut(const TextLayout::Options &options);
	bool FrameOf(Vector2 size, Material material, TextFrame &frame) const;

	std::string text;
	std::optional<TextStyle> style;
	std::optional<Ink> ink;
	std::optional<Color> color;
	std::optional<float> align;
	int lines = 0;       // at most, then "…"; 0: as many as it needs
	bool hasTags = true; // false: shows them as typed

	bool isCut = false;
	std::unique_ptr<TextLayout> layout, measured;
	TextLayout::Options layoutFor, measuredFor;
};

}
