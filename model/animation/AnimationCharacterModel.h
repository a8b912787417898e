#pragma once

#include "model/animation/BaseRemakeCharacterModel.h"
#include "model/animation/ClipBackend.h"

namespace Talvaro
{

// A character model that cross-fades named clips on an AnimationPlayer. Actions play at normal speed whatever the
// attack speed, so they look right when their total is 1 / attack speed.
class AnimationCharacterModel : public BaseRemakeCharacterModel, public ClipFadeLengths
{
public:
	static void Describe(ClassInfo<AnimationCharacterModel> &c);

	Ref<AnimationPlayer> legacyAnimation;

protected:
	std::unique_ptr<AnimationBackend> CreateBackend() override;
};

}
