#include "model/animation/AnimatorCharacterModel.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void AnimatorCharacterModel::Describe(ClassInfo<AnimatorCharacterModel> &c)
{
	c.Base<BaseRemakeCharacterModel>();
}

std::unique_ptr<AnimationBackend> AnimatorCharacterModel::CreateBackend()
{
	return nullptr;
}

}
