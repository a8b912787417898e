#pragma once

#include <optional>

#include "model/animation/BaseRemakeCharacterModel.h"
#include "model/animation/ClipBackend.h"

namespace Talvaro
{

class Animator;
class AnimatorController;

enum class AnimatorType
{
	Animator = 0,
	LegacyAnimtion = 1,
};

// Idle, the eight move directions, jump, fall, hurt and dead, indexed by ClipSlot.
struct GenericClips
{
	std::array<const AnimationClip *, ClipSlot::Count> clips{};
};

// The clips that the controller was authored with, also for action and cast. Their names are what gets replaced.
struct DefaultAnimatorData : GenericClips
{
	static void Describe(ClassInfo<DefaultAnimatorData> &c);
};

struct LegacyAnimationData : GenericClips, ClipFadeLengths
{
	static void Describe(ClassInfo<LegacyAnimationData> &c);
};

// The all-in-one character model: either back end, chosen by `animatorType`, with flat defaults shared by both hands.
// It has no sprint, crouch, crawl or swim clips. Its defaults replace the inherited `defaultAnimations`.
class CharacterModel : public BaseRemakeCharacterModel
{
public:
	static void Describe(ClassInfo<CharacterModel> &c);

	AnimatorType animatorType = AnimatorType::Animator;

	Ref<Animator> animator;
	AnimatorController *animatorController = nullptr; // default: the animator's
	DefaultAnimatorData defaultAnimatorData;
	int actionStateLayer = 0, castSkillStateLayer = 0;

	Ref<AnimationPlayer> legacyAnimation;
	LegacyAnimationData legacyAnimationData;

	std::vector<ActionAnimation> defaultAttackAnimations;
	const AnimationClip *defaultSkillCastClip = nullptr;
	ActionAnimation defaultSkillActivateAnimation, defaultReloadAnimation;

	// Fills `defaultAnimations` from the fields above. Runs on load; call it after changing them in code.
	void ApplyDefaults();
	void OnLoaded(const Json &json, Loader &loader) override;

protected:
	std::unique_ptr<AnimationBackend> CreateBackend() override;
};

// A clipboard for editing model data: app.Get<CharacterModelDataManager>(). Pasting gives nothing if nothing or an
// empty list was copied.
class CharacterModelDataManager
{
public:
	void CopyWeaponAnimations(std::vector<WeaponAnimations> sets) { weaponAnimations = std::move(sets); }
	void CopySkillAnimations(std::vector<SkillAnimations> sets) { skillAnimations = std::move(sets); }
	std::optional<std::vector<WeaponAnimations>> PasteWeaponAnimations() const;
	std::optional<std::vector<SkillAnimations>> PasteSkillAnimations() const;

private:
	std::vector<WeaponAnimations> weaponAnimations;
	std::vector<SkillAnimations> skillAnimations;
};

}
