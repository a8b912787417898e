/*
 * Turns a set of stats into localized display lines. A table ties each displayed stat to its
 * format key and number style, and GetText walks it once, scaling, formatting and then collecting
 * or reporting each line. Supporting another stat takes a table row and a matching format key.
 */
#include "character/stats/CharacterStatsText.h"

#include "character/stats/CharacterStats.h"
#include "core/language/LanguageManager.h"
#include "core/util/GenericUtils.h"
#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace
{

struct StatLine
{
	float CharacterStats::*member;
	std::string_view CharacterStatsFormats::*format;
	int decimals;        // for flat values; rates always use two
	float factor = 1.0f; // 100 for stats whose flat value is displayed as a percentage
};

// The row order is the order of the lines in the text and of the showLine calls. The members armor
// and testStats have no row and are not displayed.
constexpr StatLine lines[] = {
	{&CharacterStats::hp, &CharacterStatsFormats::hp, 0},
	{&CharacterStats::mp, &CharacterStatsFormats::mp, 0},
	{&CharacterStats::accuracy, &CharacterStatsFormats::accuracy, 0},
	{&CharacterStats::evasion, &CharacterStatsFormats::evasion, 0},
	{&CharacterStats::criRate, &CharacterStatsFormats::criRate, 2, 100.0f},
	{&CharacterStats::criDmgRate, &CharacterStatsFormats::criDmgRate, 2, 100.0f},
	{&CharacterStats::blockRate, &CharacterStatsFormats::blockRate, 2, 100.0f},
	{&CharacterStats::blockDmgRate, &CharacterStatsFormats::blockDmgRate, 2, 100.0f},
	{&CharacterStats::weightLimit, &CharacterStatsFormats::weightLimit, 2},
	{&CharacterStats::slotLimit, &CharacterStatsFormats::slotLimit, 0},
	{&CharacterStats::moveSpeed, &CharacterStatsFormats::moveSpeed, 2},
	{&CharacterStats::atkSpeed, &CharacterStatsFormats::atkSpeed, 2},
	{&CharacterStats::pirodo, &CharacterStatsFormats::pirodo, 0},
	{&CharacterStats::food, &CharacterStatsFormats::food, 0},
	{&CharacterStats::water, &CharacterStatsFormats::water, 0},
};

// A total attack speed is displayed as seconds per attack.
float DisplayValue(const StatLine &line, float value, bool isRate, bool isBonus)
{
	// Rates are tested first, so an attack speed rate is a percentage too: 0.15 becomes 15.
	if (isRate)
		return value * 100.0f;
	// A total of 2 attacks per second shows as 0.5, and zero stays zero to avoid dividing by it. A
	// bonus of 0.2 keeps its value, because the inverse of a difference would mean nothing.
	if (line.member == &CharacterStats::atkSpeed && !isBonus)
		return value == 0.0f ? 0.0f : 1.0f / value;
	return value * line.factor;
}

}

std::string GetText(const CharacterStats &data, bool isRate, bool isBonus, const CharacterStatsFormats &formats,
					const std::function<void(float CharacterStats::*member, const std::string &line)> &showLine)
{
	std::string result;
	for (const StatLine &line : lines)
	{
		const float value = data.*line.member;
		const float displayValue = DisplayValue(line, value, isRate, isBonus);
		const int decimals = isRate ? 2 : line.decimals;
		const std::string number =
			isBonus ? GenericUtils::ToBonusString(displayValue, decimals) : FormatNumber(displayValue, decimals);
		const std::string text = FormatText(LanguageManager::GetText(formats.*line.format, {}), number);
		// The raw value decides, so a small stat that rounds to zero on display still gets its
		// line.
		if (value != 0.0f)
			result += (result.empty() ? "" : "\n") + text;
		// The callback is optional, and calling an empty std::function would throw.
		if (showLine)
			showLine(line.member, text);
	}
	return result;
}

}
