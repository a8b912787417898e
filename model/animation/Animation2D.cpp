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
	c.Field("down", &T::down);
	c.Field("up", &T::up);
	c.Field("left", &T::left);
	c.Field("right", &T::right);
	c.Field("downLeft", &T::downLeft);
	c.Field("downRight", &T::downRight);
	c.Field("upLeft", &T::upLeft);
	c.Field("upRight", &T::upRight);
}

}

void AnimationClip2D::Describe(ClassInfo<AnimationClip2D> &c)
{
	c.Base<Asset>();
	c.Field("frames", &AnimationClip2D::frames);
	c.Field("framesPerSec", &AnimationClip2D::framesPerSec);
	c.Field("loop", &AnimationClip2D::loop);
	c.Field("flipX", &AnimationClip2D::flipX);
	c.Field("flipY", &AnimationClip2D::flipY);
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
	c.Field("weaponType", &DirectionalWeaponAnimations::weaponType);
	c.Field("rightHandAttackAnimation", &DirectionalWeaponAnimations::rightHandAttackAnimation);
	c.Field("leftHandAttackAnimation", &DirectionalWeaponAnimations::leftHandAttackAnimation);
	c.Field("rightHandReloadAnimation", &DirectionalWeaponAnimations::rightHandReloadAnimation);
	c.Field("leftHandReloadAnimation", &DirectionalWeaponAnimations::leftHandReloadAnimation);
}

template <class Clip> void DirectionalSkillAnimations<Clip>::Describe(ClassInfo<DirectionalSkillAnimations> &c)
{
	c.Field("skill", &DirectionalSkillAnimations::skill);
	c.Field("castAnimation", &DirectionalSkillAnimations::castAnimation);
	c.Field("activateAnimationType", &DirectionalSkillAnimations::activateAnimationType);
	c.Field("activateAnimation", &DirectionalSkillAnimations::activateAnimation);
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
