/*
 * Turns tagged UTF-8 text into measured lines and paints them. Reading strips the tags and places
 * the characters as if on one endless line, so the width of any stretch is the difference of two
 * positions. Line breaking then cuts this row into index ranges and relies on the line feed that
 * reading puts at its end. Tag colours are stored by name and resolved only when painting, which
 * lets one layout be painted on different surfaces and at different scales.
 */
#include "engine/ui/text/TextLayout.h"

#include <algorithm>

#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace
{

// Limits on untrusted text; anything beyond them is ignored.
constexpr std::size_t maxBytes = 60000;
// Includes the default colour at the bottom of the stack, so 63 nested tags take effect.
constexpr std::size_t maxTagDepth = 64;

constexpr float minTabWidth = 12.0f;

// Before an apostrophe, at font size 1. Korean fonts draw it so close to the letter before that "I’m" reads as "Γm".
constexpr float apostropheGap = 0.04f;

// Measuring and painting both choose the font here; otherwise the glyphs would not match their
// measured positions.
Font FontOf(const TextMetrics &metrics, bool isAfterTab)
{
	return isAfterTab && metrics.font == Font::Body ? Font::Bold : metrics.font;
}

bool IsTagStart(std::string_view text)
{
	return text.starts_with("<color=") || text.starts_with("</color");
}

}

std::string EscapeTags(std::string_view text)
{
	std::string escaped;
	escaped.reserve(text.size());
	for (const char byte : text)
	{
		escaped += byte == '\n' || byte == '\t' ? ' ' : byte; // these would start a line or a column of their own
		// Separates "<" from "color=", so IsTagStart no longer matches. ReadCharacters drops this
		// character, so it takes no width.
		if (byte == '<')
			escaped += "\u200B"; // a zero-width space
	}
	return escaped;
}

TextLayout::TextLayout(std::string_view text, const Options &value) : options(value)
{
	isTruncated = text.size() > maxBytes;
	ReadCharacters(text.substr(0, maxBytes));
	BreakLines();
}

void TextLayout::ReadCharacters(std::string_view text)
{
	const TextMetrics &metrics = Theme::Metrics(options.style);
	std::vector<int> colorStack{0};
	std::size_t overflowDepth = 0;
	float x = 0.0f;
	bool isAfterTab = false;
	characters.reserve(text.size());
	const auto add = [&](std::string_view part)
	{
		for (char32_t code : ToCodePoints(part))
		{
			if (code == U'\r' || code == U'\0' || code == U'\u200B')
				continue;
			// Only the first tab of a line starts the right column.
			if (code == U'\t' && (!options.hasTags || isAfterTab))
				code = U' ';
			if (code == U'’')
				x += apostropheGap * metrics.size;
			// The tab itself counts as after the tab, and a line feed ends the column: in
			// "HP\t5\n" the tab and the 5 are marked.
			isAfterTab = code == U'\t' || (isAfterTab && code != U'\n');
			characters.push_back({code, x, colorStack.back(), isAfterTab});
			if (code == U'\t')
				x += minTabWidth;
			else if (code != U'\n')
				x += Fonts::Advance(FontOf(metrics, isAfterTab), code) * metrics.size;
		}
		plain += part;
	};
	while (!text.empty())
	{
		std::size_t next = options.hasTags ? text.find('<') : text.npos;
		if (next == 0 && IsTagStart(text))
		{
			// The ">" must be among the first 64 bytes, or the "<" is shown as ordinary text.
			const std::size_t end = text.substr(0, 64).find('>');
			if (end != text.npos)
			{
				if (text[1] == '/')
				{
					// Closing tags first cancel the openings that were too deep to be stacked, so
					// the outer colours stay paired. A surplus closing tag leaves the default
					// colour in place.
					if (overflowDepth > 0)
						--overflowDepth;
					else if (colorStack.size() > 1)
						colorStack.pop_back();
				}
				else if (colorStack.size() >= maxTagDepth)
					++overflowDepth;
				else
				{
					// "<color=" has 7 bytes: in "<color=red>" the ">" is at 10, which leaves 3
					// bytes, "red". Repeated names share one entry.
					const std::string name(text.substr(7, end - 7));
					auto found = std::find(tagColors.begin(), tagColors.end(), name);
					if (found == tagColors.end())
						found = tagColors.insert(tagColors.end(), name);
					colorStack.push_back(static_cast<int>(found - tagColors.begin()) + 1);
				}
				text.remove_prefix(end + 1);
				continue;
			}
		}
		// This "<" is plain text. Searching from 1 puts it into the next part; with next at 0 the
		// loop would never advance.
		if (next == 0)
			next = text.find('<', 1);
		add(text.substr(0, next));
		text.remove_prefix(std::min(next, text.size()));
	}
	characters.push_back({U'\n', x, 0});
}

