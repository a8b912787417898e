#pragma once

#include <cstdint>

#include "engine/core/scene/Component.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseCharacterEntity;
class DamageableEntity;

// Takes items out of the loot bags of dead monsters and harvested objects within reach.
class CharacterLootComponent : public Component
{
public:
	static void Describe(ClassInfo<CharacterLootComponent> &c);

	static constexpr float MaxDistance = 10.0f; // metres, within which clients offer loot

	// Owning client. Each returns whether it sent a request. A negative `nonEquipIndex` means any slot; otherwise the
	// entry is merged into that slot or swapped with it.
	bool RequestPickupLootBagItem(ObjectId objectId, std::int16_t lootBagIndex, std::int16_t nonEquipIndex);
	bool RequestPickupAllLootBagItems(ObjectId objectId);

	bool CanLoot(const DamageableEntity &owner) const; // whether its bag is within reach
	DamageableEntity *GetDamageableEntity(ObjectId objectId) const;

	// Remote functions, registered by the entity. The object id is four bytes on the wire, not a varint.
	virtual void NetFuncPickupLootBagItem(std::uint32_t objectId, std::int16_t lootBagIndex,
										  std::int16_t nonEquipIndex);
	virtual void NetFuncPickupAllLootBagItems(std::uint32_t objectId);

private:
	BaseCharacterEntity &Character() const;
	bool TakeEntry(DamageableEntity &owner, int lootBagIndex);
	void MoveEntryToSlot(DamageableEntity &owner, int lootBagIndex, int nonEquipIndex);
	void SaveHarvest(const DamageableEntity &owner) const;
};

}
