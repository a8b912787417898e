#pragma once

#include "model/animation/BaseRemakeCharacterModel.h"

namespace Talvaro
{

class Animator;
class AnimatorController;

enum class AnimatorControllerType
{
	Simple = 0,
	Advance = 1,
	Custom = 2,
};

// A character model that drives an Animator. One controller serves every weapon type and skill, because the model swaps
// its clips in under the placeholder names of ClipSlot. Without an animator it still gives timings.
class AnimatorCharacterModel : public BaseRemakeCharacterModel
{
public:
	static void Describe(ClassInfo<AnimatorCharacterModel> &c);

	float movementDampingTme = 0.1f;                                        // seconds
	AnimatorControllerType controllerType = AnimatorControllerType::Simple; // a note for authors
	Ref<Animator> animator;
	AnimatorController *animatorController = nullptr;  // default: the animator's
	int actionStateLayer = 0, castSkillStateLayer = 0; // restarted when an action or a cast begins

protected:
	std::unique_ptr<AnimationBackend> CreateBackend() override;
};

}
