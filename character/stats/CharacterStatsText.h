#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace Talvaro
{

struct CharacterStats;

// Keys of the texts that show one stat each, with "{0}" for its number.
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

// The stats as text in the player's language, a line for each that isn't 0. `isRate`: they are rates, shown in percent.
// `isBonus`: they are added to something and show their sign. `showLine` gets every line with the member it is about,
// those of 0 as well, for windows that have a widget for each.
std::string GetText(const CharacterStats &data, bool isRate, bool isBonus, const CharacterStatsFormats &formats,
					const std::function<void(float CharacterStats::*member, const std::string &line)> &showLine = {});

}
