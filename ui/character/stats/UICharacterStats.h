#pragma once

#include "character/stats/CharacterStats.h"
#include "ui/framework/lists/SubView.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// Shows a block of stats as text. Owners set the mode, then the data.
class UICharacterStats : public UISelectionEntry<CharacterStats>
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

	UILocaleKeySetting formatKeyHp = UIFormatKeys::UI_FORMAT_HP;
	UILocaleKeySetting formatKeyMp = UIFormatKeys::UI_FORMAT_MP;
	UILocaleKeySetting formatKeyAccuracy = UIFormatKeys::UI_FORMAT_ACCURACY;
	UILocaleKeySetting formatKeyEvasion = UIFormatKeys::UI_FORMAT_EVASION;
	UILocaleKeySetting formatKeyCriRate = UIFormatKeys::UI_FORMAT_CRITICAL_RATE;
	UILocaleKeySetting formatKeyCriDmgRate = UIFormatKeys::UI_FORMAT_CRITICAL_DAMAGE_RATE;
	UILocaleKeySetting formatKeyBlockRate = UIFormatKeys::UI_FORMAT_BLOCK_RATE;
	UILocaleKeySetting formatKeyBlockDmgRate = UIFormatKeys::UI_FORMAT_BLOCK_DAMAGE_RATE;
	UILocaleKeySetting formatKeyWeightLimit = UIFormatKeys::UI_FORMAT_WEIGHT;
	UILocaleKeySetting formatKeySlotLimit = UIFormatKeys::UI_FORMAT_SLOT;
	UILocaleKeySetting formatKeyMoveSpeed = UIFormatKeys::UI_FORMAT_MOVE_SPEED;
	UILocaleKeySetting formatKeyAtkSpeed = UIFormatKeys::UI_FORMAT_ATTACK_SPEED;
	UILocaleKeySetting formatKeyPirodo = UIFormatKeys::UI_FORMAT_STAMINA;
	UILocaleKeySetting formatKeyFood = UIFormatKeys::UI_FORMAT_FOOD;
	UILocaleKeySetting formatKeyWater = UIFormatKeys::UI_FORMAT_WATER;

	UILocaleKeySetting formatKeyHpRate = UIFormatKeys::UI_FORMAT_HP_RATE;
	UILocaleKeySetting formatKeyMpRate = UIFormatKeys::UI_FORMAT_MP_RATE;
	UILocaleKeySetting formatKeyAccuracyRate = UIFormatKeys::UI_FORMAT_ACCURACY_RATE;
	UILocaleKeySetting formatKeyEvasionRate = UIFormatKeys::UI_FORMAT_EVASION_RATE;
	UILocaleKeySetting formatKeyCriRateRate = UIFormatKeys::UI_FORMAT_CRITICAL_RATE_RATE;
	UILocaleKeySetting formatKeyCriDmgRateRate = UIFormatKeys::UI_FORMAT_CRITICAL_DAMAGE_RATE_RATE;
	UILocaleKeySetting formatKeyBlockRateRate = UIFormatKeys::UI_FORMAT_BLOCK_RATE_RATE;
	UILocaleKeySetting formatKeyBlockDmgRateRate = UIFormatKeys::UI_FORMAT_BLOCK_DAMAGE_RATE_RATE;
	UILocaleKeySetting formatKeyWeightLimitRate = UIFormatKeys::UI_FORMAT_WEIGHT_RATE;
	UILocaleKeySetting formatKeySlotLimitRate = UIFormatKeys::UI_FORMAT_SLOT_RATE;
	UILocaleKeySetting formatKeyMoveSpeedRate = UIFormatKeys::UI_FORMAT_MOVE_SPEED_RATE;
	UILocaleKeySetting formatKeyAtkSpeedRate = UIFormatKeys::UI_FORMAT_ATTACK_SPEED_RATE;
	UILocaleKeySetting formatKeyPirodoRate = UIFormatKeys::UI_FORMAT_STAMINA_RATE;
	UILocaleKeySetting formatKeyFoodRate = UIFormatKeys::UI_FORMAT_FOOD_RATE;
	UILocaleKeySetting formatKeyWaterRate = UIFormatKeys::UI_FORMAT_WATER_RATE;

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
