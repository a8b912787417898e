#include "model/animation/Animation2D.h"

#include "core/items/WeaponType.h"
#include "core/skills/BaseSkill.h"
#include "engine/ui/paint/Picture.h"
#include "engine/visual/animation/AnimationTraits.inl"
#include "engine/visual/audio/SoundClip.h"

namespace Talvaro
{

namespace
{

template <class T> void DescribeDirections(ClassInfo<T> &c)
{
	c.template Fields<&T::down, &T::up, &T::left, &T::right, &T::downLeft, &T::downRight, &T::upLeft, &T::upRight>();
}

}

void AnimationClip2D::Describe(ClassInfo<AnimationClip2D> &c)
{
	c.Base<Asset>();
	c.Fields<&AnimationClip2D::frames, &AnimationClip2D::framesPerSec, &AnimationClip2D::loop, &AnimationClip2D::flipX,
			 &AnimationClip2D::flipY>();
}

template <class Clip> Clip *DirectionalClips<Clip>::GetClipByDirection(DirectionType2D direction) const
{
	switch (direction)
	{
	case DirectionType2D::Up:
		return up;
	case DirectionType2D::Left:
		return left;
	case DirectionType2D::Right:
		return right;
	case DirectionType2D::DownLeft:
		return downLeft ? downLeft : down;
	case DirectionType2D::DownRight:
		return downRight ? downRight : down;
	case DirectionType2D::UpLeft:
		return upLeft ? upLeft : up;
	case DirectionType2D::UpRight:
		return upRight ? upRight : up;
	default:
		return down;
	}
}

template <class Clip> void DirectionalClips<Clip>::Describe(ClassInfo<DirectionalClips> &c)
{
	DescribeDirections(c);
}

template <class Clip> void DirectionalAction<Clip>::Describe(ClassInfo<DirectionalAction> &c)
{
	DescribeDirections(c);
	DescribeActionTriggers(c);
}

template <class Clip> void DirectionalWeaponAnimations<Clip>::Describe(ClassInfo<DirectionalWeaponAnimations> &c)
{
	c.template Fields<&DirectionalWeaponAnimations::weaponType, &DirectionalWeaponAnimations::rightHandAttackAnimation,
					  &DirectionalWeaponAnimations::leftHandAttackAnimation,
					  &DirectionalWeaponAnimations::rightHandReloadAnimation,
					  &DirectionalWeaponAnimations::leftHandReloadAnimation>();
}

template <class Clip> void DirectionalSkillAnimations<Clip>::Describe(ClassInfo<DirectionalSkillAnimations> &c)
{
	c.template Fields<&DirectionalSkillAnimations::skill, &DirectionalSkillAnimations::castAnimation,
					  &DirectionalSkillAnimations::activateAnimationType,
					  &DirectionalSkillAnimations::activateAnimation>();
}

template struct DirectionalClips<AnimationClip2D>;
template struct DirectionalAction<AnimationClip2D>;
template struct DirectionalWeaponAnimations<AnimationClip2D>;
template struct DirectionalSkillAnimations<AnimationClip2D>;
template struct DirectionalClips<const AnimationClip>;
template struct DirectionalAction<const AnimationClip>;
template struct DirectionalWeaponAnimations<const AnimationClip>;
template struct DirectionalSkillAnimations<const AnimationClip>;

}
