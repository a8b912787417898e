#include "core/util/Names.h"

#include <algorithm>

#include "engine/core/text/Text.h"

namespace Talvaro
{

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
	const auto isControl = [](unsigned char c) { return c < 0x20 || c == 0x7F; };
	return std::ranges::none_of(name, isControl) && TrimName(name) == name;
}

}
