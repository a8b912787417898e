#pragma once

#include <array>
#include <bit>
#include <optional>
#include <string>
#include <vector>

#include "model/animation/ActionAnimation.h"
#include "model/animation/AnimActionType.h"

namespace Talvaro
{

class BaseSkill;
class WeaponType;

// The slots of a model's clips. A movement set is its idle clip followed by its eight directions.
namespace ClipSlot
{
enum Direction
{
	Forward,
	Backward,
	Left,
	Right,
	ForwardLeft,
	ForwardRight,
	BackwardLeft,
	BackwardRight,
	DirectionCount,
};
inline constexpr int Idle = 0, Move = 1, Sprint = 9, CrouchIdle = 17, CrouchMove = 18, CrawlIdle = 26, CrawlMove = 27,
					 SwimIdle = 35, SwimMove = 36, Jump = 44, Fall = 45, Hurt = 46, Dead = 47, MovementCount = 48;
inline constexpr int Action = 48, CastSkill = 49, Count = 50; // replaced for each action and cast

// The slot's name in animator controllers and clip players: "__Idle", "__MoveForward" ... "__CastSkill".
const std::string &PlaceholderName(int slot);
// The slot's field in content: "idleClip", "moveClip" ... "castSkillClip".
const std::string &FieldName(int slot);
}

// A pointer to one element of an array member, so that Describe can give each clip slot a field name of its own.
template <class T, class Element, std::size_t N> Element T::*ElementOf(std::array<Element, N> T::*member, int index)
{
	return std::bit_cast<Element T::*>(std::bit_cast<std::ptrdiff_t>(member) + index * std::ptrdiff_t{sizeof(Element)});
}

// Locomotion clips, attacks and reloads. Whatever a weapon type leaves unset comes from the model's defaults.
struct CommonAnimations
{
	std::array<const AnimationClip *, ClipSlot::MovementCount> clips{};
	// Play rates; 0 is unset.
	float moveAnimSpeedRate = 0.0f, sprintAnimSpeedRate = 0.0f, crouchMoveAnimSpeedRate = 0.0f;
	float crawlMoveAnimSpeedRate = 0.0f, swimMoveAnimSpeedRate = 0.0f;
	// An empty list counts as set and hides the defaults.
	std::optional<std::vector<ActionAnimation>> rightHandAttackAnimations, leftHandAttackAnimations;
	// A weapon type's reload counts as unset without a clip.
	ActionAnimation rightHandReloadAnimation, leftHandReloadAnimation;
};

struct WeaponAnimations : CommonAnimations
{
	WeaponType *weaponType = nullptr;
	const WeaponType *Data() const { return weaponType; }
	static void Describe(ClassInfo<WeaponAnimations> &c);
};

struct DefaultAnimations : CommonAnimations
{
	const AnimationClip *skillCastClip = nullptr;
	bool playSkillCastClipAllLayers = false;
	ActionAnimation skillActivateAnimation;
	static void Describe(ClassInfo<DefaultAnimations> &c);
};

struct SkillAnimations
{
	BaseSkill *skill = nullptr;
	const AnimationClip *castClip = nullptr;
	bool playCastClipAllLayers = false;
	SkillActivateAnimationType activateAnimationType = SkillActivateAnimationType::UseActivateAnimation;
	ActionAnimation activateAnimation; // counts as unset without a clip
	const BaseSkill *Data() const { return skill; }
	static void Describe(ClassInfo<SkillAnimations> &c);
};

}
