#include "world/player/PlayerItems.h"

#include <algorithm>

#include "character/inventory/Inventory.h"
#include "core/game/GameInstance.h"
#include "core/items/IItem.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerItems::Describe(ClassInfo<PlayerItems> &c)
{
	c.Base<Component>();
}

bool PlayerItems::RequestUseItem(std::int16_t itemIndex)
{
	return ValidateRequestUseItem(itemIndex) && Call(&PlayerItems::NetFuncUseItem, itemIndex);
}

bool PlayerItems::RequestUseSkillItem(std::int16_t itemIndex, bool isLeftHand)
{
	return ValidateRequestUseSkillItem(itemIndex, isLeftHand) &&
		   Call(&PlayerItems::NetFuncUseSkillItem, itemIndex, isLeftHand);
}

bool PlayerItems::RequestUseSkillItem(std::int16_t itemIndex, bool isLeftHand, Vector3 aimPosition)
{
	return ValidateRequestUseSkillItem(itemIndex, isLeftHand) &&
		   Call(&PlayerItems::NetFuncUseSkillItemWithAimPosition, itemIndex, isLeftHand, aimPosition);
}

bool PlayerItems::RequestSwapOrMergeItem(std::int16_t fromIndex, std::int16_t toIndex)
{
	return !Player().IsDead() && Call(&PlayerItems::NetFuncSwapOrMergeItem, fromIndex, toIndex);
}

bool PlayerItems::RequestSellItem(std::int16_t nonEquipIndex, std::int16_t amount)
{
	return !Player().IsDead() && IsSlot(nonEquipIndex) && Call(&PlayerItems::NetFuncSellItem, nonEquipIndex, amount);
}

bool PlayerItems::RequestDismantleItem(std::int16_t nonEquipIndex)
{
	return !Player().IsDead() && IsSlot(nonEquipIndex) && Call(&PlayerItems::NetFuncDismantleItem, nonEquipIndex);
}

bool PlayerItems::RequestRefineItem(InventoryType inventoryType, std::int16_t index)
{
	return !Player().IsDead() && Call(&PlayerItems::NetFuncRefineItem, inventoryType, index);
}

bool PlayerItems::RequestEnhanceSocketItem(InventoryType inventoryType, std::int16_t index, std::int32_t enhancerId)
{
	return !Player().IsDead() && Call(&PlayerItems::NetFuncEnhanceSocketItem, inventoryType, index, enhancerId);
}

bool PlayerItems::RequestRepairItem(InventoryType inventoryType, std::int16_t index)
{
	return !Player().IsDead() && Call(&PlayerItems::NetFuncRepairItem, inventoryType, index);
}

void PlayerItems::NetFuncUseItem(std::int16_t itemIndex)
{
	// The reference keeps the record alive when its last unit is used up.
	const Shared<CharacterItem> item = UnlockedItemAt(itemIndex);
	if (Player().CanUseItem() && item && item->GetUsableItem())
		item->GetUsableItem()->UseItem(Player(), itemIndex, *item);
}

void PlayerItems::NetFuncUseSkillItem(std::int16_t itemIndex, bool isLeftHand)
{
	UseSkillItem(itemIndex, isLeftHand, std::nullopt);
}

void PlayerItems::NetFuncSwapOrMergeItem(std::int16_t fromIndex, std::int16_t toIndex)
{
	if (!Player().CanDoActions() || !IsSlot(fromIndex) || !IsSlot(toIndex) || fromIndex == toIndex)
		return;
	ItemList &items = Player().NonEquipItems();
	const Shared<CharacterItem> from = items[fromIndex], to = items[toIndex];
	if (IsEmptySlot(from) || IsEmptySlot(to) || from->dataId != to->dataId || from->IsFull() || to->IsFull())
	{
		items.Set(fromIndex, to);
		items.Set(toIndex, from);
		return;
	}

	const auto moved = static_cast<std::int16_t>(std::clamp<int>(to->GetMaxStack() - to->amount, 0, from->amount));
	to->amount = static_cast<std::int16_t>(to->amount + moved);
	items.Set(toIndex, to);
	if (moved > 0)
		DecreaseItemsByIndex(Player(), fromIndex, moved);
}

void PlayerItems::NetFuncUseSkillItemWithAimPosition(std::int16_t itemIndex, bool isLeftHand, Vector3 aimPosition)
{
	UseSkillItem(itemIndex, isLeftHand, aimPosition);
}

bool PlayerItems::ValidateRequestUseItem(std::int16_t itemIndex)
{
	const Shared<CharacterItem> item = UnlockedItemAt(itemIndex);
	return TryBeginItemRequest() && item && item->GetUsableItem();
}

bool PlayerItems::ValidateRequestUseSkillItem(std::int16_t itemIndex, bool isLeftHand)
{
	const ISkillItem *item = SkillItemAt(itemIndex);
	if (!TryBeginItemRequest() || !item)
		return false;
	const BaseSkill &skill = *item->UsingSkill();
	const double now = App().clock.UnscaledTime();
	double &errorTime =
		Player().SkillComponent().requestUseSkillErrorTime.try_emplace(skill.DataId(), now).first->second;
	GameMessage message = GameMessage::None;
	if (skill.CanUse(&Player(), item->UsingSkillLevel(), isLeftHand, message, true))
		return true;

	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	if (session && Player().IsOwnerClient() && now - errorTime >= CharacterAttackComponent::CombatantMessageDelay)
	{
		errorTime = now;
		session->ClientReceiveGameMessage(message);
	}
	return false;
}

// The item is used up even if its skill then refuses.
void PlayerItems::UseSkillItem(std::int16_t itemIndex, bool isLeftHand, std::optional<Vector3> aimPosition)
{
	const ISkillItem *item = SkillItemAt(itemIndex);
	if (!Player().CanUseItem() || !Player().CanUseSkill() || !item || !DecreaseItemsByIndex(Player(), itemIndex, 1))
		return;
	GameMessage message = GameMessage::None;
	if (item->UsingSkill()->CanUse(&Player(), item->UsingSkillLevel(), isLeftHand, message, true))
		Player().SkillComponent().StartSkill(*item->UsingSkill(), item->UsingSkillLevel(), isLeftHand, aimPosition);
}

bool PlayerItems::TryBeginItemRequest()
{
	return Player().CanUseItem() && Player().action.TryRequest(App().clock.UnscaledTime());
}

bool PlayerItems::IsSlot(int index) const
{
	return index >= 0 && index < Player().NonEquipItems().Count();
}

Shared<CharacterItem> PlayerItems::UnlockedItemAt(int index) const
{
	if (!IsSlot(index))
		return nullptr;
	const Shared<CharacterItem> &item = Player().NonEquipItems()[index];
	return IsEmptySlot(item) || item->IsLock() ? nullptr : item;
}

const ISkillItem *PlayerItems::SkillItemAt(int index) const
{
	const Shared<CharacterItem> item = UnlockedItemAt(index);
	const ISkillItem *skillItem = item ? item->GetSkillItem() : nullptr;
	return skillItem && skillItem->UsingSkill() ? skillItem : nullptr;
}

}
