#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// String utilities. Strings are UTF-8. All functions are thread-safe and tolerate malformed input.
namespace Talvaro
{

// "12,480.5": thousands separators, rounding half away from zero, independent of the locale.
std::string FormatNumber(double value, int decimals = 0);
std::string FormatNumber(std::int64_t value);
inline std::string FormatNumber(int value)
{
	return FormatNumber(static_cast<std::int64_t>(value));
}
// The shortest string that round-trips, without separators: "0.1", "12480".
std::string NumberToString(float value);
std::string NumberToString(double value);

// Parses the entire string, independent of the locale. Returns false and leaves `value` unchanged on failure.
bool ParseNumber(std::string_view text, double &value);
bool ParseNumber(std::string_view text, float &value);
bool ParseNumber(std::string_view text, std::int64_t &value);
bool ParseNumber(std::string_view text, int &value);

// Replaces the placeholders {0}, {1} and so on. Placeholders without an argument and stray braces are left as they are;
// inserted arguments are not scanned again.
std::string ReplacePlaceholders(std::string_view format, std::span<const std::string> arguments);
template <class... Args> std::string FormatText(std::string_view format, const Args &...arguments)
{
	const std::string list[] = {std::string(arguments)..., std::string()};
	return ReplacePlaceholders(format, std::span(list, sizeof...(Args)));
}

std::vector<std::string> Split(std::string_view text, char separator); // keeps empty parts
std::string_view Trim(std::string_view text);
std::string ToLower(std::string_view text); // ASCII only

// Unicode conversions. Each byte of an invalid UTF-8 sequence decodes to U+FFFD.
std::u32string ToCodePoints(std::string_view utf8);
std::string FromCodePoints(std::u32string_view points);
std::u16string ToUtf16(std::string_view utf8);
std::string FromUtf16(std::u16string_view text);

// The candidate with the smallest edit distance to `word`, for "did you mean" hints. Empty if none is close.
std::string_view ClosestMatch(std::string_view word, std::span<const std::string_view> candidates);

}
