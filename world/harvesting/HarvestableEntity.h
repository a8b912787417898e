#pragma once

#include "entity/combat/DamageableEntity.h"

namespace Talvaro
{

class Harvestable;

// A resource node in the world, such as a tree or a rock, that players strike with a weapon.
class HarvestableEntity : public DamageableEntity
{
public:
	static void Describe(ClassInfo<HarvestableEntity> &c);

	// Template values.
	Harvestable *harvestable = nullptr;
	int maxHp = 100; // replaced by that of `harvestable`

	std::string ownerBuildingID; // the farm plot that it grows on, or empty

	std::string Title() const override;
	void SetTitle(const std::string &) override {}
	std::int32_t MaxHp() const override { return maxHp; }

	// Takes the maximum from the data asset; the server also restores the hit points.
	void InitStats();

protected:
	void EntityAwake() override;
	void SetupNetwork(NetworkSetup &net) override;
};

}
