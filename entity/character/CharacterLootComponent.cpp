#include "entity/character/CharacterLootComponent.h"

#include <algorithm>

#include "character/inventory/Inventory.h"
#include "core/contracts/ICharacterSession.h"
#include "engine/core/object/Describe.h"
#include "engine/net/replication/NetworkGameManager.h"
#include "entity/character/BaseCharacterEntity.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "world/buildings/LineOfSight.h"
#include "world/harvesting/HarvestableEntity.h"

namespace Talvaro
{

void CharacterLootComponent::Describe(ClassInfo<CharacterLootComponent> &c)
{
	c.Base<Component>();
}

bool CharacterLootComponent::RequestPickupLootBagItem(ObjectId objectId, std::int16_t lootBagIndex,
													  std::int16_t nonEquipIndex)
{
	if (Character().IsDead())
		return false;
	Character().GetNetworkIdentity().Call(*this, &CharacterLootComponent::NetFuncPickupLootBagItem, objectId,
										  lootBagIndex, nonEquipIndex);
	return true;
}

bool CharacterLootComponent::RequestPickupAllLootBagItems(ObjectId objectId)
{
	if (Character().IsDead())
		return false;
	Character().GetNetworkIdentity().Call(*this, &CharacterLootComponent::NetFuncPickupAllLootBagItems, objectId);
	return true;
}

DamageableEntity *CharacterLootComponent::GetDamageableEntity(ObjectId objectId) const
{
	return Character().Manager()->Find<DamageableEntity>(objectId);
}

void CharacterLootComponent::NetFuncPickupLootBagItem(std::uint32_t objectId, std::int16_t lootBagIndex,
													  std::int16_t nonEquipIndex)
{
	BaseCharacterEntity &character = Character();
	DamageableEntity *owner = GetDamageableEntity(objectId);
	if (character.IsDead() || !owner || !CanLoot(*owner) || lootBagIndex < 0 ||
		lootBagIndex >= owner->LootBag().Count() || nonEquipIndex >= character.NonEquipItems().Count())
		return;

	if (nonEquipIndex >= 0)
		MoveEntryToSlot(*owner, lootBagIndex, nonEquipIndex);
	else if (!TakeEntry(*owner, lootBagIndex))
		return character.SendServerGameMessage(GameMessage::CannotCarryAnymore);
	SaveHarvest(*owner);
}

void CharacterLootComponent::NetFuncPickupAllLootBagItems(std::uint32_t objectId)
{
	DamageableEntity *owner = GetDamageableEntity(objectId);
	if (Character().IsDead() || !owner || !CanLoot(*owner))
		return;
	for (int i = 0; i < owner->LootBag().Count();)
		if (!TakeEntry(*owner, i))
			++i;
	SaveHarvest(*owner);
}

BaseCharacterEntity &CharacterLootComponent::Character() const
{
	return *Get<BaseCharacterEntity>();
}

bool CharacterLootComponent::CanLoot(const DamageableEntity &owner) const
{
	return IsInReach(Character(), owner, MaxDistance);
}

// Moves a whole entry into the inventory. Returns false and leaves it in the bag if it does not fit.
bool CharacterLootComponent::TakeEntry(DamageableEntity &owner, int lootBagIndex)
{
	BaseCharacterEntity &character = Character();
	if (const Shared<CharacterItem> item = owner.LootBag()[lootBagIndex]; NotEmptySlot(item))
	{
		if (IncreasingItemsWillOverwhelming(character, item->dataId, item->amount) ||
			!IncreaseItems(character, item->Clone()))
			return false;
		FillEmptySlots(character, false);
		if (ICharacterSession *session = ICharacterSession::Current())
			session->SendNotifyRewardItem(character, item->dataId, item->amount);
	}
	owner.RemoveLootItemAt(lootBagIndex);
	return true;
}

// Exchanges or merges an entry with an inventory slot, whatever the character carries.
void CharacterLootComponent::MoveEntryToSlot(DamageableEntity &owner, int lootBagIndex, int nonEquipIndex)
{
	BaseCharacterEntity &character = Character();
	ItemList &inventory = character.NonEquipItems();
	const Shared<CharacterItem> loot = owner.LootBag()[lootBagIndex]->Clone();
	const Shared<CharacterItem> held = inventory[nonEquipIndex];

	// Bags may hold more than a stack, which a slot must not: the excess stays behind.
	const bool isMerge = NotEmptySlot(held) && held->dataId == loot->dataId && !held->IsFull() && !loot->IsFull();
	const int room = loot->GetMaxStack() - (isMerge ? held->amount : 0);
	const auto moved = static_cast<std::int16_t>(std::clamp<int>(room, 0, std::max<int>(loot->amount, 0)));
	const bool isSplit = NotEmptySlot(loot) && moved < loot->amount;

	const Shared<CharacterItem> placed = isMerge ? held : isSplit ? loot->CloneWithNewId() : loot;
	placed->amount = static_cast<std::int16_t>((isMerge ? held->amount : 0) + moved);
	inventory.Set(nonEquipIndex, placed);

	const bool isSwap = !isMerge && NotEmptySlot(held);
	if (isSplit)
	{
		loot->amount = static_cast<std::int16_t>(loot->amount - moved);
		owner.LootBag().Set(lootBagIndex, loot);
		if (isSwap)
			owner.LootBag().Add(held);
	}
	else if (isSwap)
		owner.LootBag().Set(lootBagIndex, held);
	else
		owner.RemoveLootItemAt(lootBagIndex);
	FillEmptySlots(character, false);
}

// A crop is part of the saved world until it is cut.
void CharacterLootComponent::SaveHarvest(const DamageableEntity &owner) const
{
	if (const auto *crop = owner.Get<HarvestableEntity>(); crop && !crop->ownerBuildingID.empty())
		Character().Equipment().SaveExchange();
}
}
