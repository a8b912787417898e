#pragma once

#include <cstdint>
#include <optional>

#include "character/records/Shared.h"
#include "world/player/PlayerComponent.h"

namespace Talvaro
{

class CharacterItem;
class ISkillItem;
enum class InventoryType : std::uint8_t;

// A player's requests on their own items: use, rearrange, sell, dismantle, refine, socket and repair.
class PlayerItems : public PlayerComponent
{
public:
	static void Describe(ClassInfo<PlayerItems> &c);

	// --- Owning client. Each returns whether it sent the request.
	bool RequestUseItem(std::int16_t itemIndex)
	{
		return ValidateRequestUseItem(itemIndex) && Call(&PlayerItems::NetFuncUseItem, itemIndex);
	}
	bool RequestUseSkillItem(std::int16_t itemIndex, bool isLeftHand)
	{
		return ValidateRequestUseSkillItem(itemIndex, isLeftHand) &&
			   Call(&PlayerItems::NetFuncUseSkillItem, itemIndex, isLeftHand);
	}
	bool RequestUseSkillItem(std::int16_t itemIndex, bool isLeftHand, Vector3 aimPosition)
	{
		return ValidateRequestUseSkillItem(itemIndex, isLeftHand) &&
			   Call(&PlayerItems::NetFuncUseSkillItemWithAimPosition, itemIndex, isLeftHand, aimPosition);
	}
	bool RequestSwapOrMergeItem(std::int16_t fromIndex, std::int16_t toIndex)
	{
		return CallIfAlive(&PlayerItems::NetFuncSwapOrMergeItem, fromIndex, toIndex);
	}
	bool RequestSellItem(std::int16_t nonEquipIndex, std::int16_t amount)
	{
		return !Player().IsDead() && IsSlot(nonEquipIndex) &&
			   Call(&PlayerItems::NetFuncSellItem, nonEquipIndex, amount);
	}
	bool RequestDismantleItem(std::int16_t nonEquipIndex)
	{
		return !Player().IsDead() && IsSlot(nonEquipIndex) && Call(&PlayerItems::NetFuncDismantleItem, nonEquipIndex);
	}
	bool RequestRefineItem(InventoryType inventoryType, std::int16_t index)
	{
		return CallIfAlive(&PlayerItems::NetFuncRefineItem, inventoryType, index);
	}
	bool RequestEnhanceSocketItem(InventoryType inventoryType, std::int16_t index, std::int32_t enhancerId)
	{
		return CallIfAlive(&PlayerItems::NetFuncEnhanceSocketItem, inventoryType, index, enhancerId);
	}
	bool RequestRepairItem(InventoryType inventoryType, std::int16_t index)
	{
		return CallIfAlive(&PlayerItems::NetFuncRepairItem, inventoryType, index);
	}

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	void NetFuncUseItem(std::int16_t itemIndex);
	void NetFuncUseSkillItem(std::int16_t itemIndex, bool isLeftHand);
	void NetFuncSwapOrMergeItem(std::int16_t fromIndex, std::int16_t toIndex);
	void NetFuncUseSkillItemWithAimPosition(std::int16_t itemIndex, bool isLeftHand, Vector3 aimPosition);
	// Sells to the shop of the last dialog, at any distance.
	void NetFuncSellItem(std::int16_t nonEquipIndex, std::int16_t amount);
	void NetFuncDismantleItem(std::int16_t nonEquipIndex); // the whole stack
	// These need no NPC, and always answer with a game message. For a hand the index is ignored.
	void NetFuncRefineItem(InventoryType inventoryType, std::int16_t index);
	void NetFuncEnhanceSocketItem(InventoryType inventoryType, std::int16_t index, std::int32_t enhancerId);
	void NetFuncRepairItem(InventoryType inventoryType, std::int16_t index);

private:
	bool ValidateRequestUseItem(std::int16_t itemIndex);
	bool ValidateRequestUseSkillItem(std::int16_t itemIndex, bool isLeftHand);
	void UseSkillItem(std::int16_t itemIndex, bool isLeftHand, std::optional<Vector3> aimPosition);
	// False if items may not be used, or within the action delay of the last request.
	bool TryBeginItemRequest();
	bool IsSlot(int index) const;
	// These return null if the slot holds no such item.
	Shared<CharacterItem> UnlockedItemAt(int index) const;
	const ISkillItem *SkillItemAt(int index) const;
};

}
