#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8. All functions here may be called from any thread and bear any bytes.
namespace Talvaro
{

// "12,480.5": groups of three, halves away from zero, whatever the locale.
std::string FormatNumber(double value, int decimals = 0);
std::string FormatNumber(std::int64_t value);
inline std::string FormatNumber(int value)
{
	return FormatNumber(static_cast<std::int64_t>(value));
}
// The shortest text that reads back as the same number, without groups: "0.1", "12480".
std::string PlainNumber(float value);
std::string PlainNumber(double value);

// Whole text as a number with a decimal point, whatever the locale; false when it is anything else.
bool ParseNumber(std::string_view text, double &value);
bool ParseNumber(std::string_view text, float &value);
bool ParseNumber(std::string_view text, std::int64_t &value);
bool ParseNumber(std::string_view text, int &value);

// Puts arguments in the places {0}, {1} and so on. What has no argument, and stray braces, stay as they are; inserted
// texts are not read for places again.
std::string FillPlaces(std::string_view format, std::span<const std::string> arguments);
template <class... Args> std::string Fill(std::string_view format, const Args &...arguments)
{
	const std::string list[] = {std::string(arguments)..., std::string()};
	return FillPlaces(format, std::span(list, sizeof...(Args)));
}

std::vector<std::string> Split(std::string_view text, char separator); // empty parts included
std::string_view Trim(std::string_view text);
std::string ToLower(std::string_view text); // A to Z only

// Code points; a broken sequence gives U+FFFD for each of its bytes.
std::u32string ToCodePoints(std::string_view utf8);
std::string FromCodePoints(std::u32string_view points);
std::u16string ToUtf16(std::string_view utf8);
std::string FromUtf16(std::u16string_view text);

// The word of the list that `word` was most likely meant to be, or none when nothing is near.
std::string_view Nearest(std::string_view word, std::span<const std::string_view> candidates);

}
