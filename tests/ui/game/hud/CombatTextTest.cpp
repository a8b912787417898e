#include <gtest/gtest.h>

#include "tests/support/ControlYard.h"
#include "ui/framework/widgets/UICombatText.h"
#include "ui/game/hud/BaseUISceneGameplay.h"

namespace Talvaro
{

TEST(CombatText, RecoveriesAreAddedUpAndNeverDelayDamage)
{
	using enum CombatAmountType;
	ControlYard yard({});
	BaseUISceneGameplay &hud = *BaseUISceneGameplay::Singleton();
	const auto shownAmounts = [&]
	{
		std::vector<int> amounts;
		for (const UICombatText *text : hud.combatTextTransform->GetAllInChildren<UICombatText>())
			amounts.push_back(text->Amount());
		std::ranges::sort(amounts);
		return amounts;
	};

	for (const auto &[type, amount] :
		 {std::pair(FoodRecovery, 1), {HpRecovery, 10}, {MpRecovery, 40}, {HpRecovery, 20}, {NormalDamage, 1}})
		hud.PrepareCombatText(&yard.Player(), type, amount);
	yard.Run(0.15f);
	EXPECT_EQ(shownAmounts(), (std::vector{1, 30}));
	yard.Run(0.5f);
	EXPECT_EQ(shownAmounts(), (std::vector{1, 30, 40}));
}

}
