#include "core/util/Names.h"

#include <algorithm>
#include <set>

#include <boost/spirit/home/support/char_encoding/unicode/query.hpp>

#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace
{

namespace ucd = boost::spirit::ucd;
using Unicode = ucd::properties;

// Younger than the tables, which give them the first category and script: an Arabic capital, which doesn't exist.
bool IsUnknown(char32_t point)
{
	return ucd::get_script(point) == Unicode::arabic && ucd::get_category(point) == Unicode::uppercase_letter;
}

bool IsHidden(char32_t point)
{
	constexpr char32_t blankBraille = 0x2800, firstEmoji = 0x1F000;
	return point == blankBraille || ucd::is_default_ignorable_code_point(point) ||
		   ucd::get_major_category(point) == Unicode::other || (ucd::is_white_space(point) && point != U' ') ||
		   (IsUnknown(point) && point < firstEmoji);
}

// Letters that are drawn like others: full-width, phonetic and mathematical ones, Korean syllables in parts, and
// accents apart from their letters, which have code points in one piece too.
bool IsVariant(char32_t point)
{
	const Unicode::script script = ucd::get_script(point);
	const auto isWithin = [point](char32_t first, char32_t last) { return point >= first && point <= last; };
	if (script == Unicode::latin)
		return !isWithin(0, 0x24F) && !isWithin(0x1E00, 0x1EFF);
	if (script == Unicode::hangul)
		return isWithin(0x1100, 0x11FF);
	return script == Unicode::inherited ||
		   (script == Unicode::common && (ucd::is_uppercase(point) || ucd::is_lowercase(point)));
}

// Japanese and Chinese write several scripts as one.
Unicode::script AlphabetOf(char32_t point)
{
	if (IsUnknown(point))
		return Unicode::common;
	const Unicode::script script = ucd::get_script(point);
	switch (script)
	{
	case Unicode::hiragana:
	case Unicode::katakana:
	case Unicode::katakana_or_hiragana:
	case Unicode::bopomofo:
		return Unicode::han;
	default:
		return script;
	}
}

}

std::string TrimName(std::string_view name)
{
	const auto isWhiteSpace = [](char32_t code)
	{ return code <= U' ' || code == U'\u00A0' || (code >= U'\u2000' && code <= U'\u200B') || code == U'\u3000'; };
	const std::u32string typed = ToCodePoints(name);
	const auto first = std::ranges::find_if_not(typed, isWhiteSpace);
	const auto last = std::find_if_not(typed.rbegin(), std::reverse_iterator(first), isWhiteSpace).base();
	return FromCodePoints({first, last});
}

bool IsPlainName(std::string_view name)
{
	const std::u32string points = ToCodePoints(name);
	if (TrimName(name) != name || name.find("  ") != name.npos)
		return false;
	std::set<Unicode::script> alphabets;
	for (const char32_t point : points)
	{
		if (IsHidden(point) || IsVariant(point))
			return false;
		alphabets.insert(AlphabetOf(point));
	}
	alphabets.erase(Unicode::common);
	if (alphabets.contains(Unicode::han) || alphabets.contains(Unicode::hangul))
		alphabets.erase(Unicode::latin);
	return alphabets.size() <= 1;
}

}
