#include "core/items/ItemRefine.h"

#include "character/inventory/Inventory.h"
#include "character/records/IPlayerCharacterData.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/rules/GameDataHelpers.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void ItemRefineLevel::Describe(ClassInfo<ItemRefineLevel> &c)
{
	c.Fields<&ItemRefineLevel::successRate, &ItemRefineLevel::requireItems, &ItemRefineLevel::requireGold,
			 &ItemRefineLevel::refineFailDecreaseLevels, &ItemRefineLevel::refineFailDestroyItem>();
}

const ItemAmounts &ItemRefineLevel::CacheRequireItems() const
{
	if (!cacheRequireItems)
		GameDataHelpers::CombineItems(cacheRequireItems.emplace(), requireItems);
	return *cacheRequireItems;
}

bool ItemRefineLevel::CanRefine(IPlayerCharacterData &character, GameMessage &gameMessage) const
{
	gameMessage = GameMessage::None;
	if (!GameInstance::Singleton()->GameplayRule()->CurrenciesEnoughToRefineItem(character, *this))
		gameMessage = GameMessage::NotEnoughGold;
	else if (!HasItems(character, requireItems))
		gameMessage = GameMessage::NotEnoughItems;
	return gameMessage == GameMessage::None;
}

void ItemRepairPrice::Describe(ClassInfo<ItemRepairPrice> &c)
{
	c.Fields<&ItemRepairPrice::durabilityRate, &ItemRepairPrice::requireGold>();
}

bool ItemRepairPrice::CanRepair(IPlayerCharacterData &character, GameMessage &gameMessage) const
{
	const bool isEnough = GameInstance::Singleton()->GameplayRule()->CurrenciesEnoughToRepairItem(character, *this);
	gameMessage = isEnough ? GameMessage::None : GameMessage::NotEnoughGold;
	return isEnough;
}

void ItemRefine::Describe(ClassInfo<ItemRefine> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&ItemRefine::rank, &ItemRefine::titleColor, &ItemRefine::levels, &ItemRefine::repairPrices>();
}

}
