#pragma once

#include <cstdint>

namespace Talvaro
{

enum class AnimActionType : std::uint8_t
{
	None = 0,
	Generic = 1,
	AttackRightHand = 2,
	AttackLeftHand = 3,
	SkillRightHand = 4,
	SkillLeftHand = 5,
	ReloadRightHand = 6,
	ReloadLeftHand = 7,
};

enum class SkillActivateAnimationType
{
	UseActivateAnimation = 0,
	UseAttackAnimation = 1, // an attack skill plays the weapon's attack
};

}
