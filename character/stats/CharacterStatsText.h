#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace Talvaro
{

struct CharacterStats;

// Localization keys of the format string for each stat; "{0}" is the value.
struct CharacterStatsFormats
{
	std::string_view hp;
	std::string_view mp;
	std::string_view accuracy;
	std::string_view evasion;
	std::string_view criRate;
	std::string_view criDmgRate;
	std::string_view blockRate;
	std::string_view blockDmgRate;
	std::string_view moveSpeed;
	std::string_view atkSpeed;
	std::string_view weightLimit;
	std::string_view slotLimit;
	std::string_view pirodo;
	std::string_view food;
	std::string_view water;
};

// Formats the stats as localized text, one line per non-zero stat. `isRate` displays percentages and `isBonus` adds a
// sign. `showLine` is called for every stat, including zeros, for windows with one widget per stat.
std::string GetText(const CharacterStats &data, bool isRate, bool isBonus, const CharacterStatsFormats &formats,
					const std::function<void(float CharacterStats::*member, const std::string &line)> &showLine = {});

}
