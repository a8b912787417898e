#pragma once

#include "character/stats/CharacterStats.h"
#include "ui/character/stats/StatFormatKeys.h"
#include "ui/framework/lists/SubView.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// Shows a block of stats as text. Owners set the mode, then the data.
class UICharacterStats : public UISelectionEntry<CharacterStats>, public StatFormatKeys
{
public:
	enum class DisplayType
	{
		Simple = 0,
		Rate = 1, // fractions, shown as percentages
	};

	static void Describe(ClassInfo<UICharacterStats> &c);

	DisplayType displayType = DisplayType::Simple;
	bool isBonus = false; // amounts carry a sign

	TextRef uiTextStats; // a line for each stat that isn't zero; inactive without lines
	// Each shows its stat's line, also for zero.
	TextRef uiTextHp, uiTextMp, uiTextAccuracy, uiTextEvasion, uiTextCriRate, uiTextCriDmgRate, uiTextBlockRate,
		uiTextBlockDmgRate, uiTextWeightLimit, uiTextSlotLimit, uiTextMoveSpeed, uiTextAtkSpeed, uiTextPirodo,
		uiTextFood, uiTextWater;
	TextRef uiTextArmor; // never written: armor is shown by UIArmorAmounts

protected:
	void UpdateData() override;
};

}
