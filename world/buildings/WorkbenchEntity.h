#pragma once

#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

// A building at which players craft items.
class WorkbenchEntity : public BuildingEntity
{
public:
	static void Describe(ClassInfo<WorkbenchEntity> &c);

	bool Activatable() const override { return true; }
};

}
