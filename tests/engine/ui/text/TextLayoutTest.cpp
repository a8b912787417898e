/*
 * Checks how text is wrapped, coloured, cut and measured, without drawing anything. A layout
 * paints into a recording painter, whose lines are joined into one string, so a table row can
 * compare a whole result as plain text. The wrap widths in that table are measured from sample
 * strings or are too large to matter, which keeps the rows independent of the exact size of the
 * font.
 */
#include <gtest/gtest.h>

#include "engine/core/text/Text.h"
#include "engine/ui/text/TextLayout.h"

using namespace Talvaro;

namespace
{

// Records each painted line as a string, with coloured runs in brackets.
struct RecordingPainter : Painter
{
	std::vector<std::string> lines;
	void DrawBox(const UiRect &, const BoxStyle &) override {}
	void DrawSymbol(const SymbolShape &, const UiRect &, Color, float) override {}
	void DrawPicture(const Picture &, const UiRect &, Color, const UiRect &, float) override {}
	void DrawTextLine(std::span<const PositionedGlyph> glyphs, float, float, Font, float, float) override
	{
		std::u32string line;
		bool isColored = false;
		for (const PositionedGlyph &glyph : glyphs)
		{
			// True when this glyph starts or ends a coloured run. Only coloured against Color{}
			// counts, so neighbouring red and green glyphs share one pair of brackets: "b", "c"
			// and "d" become [bcd].
			if (isColored != !(glyph.color == Color{}))
				line += (isColored = !isColored) ? U'[' : U']';
			line += glyph.code;
		}
		// Closes a run that reaches the end of the line. The flag starts anew with each line, so a
		// run that wraps gets its own brackets on both lines.
		lines.push_back(FromCodePoints(line + (isColored ? U"]" : U"")));
	}
	bool CommitLayer(int) override { return true; }
	void ShowLayer(int, int, float, float, float) override {}
	void DropLayer(int) override {}
};

std::string Painted(const std::string &text, float width, int lines)
{
	RecordingPainter painter;
	TextLayout(text, {TextStyle::Body, width, lines}).Paint(painter, 0, 0, 1, {}, ThemeSurface::Cloth);
	// The bar is added only once there is text, so empty lines at the start leave no trace in the
	// result.
	std::string all;
	for (const std::string &line : painter.lines)
		all += (all.empty() ? "" : "|") + line;
	return all;
}

}

TEST(TextLayout, WrapsColorsAndToleratesMalformedInput)
{
	const float ten = TextLayout("0123456789", {}).Size().x;
	const struct
	{
		const char *what;
		std::string text;
		float width;
		// 0 sets no limit, as the rows that wrap to two lines show.
		int lines;
		// Spaces are missing here because they reach the painter as no glyph: "one two" is painted
		// as "onetwo".
		std::string painted;
	} cases[] = {
		{"words stay whole", "one two three", ten, 0, "onetwo|three"},
		{"a long word is split", "aaaaaaaaaaaaaaaaaaaa", TextLayout("aaaaaaaaaa", {}).Size().x, 0,
		 "aaaaaaaaaa|aaaaaaaaaa"},
		{"Korean breaks between words", "벌통이 또 넘어졌어", TextLayout("벌통이 또 넘", {}).Size().x, 0,
		 "벌통이또|넘어졌어"},
		{"overflow becomes an ellipsis", "one two three four", ten, 1, "onetwoth…"},
		{"ellipsis on the last line", "a\nb\nc", ten, 2, "a|b…"},
		{"nested tags", "a<color=red>b<color=#00FF00>c</color>d</color>e", 1e6f, 0, "a[bcd]e"},
		{"a tag that is never closed", "a<color=red>b", 1e6f, 0, "a[b]"},
		{"a closing tag too many", "a</color>b", 1e6f, 0, "ab"},
		{"an unknown colour", "a<color=plaid>b</color>", 1e6f, 0, "ab"},
		{"half a tag is text", "a<color=red b < c", 1e6f, 0, "a<color=redb<c"},
		{"invalid UTF-8", "a\xFF\xC3z", 1e6f, 0, "a\uFFFD\uFFFDz"},
		{"nothing", "", ten, 0, ""},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		EXPECT_EQ(Painted(c.text, c.width, c.lines), c.painted);
	}
}

TEST(TextLayout, TruncatesOversizedText)
{
	// 1 << 20 is 1048576 characters. The text must be cut and still keep to the wrap width of 300,
	// with one unit of tolerance.
	const TextLayout textLayout(std::string(1 << 20, 'x'), {TextStyle::Body, 300.0f, 0});
	EXPECT_TRUE(textLayout.IsTruncated());
	EXPECT_LT(textLayout.Size().x, 301.0f);
	const TextLayout cut("one two", {TextStyle::Body, 30.0f, 1});
	// Index 7 lies behind the last letter of "one two", which no longer fits. Such a position maps
	// to the end of what is shown.
	EXPECT_EQ(cut.CharacterX(7), cut.Size().x);
	TextLayout tags(
		[]
		{
			std::string text;
			// 5000 tags that are opened and never closed must neither exhaust the parser nor
			// appear in the plain text.
			for (int i = 0; i < 5000; ++i)
				text += "<color=red>";
			return text + "deep";
		}(),
		{});
	EXPECT_EQ(tags.PlainText(), "deep");
}

TEST(Fonts, MeasureHangulAndFallbackGlyphs)
{
	EXPECT_GT(Fonts::Advance(Font::Body, U'가'), Fonts::Advance(Font::Body, U'i') * 2.0f);
	EXPECT_GT(Fonts::Advance(Font::Body, U'\u6F22'), 0.5f);                        // from the fallback font
	EXPECT_LT(Fonts::Advance(Font::Body, U'’'), Fonts::Advance(Font::Body, U'i')); // no gap in "don’t"
	// In all three fonts these letters must be narrower than an m, which a wide substitute glyph
	// would not be.
	for (const Font font : {Font::Body, Font::Bold, Font::Heading})
		for (const char32_t letter : {U'ß', U'ı', U'ł', U'ø', U'ж'})
			EXPECT_LT(Fonts::Advance(font, letter), Fonts::Advance(font, U'm')) << static_cast<unsigned>(letter);
	// The value is far above the last Unicode code point, 0x10FFFF, and must still be measured
	// like a glyph that can be shown.
	EXPECT_GT(Fonts::Advance(Font::Body, static_cast<char32_t>(0xFFFFFFFF)), 0.0f);
}
