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

constexpr std::int16_t placeholderAmount = 5;
constexpr std::int16_t arrowAmount = 20;

// A recipe whose only requirement is an empty placeholder is free.
bool IsPlaceholderRecipe(const ItemCraft &recipe)
{
	return recipe.craftRequirements.size() == 1 && !recipe.craftRequirements[0].item;
}

// Arrows cost nothing.
bool IsArrowRecipe(const ItemCraft &recipe)
{
	return recipe.craftingItem->Id().find("Arrow") != std::string::npos;
}

std::int16_t CraftedAmount(const ItemCraft &recipe)
{
	return IsPlaceholderRecipe(recipe) ? placeholderAmount : IsArrowRecipe(recipe) ? arrowAmount : 1;
}
}

void ItemCraft::Describe(ClassInfo<ItemCraft> &c)
{
	c.Fields<&ItemCraft::craftingItem, &ItemCraft::craftRequirements, &ItemCraft::requireGold, &ItemCraft::rewardXp>();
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
	else if (IncreasingItemsWillOverwhelming(character, craftingItem->DataId(), CraftedAmount(*this)))
		gameMessage = GameMessage::CannotCarryAnymore;
	else if (!HasItems(character, craftRequirements))
		gameMessage = GameMessage::NotEnoughItems;
	return gameMessage == GameMessage::None;
}

void ItemCraft::CraftItem(ICharacterEntity &character) const
{
	const std::int16_t amount = CraftedAmount(*this);
	if (!IncreaseItems(character, CharacterItem::Create(*craftingItem, 1, amount)))
		return;
	if (!IsPlaceholderRecipe(*this) && !IsArrowRecipe(*this))
	{
		TakeItems(character, craftRequirements);
		if (IPlayerCharacterEntity *player = character.AsPlayer())
			GameInstance::Singleton()->GameplayRule()->DecreaseCurrenciesWhenCraftItem(*player, *this);
	}
	if (ICharacterSession *session = ICharacterSession::Current())
		session->SendNotifyRewardItem(character, craftingItem->DataId(), amount);
	if (IsPlaceholderRecipe(*this))
		return;

	character.RewardExp({rewardXp, 0}, 1.0f, RewardGivenType::Harvestable);
	character.SetCurrentFood(character.CurrentFood() - rewardXp);
	character.SetCurrentWater(character.CurrentWater() - rewardXp);
}

}
