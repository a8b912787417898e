#include "entity/combat/CharacterAttackComponent.h"

#include "core/items/Equipment.h"
#include "core/rules/DamageInfo.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void CharacterAttackComponent::Describe(ClassInfo<CharacterAttackComponent> &c)
{
	c.Base<Component>();
}

bool CharacterAttackComponent::ValidateRequestAttack(bool isLeftHand)
{
	return {};
}

bool CharacterAttackComponent::RequestAttack(bool isLeftHand)
{
	return {};
}

bool CharacterAttackComponent::RequestReload(bool isLeftHand)
{
	return {};
}

bool CharacterAttackComponent::CanAttack() const
{
	return {};
}

AttackingData CharacterAttackComponent::GetAttackingData(bool isLeftHand) const
{
	return {};
}

DamageAmounts CharacterAttackComponent::GetWeaponDamages(bool isLeftHand) const
{
	return {};
}

float CharacterAttackComponent::GetAttackDistance(bool isLeftHand) const
{
	return {};
}

float CharacterAttackComponent::GetAttackFov(bool isLeftHand) const
{
	return {};
}

CrosshairSetting CharacterAttackComponent::GetCrosshairSetting() const
{
	return {};
}

float CharacterAttackComponent::GetAnimSpeedRate(AnimActionType type) const
{
	return {};
}

float CharacterAttackComponent::GetMoveSpeedRateWhileAttackOrUseSkill(AnimActionType type, const BaseSkill *skill) const
{
	return {};
}

Vector3 CharacterAttackComponent::GetDefaultAttackAimPosition(const DamageInfo &damageInfo, bool isLeftHand) const
{
	return {};
}

Vector3 CharacterAttackComponent::GetDefaultAttackAimPosition(bool isLeftHand) const
{
	return {};
}

bool CharacterAttackComponent::ValidateAmmo(const CharacterItem *weapon, std::int16_t amount) const
{
	return {};
}

void CharacterAttackComponent::ReduceAmmo(const CharacterItem *weapon, bool isLeftHand, DamageAmounts &increaseDamages,
										  std::int16_t amount)
{
}

void CharacterAttackComponent::ReduceAmmo2(const CharacterItem *weapon, bool isLeftHand, std::int16_t amount) {}

bool CharacterAttackComponent::RequestPlayAttackAnimation(bool isLeftHand, std::uint8_t animationIndex)
{
	return {};
}

bool CharacterAttackComponent::RequestPlayReloadAnimation(bool isLeftHand)
{
	return {};
}

void CharacterAttackComponent::NetFuncAttack(bool isLeftHand) {}

void CharacterAttackComponent::NetFuncPlayAttack(bool isLeftHand, std::uint8_t animationIndex) {}

void CharacterAttackComponent::NetFuncReload(bool isLeftHand) {}

void CharacterAttackComponent::NetFuncPlayReload(bool isLeftHand) {}

void CharacterAttackComponent::ApplyAttack(bool isLeftHand, const CharacterItem *weapon, DamageInfo damageInfo,
										   const DamageAmounts &damageAmounts, Vector3 aimPosition)
{
}

Routine CharacterAttackComponent::AttackRoutine(bool isLeftHand, std::uint8_t animationIndex)
{
	return {};
}

Routine CharacterAttackComponent::ReloadRoutine(bool isLeftHand)
{
	return {};
}

void CharacterAttackComponent::LoadMagazine(const CharacterItem &weapon, bool isLeftHand) {}

}
