#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/ui/layout/Widget.h"
#include "engine/ui/text/TextLayout.h"

namespace Talvaro
{

// Position and default style that a widget gives the Text on its object: a button's label, a window's title.
struct LabelFrame
{
	UiRect area;
	TextStyle style = TextStyle::Body;
	Color color;
	float align = 0.0f, verticalAlign = 0.5f;
	int maxLines = 1;
	bool affectsSize = true; // included when the object is measured
};

// A UTF-8 label with colour tags: "Text": "Hello <color=red>world</color>". On the object of a button or window it
// becomes its label or title, and takes that default style.
class Text : public Widget
{
public:
	static void Describe(ClassInfo<Text> &c);
	Text() { isHitTarget = false; }

	const std::string &GetText() const { return text; }
	void SetText(std::string value);
	void SetColorRole(ColorRole value);
	// Overrides the theme colour.
	void SetColor(std::optional<Color> value);

	// True if it was last painted with an ellipsis.
	bool IsTruncated() const { return isTruncated; }

	Vector2 PreferredSize(float width) override;
	int PaintOrder() const override { return 4; }
	void Paint(PaintContext &context, Vector2 size) override;

private:
	const TextLayout &LayOut(const TextLayout::Options &options);
	bool FindLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const;

	std::string text;
	std::optional<TextStyle> style;
	std::optional<ColorRole> colorRole;
	std::optional<Color> color;
	std::optional<float> align;
	int maxLines = 0;    // truncated with an ellipsis beyond this; 0: unlimited
	bool hasTags = true; // false shows tags literally

	bool isTruncated = false;
	std::unique_ptr<TextLayout> layout, measured;
	TextLayout::Options layoutOptions, measuredOptions;
};

}
