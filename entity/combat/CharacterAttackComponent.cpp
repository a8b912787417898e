/*
 * Carries a weapon attack or reload from the owner's request to its effect. The request goes to a
 * NetFunc on the server, which repeats the checks and issues a play call; on each peer that call
 * runs a routine, which marks the character busy, waits for the animation's triggers and then
 * launches damage or fills the magazine. Ammo is spent and loaded only on the server. The routines
 * share the character's action state, and they look up the held weapon again before changing its
 * ammo, because equipment can change while they wait.
 */
#include "entity/combat/CharacterAttackComponent.h"

#include <algorithm>

#include "character/inventory/Inventory.h"
#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "core/game/GameInstance.h"
#include "core/items/IItem.h"
#include "core/items/ItemExtension.h"
#include "core/items/WeaponType.h"
#include "core/rules/GameDataHelpers.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "entity/combat/ActionTiming.h"
#include "entity/combat/DamageDelivery.h"
#include "session/manager/BaseGameNetworkManager.h"

namespace Talvaro
{

namespace
{

constexpr float untargetedAimDistance = 20.0f; // metres

// Returns a reference into the current equipment. A caller that waits, such as ReloadRoutine,
// copies the Shared so that its weapon survives a change of equipment.
const Shared<CharacterItem> &ItemInHand(ICharacterData &character, bool isLeftHand)
{
	const EquipWeapons &weapons = *character.GetEquipWeapons();
	return isLeftHand ? weapons.leftHand : weapons.rightHand;
}

IWeaponItem *WeaponItemOf(const CharacterItem *weapon)
{
	return IsEmptySlot(weapon) ? nullptr : weapon->GetWeaponItem();
}

// Null means that the weapon needs no ammo; a missing item or weapon type gives the same answer.
AmmoType *AmmoTypeOf(const IWeaponItem *item)
{
	return item && item->GetWeaponType() ? item->GetWeaponType()->RequireAmmoType() : nullptr;
}

// The weapon that GetAvailableWeapon selects, without creating a record for the default weapon.
const IWeaponItem &AvailableWeaponItem(ICharacterData &character, bool isLeftHand)
{
	// The asked hand comes first, then the other: with an empty left hand and a bow in the right,
	// both hands give the bow.
	for (const bool hand : {isLeftHand, !isLeftHand})
		if (const IWeaponItem *item = WeaponItemOf(ItemInHand(character, hand).get()))
			return *item;
	return *GameInstance::Singleton()->DefaultWeaponItem();
}

// The record in that hand if it is still `weapon`. A routine can outlast a death and a change of weapon.
CharacterItem *FindHeldWeapon(ICharacterData &character, const CharacterItem &weapon, bool isLeftHand)
{
	CharacterItem *held = ItemInHand(character, isLeftHand).get();
	// Compares ids, not addresses, so a new record of the same item still matches.
	return !IsEmptySlot(held) && held->id == weapon.id && held->dataId == weapon.dataId ? held : nullptr;
}

void AddAmmo(ICharacterData &character, CharacterItem &heldWeapon, int amount)
{
	// The callers keep the sum in range: ReduceAmmo checks that enough rounds are loaded, and
	// LoadMagazine adds no more than LoadableAmmo allows.
	heldWeapon.ammo = static_cast<std::int16_t>(heldWeapon.ammo + amount);
	character.SetEquipWeapons(character.GetEquipWeapons());
}

// The rounds that a reload would move from the inventory into the magazine.
int LoadableAmmo(ICharacterData &character, const CharacterItem *weapon)
{
	const IWeaponItem *item = WeaponItemOf(weapon);
	const AmmoType *ammoType = AmmoTypeOf(item);
	// A weapon without a magazine fires straight from the inventory, so there is nothing to load.
	if (!ammoType || item->AmmoCapacity() <= 0)
		return 0;
	// With a capacity of 30, 12 rounds loaded and 10 carried, this is min(18, 10) = 10. The outer
	// max gives 0 if the magazine holds more than its capacity.
	return std::max(0, std::min(item->AmmoCapacity() - weapon->ammo, CountAmmos(character, ammoType)));
}

}

void CharacterAttackComponent::Describe(ClassInfo<CharacterAttackComponent> &c)
{
	c.Base<Component>();
}

// --- Requests

bool CharacterAttackComponent::ValidateRequestAttack(bool isLeftHand)
{
	BaseCharacterEntity &self = Character();
	const double now = App().clock.UnscaledTime();
	// The order matters: TryRequest records the time when it succeeds, so a character that cannot
	// attack must be turned away first or it would use up the request delay.
	if (!CanAttack() || !self.action.TryRequest(now))
		return false;
	const Shared<CharacterItem> weapon = GetAttackingData(isLeftHand).weapon;
	if (ValidateAmmo(weapon.get(), 1))
		return true;

	BaseGameNetworkManager *manager = BaseGameNetworkManager::Singleton();
	const bool canReload = LoadableAmmo(self, weapon.get()) > 0; // the controllers do so by themselves
	// Has its own delay, because an attack that is requested continuously could fail here each
	// time the shorter request delay runs out.
	if (manager && !canReload && self.IsOwnerClient() && now - lastCombatantErrorTime >= CombatantMessageDelay)
	{
		lastCombatantErrorTime = now;
		manager->ClientReceiveGameMessage(GameMessage::NoAmmo);
	}
	return false;
}

// True means that the request was sent, not that an attack follows: NetFuncAttack checks again and
// may drop it.
bool CharacterAttackComponent::RequestAttack(bool isLeftHand)
{
	if (!ValidateRequestAttack(isLeftHand))
		return false;
	Character().GetNetworkIdentity().Call(*this, &CharacterAttackComponent::NetFuncAttack, isLeftHand);
	return true;
}

// Sends without any local check or rate limit and returns true in every case; NetFuncReload
// decides whether there is anything to load.
bool CharacterAttackComponent::RequestReload(bool isLeftHand)
{
	Character().GetNetworkIdentity().Call(*this, &CharacterAttackComponent::NetFuncReload, isLeftHand);
	return true;
}

// --- Queries

bool CharacterAttackComponent::CanAttack() const
{
	const BaseCharacterEntity &self = Character();
	return self.CanDoActions() && !self.Caches().DisallowAttack &&
		   (!self.PassengingVehicleEntity() || self.PassengingVehicleSeat().canAttack);
}

AttackingData CharacterAttackComponent::GetAttackingData(bool isLeftHand) const
{
	// With empty hands this is a record of the default weapon, which is why its type can be read
	// without a null check.
	Shared<CharacterItem> weapon = GetAvailableWeapon(Character(), isLeftHand);
	const std::int32_t weaponTypeId = weapon->GetWeaponItem()->GetWeaponType()->DataId();
	return {.isLeftHand = isLeftHand,
			.animActionType = isLeftHand ? AnimActionType::AttackLeftHand : AnimActionType::AttackRightHand,
			.animationDataId = weaponTypeId,
			.weapon = std::move(weapon)};
}

// Leaves out the bonus of the ammo, which is known only once a round is spent; ApplyAttack adds it
// on the server.
DamageAmounts CharacterAttackComponent::GetWeaponDamages(bool isLeftHand) const
{
	DamageAmounts damages;
	GameDataHelpers::CombineDamages(damages, GetWeaponDamage(Character(), isLeftHand));
	GameDataHelpers::CombineDamages(damages, Character().Caches().IncreaseDamages);
	return damages;
}

float CharacterAttackComponent::GetAttackDistance(bool isLeftHand) const
{
	return AvailableWeaponItem(Character(), isLeftHand).GetWeaponType()->damageInfo.GetDistance() +
		   Character().StoppingDistance();
}

float CharacterAttackComponent::GetAttackFov(bool isLeftHand) const
{
	return AvailableWeaponItem(Character(), isLeftHand).GetWeaponType()->damageInfo.GetFov();
}

CrosshairSetting CharacterAttackComponent::GetCrosshairSetting() const
{
	// With one weapon or none, both hands give the same item.
	const CrosshairSetting &right = AvailableWeaponItem(Character(), false).GetCrosshairSetting();
	const CrosshairSetting &left = AvailableWeaponItem(Character(), true).GetCrosshairSetting();
	// Spreads of 10 and 20 give 15. Hiding is not averaged: one item that hides the crosshair is
	// enough.
	const auto mean = [&](float CrosshairSetting::*field) { return (right.*field + left.*field) * 0.5f; };
	return {.hidden = right.hidden || left.hidden,
			.expandPerFrameWhileMoving = mean(&CrosshairSetting::expandPerFrameWhileMoving),
			.expandPerFrameWhileAttacking = mean(&CrosshairSetting::expandPerFrameWhileAttacking),
			.shrinkPerFrame = mean(&CrosshairSetting::shrinkPerFrame),
			.minSpread = mean(&CrosshairSetting::minSpread),
			.maxSpread = mean(&CrosshairSetting::maxSpread)};
}

float CharacterAttackComponent::GetAnimSpeedRate(AnimActionType type) const
{
	const bool isAttack = type == AnimActionType::AttackRightHand || type == AnimActionType::AttackLeftHand;
	return isAttack ? Character().GetAttackSpeed() : 1.0f;
}

float CharacterAttackComponent::GetMoveSpeedRateWhileAttackOrUseSkill(AnimActionType type, const BaseSkill *skill) const
{
	if (type == AnimActionType::SkillRightHand || type == AnimActionType::SkillLeftHand)
		return skill ? skill->moveSpeedRateWhileUsingSkill : 1.0f;
	if (type != AnimActionType::AttackRightHand && type != AnimActionType::AttackLeftHand)
		return 1.0f;
	// Looks only at the hand that attacks. If it is empty the default weapon's rate applies, even
	// when the other hand holds something.
	const IWeaponItem *item = WeaponItemOf(ItemInHand(Character(), type == AnimActionType::AttackLeftHand).get());
	return (item ? item : GameInstance::Singleton()->DefaultWeaponItem())->MoveSpeedRateWhileAttacking();
}

Vector3 CharacterAttackComponent::GetDefaultAttackAimPosition(const DamageInfo &damageInfo, bool isLeftHand) const
{
	BaseCharacterEntity &self = Character();
	if (const SceneObject *target = self.GetTargetEntity())
	{
		// Prefers the point that a damageable target offers to opponents; other targets are aimed
		// at by their position.
		const auto *damageable = target->Get<DamageableEntity>();
		return damageable ? damageable->OpponentAimTransform().Position() : target->Position();
	}
	const SceneObject *origin = GetDamageTransform(damageInfo, self, isLeftHand);
	// One unit ahead of the origin, so without a target this gives a direction more than a place
	// to hit.
	return (origin ? origin->Position() : Position()) + Self().Forward();
}

Vector3 CharacterAttackComponent::GetDefaultAttackAimPosition(bool isLeftHand) const
{
	const DamageInfo &damageInfo = GetWeaponDamageInfo(Character(), isLeftHand);
	return GetDefaultAttackAimPosition(damageInfo, isLeftHand);
}

Vector3 CharacterAttackComponent::GetAttackAimPosition(const DamageInfo &damageInfo, bool isLeftHand) const
{
	const BaseCharacterEntity &self = Character();
	// An explicit aim position wins over both the target and the facing.
	if (self.HasAimPosition())
		return self.AimPosition();
	// Without a target the default lies 1 unit ahead and the line below adds 20, so the aim ends
	// 21 units from the origin.
	const Vector3 aim = GetDefaultAttackAimPosition(damageInfo, isLeftHand);
	// A missile starts beside the origin. Aimed just one unit ahead, it would fly sideways or into the ground.
	return self.GetTargetEntity() ? aim : aim + Self().Forward() * untargetedAimDistance;
}

// --- Ammunition

bool CharacterAttackComponent::ValidateAmmo(const CharacterItem *weapon, std::int16_t amount) const
{
	const IWeaponItem *item = WeaponItemOf(weapon);
	const AmmoType *ammoType = AmmoTypeOf(item);
	if (!ammoType)
		return true;
	// With a magazine only the loaded rounds count: 0 loaded and 50 carried fails until a reload.
	// Without one the inventory is counted.
	return (item->AmmoCapacity() > 0 ? weapon->ammo : CountAmmos(Character(), ammoType)) >= amount;
}

void CharacterAttackComponent::ReduceAmmo(const CharacterItem *weapon, bool isLeftHand, DamageAmounts &increaseDamages,
										  std::int16_t amount)
{
	// Cleared before any return, so a caller that reuses the variable never keeps the bonus of an
	// earlier shot.
	increaseDamages.Clear();
	BaseCharacterEntity &self = Character();
	const IWeaponItem *item = WeaponItemOf(weapon);
	if (!item || amount <= 0)
		return;
	if (item->AmmoCapacity() > 0)
	{
		// Spends from the record now in the hand, not from `weapon`, which may have been put away
		// since the attack began. In that case, or with too few rounds, nothing is taken.
		if (CharacterItem *held = FindHeldWeapon(self, *weapon, isLeftHand); held && held->ammo >= amount)
			AddAmmo(self, *held, -amount);
		// Rounds from a magazine add no damage; only ammo taken from the inventory below does.
		return;
	}
	DecreasedItems decreased;
	const AmmoType *ammoType = AmmoTypeOf(item);
	if (ammoType && DecreaseAmmos(self, ammoType, amount, &decreased) && !decreased.empty())
	{
		// If the amount is drawn from several stacks, the first one alone sets the bonus.
		const CharacterItem &ammo = *decreased.front().first;
		increaseDamages = ItemExtension::GetIncreaseDamages(ammo.GetAmmoItem(), ammo.level);
	}
}

void CharacterAttackComponent::ReduceAmmo2(const CharacterItem *weapon, bool isLeftHand, std::int16_t amount)
{
	const IWeaponItem *item = WeaponItemOf(weapon);
	DamageAmounts ignored;
	// The amount counts only for weapons with a magazine: 3 takes three loaded rounds there, but
	// one round from the inventory otherwise. The damage bonus is discarded.
	ReduceAmmo(weapon, isLeftHand, ignored, item && item->AmmoCapacity() > 0 ? amount : std::int16_t{1});
}

// --- The server's decisions

bool CharacterAttackComponent::RequestPlayAttackAnimation(bool isLeftHand, std::uint8_t animationIndex)
{
	if (Character().IsDead())
		return false;
	Character().GetNetworkIdentity().Call(*this, &CharacterAttackComponent::NetFuncPlayAttack, isLeftHand,
										  animationIndex);
	return true;
}

bool CharacterAttackComponent::RequestPlayReloadAnimation(bool isLeftHand)
{
	if (Character().IsDead())
		return false;
	Character().GetNetworkIdentity().Call(*this, &CharacterAttackComponent::NetFuncPlayReload, isLeftHand);
	return true;
}

// The play call runs on the server at once, and its routine makes the character busy.
void CharacterAttackComponent::NetFuncAttack(bool isLeftHand)
{
	// Repeated on the server, since the character may have died or become busy after the owner's
	// own check.
	if (!CanAttack())
		return;
	const AttackingData attack = GetAttackingData(isLeftHand);
	if (!ValidateAmmo(attack.weapon.get(), 1))
		return;
	// Drawn once here and sent as an index, so that all peers play the same animation with the
	// same triggers. The index has to fit in 8 bits.
	const ActionTiming timing = GetRandomAnimationData(Character(), attack.animActionType, attack.animationDataId);
	RequestPlayAttackAnimation(attack.isLeftHand, static_cast<std::uint8_t>(timing.animationIndex));
}

void CharacterAttackComponent::NetFuncPlayAttack(bool isLeftHand, std::uint8_t animationIndex)
{
	AttackRoutine(isLeftHand, animationIndex);
}

void CharacterAttackComponent::NetFuncReload(bool isLeftHand)
{
	// Uses exactly the given hand, without the fallback that attacks have; an empty hand has 0
	// loadable rounds and is ignored.
	if (CanAttack() && LoadableAmmo(Character(), ItemInHand(Character(), isLeftHand).get()) > 0)
		RequestPlayReloadAnimation(isLeftHand);
}

void CharacterAttackComponent::NetFuncPlayReload(bool isLeftHand)
{
	ReloadRoutine(isLeftHand);
}

// --- Routines

void CharacterAttackComponent::OnDisable()
{
	if (character) // deactivation cancels the routines, which would have ended the action
		character->action.Clear();
}

BaseCharacterEntity &CharacterAttackComponent::Character() const
{
	// Looked up on first use and then kept. The component has to share its object with a
	// BaseCharacterEntity.
	if (!character)
		character = Get<BaseCharacterEntity>();
	return *character;
}

void CharacterAttackComponent::ApplyAttack(bool isLeftHand, const CharacterItem *weapon, DamageInfo damageInfo,
										   DamageAmounts damageAmounts, Vector3 aimPosition)
{
	BaseCharacterEntity &self = Character();
	// Other peers launch their instances without the ammo bonus, which is harmless because only
	// the server's change game state. The amounts are a by-value copy, so the bonus lasts for this
	// hit alone.
	if (self.IsServer())
	{
		DamageAmounts increaseDamages;
		ReduceAmmo(weapon, isLeftHand, increaseDamages, 1);
		GameDataHelpers::CombineDamages(damageAmounts, increaseDamages);
	}

	const IWeaponItem *item = WeaponItemOf(weapon);
	// One round pays for all shots of a hit: a FireSpread of 4 launches 5 entities but takes 1
	// ammo.
	const int shots = item ? item->FireSpread() + 1 : 1;
	const Vector2 range = item ? item->FireStagger() : Vector2(0.0f);
	for (int i = 0; i < shots; ++i)
	{
		Vector3 stagger = Zero;
		// Drawn anew for each shot, which is what spreads them; a range of 0 sends them all along
		// the same line.
		stagger.x = App().random.Range(-range.x, range.x);
		stagger.y = App().random.Range(-range.y, range.y);
		LaunchDamageEntity(damageInfo, self, isLeftHand, weapon, damageAmounts, nullptr, 0, aimPosition, stagger);
	}
}

Routine CharacterAttackComponent::AttackRoutine(bool isLeftHand, std::uint8_t animationIndex)
{
	BaseCharacterEntity &self = Character();
	const AttackingData attack = GetAttackingData(isLeftHand);
	const AnimActionType type = attack.animActionType;
	// From here on the hand is the one in the attacking data, so animation, damage and ammo agree
	// on it.
	isLeftHand = attack.isLeftHand;
	const ActionTiming timing = GetAnimationData(self, type, attack.animationDataId, animationIndex);
	// An attack speed of 2 gives a period of 0.5 seconds, into which animation and triggers are
	// fitted. The speed must not be 0.
	const float period = 1.0f / self.GetAttackSpeed();
	const DamageInfo &damageInfo = GetWeaponDamageInfo(self, isLeftHand); // owned by game data
	// Taken once for the whole attack, so a buff that starts or ends between two hits does not
	// change the later one.
	const DamageAmounts damageAmounts = GetWeaponDamages(isLeftHand);

	const std::uint32_t action = self.action.Begin(type, GetMoveSpeedRateWhileAttackOrUseSkill(type, nullptr));
	ForEachShownModel(
		self, [&](BaseCharacterModel &model)
		{ model.PlayActionAnimation(type, attack.animationDataId, animationIndex, timing.PlaySpeed(period)); });

	// The previous action may have ended early by its lead. If its time runs to 10.0 and this one
	// begins at 9.9, it still counts from 10.0 and, with a period of 0.5, ends at 10.5, so early
	// requests do not raise the attack rate.
	const double start = self.action.StartTime(App().clock.UnscaledTime()), end = start + period;
	const double lead = RequestLead(self);
	int hitIndex = 0;
	for (const double time : timing.TriggerTimes(period))
	{
		// Waits for a time counted from the start, not from the previous hit, so late frames do
		// not add up.
		co_await Until(App(), start + time);
		ForEachShownModel(self, [&](BaseCharacterModel &model) { model.PlayWeaponLaunchEffect(type); });
		// Read at each hit, unlike the damage, so that later hits follow a moving target or a
		// turning character.
		const Vector3 aim = GetAttackAimPosition(damageInfo, isLeftHand);
		// When a skill takes over the hit, the event is not raised and ApplyAttack neither spends
		// ammo nor launches anything.
		if (!LetSkillsOverrideAttack(attack, hitIndex, damageAmounts, aim))
		{
			onAttackRoutine(isLeftHand, attack.weapon.get(), hitIndex, damageAmounts, aim);
			ApplyAttack(isLeftHand, attack.weapon.get(), damageInfo, damageAmounts, aim);
		}
		++hitIndex;
	}
	// Frees the character `lead` seconds early so that the next request can arrive in time; End
	// still receives the full end, from which the next action counts.
	co_await Until(App(), end - lead);
	self.action.End(action, end);
}

bool CharacterAttackComponent::LetSkillsOverrideAttack(const AttackingData &attack, int hitIndex,
													   const DamageAmounts &damageAmounts, Vector3 aimPosition)
{
	BaseCharacterEntity &self = Character();
	bool isOverridden = false;
	for (int i = 0; i < self.Skills().Count(); ++i)
	{
		const CharacterSkill &learned = *self.Skills()[i];
		// Each learned skill is called, even after one has overridden the hit, because `|=` does
		// not short-circuit. Skills of level 0 are skipped.
		if (BaseSkill *skill = learned.level >= 1 ? learned.GetSkill() : nullptr)
			isOverridden |= skill->OnAttack(self, learned.level, attack.isLeftHand, attack.weapon.get(), hitIndex,
											damageAmounts, aimPosition);
	}
	return isOverridden;
}

Routine CharacterAttackComponent::ReloadRoutine(bool isLeftHand)
{
	BaseCharacterEntity &self = Character();
	const Shared<CharacterItem> weapon = ItemInHand(self, isLeftHand);
	const IWeaponItem *item = WeaponItemOf(weapon.get());
	// Leaves before Begin, so an empty hand never makes the character busy.
	if (!item)
		co_return;
	const AnimActionType type = isLeftHand ? AnimActionType::ReloadLeftHand : AnimActionType::ReloadRightHand;
	const int dataId = item->GetWeaponType()->DataId();
	// Reloads use animation 0 on every peer, which is why the play call carries no index.
	const ActionTiming timing = GetAnimationData(self, type, dataId, 0);

	const std::uint32_t action = self.action.Begin(type, GetMoveSpeedRateWhileAttackOrUseSkill(type, nullptr));
	ForEachShownModel(self, [&](BaseCharacterModel &model) { model.PlayActionAnimation(type, dataId, 0, 1.0f); });

	// Attack speed does not apply, and each trigger takes the animation's whole duration.
	double deadline = self.action.StartTime(App().clock.UnscaledTime());
	for (const float trigger : timing.triggerDurations)
	{
		// With a total of 2 seconds and triggers of 0.5 and 1, rounds are loaded at 0.5 and 3, and
		// the action ends at 4. Both max calls keep the deadline from moving backwards.
		deadline += std::max(trigger, 0.0f);
		co_await Until(App(), deadline);
		if (self.IsServer())
			LoadMagazine(*weapon, isLeftHand);
		deadline += std::max(timing.totalDuration - trigger, 0.0f);
		co_await Until(App(), deadline);
	}
	self.action.End(action, deadline);
}

void CharacterAttackComponent::LoadMagazine(const CharacterItem &weapon, bool isLeftHand)
{
	BaseCharacterEntity &self = Character();
	// Null if the weapon was changed during the wait; LoadableAmmo then returns 0 and `held` is
	// not dereferenced.
	CharacterItem *held = FindHeldWeapon(self, weapon, isLeftHand);
	// Counted now, not when the reload began, because rounds may have been used or picked up
	// meanwhile.
	const int amount = LoadableAmmo(self, held);
	// The rounds leave the inventory first, and the magazine is filled only if that succeeded, so
	// a failure cannot create ammo.
	if (amount > 0 && DecreaseAmmos(self, AmmoTypeOf(held->GetWeaponItem()), amount))
		AddAmmo(self, *held, amount);
}

}
