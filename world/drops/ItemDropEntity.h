#pragma once

#include <string>
#include <vector>

#include "character/records/Shared.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

class BaseCharacterEntity;
class BaseItem;
class CharacterItem;

// An item stack lying in the world. It is reserved for its looters at first, and disappears after a while. Clients only
// learn which item it is.
class ItemDropEntity : public BaseGameEntity
{
public:
	static void Describe(ClassInfo<ItemDropEntity> &c);

	static constexpr float GroundDetectionDistance = 100.0f; // metres

	// Server: spawns a drop on the ground near the dropper, or at a position. Without looters anybody may take it.
	// Returns null if the game has no drop template; the caller then still owns the item.
	static ItemDropEntity *DropItem(const BaseGameEntity &dropper, Shared<CharacterItem> item,
									std::vector<ObjectId> looters);
	static ItemDropEntity *DropItem(NetworkGameManager &manager, Vector3 position, const Quaternion &rotation,
									Shared<CharacterItem> item, std::vector<ObjectId> looters);

	// For a drop that is part of a scene. It lies there until somebody takes it.
	BaseItem *placedItem = nullptr;
	std::int16_t placedAmount = 1;

	Ref<SceneObject> modelContainer; // parent of the item's drop model; default: the entity's own transform
	Ref<SceneObject> defaultModel;   // template shown for an item without a drop model

	// Server.
	Shared<CharacterItem> dropData;
	std::vector<ObjectId> looters;
	std::string droppedBy;       // a player's PlayerRegistry::AllowanceOf; otherwise empty
	bool isFromBuilding = false; // a building held it, so this is no loot either

	BaseItem *Item() const; // null for an unknown item
	std::string Title() const override;
	void SetTitle(const std::string &) override {}
	std::optional<Usage> TryGetUsage(const BasePlayerCharacterEntity &player) const override;
	void Use(BasePlayerCharacterEntity &player) override; // picks it up
	SceneObject &CacheModelContainer() const;

	// Server.
	bool IsAbleToLoot(const BaseCharacterEntity &character) const;
	void MarkAsPickedUp() { isPickedUp = true; }

protected:
	void EntityAwake() override;
	void EntityStart() override;
	void SetupNetElements(NetworkSetup &net) override;
	void SetupNetwork(NetworkSetup &net) override;

private:
	void OnItemDataIdChange();

	SyncField<std::int32_t> itemDataId;
	Ref<SceneObject> dropModel; // clients

	// Server.
	double dropTime = 0.0; // unscaled
	bool isPickedUp = false;
};

}
