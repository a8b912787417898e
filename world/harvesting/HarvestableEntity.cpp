/*
 * Turns weapon hits on a resource node into harvest damage and runs its cycle from standing to
 * broken to regrown. On the server ReceiveDamage rolls the damage, lowers the hit points and, at
 * zero, lets Break give the experience, fill the loot bag and start the corpse countdown together
 * with the replacement. The late update advances that countdown and, on clients, passes the broken
 * state to the model. A standing node switches its own updates off there, so whatever needs them,
 * a change of hit points or a new corpse, has to enable the entity again.
 */
#include "world/harvesting/HarvestableEntity.h"

#include <algorithm>

#include "character/inventory/CharacterItem.h"
#include "core/actors/Harvestable.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/IItem.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/util/Saturate.h"
#include "engine/core/object/Describe.h"
#include "entity/character/BaseCharacterEntity.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/BuildingRegistry.h"
#include "world/buildings/CampFireEntity.h"
#include "world/harvesting/HarvestableModel.h"
#include "world/spawning/HarvestableSpawnArea.h"
#include "world/survival/SurvivalCosts.h"

namespace Talvaro
{

void HarvestableEntity::Describe(ClassInfo<HarvestableEntity> &c)
{
	c.Base<DamageableEntity>();
	c.Fields<&HarvestableEntity::harvestable, &HarvestableEntity::maxHp, &HarvestableEntity::collectType,
			 &HarvestableEntity::colliderDetectionRadius, &HarvestableEntity::destroyDelay,
			 &HarvestableEntity::destroyRespawnDelay, &HarvestableEntity::waterSpawnable,
			 &HarvestableEntity::onHarvestableDestroy>();
}

std::string HarvestableEntity::Title() const
{
	return harvestable ? harvestable->Title() : std::string();
}

std::optional<Usage> HarvestableEntity::TryGetUsage(const BasePlayerCharacterEntity &player) const
{
	constexpr float trunkRadius = 2.0f; // the origin lies inside
	std::optional<Usage> usage = DamageableEntity::TryGetUsage(player);
	// The extra reach makes up for an origin that players can't walk up to: a base reach of 1.5
	// becomes 3.5. Where the base class offers no usage, none is added.
	if (usage)
		usage->reach += trunkRadius;
	return usage;
}

void HarvestableEntity::InitStats()
{
	// The maximum comes first because the server fills the hit points from it below.
	if (harvestable)
		maxHp = harvestable->maxHp;
	if (!IsServer())
		return;
	// An area has handed over its own position in SetSpawnArea, and a later InitStats must not
	// replace it.
	if (!spawnArea)
		spawnPosition = Position();
	currentHp = maxHp;
}

void HarvestableEntity::SetSpawnArea(HarvestableSpawnArea &area, Vector3 position)
{
	spawnArea = &area;
	spawnPosition = position;
}

HarvestableSpawnArea *HarvestableEntity::SpawnArea() const
{
	return spawnArea;
}

void HarvestableEntity::ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon,
									  const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel)
{
	// The check for death lets Break run once per life: a further hit on the remains would
	// otherwise reward and drop again.
	if (!IsServer() || !weapon || IsDead())
		return;
	DamageableEntity::ReceiveDamage(attacker, weapon, damageAmounts, skill, skillLevel);
	const int damage = RollHarvestDamage(*weapon);
	// With 5 hit points left, a roll of 8 gives 0 and not -3. The full 8 is still reported below,
	// so the harvester pays for the whole blow.
	currentHp = std::max(currentHp - damage, 0);
	ReceivedDamage(attacker, CombatAmountType::NormalDamage, damage);
	if (IsDead())
		Break(attacker);
}

void HarvestableEntity::ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage)
{
	DamageableEntity::ReceivedDamage(attacker, type, damage);
	if (BaseCharacterEntity *harvester = AsCharacter(attacker))
	{
		CurrentGameplayRule()->OnHarvestableReceivedDamage(*harvester, *this, type, damage);
		PayHarvestingCost(*harvester, damage);
	}
}

