#pragma once

#include <memory>
#include <vector>

#include "model/animation/AnimationBackend.h"
#include "model/animation/BaseCharacterModelWithCacheAnims.h"
#include "model/animation/SharedTable.h"

namespace Talvaro
{

class SkinnedRenderer;

// A character model with a default animation set, one per weapon type and one per skill. Answers the timing queries
// from them and runs the action and cast routines. Subclasses supply the back end that plays the clips.
class BaseRemakeCharacterModel : public BaseCharacterModelWithCacheAnims<WeaponAnimations, SkillAnimations>
{
public:
	static void Describe(ClassInfo<BaseRemakeCharacterModel> &c);

	Ref<SkinnedRenderer> skinnedMeshRenderer; // the body, whose skeleton skinned equipment follows
	DefaultAnimations defaultAnimations;
	SharedTable<WeaponAnimations> weaponAnimations;
	SharedTable<SkillAnimations> skillAnimations;

	// Lookups that fall back to the defaults.
	const std::vector<ActionAnimation> &GetRightHandAttackAnimations(int dataId) const;
	const std::vector<ActionAnimation> &GetLeftHandAttackAnimations(int dataId) const;
	const AnimationClip *GetSkillCastClip(int dataId) const;
	bool IsSkillCastClipPlayingAllLayers(int dataId) const;
	// The empty action for None, Generic and an attack index outside the list.
	const ActionAnimation &GetActionAnimation(AnimActionType animActionType, int dataId, int index) const;

	// Creates the back end and installs the default clips, once.
	void SetupComponent();
	// The right hand selects the locomotion clips; an empty one counts as the game's default weapon.
	void SetClipBasedOnWeapon(const EquipWeapons &weapons);
	void SetClipBasedOnWeaponType(const WeaponType *weaponType);

	void SetEquipWeapons(const EquipWeapons &value) override;
	void SetDefaultAnimations() override;
	void PlayHitAnimation() override;
	void PlayJumpAnimation() override;
	void PlayMoveAnimation() override;

	// A routine ends only what it began, also when it is cancelled: a later action or cast is left alone.
	// An action that arrived late may still be playing when the next one is due. An animator fast-forwards it to its
	// end, and the next one makes up for the wait, so that it ends on time.
	Routine PlayActionAnimation(AnimActionType animActionType, int dataId, int index,
								float playSpeedMultiplier = 1.0f) override;
	Routine PlaySkillCastClip(int dataId, float duration) override;
	void StopActionAnimation() override;
	void StopSkillCastAnimation() override;

	bool GetRandomRightHandAttackAnimation(int dataId, int &animationIndex, std::vector<float> &triggerDurations,
										   float &totalDuration) override;
	bool GetRandomLeftHandAttackAnimation(int dataId, int &animationIndex, std::vector<float> &triggerDurations,
										  float &totalDuration) override;
	bool GetRightHandAttackAnimation(int dataId, int animationIndex, std::vector<float> &triggerDurations,
									 float &totalDuration) override;
	bool GetLeftHandAttackAnimation(int dataId, int animationIndex, std::vector<float> &triggerDurations,
									float &totalDuration) override;
	bool GetSkillActivateAnimation(int dataId, std::vector<float> &triggerDurations, float &totalDuration) override;
	bool GetRightHandReloadAnimation(int dataId, std::vector<float> &triggerDurations, float &totalDuration) override;
	bool GetLeftHandReloadAnimation(int dataId, std::vector<float> &triggerDurations, float &totalDuration) override;
	SkillActivateAnimationType UseSkillActivateAnimationType(int dataId) override;
	using BaseCharacterModel::GetLeftHandReloadAnimation, BaseCharacterModel::GetRightHandReloadAnimation;
	using BaseCharacterModel::GetRandomLeftHandAttackAnimation, BaseCharacterModel::GetRandomRightHandAttackAnimation;
	using BaseCharacterModel::GetSkillActivateAnimation, BaseCharacterModel::UseSkillActivateAnimationType;

	void OnLoaded(const Json &json, Loader &loader) override;

protected:
	// Null if the model has nothing to play clips on. Its timings and routines still work.
	virtual std::unique_ptr<AnimationBackend> CreateBackend() = 0;

	void OnCreate() override { SetupComponent(); }
	void AddingNewModel(SceneObject &newModel, const EquipmentContainer &equipmentContainer) override;
	const std::vector<WeaponAnimations> &GetWeaponAnims() const override { return weaponAnimations.Get(); }
	const std::vector<SkillAnimations> &GetSkillAnims() const override { return skillAnimations.Get(); }

private:
	class Playback;

	// Null also while another model is in control.
	AnimationBackend *Backend();
	void SetupClips(const CommonAnimations &set);
	Routine RunAction(ActionAnimation action, float playSpeedMultiplier);
	// Speeds up what is left of the playing action, to make way for one that lasts `nextDuration`. Returns the seconds
	// until it ends, or 0 if there is nothing to wait for.
	float FastForwardAction(float nextDuration);
	Routine PlayReaction(void (AnimationBackend::*play)());

	std::unique_ptr<AnimationBackend> backend;
	Routine cliplessAction;
	unsigned actionSerial = 0, castSerial = 0; // of the routine that owns the current action and cast
	double actionEndTime = 0.0;                // of the playing clip, in unscaled time
	float actionSpeed = 1.0f;
	bool isSetupComponent = false;
};

}
