#include "ui/character/stats/UICharacterStats.h"

#include "character/stats/CharacterStatsText.h"

namespace Talvaro
{

namespace
{

struct StatLabel
{
	float CharacterStats::*value;
	TextRef UICharacterStats::*label;
	const char *name;
};

constexpr StatLabel statLabels[] = {
	{&CharacterStats::hp, &UICharacterStats::uiTextHp, "uiTextHp"},
	{&CharacterStats::mp, &UICharacterStats::uiTextMp, "uiTextMp"},
	{&CharacterStats::accuracy, &UICharacterStats::uiTextAccuracy, "uiTextAccuracy"},
	{&CharacterStats::evasion, &UICharacterStats::uiTextEvasion, "uiTextEvasion"},
	{&CharacterStats::criRate, &UICharacterStats::uiTextCriRate, "uiTextCriRate"},
	{&CharacterStats::criDmgRate, &UICharacterStats::uiTextCriDmgRate, "uiTextCriDmgRate"},
	{&CharacterStats::blockRate, &UICharacterStats::uiTextBlockRate, "uiTextBlockRate"},
	{&CharacterStats::blockDmgRate, &UICharacterStats::uiTextBlockDmgRate, "uiTextBlockDmgRate"},
	{&CharacterStats::moveSpeed, &UICharacterStats::uiTextMoveSpeed, "uiTextMoveSpeed"},
	{&CharacterStats::atkSpeed, &UICharacterStats::uiTextAtkSpeed, "uiTextAtkSpeed"},
	{&CharacterStats::weightLimit, &UICharacterStats::uiTextWeightLimit, "uiTextWeightLimit"},
	{&CharacterStats::slotLimit, &UICharacterStats::uiTextSlotLimit, "uiTextSlotLimit"},
	{&CharacterStats::pirodo, &UICharacterStats::uiTextPirodo, "uiTextPirodo"},
	{&CharacterStats::food, &UICharacterStats::uiTextFood, "uiTextFood"},
	{&CharacterStats::water, &UICharacterStats::uiTextWater, "uiTextWater"},
};
}

void UICharacterStats::Describe(ClassInfo<UICharacterStats> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UICharacterStats::displayType, &UICharacterStats::isBonus, &UICharacterStats::uiTextStats,
			 &UICharacterStats::uiTextArmor>();
	for (const StatLabel &stat : statLabels)
		c.Field(stat.name, stat.label);
	DescribeStatFormats(c);
}

void UICharacterStats::UpdateData()
{
	const bool isRate = displayType == DisplayType::Rate;
	const auto showLine = [this](float CharacterStats::*value, const std::string &line)
	{
		for (const StatLabel &stat : statLabels)
			if (stat.value == value && this->*stat.label)
				(this->*stat.label).SetText(line);
	};
	std::string text = GetText(Data(), isRate, isBonus, StatFormats(isRate), showLine);
	const bool hasLines = !text.empty();
	uiTextStats.SetText(std::move(text));
	uiTextStats.SetActive(hasLines);
}

}
