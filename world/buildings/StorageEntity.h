#pragma once

#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

// A building that holds items, such as a chest.
class StorageEntity : public BuildingEntity
{
public:
	static void Describe(ClassInfo<StorageEntity> &c);

	bool lockable = false;

	bool Activatable() const override { return true; }
	bool Lockable() const override { return lockable; }
};

}
