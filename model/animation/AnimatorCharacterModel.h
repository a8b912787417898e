#pragma once

#include "model/animation/BaseRemakeCharacterModel.h"

namespace Talvaro
{

// A character model that drives an Animator. Without one it still gives timings.
class AnimatorCharacterModel : public BaseRemakeCharacterModel
{
public:
	static void Describe(ClassInfo<AnimatorCharacterModel> &c);

protected:
	std::unique_ptr<AnimationBackend> CreateBackend() override;
};

}
