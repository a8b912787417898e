#pragma once

#include <cstdint>
#include <vector>

#include "character/records/Shared.h"
#include "core/rules/CombatAmountType.h"
#include "engine/net/replication/SyncList.h"
#include "entity/base/BaseGameEntity.h"
#include "entity/combat/IDamageableEntity.h"

namespace Talvaro
{

class DamageableEntity;
class PoolDescriptor;

// Combat events of all entities on this peer: app.Get<CombatEvents>().
struct CombatEvents
{
	// Clients: a damage number, miss or recovery to show over the entity.
	Event<DamageableEntity *, CombatAmountType, int> onCombatAmount;
};

// Base class of entities with hit points and a loot bag: characters, buildings and harvestables. The server applies
// damage; clients select the hit effects locally and play them when the server's combat amount arrives.
class DamageableEntity : public BaseGameEntity, public IDamageableEntity
{
public:
	static void Describe(ClassInfo<DamageableEntity> &c);
	DamageableEntity();
	~DamageableEntity() override;

	// Template values.
	Ref<SceneObject> combatTextTransform;  // default: the entity's own transform
	Ref<SceneObject> opponentAimTransform; // default: combatTextTransform
	bool useLootBag = true;
	Ref<SceneObject> lootSparkleEffect; // template; shown while the loot bag holds items

	// Server: before damage is computed (attacker, weapon, amounts, skill, skill level), and after it was applied.
	Event<IGameEntity *, const CharacterItem *, const DamageAmounts &, BaseSkill *, std::int16_t> onReceiveDamage;
	Event<IGameEntity *, CombatAmountType, int> onReceivedDamage;

	std::int32_t CurrentHp() const override { return currentHp; }
	void SetCurrentHp(std::int32_t value) override { currentHp = value; }
	virtual std::int32_t MaxHp() const = 0;
	float HpRate() const; // 0 without a maximum
	bool IsDead() const override { return CurrentHp() <= 0; }
	SceneObject &CombatTextTransform() const;
	SceneObject &OpponentAimTransform() const override;

	virtual bool IsIndestructible() const { return false; } // its plates show no hit points
	bool CanReceiveDamageFrom(IGameEntity *attacker) override { return !IsIndestructible(); }
	void PlayHitEffects(const DamageAmounts &damageAmounts, BaseSkill *skill) override;
	bool IsAwaitingHit() const final;

	// --- Server.
	// Only raises onReceiveDamage, while alive. Subclasses call it first and then apply the damage.
	void ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon, const DamageAmounts &damageAmounts,
					   BaseSkill *skill, std::int16_t skillLevel) override;
	// The entry point of CharacterHitBox. A character computes its damage here, however it was hit.
	virtual void ReceiveDamageFunction(IGameEntity *attacker, const CharacterItem *weapon,
									   const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel);
	// Shows the combat amount on all clients and raises onReceivedDamage.
	virtual void ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage);
	virtual void RequestCombatAmount(CombatAmountType type, int amount);

	// A dead entity with something in its loot bag can be looted.
	std::optional<Usage> TryGetUsage(const BasePlayerCharacterEntity &player) const override;
	void Use(BasePlayerCharacterEntity &player) override;

	// --- Loot bag. Written by the server, replicated to all.
	SyncList<Shared<CharacterItem>> &LootBag() { return lootBag; }
	const SyncList<Shared<CharacterItem>> &LootBag() const { return lootBag; }
	void SetLootBag(std::vector<Shared<CharacterItem>> items);
	void ClearLootBag();
	void RemoveLootItemAt(int index);                               // ignores an index outside the bag
	void RemoveLootItems(std::vector<Shared<CharacterItem>> items); // compares by identity

protected:
	void InitialRequiredComponents() override;
	void SetupNetElements(NetworkSetup &net) override;
	void SetupNetwork(NetworkSetup &net) override;
	void EntityLateUpdate() override;

	EventField<std::int32_t> currentHp;

private:
	void NetFuncCombatAmount(CombatAmountType type, std::int32_t amount);
	void PlayPendingHitEffects();

	SyncList<Shared<CharacterItem>> lootBag;

	// Client.
	const std::vector<Ref<PoolDescriptor>> *pendingHitEffects = nullptr; // owned by a game data asset
	double awaitingHitUntil = 0.0;                                       // unscaled time
	Ref<SceneObject> lootSparkleTransform;
};

}
