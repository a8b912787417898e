#include "ui/character/stats/UICharacterStats.h"

#include "character/stats/CharacterStatsText.h"

namespace Talvaro
{

namespace
{

// Where a stat's value, formats and label are kept.
struct StatBinding
{
	float CharacterStats::*value;
	std::string_view CharacterStatsFormats::*format;
	UILocaleKeySetting UICharacterStats::*simpleKey, UICharacterStats::*rateKey;
	TextRef UICharacterStats::*label;
	const char *simpleKeyName, *rateKeyName, *labelName;
};

#define TALVARO_STAT(member, Name)                                                                                     \
	{                                                                                                                  \
		&CharacterStats::member, &CharacterStatsFormats::member, &UICharacterStats::formatKey##Name,                   \
			&UICharacterStats::formatKey##Name##Rate, &UICharacterStats::uiText##Name, "formatKey" #Name,              \
			"formatKey" #Name "Rate", "uiText" #Name                                                                   \
	}
constexpr StatBinding StatBindings[] = {
	TALVARO_STAT(hp, Hp),
	TALVARO_STAT(mp, Mp),
	TALVARO_STAT(accuracy, Accuracy),
	TALVARO_STAT(evasion, Evasion),
	TALVARO_STAT(criRate, CriRate),
	TALVARO_STAT(criDmgRate, CriDmgRate),
	TALVARO_STAT(blockRate, BlockRate),
	TALVARO_STAT(blockDmgRate, BlockDmgRate),
	TALVARO_STAT(weightLimit, WeightLimit),
	TALVARO_STAT(slotLimit, SlotLimit),
	TALVARO_STAT(moveSpeed, MoveSpeed),
	TALVARO_STAT(atkSpeed, AtkSpeed),
	TALVARO_STAT(pirodo, Pirodo),
	TALVARO_STAT(food, Food),
	TALVARO_STAT(water, Water),
};
#undef TALVARO_STAT

}

void UICharacterStats::Describe(ClassInfo<UICharacterStats> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Field("displayType", &UICharacterStats::displayType);
	c.Field("isBonus", &UICharacterStats::isBonus);
	c.Field("uiTextStats", &UICharacterStats::uiTextStats);
	c.Field("uiTextArmor", &UICharacterStats::uiTextArmor);
	for (const StatBinding &stat : StatBindings)
	{
		c.Field(stat.simpleKeyName, stat.simpleKey);
		c.Field(stat.rateKeyName, stat.rateKey);
		c.Field(stat.labelName, stat.label);
	}
}

void UICharacterStats::UpdateData()
{
	const bool isRate = displayType == DisplayType::Rate;
	CharacterStatsFormats formats;
	for (const StatBinding &stat : StatBindings)
		formats.*stat.format = (this->*(isRate ? stat.rateKey : stat.simpleKey)).ToString();
	const auto showLine = [this](float CharacterStats::*value, const std::string &line)
	{
		for (const StatBinding &stat : StatBindings)
			if (stat.value == value && this->*stat.label)
				(this->*stat.label).SetText(line);
	};
	std::string text = GetText(Data(), isRate, isBonus, formats, showLine);
	const bool hasLines = !text.empty();
	uiTextStats.SetText(std::move(text));
	uiTextStats.SetActive(hasLines);
}

}
