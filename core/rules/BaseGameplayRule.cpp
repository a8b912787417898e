/*
 * Describes shop entries and the rule asset, and supplies the basic reward formula that derived
 * rules can build on.
 */
#include "core/rules/BaseGameplayRule.h"

#include <cmath>

#include "core/items/BaseItem.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void NpcSellItem::Describe(ClassInfo<NpcSellItem> &c)
{
	c.Fields<&NpcSellItem::item, &NpcSellItem::sellPrice>();
}

void BaseGameplayRule::Describe(ClassInfo<BaseGameplayRule> &c)
{
	c.Base<Asset>();
}

Reward BaseGameplayRule::GetGivenReward(ICharacterEntity &, const Reward &reward, float multiplier, RewardGivenType)
{
	// Each amount is rounded on its own: 15 exp times 0.5 is 7.5 and gives 8.
	const auto multiply = [multiplier](int amount)
	{ return TruncateToInt(std::ceil(static_cast<float>(amount) * multiplier)); };
	return {multiply(reward.exp), multiply(reward.gold)};
}
}
