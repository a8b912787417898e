/*
 * Sets up a character model that runs on one of two back ends, and keeps a clipboard for its
 * animation lists. Loading finishes in ApplyDefaults, which turns the flat default fields into the
 * inherited `defaultAnimations`. CreateBackend then builds the player or controller side. Both
 * read `animatorType`, so after changing it in code the defaults have to be applied again to match
 * the back end.
 */
#include "model/animation/CharacterModel.h"

#include "engine/visual/animation/AnimationTraits.inl"
#include "model/animation/AnimatorBackend.h"

namespace Talvaro
{

namespace
{

// Registers a field for each slot below `slotCount`, except those from Sprint up to but not
// including Jump. Loaded data cannot fill the skipped slots, so they keep their initial null.
template <class T> void DescribeGenericClips(ClassInfo<T> &c, int slotCount)
{
	for (int slot = 0; slot < slotCount; ++slot)
		if (slot < ClipSlot::Sprint || slot >= ClipSlot::Jump)
			c.Field(ClipSlot::FieldName(slot).c_str(), ElementOf(&T::clips, slot));
}

}

void DefaultAnimatorData::Describe(ClassInfo<DefaultAnimatorData> &c)
{
	DescribeGenericClips(c, ClipSlot::Count);
}

void LegacyAnimationData::Describe(ClassInfo<LegacyAnimationData> &c)
{
	// Action and cast have no field here, because ClipBackend receives those clips when they
	// begin.
	DescribeGenericClips(c, ClipSlot::MovementCount);
	DescribeClipFadeLengths(c);
}

void CharacterModel::Describe(ClassInfo<CharacterModel> &c)
{
	c.Base<BaseRemakeCharacterModel>();
	c.Fields<&CharacterModel::animatorType, &CharacterModel::animator, &CharacterModel::animatorController,
			 &CharacterModel::defaultAnimatorData, &CharacterModel::actionStateLayer,
			 &CharacterModel::castSkillStateLayer, &CharacterModel::legacyAnimation,
			 &CharacterModel::legacyAnimationData, &CharacterModel::defaultAttackAnimations,
			 &CharacterModel::defaultSkillCastClip, &CharacterModel::defaultSkillActivateAnimation,
			 &CharacterModel::defaultReloadAnimation>();
}

void CharacterModel::ApplyDefaults()
{
	const auto &clips = animatorType == AnimatorType::Animator ? defaultAnimatorData.clips : legacyAnimationData.clips;
	// Clears what the base class or an earlier call left, so that slots and fields not assigned
	// below keep no old value. `clips` refers to the source data and is unaffected.
	defaultAnimations = {};
	std::copy_n(clips.begin(), ClipSlot::MovementCount, defaultAnimations.clips.begin());
	defaultAnimations.rightHandAttackAnimations = defaultAnimations.leftHandAttackAnimations = defaultAttackAnimations;
	defaultAnimations.rightHandReloadAnimation = defaultAnimations.leftHandReloadAnimation = defaultReloadAnimation;
	defaultAnimations.skillCastClip = defaultSkillCastClip;
	defaultAnimations.skillActivateAnimation = defaultSkillActivateAnimation;
}

void CharacterModel::OnLoaded(const Json &json, Loader &loader)
{
	BaseRemakeCharacterModel::OnLoaded(json, loader);
	ApplyDefaults();
}

std::unique_ptr<AnimationBackend> CharacterModel::CreateBackend()
{
	// Without an AnimationPlayer the result is null, so the caller must cope with having no back
	// end.
	if (animatorType == AnimatorType::LegacyAnimtion)
		return legacyAnimation ? std::make_unique<ClipBackend>(*legacyAnimation, legacyAnimationData, false) : nullptr;
	AnimatorBackend::Settings settings{
		.actionLayer = actionStateLayer, .castLayer = castSkillStateLayer, .hasPostures = false};
	// Covers action and cast too. A slot without a clip keeps its initial name in the settings.
	for (int slot = 0; slot < ClipSlot::Count; ++slot)
		if (const AnimationClip *clip = defaultAnimatorData.clips[slot])
			settings.clipNames[slot] = clip->name;
	return AnimatorBackend::Create(animator, animatorController, settings);
}

std::optional<std::vector<WeaponAnimations>> CharacterModelDataManager::PasteWeaponAnimations() const
{
	// Returns a copy, so the same list can be pasted repeatedly.
	return weaponAnimations.empty() ? std::nullopt : std::optional(weaponAnimations);
}

std::optional<std::vector<SkillAnimations>> CharacterModelDataManager::PasteSkillAnimations() const
{
	return skillAnimations.empty() ? std::nullopt : std::optional(skillAnimations);
}

}
