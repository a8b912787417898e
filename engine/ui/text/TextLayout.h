#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/ui/paint/Painter.h"
#include "engine/ui/paint/Theme.h"

namespace Talvaro
{

// Makes a label show the tags in `text` literally, and tabs as spaces. For what players have written, such as names.
std::string EscapeTags(std::string_view text);

// Breaks text into lines by greedy word wrap, Korean included; a word wider than the line is split at any character.
// Text that overflows the last line is replaced by an ellipsis.
// Colour tags, <color=red>...</color>, may be nested; an unclosed one applies to the end and one with an unknown colour
// has no effect. Invalid UTF-8 is shown as U+FFFD.
// A tab sets the rest of its line in bold against the right edge, which makes columns of labels and values. Without
// hasTags it is a space.
class TextLayout
{
public:
	struct Options
	{
		TextStyle style = TextStyle::Body;
		float width = 1e6f;
		int maxLines = 1; // 0: unlimited
		bool hasTags = true;
		bool operator==(const Options &) const = default;
	};

	TextLayout() = default;
	TextLayout(std::string_view text, const Options &options);

	struct Line
	{
		int begin = 0, end = 0; // character indices
		float width = 0.0f;
	};
	const std::vector<Line> &Lines() const { return lines; }
	Vector2 Size() const { return size; }
	bool IsTruncated() const { return isTruncated; }
	const std::string &PlainText() const { return plain; } // without tags
	// Offset of a character from the start of the text, as if it were all on one line. Beyond an ellipsis, of its end.
	float CharacterX(int index) const
	{
		return characters[std::min(static_cast<std::size_t>(index), characters.size() - 1)].x;
	}

	// `y` is the top of the first line. `align` 0: x is the left end, 0.5 the middle, 1 the right end.
	void Paint(Painter &painter, float x, float y, float scale, Color color, ThemeSurface surface, float align = 0.0f,
			   float lineHeight = 0.0f) const;

private:
	struct Character
	{
		char32_t code;
		float x;        // from the start of the text
		int colorIndex; // 1-based index into tagColors; 0 for the default colour
		bool isAfterTab = false;
	};

	void ReadCharacters(std::string_view text); // without the tags, and with a line feed at the end
	void BreakLines();

	std::vector<Character> characters;
	std::vector<std::string> tagColors;
	std::vector<Line> lines;
	Options options;
	Vector2 size{0.0f, 0.0f};
	std::string plain;
	bool isTruncated = false;
};

}
