#include "entity/combat/CharacterSkillComponent.h"

#include "core/items/Equipment.h"
#include "core/rules/DamageInfo.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void CharacterSkillComponent::Describe(ClassInfo<CharacterSkillComponent> &c)
{
	c.Base<Component>();
}

bool CharacterSkillComponent::ValidateRequestUseSkill(int dataId, bool isLeftHand)
{
	return {};
}

bool CharacterSkillComponent::RequestUseSkill(int dataId, bool isLeftHand)
{
	return {};
}

bool CharacterSkillComponent::RequestUseSkill(int dataId, bool isLeftHand, Vector3 aimPosition)
{
	return {};
}

bool CharacterSkillComponent::CanUseSkill() const
{
	return {};
}

AttackingData CharacterSkillComponent::GetUsingSkillData(BaseSkill *skill, bool isLeftHand) const
{
	return {};
}

float CharacterSkillComponent::CastingSkillCountDown() const
{
	return {};
}

bool CharacterSkillComponent::IsCastingSkillCanBeInterrupted() const
{
	return {};
}

bool CharacterSkillComponent::IsCastingSkillInterrupted() const
{
	return {};
}

bool CharacterSkillComponent::StartSkill(BaseSkill &skill, std::int16_t level, bool isLeftHand,
										 std::optional<Vector3> aimPosition)
{
	return {};
}

bool CharacterSkillComponent::RequestPlaySkillAnimation(bool isLeftHand, std::uint8_t animationIndex, int dataId,
														std::int16_t level)
{
	return {};
}

bool CharacterSkillComponent::RequestPlaySkillAnimationWithAimPosition(bool isLeftHand, std::uint8_t animationIndex,
																	   int dataId, std::int16_t level,
																	   Vector3 aimPosition)
{
	return {};
}

void CharacterSkillComponent::InterruptCastingSkill() {}

void CharacterSkillComponent::NetFuncUseSkill(std::int32_t dataId, bool isLeftHand) {}

void CharacterSkillComponent::NetFuncUseSkillWithAimPosition(std::int32_t dataId, bool isLeftHand, Vector3 aimPosition)
{
}

void CharacterSkillComponent::NetFuncPlayUseSkill(bool isLeftHand, std::uint8_t animationIndex, std::int32_t dataId,
												  std::int16_t level)
{
}

void CharacterSkillComponent::NetFuncPlayUseSkillWithAimPosition(bool isLeftHand, std::uint8_t animationIndex,
																 std::int32_t dataId, std::int16_t level,
																 Vector3 aimPosition)
{
}

void CharacterSkillComponent::NetFuncSkillCastingInterrupted() {}

void CharacterSkillComponent::UseSkillFunction(int dataId, bool isLeftHand, std::optional<Vector3> aimPosition) {}

void CharacterSkillComponent::PlayUseSkillFunction(bool isLeftHand, std::uint8_t animationIndex, int dataId,
												   std::int16_t level, std::optional<Vector3> aimPosition)
{
}

Routine CharacterSkillComponent::UseSkillRoutine(BaseSkill *skill, std::int16_t level, bool isLeftHand,
												 std::uint8_t animationIndex, std::optional<Vector3> aimPosition)
{
	return {};
}

void CharacterSkillComponent::PaySkillCost(BaseSkill &skill, std::int16_t level) {}

}
