#pragma once

#include <cstdint>
#include <vector>

#include "core/util/GameplayUtils.h"
#include "engine/core/content/Content.h"
#include "model/animation/ActionAnimation.h"
#include "model/animation/AnimActionType.h"

namespace Talvaro
{

// The data types of eight-directional 2D animation. No character model plays them.

class BaseSkill;
class Picture;
class WeaponType;

// A flipbook of sprites.
class AnimationClip2D : public Asset
{
public:
	static void Describe(ClassInfo<AnimationClip2D> &c);

	std::vector<Picture *> frames;
	float framesPerSec = 5.0f;
	bool loop = true;
	bool flipX = false, flipY = false;

	// Seconds. Setting it changes the frame rate.
	float Length() const { return static_cast<float>(frames.size()) / framesPerSec; }
	void SetLength(float seconds) { framesPerSec = static_cast<float>(frames.size()) / seconds; }
};

// One clip per direction. `Clip` is AnimationClip2D or const AnimationClip.
template <class Clip> struct DirectionalClips
{
	Clip *down = nullptr, *up = nullptr, *left = nullptr, *right = nullptr;
	Clip *downLeft = nullptr, *downRight = nullptr, *upLeft = nullptr, *upRight = nullptr;

	// A missing diagonal falls back to down or up; an invalid direction gives down.
	Clip *GetClipByDirection(DirectionType2D direction) const;

	static void Describe(ClassInfo<DirectionalClips> &c);
};

// The timing queries take the clip length, which depends on the direction.
template <class Clip> struct DirectionalAction : DirectionalClips<Clip>, ActionTriggers
{
	static void Describe(ClassInfo<DirectionalAction> &c);
};

template <class Clip> struct DirectionalWeaponAnimations
{
	WeaponType *weaponType = nullptr;
	DirectionalAction<Clip> rightHandAttackAnimation, leftHandAttackAnimation;
	DirectionalAction<Clip> rightHandReloadAnimation, leftHandReloadAnimation;
	const WeaponType *Data() const { return weaponType; }
	static void Describe(ClassInfo<DirectionalWeaponAnimations> &c);
};

template <class Clip> struct DirectionalSkillAnimations
{
	BaseSkill *skill = nullptr;
	DirectionalClips<Clip> castAnimation;
	SkillActivateAnimationType activateAnimationType = SkillActivateAnimationType::UseActivateAnimation;
	DirectionalAction<Clip> activateAnimation;
	const BaseSkill *Data() const { return skill; }
	static void Describe(ClassInfo<DirectionalSkillAnimations> &c);
};

using CharacterAnimation2D = DirectionalClips<AnimationClip2D>;
using ActionAnimation2D = DirectionalAction<AnimationClip2D>;
using WeaponAnimations2D = DirectionalWeaponAnimations<AnimationClip2D>;
using SkillAnimations2D = DirectionalSkillAnimations<AnimationClip2D>;
using AnimatorCharacterAnimation2D = DirectionalClips<const AnimationClip>;
using AnimatorActionAnimation2D = DirectionalAction<const AnimationClip>;
using AnimatorWeaponAnimations2D = DirectionalWeaponAnimations<const AnimationClip>;
using AnimatorSkillAnimations2D = DirectionalSkillAnimations<const AnimationClip>;

}
