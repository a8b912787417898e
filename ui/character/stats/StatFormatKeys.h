/*
 * Gives a view that shows stats a settable format key for each stat's value and rate, preset to
 * the standard formats. A view derives from the struct and calls DescribeStatFormats in its own
 * Describe; when it draws, StatFormats picks the value or the rate set. Both walk the same private
 * table, so a key without a row there is neither described nor used.
 */
#pragma once

#include <array>

#include "character/stats/CharacterStatsText.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// The formats of a view that shows stats: one for each stat's value, and one for its rate.
struct StatFormatKeys
{
	// The table builds these member names from the stat's name, and they are also the names under
	// which the fields are described. Renaming one therefore means changing its row too.
	UILocaleKeySetting formatKeyHpStats = UIFormatKeys::UI_FORMAT_HP;
	UILocaleKeySetting formatKeyMpStats = UIFormatKeys::UI_FORMAT_MP;
	UILocaleKeySetting formatKeyAccuracyStats = UIFormatKeys::UI_FORMAT_ACCURACY;
	UILocaleKeySetting formatKeyEvasionStats = UIFormatKeys::UI_FORMAT_EVASION;
	UILocaleKeySetting formatKeyCriRateStats = UIFormatKeys::UI_FORMAT_CRITICAL_RATE;
	UILocaleKeySetting formatKeyCriDmgRateStats = UIFormatKeys::UI_FORMAT_CRITICAL_DAMAGE_RATE;
	UILocaleKeySetting formatKeyBlockRateStats = UIFormatKeys::UI_FORMAT_BLOCK_RATE;
	UILocaleKeySetting formatKeyBlockDmgRateStats = UIFormatKeys::UI_FORMAT_BLOCK_DAMAGE_RATE;
	UILocaleKeySetting formatKeyMoveSpeedStats = UIFormatKeys::UI_FORMAT_MOVE_SPEED;
	UILocaleKeySetting formatKeyAtkSpeedStats = UIFormatKeys::UI_FORMAT_ATTACK_SPEED;
	UILocaleKeySetting formatKeyWeightLimitStats = UIFormatKeys::UI_FORMAT_WEIGHT;
	UILocaleKeySetting formatKeySlotLimitStats = UIFormatKeys::UI_FORMAT_SLOT;
	UILocaleKeySetting formatKeyPirodoStats = UIFormatKeys::UI_FORMAT_STAMINA;
	UILocaleKeySetting formatKeyFoodStats = UIFormatKeys::UI_FORMAT_FOOD;
	UILocaleKeySetting formatKeyWaterStats = UIFormatKeys::UI_FORMAT_WATER;

	// For a stat that is itself a rate the word appears twice: formatKeyCriRateStats is its value
	// key and formatKeyCriRateRateStats its rate key.
	UILocaleKeySetting formatKeyHpRateStats = UIFormatKeys::UI_FORMAT_HP_RATE;
	UILocaleKeySetting formatKeyMpRateStats = UIFormatKeys::UI_FORMAT_MP_RATE;
	UILocaleKeySetting formatKeyAccuracyRateStats = UIFormatKeys::UI_FORMAT_ACCURACY_RATE;
	UILocaleKeySetting formatKeyEvasionRateStats = UIFormatKeys::UI_FORMAT_EVASION_RATE;
	UILocaleKeySetting formatKeyCriRateRateStats = UIFormatKeys::UI_FORMAT_CRITICAL_RATE_RATE;
	UILocaleKeySetting formatKeyCriDmgRateRateStats = UIFormatKeys::UI_FORMAT_CRITICAL_DAMAGE_RATE_RATE;
	UILocaleKeySetting formatKeyBlockRateRateStats = UIFormatKeys::UI_FORMAT_BLOCK_RATE_RATE;
	UILocaleKeySetting formatKeyBlockDmgRateRateStats = UIFormatKeys::UI_FORMAT_BLOCK_DAMAGE_RATE_RATE;
	UILocaleKeySetting formatKeyMoveSpeedRateStats = UIFormatKeys::UI_FORMAT_MOVE_SPEED_RATE;
	UILocaleKeySetting formatKeyAtkSpeedRateStats = UIFormatKeys::UI_FORMAT_ATTACK_SPEED_RATE;
	UILocaleKeySetting formatKeyWeightLimitRateStats = UIFormatKeys::UI_FORMAT_WEIGHT_RATE;
	UILocaleKeySetting formatKeySlotLimitRateStats = UIFormatKeys::UI_FORMAT_SLOT_RATE;
	UILocaleKeySetting formatKeyPirodoRateStats = UIFormatKeys::UI_FORMAT_STAMINA_RATE;
	UILocaleKeySetting formatKeyFoodRateStats = UIFormatKeys::UI_FORMAT_FOOD_RATE;
	UILocaleKeySetting formatKeyWaterRateStats = UIFormatKeys::UI_FORMAT_WATER_RATE;

	// One call fills one set, so a view that shows values and rates needs two. The result must not
	// outlive this object.
	CharacterStatsFormats StatFormats(bool isRate) const; // refers to the keys above

protected:
	// View has to derive from StatFormatKeys, since the table holds pointers to members of this
	// struct.
	template <class View> static void DescribeStatFormats(ClassInfo<View> &c)
	{
		for (const StatKeys &stat : statKeys)
		{
			c.Field(stat.valueName, stat.value);
			c.Field(stat.rateName, stat.rate);
		}
	}

private:
	struct StatKeys
	{
		// The target is a string view and owns no text, which is why the keys have to stay alive.
		std::string_view CharacterStatsFormats::*format;
		UILocaleKeySetting StatFormatKeys::*value, StatFormatKeys::*rate;
		const char *valueName, *rateName;
	};
	// Initialized with constants alone, so it is ready even for a Describe that runs during static
	// initialization.
	static const std::array<StatKeys, 15> statKeys;
};

}
