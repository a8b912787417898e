#pragma once

#include <string>

#include "engine/core/content/ILoadListener.h"
#include "entity/combat/DamageableEntity.h"
#include "world/spawning/Corpse.h"

namespace Talvaro
{

class Harvestable;
class HarvestableModel;
class HarvestableSpawnArea;

enum class HarvestableCollectType
{
	CollectToInventory = 0,
	DropToGround = 1,
};

// A resource node in the world, such as a tree, a rock or a crop, that players break with a suitable weapon. It then
// rewards the last hit, holds its drops in its loot bag, disappears and grows again. While it stands it gets no
// updates.
class HarvestableEntity : public DamageableEntity, public ILoadListener
{
public:
	static void Describe(ClassInfo<HarvestableEntity> &c);

	// Template values.
	Harvestable *harvestable = nullptr;
	int maxHp = 100; // replaced by that of `harvestable`
	HarvestableCollectType collectType = HarvestableCollectType::CollectToInventory; // without effect
	float colliderDetectionRadius = 2.0f; // metres that must be free around it for an area to place it
	float destroyDelay = 2.0f;            // seconds from breaking to despawn, even with loot left
	float destroyRespawnDelay = 5.0f;     // further seconds until it grows again
	bool waterSpawnable = false;

	std::string ownerBuildingID; // server: the farm plot that planted it, or empty

	// Every peer: the loot bag is empty and the remains are about to disappear.
	Event<> onHarvestableDestroy;

	std::string Title() const override;
	void SetTitle(const std::string &) override {}
	std::int32_t MaxHp() const override { return maxHp; }
	std::optional<Usage> TryGetUsage(const BasePlayerCharacterEntity &player) const override;

	// Takes the maximum from the data asset; the server also restores the hit points.
	void InitStats();

	// --- Server.
	// The area will replace it when it is broken. Without one, only a harvestable that is part of the scene comes back.
	void SetSpawnArea(HarvestableSpawnArea &area, Vector3 position);
	HarvestableSpawnArea *SpawnArea() const;
	// The damage is the weapon's harvest damage times its type's effectiveness; the attack's own amounts don't count.
	void ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon, const DamageAmounts &damageAmounts,
					   BaseSkill *skill, std::int16_t skillLevel) override;
	// Also wears the harvester's weapon, tires them and costs them mp.
	void ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage) override;
	void DestroyAndRespawn();

	void OnLoaded(const Json &json, Loader &loader) override;

protected:
	void EntityAwake() override;
	void EntityLateUpdate() override;
	void SetupNetwork(NetworkSetup &net) override;

private:
	int RollHarvestDamage(const CharacterItem &weapon) const;
	void Break(IGameEntity *attacker);
	void NetFuncOnHarvestableDestroy() { onHarvestableDestroy(); }

	HarvestableModel *harvestableModel = nullptr; // on or below the same object

	// Server.
	Ref<HarvestableSpawnArea> spawnArea;
	Vector3 spawnPosition = Zero;
	Corpse corpse;
};

}
