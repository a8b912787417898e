/*
 * Converts between numbers, text and Unicode encodings, and offers small string helpers. Numbers
 * go through std::to_chars and std::from_chars, which ignore the locale; the overloads share the
 * templates Shortest and Parse. The UTF-16 conversions go by way of code points, so ToCodePoints
 * and FromCodePoints decide what happens to malformed input. The functions keep no state between
 * calls.
 */
#include "engine/core/text/Text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace Talvaro
{

namespace
{

// Increments the last digit of a decimal string, with carry.
void IncrementLastDigit(std::string &digits)
{
	// Nines turn into zeros and carry on to the left, past the point: "1.29" becomes "1.30", and
	// "9.9" becomes "10.0" with a new leading digit.
	for (std::size_t i = digits.size(); i-- > 0;)
	{
		if (digits[i] == '.')
			continue;
		if (digits[i] != '9')
		{
			++digits[i];
			return;
		}
		digits[i] = '0';
	}
	digits.insert(digits.begin(), '1');
}

// Expects digits without a sign, as "-123" would become "-,123". Works leftwards from the point:
// "1234567.5" turns into "1234,567.5", then "1,234,567.5".
void InsertThousandsSeparators(std::string &digits)
{
	auto end = digits.find('.');
	if (end == digits.npos)
		end = digits.size();
	while (end > 3)
		digits.insert(end -= 3, ",");
}

template <class T> std::string Shortest(T value)
{
	if (!std::isfinite(value))
		return std::isnan(value) ? "NaN" : value > 0 ? "Infinity" : "-Infinity";
	// Also catches negative zero, which would print as "-0".
	if (value == 0)
		return "0";
	char buffer[400];
	const T size = std::abs(value);
	// In the usual range the fixed form is forced, because plain to_chars picks the shorter
	// notation and would write 100000 as "1e+05".
	const auto end = size >= T(1e-5) && size < T(1e16)
						 ? std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed).ptr
						 : std::to_chars(buffer, std::end(buffer), value).ptr;
	return {buffer, end};
}

template <class T> bool Parse(std::string_view text, T &value)
{
	// Reads into a local, so that `value` keeps its content if trailing characters, as in "12abc",
	// make the parse fail.
	T read{};
	const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), read);
	if (error != std::errc() || end != text.data() + text.size())
		return false;
	// from_chars accepts "inf" and "nan", which are not wanted here.
	if constexpr (std::is_floating_point_v<T>)
		if (!std::isfinite(read))
			return false;
	value = read;
	return true;
}

}

// Rounds the shortest decimal text instead of the binary value. 1.005 with two decimals is cut to
// "1.00", and the dropped 5 raises it to "1.01", although the stored double lies slightly below
// 1.005.
std::string FormatNumber(double value, int decimals)
{
	if (!std::isfinite(value))
		return Shortest(value);
	// Large enough for any double in fixed notation; the tiniest ones need over 300 digits after
	// the point.
	char buffer[400];
	const auto end = std::to_chars(buffer, std::end(buffer), std::abs(value), std::chars_format::fixed).ptr;
	std::string digits(buffer, end);

	auto point = digits.find('.');
	const auto precision = static_cast<std::size_t>(std::max(decimals, 0));
	// A whole number gets a point too, so that the index arithmetic below holds for both cases.
	if (point == digits.npos)
	{
		point = digits.size();
		digits += '.';
	}
	const std::size_t last = point + precision; // index of the last digit kept
	const bool roundUp = digits.size() > last + 1 && digits[last + 1] >= '5';
	// Cuts surplus digits or pads with zeros. Without decimals the point stays as the last
	// character until it is removed below.
	digits.resize(last + 1, '0');
	if (roundUp)
		IncrementLastDigit(digits);
	if (digits.back() == '.')
		digits.pop_back();
	InsertThousandsSeparators(digits);
	// A value that was rounded to zero loses its sign: -0.4 gives "0", not "-0".
	if (value < 0 && digits.find_first_not_of("0.,") != digits.npos)
		digits.insert(digits.begin(), '-');
	return digits;
}

std::string FormatNumber(std::int64_t value)
{
	std::string digits = std::to_string(value);
	// The sign is removed from the text, not by negating the value, which would overflow for the
	// smallest integer.
	const bool isNegative = digits[0] == '-';
	if (isNegative)
		digits.erase(0, 1);
	InsertThousandsSeparators(digits);
	return isNegative ? '-' + digits : digits;
}

