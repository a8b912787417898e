#pragma once

#include <cstdint>

#include "character/records/Shared.h"
#include "core/rules/AmountMap.h"
#include "engine/core/async/Routine.h"
#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"
#include "entity/combat/CharacterActionState.h"

namespace Talvaro
{

class BaseCharacterEntity;
class CharacterItem;
struct CrosshairSetting;
struct DamageInfo;

// The hand, weapon and animation of one attack or skill use.
struct AttackingData
{
	bool isLeftHand = false; // the other hand if the requested one holds no weapon
	AnimActionType animActionType{};
	int animationDataId = 0;      // of a weapon type or a skill
	Shared<CharacterItem> weapon; // null for a monster
};

// A character's weapon attacks, reloads and ammunition. The owner requests, the server decides, and every peer runs the
// same routine, timed by the model's animation. Only the server applies damage and consumes ammunition.
//
// The routines belong to this component, not to the entity, so a blow that began before death still lands.
class CharacterAttackComponent : public Component
{
public:
	static constexpr double CombatantMessageDelay = 1.0; // minimum seconds between two NoAmmo messages

	static void Describe(ClassInfo<CharacterAttackComponent> &c);

	// Raised on every peer at each trigger that no skill takes over: isLeftHand, weapon, hit index, damage, aim.
	Event<bool, const CharacterItem *, int, const DamageAmounts &, Vector3> onAttackRoutine;

	// --- Owning client, or the server for a monster. They return whether the request was sent.
	bool ValidateRequestAttack(bool isLeftHand);
	bool RequestAttack(bool isLeftHand);
	bool RequestReload(bool isLeftHand);

	// --- Any peer.
	bool CanAttack() const;
	virtual AttackingData GetAttackingData(bool isLeftHand) const;
	DamageAmounts GetWeaponDamages(bool isLeftHand) const;
	virtual float GetAttackDistance(bool isLeftHand) const; // includes the stopping distance
	virtual float GetAttackFov(bool isLeftHand) const;
	virtual CrosshairSetting GetCrosshairSetting() const;
	float GetAnimSpeedRate(AnimActionType type) const;
	virtual float GetMoveSpeedRateWhileAttackOrUseSkill(AnimActionType type, const BaseSkill *skill) const;
	// The selected target's aim point, or one unit ahead of the attack's origin.
	Vector3 GetDefaultAttackAimPosition(const DamageInfo &damageInfo, bool isLeftHand) const;
	Vector3 GetDefaultAttackAimPosition(bool isLeftHand) const;
	// The controller's aim if it has set one, otherwise the selected target, otherwise far ahead.
	Vector3 GetAttackAimPosition(const DamageInfo &damageInfo, bool isLeftHand) const;

	// --- Ammunition, from the weapon's magazine if it has one, else from the inventory.
	bool ValidateAmmo(const CharacterItem *weapon, std::int16_t amount) const;
	// Server. `increaseDamages` receives the bonus damage of ammunition taken from the inventory.
	void ReduceAmmo(const CharacterItem *weapon, bool isLeftHand, DamageAmounts &increaseDamages, std::int16_t amount);
	// Server, for bait: no bonus damage, and from the inventory it always takes one.
	void ReduceAmmo2(const CharacterItem *weapon, bool isLeftHand, std::int16_t amount);

	// --- Server: start the routine on all peers. False for a dead character.
	bool RequestPlayAttackAnimation(bool isLeftHand, std::uint8_t animationIndex);
	bool RequestPlayReloadAnimation(bool isLeftHand);

	// --- Remote functions, registered by the character.
	virtual void NetFuncAttack(bool isLeftHand);                          // server
	void NetFuncPlayAttack(bool isLeftHand, std::uint8_t animationIndex); // everyone
	virtual void NetFuncReload(bool isLeftHand);                          // server
	void NetFuncPlayReload(bool isLeftHand);                              // everyone

	void OnDisable() override;

protected:
	BaseCharacterEntity &Character() const;
	// Fires one trigger of an attack. `damageInfo` is a copy because the shots of a spread share its pierce count.
	virtual void ApplyAttack(bool isLeftHand, const CharacterItem *weapon, DamageInfo damageInfo,
							 DamageAmounts damageAmounts, Vector3 aimPosition);

private:
	Routine AttackRoutine(bool isLeftHand, std::uint8_t animationIndex);
	bool LetSkillsOverrideAttack(const AttackingData &attack, int hitIndex, const DamageAmounts &damageAmounts,
								 Vector3 aimPosition);
	Routine ReloadRoutine(bool isLeftHand);
	void LoadMagazine(const CharacterItem &weapon, bool isLeftHand);

	mutable BaseCharacterEntity *character = nullptr; // on the same object
	double lastCombatantErrorTime = -CombatantMessageDelay;
};

}
