#pragma once

#include "character/inventory/Inventory.h"
#include "core/game/GameInstance.h"
#include "engine/core/async/Routine.h"
#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

// A building that holds items, such as a chest. The items are kept by the session's storage service; every peer sees
// whether somebody has the building open. A pen, a stable or a fish tank also shows its first animal in the world.
class StorageEntity : public BuildingEntity
{
public:
	static void Describe(ClassInfo<StorageEntity> &c);

	// Template values.
	Storage storage;
	bool lockable = false;
	bool canUseByEveryone = false; // otherwise only by its creator
	bool isWoori = false;          // a pen: shows a pet
	bool isStable = false;         // shows a mount, which can be ridden
	bool isFishTank = false;
	bool isFarm = false;                   // a campfire that can't be lit while its crop stands
	Event<> onInitialOpen, onInitialClose; // when it appears on a peer
	Event<> onOpen, onClose;               // on later changes

	bool Activatable() const override { return true; }
	bool Lockable() const override { return lockable; }
	void Use(BasePlayerCharacterEntity &player) override; // opens it
	bool IsOpen() const { return isOpen; }
	bool HoldsItems() const { return holdsItems; }

	// --- Server.
	// The animal or crop that the building has put into the world, or null.
	BaseGameEntity *ShownEntity() const { return shownEntity; }
	// Shows the first stored animal if none is shown, and removes the shown one if none is stored. The very first
	// animal appears without this call.
	void ItemCheck();
	// The shown animal has died: its item is used up.
	void OnKeptCreatureDied();

	// Called by the storage service.
	void OnViewersChanged();
	void OnItemsChanged();

protected:
	void EntityStart() override;
	void SetupNetElements(NetworkSetup &net) override;
	void OnDestroyed() override;
	const char *UseAction() const override { return "UI_BUILDING_OPEN"; }

	// Server: called in the frame after the building has started or its items have changed, if it depends on them.
	virtual void Refresh();
	virtual bool DependsOnItems() const { return isWoori || isStable || isFishTank; }
	const ItemList &StoredItems() const; // empty on clients

	Ref<BaseGameEntity> shownEntity;

private:
	enum class AnimalKind
	{
		Pet,
		Mount,
		Fish,
	};

	Routine RefreshNextFrame();
	bool Keeps(AnimalKind kind) const;
	int IndexOfAnimal(AnimalKind kind) const; // of the first stored one, or -1
	bool ShowAnimal(AnimalKind kind);
	void RemoveShownEntity();

	SyncField<bool> isOpen, holdsItems; // server to all clients

	// Server only.
	Routine refreshing;
	bool hasShownAnimal[3] = {}; // by AnimalKind, without ItemCheck
	AnimalKind shownKind{};      // of `shownEntity`
	Shared<CharacterItem> shownItem = CharacterItem::Empty(); // a copy of the item that it came from
};

}