std::string NumberToString(float value)
{
	return Shortest(value);
}
std::string NumberToString(double value)
{
	return Shortest(value);
}

bool ParseNumber(std::string_view text, double &value)
{
	return Parse(text, value);
}
bool ParseNumber(std::string_view text, float &value)
{
	return Parse(text, value);
}
bool ParseNumber(std::string_view text, std::int64_t &value)
{
	return Parse(text, value);
}
bool ParseNumber(std::string_view text, int &value)
{
	return Parse(text, value);
}

std::string ReplacePlaceholders(std::string_view format, std::span<const std::string> arguments)
{
	std::string result;
	for (std::size_t i = 0; i < format.size();)
	{
		const std::size_t end = format[i] == '{' ? format.find('}', i) : format.npos;
		std::size_t index = 0;
		if (end != format.npos)
		{
			const char *first = format.data() + i + 1, *last = format.data() + end;
			const auto [read, error] = std::from_chars(first, last, index);
			// The number must fill the braces entirely, so "{}" and "{1x}" don't count as
			// placeholders.
			if (error == std::errc() && read == last && index < arguments.size())
			{
				result += arguments[index];
				i = end + 1;
				continue;
			}
		}
		// Copies just one character, so a placeholder right after a stray brace is still found:
		// "{{0}" gives "{" and the argument.
		result += format[i++];
	}
	return result;
}

// Always returns at least one part: an empty text gives one empty string, and "a," gives "a" and
// an empty one.
std::vector<std::string> Split(std::string_view text, char separator)
{
	std::vector<std::string> parts;
	while (true)
	{
		const auto end = text.find(separator);
		parts.emplace_back(text.substr(0, end));
		if (end == text.npos)
			return parts;
		text.remove_prefix(end + 1);
	}
}

// The result points into the caller's text and must not outlive it.
std::string_view Trim(std::string_view text)
{
	constexpr std::string_view whitespace = " \t\r\n";
	const auto first = text.find_first_not_of(whitespace);
	if (first == text.npos)
		return {};
	return text.substr(first, text.find_last_not_of(whitespace) - first + 1);
}

std::string ToLower(std::string_view text)
{
	std::string lower(text);
	// Bytes of multi-byte characters are above 'Z' and stay as they are, so the text remains valid
	// UTF-8 of the same length.
	for (char &c : lower)
		if (c >= 'A' && c <= 'Z')
			c = static_cast<char>(c - 'A' + 'a');
	return lower;
}

std::u32string ToCodePoints(std::string_view utf8)
{
	std::u32string points;
	points.reserve(utf8.size());
	for (std::size_t i = 0; i < utf8.size();)
	{
		const auto first = static_cast<unsigned char>(utf8[i]);
		// The first byte determines the length. 0xC0 and 0xC1 could only begin overlong forms, and
		// bytes from 0xF5 on would exceed U+10FFFF; they count as invalid, like stray continuation
		// bytes.
		const int length = first < 0x80                    ? 1
						   : first >= 0xC2 && first < 0xE0 ? 2
						   : first >= 0xE0 && first < 0xF0 ? 3
						   : first >= 0xF0 && first < 0xF5 ? 4
														   : 0;
		// The mask keeps the payload bits of the first byte. For E2 82 AC that is 2; the next
		// bytes make it 0x82 and then 0x20AC.
		char32_t point = length == 1 ? first : length == 0 ? 0 : first & (0xFF >> (length + 1));
		bool isValid = length > 0 && i + static_cast<std::size_t>(length) <= utf8.size();
		for (int k = 1; isValid && k < length; ++k)
		{
			const auto next = static_cast<unsigned char>(utf8[i + static_cast<std::size_t>(k)]);
			isValid = (next & 0xC0) == 0x80;
			point = point << 6 | (next & 0x3F);
		}
		// Rejects overlong forms of three and four bytes, surrogates and points beyond Unicode.
		// Two-byte forms were already checked by their first byte.
		if (isValid)
			isValid = (length < 3 || point >= (length == 3 ? 0x800u : 0x10000u)) && point <= 0x10FFFF &&
					  (point < 0xD800 || point > 0xDFFF);
		points += isValid ? point : U'\uFFFD';
		// After an error only one byte is skipped, so that a valid character right behind a broken
		// sequence isn't swallowed.
		i += isValid ? static_cast<std::size_t>(length) : 1;
	}
	return points;
}

