#pragma once

#include "core/game/GameInstance.h"
#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

// A building that holds items, such as a chest.
class StorageEntity : public BuildingEntity
{
public:
	static void Describe(ClassInfo<StorageEntity> &c);

	Storage storage; // its limits
	bool lockable = false;
	bool canUseByEveryone = false; // otherwise only by its creator

	bool Activatable() const override { return true; }
	bool Lockable() const override { return lockable; }

	// Server: called by the storage service when the first viewer comes or the last one goes, and after every change.
	virtual void OnViewersChanged() {}
	virtual void OnItemsChanged() {}
};

}
