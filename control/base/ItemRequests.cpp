#include "control/base/ItemRequests.h"

#include <algorithm>
#include <utility>

#include "character/records/CharacterLookups.h"
#include "control/base/ActionRequests.h"
#include "engine/core/scene/Application.h"
#include "entity/character/CharacterEquipmentComponent.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerItems.h"

namespace Talvaro
{

namespace
{

std::int16_t SlotOf(BasePlayerCharacterEntity &player, const std::string &id)
{
	return static_cast<std::int16_t>(IndexOfItem(player, id));
}

}

void ItemRequests::Setup(BasePlayerCharacterEntity &value)
{
	character = &value;
	queue.clear();
}

void ItemRequests::Update()
{
	constexpr double roundTrip = 0.5; // seconds, with the time until the server sends its changes
	if (character->IsDead())
		queue.clear();
	for (std::size_t i = 0; i < queue.size();)
	{
		if (!IsDue(queue[i].isRefusedDuringBlow))
		{
			++i;
			continue;
		}
		const Waiting next = std::move(queue[i]);
		queue.erase(queue.begin() + static_cast<std::ptrdiff_t>(i));
		if (next.request(*character) && next.isRefusedDuringBlow && !character->IsServer()) // a host has its answer
			answerTime = character->App().clock.UnscaledTime() + roundTrip;
	}
}

bool ItemRequests::Equip(const std::string &id)
{
	return SendOrWait([=](auto &player) { return player.Equipment().RequestEquipItem(SlotOf(player, id)); });
}

bool ItemRequests::EquipInSlot(const std::string &id, InventoryType inventoryType, std::uint8_t equipSlotIndex)
{
	return SendOrWait(
		[=](auto &player)
		{ return player.Equipment().RequestEquipItem(SlotOf(player, id), inventoryType, equipSlotIndex); });
}

bool ItemRequests::UnEquip(const std::string &id)
{
	return SendOrWait(
		[=](auto &player)
		{
			ItemLocation worn;
			return IsEquipped(player, id, worn) &&
				   player.Equipment().RequestUnEquipItem(worn.inventoryType, static_cast<std::int16_t>(worn.itemIndex),
														 worn.equipWeaponSet);
		});
}

bool ItemRequests::MoveToSlot(const std::string &id, std::int16_t nonEquipIndex)
{
	return SendOrWait(
		[=](auto &player)
		{
			const std::int16_t from = SlotOf(player, id);
			return from >= 0 && from != nonEquipIndex && player.Items().RequestSwapOrMergeItem(from, nonEquipIndex);
		});
}

bool ItemRequests::Drop(const std::string &id, std::int16_t amount)
{
	return SendOrWait(
		[=](auto &player)
		{
			const std::int16_t slot = SlotOf(player, id);
			return slot >= 0 &&
				   player.Equipment().RequestDropItem(slot, std::min(amount, player.NonEquipItems()[slot]->amount));
		});
}

bool ItemRequests::SwitchWeaponSet(std::uint8_t equipWeaponSet)
{
	if (equipWeaponSet >= character->CurrentGameInstance()->maxEquipWeaponSet)
		equipWeaponSet = 0;
	return SendOrWait([=](auto &player) { return player.Equipment().RequestSwitchEquipWeaponSet(equipWeaponSet); });
}

bool ItemRequests::PickUp(BaseGameEntity &itemDrop)
{
	return SendOrWait([drop = Ref<BaseGameEntity>(&itemDrop)](auto &player)
					  { return drop && player.Equipment().RequestPickupItem(drop->GetObjectId()); }, true, &itemDrop);
}

bool ItemRequests::Use(const std::string &id)
{
	return SendOrWait([=](auto &player) { return player.Items().RequestUseItem(SlotOf(player, id)); }, false);
}

bool ItemRequests::SendOrWait(Request request, bool isRefusedDuringBlow, const BaseGameEntity *itemDrop)
{
	if (queue.empty() && IsDue(isRefusedDuringBlow))
		return request(*character);
	if (!itemDrop || std::ranges::find(queue, itemDrop, &Waiting::itemDrop) == queue.end())
		queue.push_back({std::move(request), isRefusedDuringBlow, itemDrop});
	return true;
}

bool ItemRequests::IsDue(bool isRefusedDuringBlow) const
{
	const double now = character->App().clock.UnscaledTime();
	if (!isRefusedDuringBlow)
		return character->action.IsRequestDue(now);
	return !character->IsPlayingActionAnimation() && !character->action.isAttackingOrUsingSkill &&
		   !actions.IsAwaitingAction() && now >= answerTime;
}

}
