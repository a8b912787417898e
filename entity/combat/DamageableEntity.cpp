/*
 * Joins the server's half of a hit with the client's half, and keeps the loot bag. On the server,
 * ReceiveDamage announces a hit and ReceivedDamage sends its result out as a combat amount. On a
 * client, the effects need both the local attack, which selects them in PlayHitEffects, and the
 * server's result, which arrives in NetFuncCombatAmount. Whichever comes first leaves a mark, in
 * pendingHitEffects or awaitingHitUntil, and the second one plays the effects and clears both. The
 * late update matches the sparkle to the bag.
 */
#include "entity/combat/DamageableEntity.h"

#include <algorithm>

#include "character/inventory/CharacterItem.h"
#include "core/game/GameInstance.h"
#include "core/rules/DamageElement.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "model/base/BaseCharacterModel.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// How long a remote client waits for its own copy of an attack after the server has confirmed the hit, in seconds.
constexpr double lateHitWindow = 0.25;

// The first list that is not empty wins: the skill's, then an element's, then the game's default.
// Amounts are not compared, so with 10 of a null element and 5 of an element that has effects, the
// latter's list is returned. The pointer refers to the owner's list, and it is null only without a
// GameInstance.
const std::vector<Ref<PoolDescriptor>> *SelectHitEffects(const DamageAmounts &damageAmounts, const BaseSkill *skill)
{
	if (skill && !skill->damageHitEffects.empty())
		return &skill->damageHitEffects;
	for (const auto &[element, amount] : damageAmounts)
		if (element && !element->damageHitEffects.empty())
			return &element->damageHitEffects;
	const GameInstance *instance = GameInstance::Singleton();
	return instance ? &instance->DefaultDamageHitEffects() : nullptr;
}

}

void DamageableEntity::Describe(ClassInfo<DamageableEntity> &c)
{
	c.Base<BaseGameEntity>();
	c.Fields<&DamageableEntity::combatTextTransform, &DamageableEntity::opponentAimTransform,
			 &DamageableEntity::useLootBag, &DamageableEntity::lootSparkleEffect>();
}

DamageableEntity::DamageableEntity() = default;
DamageableEntity::~DamageableEntity() = default;

float DamageableEntity::HpRate() const
{
	const int maxHp = MaxHp();
	// Both casts are needed: 50 of 200 hit points give 0.25, where integer division would give 0.
	return maxHp > 0 ? static_cast<float>(CurrentHp()) / static_cast<float>(maxHp) : 0.0f;
}

SceneObject &DamageableEntity::CombatTextTransform() const
{
	SceneObject *transform = combatTextTransform;
	return transform ? *transform : Self();
}

SceneObject &DamageableEntity::OpponentAimTransform() const
{
	SceneObject *transform = opponentAimTransform;
	return transform ? *transform : CombatTextTransform();
}

void DamageableEntity::PlayHitEffects(const DamageAmounts &damageAmounts, BaseSkill *skill)
{
	if (!IsClient())
		return;
	// Replaces a selection that has not played yet, so two attacks before one result leave a
	// single set of effects.
	pendingHitEffects = SelectHitEffects(damageAmounts, skill);
	if (IsAwaitingHit())
		PlayPendingHitEffects();
}

bool DamageableEntity::IsAwaitingHit() const
{
	// PlayPendingHitEffects resets the deadline to 0, which is never later than the clock and so
	// means that nothing is awaited.
	return App().clock.UnscaledTime() < awaitingHitUntil;
}

void DamageableEntity::ReceiveDamage(IGameEntity *attacker, const CharacterItem *weapon,
									 const DamageAmounts &damageAmounts, BaseSkill *skill, std::int16_t skillLevel)
{
	if (IsServer() && CurrentHp() > 0)
		onReceiveDamage(attacker, weapon, damageAmounts, skill, skillLevel);
}

void DamageableEntity::ReceiveDamageFunction(IGameEntity *attacker, const CharacterItem *weapon,
											 const DamageAmounts &damageAmounts, BaseSkill *skill,
											 std::int16_t skillLevel)
{
	ReceiveDamage(attacker, weapon, damageAmounts, skill, skillLevel);
}

void DamageableEntity::ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage)
{
	RequestCombatAmount(type, damage);
	onReceivedDamage(attacker, type, damage);
}

void DamageableEntity::RequestCombatAmount(CombatAmountType type, int amount)
{
	// Depends on the order of the enum: recoveries start at HpRecovery. A new damage type has to
	// be placed before it.
	const bool isRecovery = type >= CombatAmountType::HpRecovery;
	// Small recoveries are dropped before they are sent. With a minimum of 5, amounts from -4 to 4
	// send nothing and 5 is sent. Without a game instance nothing is filtered out.
	if (const GameInstance *game = isRecovery ? CurrentGameInstance() : nullptr)
		if (amount > -game->minRecoveryTextAmount && amount < game->minRecoveryTextAmount)
			return;
	CallEveryone(&DamageableEntity::NetFuncCombatAmount, type, amount);
}

