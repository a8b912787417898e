#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "engine/core/object/Object.h"

namespace Talvaro
{

class ActionRequests;
class BaseGameEntity;
class BasePlayerCharacterEntity;
enum class InventoryType : std::uint8_t;

// The local player's requests that the server refuses during a blow, which would be most of a fight. They wait for its
// end and go out in order, each once the one before it has been answered. An item is named by its id and looked up when
// its request goes out.
//
// Requests name the wanted result, so a repeated one changes nothing. All return false if they were refused at once.
class ItemRequests
{
public:
	explicit ItemRequests(const ActionRequests &actions) : actions(actions) {}

	void Setup(BasePlayerCharacterEntity &value);
	void Update(); // every frame

	bool Equip(const std::string &id); // where it fits best
	// For a hand, `equipSlotIndex` is the weapon set.
	bool EquipInSlot(const std::string &id, InventoryType inventoryType, std::uint8_t equipSlotIndex);
	bool UnEquip(const std::string &id);
	bool MoveToSlot(const std::string &id, std::int16_t nonEquipIndex);
	bool Drop(const std::string &id, std::int16_t amount); // or what is left of it
	bool SwitchWeaponSet(std::uint8_t equipWeaponSet);
	bool PickUp(BaseGameEntity &itemDrop);
	// Potions and the like. Only these can be used during a blow, from a moment after the attack's request on.
	bool Use(const std::string &id);

private:
	using Request = std::function<bool(BasePlayerCharacterEntity &)>;
	struct Waiting
	{
		Request request;
		bool isRefusedDuringBlow;
		const BaseGameEntity *itemDrop; // to pick up; only compared
	};

	bool SendOrWait(Request request, bool isRefusedDuringBlow = true, const BaseGameEntity *itemDrop = nullptr);
	bool IsDue(bool isRefusedDuringBlow) const;

	const ActionRequests &actions;
	Ref<BasePlayerCharacterEntity> character;
	std::vector<Waiting> queue;
	double answerTime = 0.0; // unscaled; when the bag shows what the last request from the queue has changed
};

}
