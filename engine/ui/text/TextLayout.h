#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/ui/paint/Painter.h"
#include "engine/ui/paint/Theme.h"

namespace Talvaro
{

// A text divided into lines. Colour tags, <color=red>...</color>, may be nested; one that is never closed colours the
// rest, one that names no colour is left out. Bytes that are no UTF-8 show as a sign of their own. Lines break between
// words, Korean ones too; a word wider than the line is cut anywhere. What doesn't fit into the last line becomes "…".
class TextLayout
{
public:
	struct Options
	{
		TextStyle style = TextStyle::Body;
		float width = 1e6f;
		int lines = 1; // at most; 0 for any number
		bool hasTags = true;
		bool operator==(const Options &) const = default;
	};

	TextLayout() = default;
	TextLayout(std::string_view text, const Options &options);

	struct Line
	{
		int begin = 0, end = 0; // letters
		float width = 0.0f;
	};
	const std::vector<Line> &Lines() const { return lines; }
	Vector2 Size() const { return size; }
	bool IsCut() const { return isCut; }
	const std::string &PlainText() const { return plain; } // without tags
	// Where a letter begins, from the text's first one, all lines in a row.
	float LetterAt(int index) const { return signs[static_cast<std::size_t>(index)].x; }

	// `y` is the top of the first line. `align` 0: x is the left end, 0.5 the middle, 1 the right end.
	void Paint(Painter &painter, float x, float y, float scale, Color color, Material material, float align = 0.0f,
			   float lineHeight = 0.0f) const;

private:
	struct Sign
	{
		char32_t code;
		float x; // from the text's first letter
		int dye; // of the tag around it, 0 for none
	};

	std::vector<Sign> signs;
	std::vector<std::string> dyes; // 1 is the first
	std::vector<Line> lines;
	Options options;
	Vector2 size{0.0f, 0.0f};
	std::string plain;
	bool isCut = false;
};

}
