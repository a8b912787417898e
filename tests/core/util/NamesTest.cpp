/*
 * Checks which names IsPlainName accepts, using a table of ordinary names in many scripts and of
 * names that could pass for another one or disturb a line of text. The description in each row is
 * printed when its expectation fails.
 */
#include "core/util/Names.h"

#include <gtest/gtest.h>

using namespace Talvaro;

TEST(Names, NoTwoNamesLookAlike)
{
	// Mixing scripts is not refused as such: Latin may stand beside Hangul or Chinese characters,
	// but not beside Cyrillic or Greek, whose letters can look the same. Characters that are
	// invisible or resemble plain letters are written as escapes. The byte FF in the last row
	// cannot occur in UTF-8.
	const struct
	{
		const char *what, *name;
		bool isPlain;
	} cases[] = {
		{"letters and digits", "Ada 2", true},
		{"punctuation", "O'Neill-Smith_[x]", true},
		{"accents", "Zoë Łukasz Đặng", true},
		{"Cyrillic", "Фёдор", true},
		{"Greek", "Ἀθηνᾶ", true},
		{"Korean", "가온누리ㅋㅋ", true},
		{"Korean with Latin", "Ada가온Z", true},
		{"Japanese", "山田タローさん", true},
		{"Chinese with Latin", "Ken太郎", true},
		{"Arabic", "ليلى", true},
		{"Hindi, which has marks", "सीता", true},
		{"emoji", "Ada😀", true},
		{"a line break", "Ada\n[System]", false},
		{"blanks around", " Ada", false},
		{"two blanks", "Ada  2", false},
		{"no-break space",
		 "Ada\u00A0"
		 "2",
		 false},
		{"zero-width space",
		 "a\u200B"
		 "da",
		 false},
		{"zero-width joiner", "ada\u200D", false},
		{"right-to-left override",
		 "\u202E"
		 "ada",
		 false},
		{"soft hyphen",
		 "a\u00AD"
		 "da",
		 false},
		{"Hangul filler", "ada\u3164", false},
		{"blank Braille", "ada\u2800", false},
		{"variation selector", "ada\uFE0F", false},
		{"Cyrillic look-alike", "\u0430da", false},
		{"Greek look-alike", "Ad\u03B1", false},
		{"Cyrillic beside Hangul", "가\u0430", false},
		{"Korean between Latin and Cyrillic", "a가\u0430", false},
		{"full-width", "ａｄａ", false},
		{"phonetic", "\u0251da", false},
		{"mathematical",
		 "\U0001D41A"
		 "da",
		 false},
		{"accent apart from its letter", "Zoe\u0308", false},
		{"Korean syllable in parts", "\u1100\u1161", false},
		{"malformed", "a\xFF", false},
	};
	for (const auto &c : cases)
		EXPECT_EQ(IsPlainName(c.name), c.isPlain) << c.what;
}