void HarvestableEntity::DestroyAndRespawn()
{
	if (!IsServer() || corpse.Exists())
		return;
	// The corpse counts down in EntityLateUpdate, which a disabled entity doesn't get.
	SetEnabled(true);
	corpse.Begin(destroyDelay, useLootBag);
	// Counted from the break, so the delays add up: with 2 and 5 seconds the new node appears
	// after 7, which is 5 after the old one despawned.
	const float delay = destroyDelay + destroyRespawnDelay;
	if (spawnArea && Self().Template())
		spawnArea->Spawn(delay, Self().Template()->Get<HarvestableEntity>());
	else if (GetNetworkIdentity().IsSceneObject())
		RespawnSceneObject(this, delay, spawnPosition, [this] { InitStats(); });
}

void HarvestableEntity::OnLoaded(const Json &json, Loader &loader)
{
	if (!harvestable)
		loader.ReportProblem(json, "no harvestable: it has no name and nothing can break it");
}

void HarvestableEntity::EntityAwake()
{
	DamageableEntity::EntityAwake();
	if (const GameInstance *instance = CurrentGameInstance())
	{
		Self().SetTag(instance->harvestableTag);
		Self().SetLayer(instance->harvestableLayer);
	}
	harvestableModel = GetInChildren<HarvestableModel>(true);
	if (!model)
		model = harvestableModel;
	// Wakes the node that EntityLateUpdate put to sleep, so that the model gets to see the new hit
	// points.
	currentHp.onChange.Add(this, [this](bool, const std::int32_t &) { SetEnabled(true); });
}

void HarvestableEntity::EntityLateUpdate()
{
	DamageableEntity::EntityLateUpdate();
	if (!GetNetworkIdentity().IsSpawned())
		return;
	if (harvestableModel && IsClient())
		harvestableModel->SetBroken(IsDead());
	if (corpse.Update(*this))
		CallEveryone(&HarvestableEntity::NetFuncOnHarvestableDestroy);
	// Comes after the model and the corpse have been served, so the last update before sleeping
	// still shows the current state. A node with a textTitle stays awake.
	if (!IsDead() && !corpse.Exists() && !textTitle)
		SetEnabled(false); // until its hit points change
}

void HarvestableEntity::SetupNetwork(NetworkSetup &net)
{
	DamageableEntity::SetupNetwork(net);
	net.EveryoneFunction("NetFuncOnHarvestableDestroy", &HarvestableEntity::NetFuncOnHarvestableDestroy);
	InitStats();
}

// Multiplies a random harvest amount for the weapon's level by the factor for its type and drops
// the fraction: 12.6 times 0.5 is 6.3, hence 6. An item that is no weapon, or a type without an
// entry, gives 0. So does a node without an asset, which is why Break, reached only through lost
// hit points, can use the asset unchecked.
int HarvestableEntity::RollHarvestDamage(const CharacterItem &weapon) const
{
	const IWeaponItem *item = weapon.GetWeaponItem();
	const HarvestEffectiveness *effectiveness =
		item && harvestable ? harvestable->CacheHarvestEffectivenesses().Get(item->GetWeaponType()) : nullptr;
	if (!effectiveness)
		return 0;
	const float roll = item->HarvestDamageAmount().GetAmount(weapon.level).Random();
	return std::max(TruncateToInt(roll * effectiveness->damageEffectiveness), 0);
}

void HarvestableEntity::Break(IGameEntity *attacker)
{
	// A single grant for whoever struck last, not scaled by the damage dealt.
	if (BaseCharacterEntity *harvester = AsCharacter(attacker))
		harvester->RewardExp({.exp = harvestable->expPerDamage}, 1.0f, RewardGivenType::Harvestable);
	if (useLootBag)
	{
		std::vector<Shared<CharacterItem>> bag;
		for (const ItemDrop &drop : harvestable->GetRandomItems())
			bag.push_back(CharacterItem::Create(*drop.item, 1, drop.amount));
		// The bag is filled before DestroyAndRespawn starts the corpse, which is told to take the
		// loot bag into account.
		SetLootBag(std::move(bag));
	}
	DestroyAndRespawn();
	BaseGameNetworkManager *session = ownerBuildingID.empty() ? nullptr : BaseGameNetworkManager::Singleton();
	if (auto *plot = session ? session->Buildings().TryGetBuildingEntity<CampFireEntity>(ownerBuildingID) : nullptr)
		plot->OnCropHarvested();
}
}
