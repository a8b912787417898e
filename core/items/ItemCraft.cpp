#include "core/items/ItemCraft.h"

#include "character/inventory/CharacterItem.h"
#include "character/inventory/Inventory.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/contracts/ICharacterSession.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/rules/GameDataHelpers.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

constexpr int placeholderAmount = 5;
constexpr int arrowAmount = 20;

void NotifyRewardItem(ICharacterEntity &character, const BaseItem &item, int amount)
{
	if (ICharacterSession *session = ICharacterSession::Current())
		session->SendNotifyRewardItem(character, item.DataId(), static_cast<std::int16_t>(amount));
}

}

void ItemCraft::Describe(ClassInfo<ItemCraft> &c)
{
	c.Field("craftingItem", &ItemCraft::craftingItem);
	c.Field("craftRequirements", &ItemCraft::craftRequirements);
	c.Field("requireGold", &ItemCraft::requireGold);
	c.Field("rewardXp", &ItemCraft::rewardXp);
}

const ItemAmounts &ItemCraft::CacheCraftRequirements() const
{
	if (!cacheCraftRequirements)
		GameDataHelpers::CombineItems(cacheCraftRequirements.emplace(), craftRequirements);
	return *cacheCraftRequirements;
}

bool ItemCraft::CanCraft(IPlayerCharacterData &character, GameMessage &gameMessage) const
{
	gameMessage = GameMessage::None;
	if (!craftingItem)
		gameMessage = GameMessage::InvalidItemData;
	else if (!GameInstance::Singleton()->GameplayRule()->CurrenciesEnoughToCraftItem(character, *this))
		gameMessage = GameMessage::NotEnoughGold;
	else if (IncreasingItemsWillOverwhelming(character, craftingItem->DataId(), 1))
		gameMessage = GameMessage::CannotCarryAnymore;
	else if (!HasItems(character, craftRequirements))
		gameMessage = GameMessage::NotEnoughItems;
	return gameMessage == GameMessage::None;
}

void ItemCraft::CraftItem(ICharacterEntity &character) const
{
	const auto addOne = [&] { return IncreaseItems(character, CharacterItem::Create(*craftingItem)); };

	// A recipe whose only requirement is an empty placeholder is free.
	if (craftRequirements.size() == 1 && !craftRequirements[0].item)
	{
		for (int i = 0; i < placeholderAmount; ++i)
			addOne();
		NotifyRewardItem(character, *craftingItem, placeholderAmount);
		return;
	}

	if (craftingItem->Id().find("Arrow") != std::string::npos)
	{
		// Arrows cost nothing.
		for (int i = 0; i < arrowAmount; ++i)
			addOne();
		NotifyRewardItem(character, *craftingItem, arrowAmount);
	}
	else
	{
		if (!addOne())
			return;
		TakeItems(character, craftRequirements);
		if (auto *player = dynamic_cast<IPlayerCharacterData *>(&character))
			GameInstance::Singleton()->GameplayRule()->DecreaseCurrenciesWhenCraftItem(*player, *this);
		NotifyRewardItem(character, *craftingItem, 1);
	}
	character.RewardExp({rewardXp, 0}, 1.0f, RewardGivenType::Harvestable);
	character.SetCurrentFood(character.CurrentFood() - rewardXp);
	character.SetCurrentWater(character.CurrentWater() - rewardXp);
}

}