std::optional<Usage> DamageableEntity::TryGetUsage(const BasePlayerCharacterEntity &player) const
{
	if (!useLootBag || lootBag.IsEmpty() || !IsDead())
		return std::nullopt;
	return Usage{.action = "UI_HUD_LOOT", .reach = player.CurrentGameInstance()->pickUpItemDistance, .button = "Loot"};
}

void DamageableEntity::Use(BasePlayerCharacterEntity &player)
{
	player.onShowLootBag(this);
}

void DamageableEntity::SetLootBag(std::vector<Shared<CharacterItem>> items)
{
	lootBag.Assign(std::move(items));
}

void DamageableEntity::ClearLootBag()
{
	lootBag.Clear();
}

void DamageableEntity::RemoveLootItemAt(int index)
{
	if (index >= 0 && index < lootBag.Count())
		lootBag.RemoveAt(index);
}

void DamageableEntity::RemoveLootItems(std::vector<Shared<CharacterItem>> items)
{
	// An item that is not in the bag gives the index Count, for example 3 in a bag of three, which
	// RemoveLootItemAt ignores. The search starts afresh for each item because a removal shifts
	// the indices behind it.
	for (const Shared<CharacterItem> &item : items)
		RemoveLootItemAt(static_cast<int>(std::find(lootBag.begin(), lootBag.end(), item) - lootBag.begin()));
}

void DamageableEntity::InitialRequiredComponents()
{
	BaseGameEntity::InitialRequiredComponents();
	// The getters apply the defaults, so an unset field receives its fallback and a set one is
	// written back unchanged.
	combatTextTransform = &CombatTextTransform();
	opponentAimTransform = &OpponentAimTransform();
}

void DamageableEntity::SetupNetElements(NetworkSetup &net)
{
	BaseGameEntity::SetupNetElements(net);
	net.Field(currentHp);
	net.List(lootBag);
}

void DamageableEntity::SetupNetwork(NetworkSetup &net)
{
	BaseGameEntity::SetupNetwork(net);
	net.EveryoneFunction("NetFuncCombatAmount", &DamageableEntity::NetFuncCombatAmount, {.isMinor = true});
}

void DamageableEntity::EntityLateUpdate()
{
	BaseGameEntity::EntityLateUpdate();
	// The reference to the instance doubles as the flag that it exists, so a filled bag creates
	// one sparkle and not one per frame.
	if (lootBag.IsEmpty())
	{
		if (lootSparkleTransform)
			lootSparkleTransform->Destroy();
	}
	else if (useLootBag && lootSparkleEffect && !lootSparkleTransform)
	{
		lootSparkleTransform =
			&Instantiate(*lootSparkleEffect, {.parent = &Self(), .position = Position(), .rotation = IdentityRotation});
		lootSparkleTransform->SetActive(true);
	}
}

// Opens the waiting window on remote clients only, since a host's own attack selects its effects
// before it applies the damage. A result at 10.0 s with nothing selected can be met by an attack
// until 10.25 s.
void DamageableEntity::NetFuncCombatAmount(CombatAmountType type, std::int32_t amount)
{
	if (!IsClient())
		return;
	App().Get<CombatEvents>().onCombatAmount(this, type, amount);
	if (type > CombatAmountType::BlockedDamage) // a recovery
		return;
	if (type == CombatAmountType::Miss)
	{
		// Without this, the effects selected for the missed attack would play at the next hit.
		pendingHitEffects = nullptr;
		return;
	}

	if (auto *hittable = model ? model->Type().Cast<IHittableModel>(model) : nullptr)
		hittable->PlayHitAnimation();
	// The attack and its result are delayed alike, so on a remote client either may come first.
	if (pendingHitEffects)
		PlayPendingHitEffects();
	else if (!IsServer())
		awaitingHitUntil = App().clock.UnscaledTime() + lateHitWindow;
}

void DamageableEntity::PlayPendingHitEffects()
{
	auto *entityModel = model ? model->Type().Cast<GameEntityModel>(model) : nullptr;
	if (entityModel && pendingHitEffects)
		entityModel->InstantiateEffect(*pendingHitEffects);
	// Both marks are cleared even if no model could show the effects, so a later attack is not
	// taken for one that is already confirmed.
	pendingHitEffects = nullptr;
	awaitingHitUntil = 0.0;
}

}
