#include "model/animation/AnimationCharacterModel.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void AnimationCharacterModel::Describe(ClassInfo<AnimationCharacterModel> &c)
{
	c.Base<BaseRemakeCharacterModel>();
	c.Fields<&AnimationCharacterModel::legacyAnimation>();
	DescribeClipFadeLengths(c);
}

std::unique_ptr<AnimationBackend> AnimationCharacterModel::CreateBackend()
{
	return legacyAnimation ? std::make_unique<ClipBackend>(*legacyAnimation, *this, true) : nullptr;
}

}