void TextLayout::BreakLines()
{
	const TextMetrics &metrics = Theme::Metrics(options.style);
	const float maxWidth = options.width + 0.01f, ellipsisWidth = Fonts::Advance(metrics.font, U'…') * metrics.size;
	const std::size_t last = characters.size() - 1;
	// The second condition adds an empty line after a final line feed: "a\n" has two lines, an
	// empty text none.
	for (std::size_t begin = 0; begin < last || (begin == last && last > 0 && characters[last - 1].code == U'\n');)
	{
		const float start = characters[begin].x;
		std::size_t end = begin, wordBreak = begin;
		// The next character's x is the right edge of this one. The closing line feed stops the
		// loop before end + 1 can leave the array. With 10 pixels per character and a width of 45,
		// "ab cd" stops at "d" and goes back to the space at 2.
		for (; characters[end].code != U'\n' && characters[end + 1].x - start <= maxWidth; ++end)
			if (characters[end + 1].code == U' ' || characters[end + 1].code == U'\t')
				wordBreak = end + 1;
		if (characters[end].code == U' ') // a space may hang over the edge
			wordBreak = end;
		const bool isWrapped = characters[end].code != U'\n';
		const bool isLast = options.maxLines > 0 && static_cast<int>(lines.size()) + 1 == options.maxLines;
		if (isLast && (isWrapped || end < last))
		{
			// Removes characters until the ellipsis fits and does not follow a space. Even if
			// nothing else is left, the ellipsis stays.
			while (end > begin &&
				   (characters[end].x + ellipsisWidth - start > maxWidth || characters[end - 1].code == U' '))
				--end;
			isTruncated = true;
			const int colorIndex = end > begin ? characters[end - 1].colorIndex : 0;
			// Leaves room for the ellipsis and a new closing line feed, whose x is the ellipsis's
			// right edge.
			characters.resize(end + 2);
			characters[end] = {U'…', characters[end].x, colorIndex};
			characters[end + 1] = {U'\n', characters[end].x + ellipsisWidth, 0};
			lines.push_back({static_cast<int>(begin), static_cast<int>(end) + 1, characters[end + 1].x - start});
			break;
		}
		if (isWrapped && wordBreak > begin)
			end = wordBreak;
		else if (isWrapped && end == begin)
			++end; // at least one character per line
		lines.push_back({static_cast<int>(begin), static_cast<int>(end), characters[end].x - start});
		if (end == last)
			break;
		// A line feed or space at the break is swallowed. After a split inside a word, the next
		// line starts with the very next character.
		begin = end + (characters[end].code == U'\n' || characters[end].code == U' ');
	}
	for (const Line &line : lines)
		size.x = std::max(size.x, line.width);
	size.y = metrics.line * static_cast<float>(lines.size());
}

void TextLayout::Paint(Painter &painter, float x, float y, float scale, Color color, ThemeSurface surface, float align,
					   float lineHeight) const
{
	const TextMetrics &metrics = Theme::Metrics(options.style);
	if (lineHeight <= 0.0f)
		lineHeight = metrics.line;
	std::vector<Color> colors{color};
	for (const std::string &name : tagColors)
	{
		Color tagColor = color;
		// Multiplying the opacities fades tagged words along with the rest of the label. An entry
		// is added even for an unresolved name, as colorIndex counts on the order of tagColors.
		if (Theme::TagColor(name, surface, tagColor))
			tagColor.a *= color.a;
		colors.push_back(tagColor);
	}
	std::vector<PositionedGlyph> glyphs;
	for (const Line &line : lines)
	{
		const float top = y,
					baseline = top + scale * (lineHeight / 2.0f + Fonts::BaselineOffset(metrics.font) * metrics.size);
		// Moved on before the clip test, so skipped lines still take up their height.
		y += lineHeight * scale;
		if (y <= painter.clip.y || top >= painter.clip.Bottom() || line.begin == line.end)
			continue;
		const float start = characters[static_cast<std::size_t>(line.begin)].x;
		const auto drawRun = [&](bool isAfterTab, float left)
		{
			glyphs.clear();
			for (int i = line.begin; i < line.end; ++i)
			{
				const Character &character = characters[static_cast<std::size_t>(i)];
				if (character.isAfterTab == isAfterTab && character.code != U' ' && character.code != U'\t')
					glyphs.push_back({character.code, (character.x - start) * scale,
									  colors[static_cast<std::size_t>(character.colorIndex)]});
			}
			painter.DrawTextLine(glyphs, left, baseline, FontOf(metrics, isAfterTab), metrics.size * scale,
								 metrics.outline * scale);
		};
		const float left = x - line.width * scale * align;
		drawRun(false, left);
		// In a left-aligned text of limited width, the right column moves by the unused space: 200
		// available and 120 used shift it by 80, to end at the right edge. Otherwise it stays next
		// to its label.
		if (characters[static_cast<std::size_t>(line.end - 1)].isAfterTab)
			drawRun(true, align == 0.0f && options.width < 1e5f ? x + (options.width - line.width) * scale : left);
	}
}

}
