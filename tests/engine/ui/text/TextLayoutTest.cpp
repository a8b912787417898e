#include <gtest/gtest.h>

#include "engine/core/text/Text.h"
#include "engine/ui/text/TextLayout.h"

using namespace Talvaro;

namespace
{

// What a painter is told, as text: one line each, letters of another colour in brackets.
struct Scribe : Painter
{
	std::vector<std::string> lines;
	void Box(const Area &, const BoxStyle &) override {}
	void Symbol(const SymbolShape &, const Area &, Color, float) override {}
	void Draw(const Picture &, const Area &, Color, const Area &, float) override {}
	void Line(std::span<const Letter> letters, float, float, Font, float, float) override
	{
		std::u32string line;
		bool isDyed = false;
		for (const Letter &letter : letters)
		{
			if (isDyed != !(letter.color == Color{}))
				line += (isDyed = !isDyed) ? U'[' : U']';
			line += letter.code;
		}
		lines.push_back(FromCodePoints(line + (isDyed ? U"]" : U"")));
	}
	bool Keep(int) override { return true; }
	void Show(int, int, float, float, float) override {}
	void Drop(int) override {}
};

std::string Painted(const std::string &text, float width, int lines)
{
	Scribe scribe;
	TextLayout(text, {TextStyle::Body, width, lines}).Paint(scribe, 0, 0, 1, {}, Material::Cloth);
	std::string all;
	for (const std::string &line : scribe.lines)
		all += (all.empty() ? "" : "|") + line;
	return all;
}

}

TEST(TextLayout, BreaksColoursAndBearsAnything)
{
	const float ten = TextLayout("0123456789", {}).Size().x;
	const struct
	{
		const char *what;
		std::string text;
		float width;
		int lines;
		std::string painted;
	} cases[] = {
		{"words stay whole", "one two three", ten, 0, "onetwo|three"},
		{"a long word is cut", "aaaaaaaaaaaaaaaaaaaa", TextLayout("aaaaaaaaaa", {}).Size().x, 0,
		 "aaaaaaaaaa|aaaaaaaaaa"},
		{"Korean breaks between words", "벌통이 또 넘어졌어", TextLayout("벌통이 또 넘", {}).Size().x, 0,
		 "벌통이또|넘어졌어"},
		{"the rest becomes dots", "one two three four", ten, 1, "onetwoth…"},
		{"two lines, then dots", "a\nb\nc", ten, 2, "a|b…"},
		{"nested tags", "a<color=red>b<color=#00FF00>c</color>d</color>e", 1e6f, 0, "a[bcd]e"},
		{"a tag that is never closed", "a<color=red>b", 1e6f, 0, "a[b]"},
		{"a closing tag too many", "a</color>b", 1e6f, 0, "ab"},
		{"a colour that nobody knows", "a<color=plaid>b</color>", 1e6f, 0, "ab"},
		{"half a tag is text", "a<color=red b < c", 1e6f, 0, "a<color=redb<c"},
		{"bytes that are no letters", "a\xFF\xC3z", 1e6f, 0, "a\uFFFD\uFFFDz"},
		{"nothing", "", ten, 0, ""},
	};
	for (const auto &c : cases)
	{
		SCOPED_TRACE(c.what);
		EXPECT_EQ(Painted(c.text, c.width, c.lines), c.painted);
	}
}

TEST(TextLayout, CutsATextOfAMegabyte)
{
	const TextLayout laid(std::string(1 << 20, 'x'), {TextStyle::Body, 300.0f, 0});
	EXPECT_TRUE(laid.IsCut());
	EXPECT_LT(laid.Size().x, 301.0f);
	TextLayout tags(
		[]
		{
			std::string text;
			for (int i = 0; i < 5000; ++i)
				text += "<color=red>";
			return text + "deep";
		}(),
		{});
	EXPECT_EQ(tags.PlainText(), "deep");
}

TEST(Fonts, MeasureHangulAndLettersThatTheFontLacks)
{
	EXPECT_GT(Fonts::Advance(Font::Body, U'가'), Fonts::Advance(Font::Body, U'i') * 2.0f);
	EXPECT_GT(Fonts::Advance(Font::Body, U'\u6F22'), 0.5f); // from another file
	EXPECT_GT(Fonts::Advance(Font::Body, static_cast<char32_t>(0xFFFFFFFF)), 0.0f);
}
