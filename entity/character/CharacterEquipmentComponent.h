#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "character/records/Shared.h"
#include "core/game/GameMessage.h"
#include "engine/core/scene/Component.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseCharacterEntity;
class CharacterItem;
enum class InventoryType : std::uint8_t;

// Equips and unequips weapons, shields and armor, switches weapon sets, and picks up and drops items. An item is always
// in exactly one place: a hand, the worn armor, the inventory or an item drop.
class CharacterEquipmentComponent : public Component
{
public:
	static void Describe(ClassInfo<CharacterEquipmentComponent> &c);

	// Identifies where a piece of armor is worn, for example "Ring:1".
	static std::string GetEquipPosition(std::string_view equipPositionId, std::uint8_t equipSlotIndex);

	// --- Owning client. Each returns whether it sent a request; none does while the character is busy or dead.
	bool RequestEquipItem(std::int16_t nonEquipIndex); // chooses the hand or slot
	// For a hand, `equipSlotIndex` is the weapon set.
	bool RequestEquipItem(std::int16_t nonEquipIndex, InventoryType inventoryType, std::uint8_t equipSlotIndex);
	bool RequestEquipWeapon(std::int16_t nonEquipIndex, std::uint8_t equipWeaponSet, bool isLeftHand);
	bool RequestEquipArmor(std::int16_t nonEquipIndex, std::uint8_t equipSlotIndex);
	bool RequestUnEquipItem(InventoryType inventoryType, std::int16_t equipItemIndex, std::uint8_t equipWeaponSet);
	bool RequestUnEquipWeapon(std::uint8_t equipWeaponSet, bool isLeftHand);
	bool RequestUnEquipArmor(std::int16_t equipItemIndex);
	bool RequestSwitchEquipWeaponSet(std::uint8_t equipWeaponSet); // wraps around to set 0
	bool RequestPickupItem(ObjectId objectId);
	bool RequestDropItem(std::int16_t nonEquipIndex, std::int16_t amount);

	// --- Server. The checks report what must be unequipped first; the unequip steps report the item's new slot, or -1.
	bool CanEquipWeapon(const CharacterItem &equippingItem, std::uint8_t equipWeaponSet, bool isLeftHand,
						GameMessage &gameMessage, bool &shouldUnequipRightHand, bool &shouldUnequipLeftHand);
	bool CanEquipItem(const CharacterItem &equippingItem, std::uint8_t equipSlotIndex, GameMessage &gameMessage,
					  int &unEquippingIndex);
	// `doNotValidate` skips the test for a free inventory slot.
	bool UnEquipWeapon(std::uint8_t equipWeaponSet, bool isLeftHand, bool doNotValidate, GameMessage &gameMessage,
					   int &unEquippedIndex);
	bool UnEquipArmor(int index, bool doNotValidate, GameMessage &gameMessage, int &unEquippedIndex);
	// Saves a player and the world at once, after something has passed between them.
	void SaveExchange() const;

	// --- Remote functions, registered by the entity. Any argument may come from a modified client.
	virtual void NetFuncPickupItem(ObjectId objectId);
	virtual void NetFuncDropItem(std::int16_t nonEquipIndex, std::int16_t amount);
	virtual void NetFuncEquipArmor(std::int16_t nonEquipIndex, std::uint8_t equipSlotIndex);
	virtual void NetFuncEquipWeapon(std::int16_t nonEquipIndex, std::uint8_t equipWeaponSet, bool isLeftHand);
	virtual void NetFuncUnEquipArmor(std::int16_t equipItemIndex);
	virtual void NetFuncUnEquipWeapon(std::uint8_t equipWeaponSet, bool isLeftHand);
	void NetFuncSwitchEquipWeaponSet(std::uint8_t equipWeaponSet);

	// --- Every peer. They rebuild the equipment models only if an item, its level or its position has changed.
	void SetEquipWeaponsModels();
	void SetEquipItemsModels();

private:
	BaseCharacterEntity &Character() const;
	bool CanActOnSlot(int nonEquipIndex) const;
	std::uint8_t ChooseArmorSlot(const CharacterItem &armor) const;
	void SetHand(std::uint8_t equipWeaponSet, bool isLeftHand, Shared<CharacterItem> item);
	int ReturnToInventory(Shared<CharacterItem> item);
	void ReplaceSlot(int nonEquipIndex, Shared<CharacterItem> unEquipped);

	std::string dirtyEquipWeapons, dirtyEquipItems; // describe what the models show
};

}
