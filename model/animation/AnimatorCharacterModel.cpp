/*
 * Exposes the animator settings to content and, in CreateBackend, copies them into the
 * AnimatorBackend that plays the model's clips.
 */
#include "model/animation/AnimatorCharacterModel.h"

#include "engine/core/object/Describe.h"
#include "model/animation/AnimatorBackend.h"

namespace Talvaro
{

void AnimatorCharacterModel::Describe(ClassInfo<AnimatorCharacterModel> &c)
{
	c.Base<BaseRemakeCharacterModel>();
	c.Fields<&AnimatorCharacterModel::movementDampingTme, &AnimatorCharacterModel::controllerType,
			 &AnimatorCharacterModel::animator, &AnimatorCharacterModel::animatorController,
			 &AnimatorCharacterModel::actionStateLayer, &AnimatorCharacterModel::castSkillStateLayer>();
}

std::unique_ptr<AnimationBackend> AnimatorCharacterModel::CreateBackend()
{
	AnimatorBackend::Settings settings{
		.actionLayer = actionStateLayer, .castLayer = castSkillStateLayer, .dampingTime = movementDampingTme};
	// The settings hold only views of these names, so the strings behind PlaceholderName must
	// outlive the back end.
	for (int slot = 0; slot < ClipSlot::Count; ++slot)
		settings.clipNames[slot] = ClipSlot::PlaceholderName(slot);
	return AnimatorBackend::Create(animator, animatorController, settings);
}

}