std::string FromCodePoints(std::u32string_view points)
{
	std::string utf8;
	utf8.reserve(points.size());
	for (char32_t point : points)
	{
		// Surrogates and points out of range have no UTF-8 form; replacing them keeps the output
		// valid.
		if (point > 0x10FFFF || (point >= 0xD800 && point <= 0xDFFF))
			point = U'\uFFFD';
		if (point < 0x80)
			utf8 += static_cast<char>(point);
		else if (point < 0x800)
		{
			utf8 += static_cast<char>(0xC0 | point >> 6);
			utf8 += static_cast<char>(0x80 | (point & 0x3F));
		}
		else if (point < 0x10000)
		{
			utf8 += static_cast<char>(0xE0 | point >> 12);
			utf8 += static_cast<char>(0x80 | (point >> 6 & 0x3F));
			utf8 += static_cast<char>(0x80 | (point & 0x3F));
		}
		else
		{
			utf8 += static_cast<char>(0xF0 | point >> 18);
			utf8 += static_cast<char>(0x80 | (point >> 12 & 0x3F));
			utf8 += static_cast<char>(0x80 | (point >> 6 & 0x3F));
			utf8 += static_cast<char>(0x80 | (point & 0x3F));
		}
	}
	return utf8;
}

std::u16string ToUtf16(std::string_view utf8)
{
	std::u16string text;
	for (char32_t point : ToCodePoints(utf8))
	{
		if (point < 0x10000)
			text += static_cast<char16_t>(point);
		else
		{
			// Leaves 20 bits, split evenly over the pair: U+1F600 becomes 0xF600, which gives D83D
			// and DE00.
			point -= 0x10000;
			text += static_cast<char16_t>(0xD800 | point >> 10);
			text += static_cast<char16_t>(0xDC00 | (point & 0x3FF));
		}
	}
	return text;
}

std::string FromUtf16(std::u16string_view text)
{
	std::u32string points;
	for (std::size_t i = 0; i < text.size(); ++i)
	{
		const char32_t unit = text[i];
		// A surrogate without its partner is passed on as it is, and FromCodePoints turns it into
		// U+FFFD.
		if (unit >= 0xD800 && unit < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000)
			points += 0x10000 + ((unit & 0x3FF) << 10) + (text[++i] & 0x3FF);
		else
			points += unit;
	}
	return FromCodePoints(points);
}

std::string_view ClosestMatch(std::string_view word, std::span<const std::string_view> candidates)
{
	const std::string query = ToLower(word.substr(0, 64));
	// Only a distance below this is accepted: a word of six letters starts with 4, so up to three
	// edits match.
	std::size_t best = query.size() / 3 + 2; // larger distances are not plausible typos
	std::string_view closest;
	for (const std::string_view candidate : candidates)
	{
		const std::string other = ToLower(candidate.substr(0, 64));
		// The distance is at least the difference in length, so such a candidate can't win and the
		// table is spared.
		if (other.size() > query.size() + best || query.size() > other.size() + best)
			continue;
		// Damerau-Levenshtein distance (optimal string alignment), keeping three rows.
		std::vector<std::size_t> before(other.size() + 1), row(other.size() + 1), next(other.size() + 1);
		for (std::size_t k = 0; k <= other.size(); ++k)
			row[k] = k;
		for (std::size_t i = 1; i <= query.size(); ++i)
		{
			next[0] = i;
			for (std::size_t k = 1; k <= other.size(); ++k)
			{
				next[k] = std::min({row[k] + 1, next[k - 1] + 1, row[k - 1] + (query[i - 1] != other[k - 1])});
				// Two swapped neighbours count as one edit, so "form" is 1 away from "from"
				// instead of 2. This needs the row before the previous one.
				if (i > 1 && k > 1 && query[i - 1] == other[k - 2] && query[i - 2] == other[k - 1])
					next[k] = std::min(next[k], before[k - 2] + 1);
			}
			// Rotates the rows: the previous one moves to `before`, the new one to `row`, and the
			// oldest is overwritten next.
			before.swap(row);
			row.swap(next);
		}
		// The comparison is strict, so the earliest of several equally close candidates is kept.
		if (row[other.size()] < best)
		{
			best = row[other.size()];
			closest = candidate;
		}
	}
	return closest;
}

}
