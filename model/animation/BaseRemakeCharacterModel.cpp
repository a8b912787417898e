/*
 * Picks the animations for a weapon type or skill, reports their timing and runs the routines that
 * play them. Timing queries and PlayActionAnimation both resolve through GetActionAnimation, so
 * the reported times belong to the action that is played. Everything shown goes through Backend,
 * which sets the model up on first use and gives null while another model is in control. Routines
 * claim the current action or cast by a serial number, and check it again after each wait before
 * they touch the back end.
 */
#include "model/animation/BaseRemakeCharacterModel.h"

#include <algorithm>

#include "core/game/GameInstance.h"
#include "core/items/IItem.h"
#include "core/items/WeaponType.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "model/audio/SoundEffects.h"

namespace Talvaro
{

namespace
{

// Used twice: FastForwardAction refuses a longer wait, and RunAction makes up for no more than
// this share. An action therefore plays at most twice as fast as asked.
constexpr float longestCatchUp = 0.5f; // the share of an action that it may spend waiting for a late one

// A wait that is not a finite number above 0 is no wait.
RealSeconds ActionWait(float seconds)
{
	return {IsFinite(seconds) && seconds > 0.0f ? seconds : 0.0f};
}

// Always returns true, so that callers can chain it with a check of their own. Skill and reload
// queries thus succeed even when the action has no clip.
bool GetTiming(const ActionAnimation &action, std::vector<float> &triggerDurations, float &totalDuration)
{
	triggerDurations = action.GetTriggerDurations();
	totalDuration = action.GetTotalDuration();
	return true;
}

// Attack queries recognise a failed lookup by this object's address, so it must be passed on by
// reference and never copied.
const ActionAnimation emptyAction;

const ActionAnimation &AttackAt(const std::vector<ActionAnimation> &attacks, int index)
{
	return index >= 0 && index < std::ssize(attacks) ? attacks[index] : emptyAction;
}

// Tests whether the list is set, not whether it has entries. The static empty list keeps the
// returned reference valid when the defaults are unset too.
const std::vector<ActionAnimation> &AttacksOf(const CommonAnimations *set, const CommonAnimations &defaults,
											  std::optional<std::vector<ActionAnimation>> CommonAnimations::*hand)
{
	static const std::vector<ActionAnimation> none;
	const auto &attacks = set && set->*hand ? set->*hand : defaults.*hand;
	return attacks ? *attacks : none;
}

// Falls back as a whole: an action without a clip is passed over together with its durations, even
// if it has a fixed one.
template <class Set> const ActionAnimation &ActionOr(const Set *set, auto action, const ActionAnimation &fallback)
{
	return set && (set->*action).clip ? set->*action : fallback;
}

// Reports the mistakes that would break combat timing, in the actions of one content member.
void CheckActions(const std::string &field, const Json &json, Loader &loader)
{
	// An array passes its own member name down to its items, so each attack in a list is still
	// recognised as an attack.
	const bool isAttackList = field.ends_with("AttackAnimations");
	const bool isReload = field.ends_with("ReloadAnimation");
	if (isAttackList && json.IsArray() && json.Items().empty())
		loader.ReportProblem(json, "an attack list without entries: these attacks never hit");
	if (json.IsObject() && (isAttackList || isReload || field.ends_with("ctivateAnimation")))
	{
		const auto number = [&](const char *name) { return json.Find(name) ? json.Find(name)->AsNumber() : 0.0; };
		const Json *type = json.Find("durationType"), *rates = json.Find("multiHitTriggerDurationRates");
		const bool isFixed = type && type->AsString() == "ByFixValue";
		// Any positive extra duration is enough. With a fixed duration type, a clip does not make
		// up for a missing or zero fixed value, as the clip's length is not looked at.
		if (number("extraDuration") <= 0.0 && (isFixed ? number("fixDurationValue") <= 0.0 : !json.Find("clip")))
			loader.ReportProblem(json, "the action lasts 0 s: give it a clip or a fixed duration");
		if (isReload && rates && rates->Items().size() > 1)
			loader.ReportProblem(*rates, "a reload has one trigger: it would be repeated for each");
		return;
	}
	for (const Json &item : json.Items())
		CheckActions(field, item, loader);
	for (const auto &[name, member] : json.Members())
		CheckActions(name, member, loader);
}

}

// A routine's claim on the model's action or cast. Ends it on leaving the scope, unless it was stopped or replaced.
class BaseRemakeCharacterModel::Playback
{
public:
	using Model = BaseRemakeCharacterModel;

	// Raising the counter takes the claim away from any earlier playback, whose destructor then
	// leaves the new one alone. If the counter was 4, the older playback holds 4, this one holds
	// 5, and only 5 is current.
	Playback(Model &owner, unsigned Model::*counter, void (Model::*stop)())
		: model(&owner), counter(counter), stop(stop), serial(++(owner.*counter))
	{
	}
	Playback(const Playback &) = delete;
	Playback &operator=(const Playback &) = delete;
	~Playback()
	{
		if (IsCurrent())
			(*model.*stop)();
	}

	// The model is tested first, since a playback may outlive it.
	bool IsCurrent() const { return model && *model.*counter == serial; }

private:
	Ref<Model> model;
	unsigned Model::*counter;
	void (Model::*stop)();
	unsigned serial;
};

void BaseRemakeCharacterModel::Describe(ClassInfo<BaseRemakeCharacterModel> &c)
{
	c.Base<BaseCharacterModel>();
	c.Fields<&BaseRemakeCharacterModel::skinnedMeshRenderer, &BaseRemakeCharacterModel::defaultAnimations,
			 &BaseRemakeCharacterModel::weaponAnimations, &BaseRemakeCharacterModel::skillAnimations>();
}

const std::vector<ActionAnimation> &BaseRemakeCharacterModel::GetRightHandAttackAnimations(int dataId) const
{
	return AttacksOf(FindWeaponAnims(dataId), defaultAnimations, &CommonAnimations::rightHandAttackAnimations);
}

const std::vector<ActionAnimation> &BaseRemakeCharacterModel::GetLeftHandAttackAnimations(int dataId) const
{
	return AttacksOf(FindWeaponAnims(dataId), defaultAnimations, &CommonAnimations::leftHandAttackAnimations);
}

const AnimationClip *BaseRemakeCharacterModel::GetSkillCastClip(int dataId) const
{
	const SkillAnimations *set = FindSkillAnims(dataId);
	return set && set->castClip ? set->castClip : defaultAnimations.skillCastClip;
}

bool BaseRemakeCharacterModel::IsSkillCastClipPlayingAllLayers(int dataId) const
{
	const SkillAnimations *set = FindSkillAnims(dataId);
	// Tests the clip, as GetSkillCastClip does, so that the clip and its layer choice come from
	// the same place.
	return set && set->castClip ? set->playCastClipAllLayers : defaultAnimations.playSkillCastClipAllLayers;
}

// The index matters for attacks only. The result refers into the model's own sets, so a routine
// that outlives the call needs a copy.
const ActionAnimation &BaseRemakeCharacterModel::GetActionAnimation(AnimActionType animActionType, int dataId,
																	int index) const
{
	switch (animActionType)
	{
	case AnimActionType::AttackRightHand:
		return AttackAt(GetRightHandAttackAnimations(dataId), index);
	case AnimActionType::AttackLeftHand:
		// A skill used with the left hand arrives as an attack with the skill's data id.
		if (FindWeaponAnims(dataId) || !GameInstance::Skills().Find(dataId))
			return AttackAt(GetLeftHandAttackAnimations(dataId), index);
		// Reached when the id has no weapon set but belongs to a known skill. An id that is
		// neither gets the default left hand attacks above.
		[[fallthrough]];
	case AnimActionType::SkillRightHand:
	case AnimActionType::SkillLeftHand:
		return ActionOr(FindSkillAnims(dataId), &SkillAnimations::activateAnimation,
						defaultAnimations.skillActivateAnimation);
	case AnimActionType::ReloadRightHand:
		return ActionOr(FindWeaponAnims(dataId), &CommonAnimations::rightHandReloadAnimation,
						defaultAnimations.rightHandReloadAnimation);
	case AnimActionType::ReloadLeftHand:
		return ActionOr(FindWeaponAnims(dataId), &CommonAnimations::leftHandReloadAnimation,
						defaultAnimations.leftHandReloadAnimation);
	default:
		return emptyAction;
	}
}

void BaseRemakeCharacterModel::SetupComponent()
{
	// The flag must be up before the work starts: SetupClips and PlayMoveAnimation below call
	// Backend, which calls this method again and would recurse without end.
	if (std::exchange(isSetupComponent, true))
		return;
	backend = CreateBackend();
	SetupClips(defaultAnimations);
	PlayMoveAnimation();
}

void BaseRemakeCharacterModel::SetClipBasedOnWeapon(const EquipWeapons &weapons)
{
	const IWeaponItem *weapon = weapons.GetRightHandWeaponItem();
	// Without a running game there is no default weapon, and the null weapon type then selects the
	// default clips.
	if (const GameInstance *game = CurrentGameInstance(); game && !weapon)
		weapon = game->DefaultWeaponItem();
	SetClipBasedOnWeaponType(weapon ? weapon->GetWeaponType() : nullptr);
}

void BaseRemakeCharacterModel::SetClipBasedOnWeaponType(const WeaponType *weaponType)
{
	const CommonAnimations *set = weaponType ? FindWeaponAnims(weaponType->DataId()) : nullptr;
	SetupClips(set ? *set : defaultAnimations);
}

void BaseRemakeCharacterModel::SetEquipWeapons(const EquipWeapons &value)
{
	BaseCharacterModel::SetEquipWeapons(value);
	SetClipBasedOnWeapon(value);
}

void BaseRemakeCharacterModel::SetDefaultAnimations()
{
	SetupClips(defaultAnimations);
	BaseCharacterModel::SetDefaultAnimations();
}

void BaseRemakeCharacterModel::PlayHitAnimation()
{
	PlayReaction(&AnimationBackend::PlayHurt);
}

void BaseRemakeCharacterModel::PlayJumpAnimation()
{
	PlayReaction(&AnimationBackend::PlayJump);
}

void BaseRemakeCharacterModel::PlayMoveAnimation()
{
	if (AnimationBackend *player = Backend())
		player->PlayMove({isDead, moveAnimationSpeedMultiplier, movementState, extraMovementState});
}

Routine BaseRemakeCharacterModel::PlayActionAnimation(AnimActionType animActionType, int dataId, int index,
													  float playSpeedMultiplier)
{
	const ActionAnimation &action = GetActionAnimation(animActionType, dataId, index);
	const Routine routine = RunAction(action, playSpeedMultiplier);
	// Kept only for an action without a clip, and cleared by one that has a clip.
	// PlaySkillCastClip waits for it, so that a cast pose can last through such an action.
	cliplessAction = action.clip ? Routine() : routine;
	return routine;
}

// Takes the action by value, because the routine keeps using it across waits, after the caller's
// reference may have gone.
Routine BaseRemakeCharacterModel::RunAction(ActionAnimation action, float playSpeedMultiplier)
{
	// A clip time of 1.2 s at a multiplier of 1.5 takes 0.8 s. A multiplier of 0 gives no finite
	// time, which ActionWait treats as no wait.
	float clipTime = action.GetClipLength() / playSpeedMultiplier;
	{
		// Lives in a block of its own, so that the action ends on the back end before the extra
		// duration is waited out.
		std::optional<Playback> playback;
		if (action.clip && Backend() && Self().IsActive())
		{
			// Claimed before the first wait, so that an action started meanwhile can replace this
			// one. The previous routine loses its claim here and no longer ends its clip, which
			// may be fast-forwarded below.
			playback.emplace(*this, &BaseRemakeCharacterModel::actionSerial,
							 &BaseRemakeCharacterModel::StopActionAnimation);
			if (backend->StartsNextFrame())
				co_await NextFrame{};
			float speed = playSpeedMultiplier;
			// If the previous action has 0.6 s left and this one lasts 1 s, the rest is played in
			// 0.2 s. This one then has 0.8 s and plays at 1 / 0.8 = 1.25 times the speed, ending
			// when it would have without the wait.
			if (const float wait = playback->IsCurrent() ? FastForwardAction(clipTime) : 0.0f; wait > 0.0f)
			{
				const double start = App().clock.UnscaledTime();
				co_await RealSeconds{wait};
				const auto waited = static_cast<float>(App().clock.UnscaledTime() - start);
				// The real wait is measured because it can exceed the one asked for. The cap keeps
				// the clip time above 0 after a long frame.
				clipTime -= std::min(waited, clipTime * longestCatchUp);
				speed = action.GetClipLength() / clipTime;
			}
			// While waiting, the action may have been stopped or replaced, or the model may have
			// lost control.
			if (playback->IsCurrent() && Backend())
			{
				backend->BeginAction(*action.clip, speed, action.playClipAllLayers);
				// The speed and end time are what FastForwardAction works from when the next
				// action or cast arrives.
				actionSpeed = speed;
				actionEndTime = App().clock.UnscaledTime() + ActionWait(clipTime).seconds;
			}
		}
		// The sound and the waits do not depend on the playback, so the routine keeps its length
		// without a clip or back end, and also after being replaced.
		PlaySoundEffect(App(), action.GetRandomAudioClip(), Position());
		co_await ActionWait(clipTime);
	}
	co_await ActionWait(action.extraDuration / playSpeedMultiplier);
}

float BaseRemakeCharacterModel::FastForwardAction(float nextDuration)
{
	constexpr float factor = 3.0f, shortestWait = 0.01f;
	const double now = App().clock.UnscaledTime();
	// Negative when no action is playing, since StopActionAnimation sets the end time to 0; the
	// check below then returns 0.
	const float wait = static_cast<float>(actionEndTime - now) / factor;
	// Changing the speed comes last because it takes effect at once, so it may happen only when
	// all other conditions hold. With 0.9 s left the wait is 0.3 s; a next action of 0.5 s allows
	// only 0.25 s, so it cuts in without waiting.
	if (wait < shortestWait || !IsFinite(nextDuration) || wait > nextDuration * longestCatchUp || !Backend() ||
		!backend->SetActionSpeed(actionSpeed * factor))
		return 0.0f;
	// Recorded so that another call during the wait starts from the raised speed and the new end.
	actionSpeed *= factor;
	actionEndTime = now + wait;
	return wait;
}

Routine BaseRemakeCharacterModel::PlaySkillCastClip(int dataId, float duration)
{
	// Claimed even without a back end, unlike an action, so a newer cast always replaces this one.
	const Playback playback(*this, &BaseRemakeCharacterModel::castSerial,
							&BaseRemakeCharacterModel::StopSkillCastAnimation);
	if (Backend() && backend->StartsNextFrame())
		co_await NextFrame{};
	if (const float wait = playback.IsCurrent() ? FastForwardAction(duration) : 0.0f; wait > 0.0f)
	{
		// Takes the late action over from its own routine, which would end it too late. Leaving
		// this block ends it just before the cast begins, unless a newer action has claimed it
		// meanwhile.
		const Playback lateAction(*this, &BaseRemakeCharacterModel::actionSerial,
								  &BaseRemakeCharacterModel::StopActionAnimation);
		const double start = App().clock.UnscaledTime();
		co_await RealSeconds{wait};
		// The cast clip is not sped up, only held for less time: after a wait of 0.2 s, a cast of
		// 2 s lasts another 1.8 s. A result of 0 or less means no wait.
		duration -= static_cast<float>(App().clock.UnscaledTime() - start);
	}
	if (playback.IsCurrent() && Backend())
		backend->BeginCast(GetSkillCastClip(dataId), IsSkillCastClipPlayingAllLayers(dataId));
	co_await ActionWait(duration);
	// Waits on a copy, because PlayActionAnimation may assign the member in the meantime.
	if (backend && !backend->StartsNextFrame()) // a clip player holds the cast through an action without a clip
		co_await Routine(cliplessAction);
}

void BaseRemakeCharacterModel::StopActionAnimation()
{
	// Withdraws the claim of the running routine, so that it neither begins its clip after a wait
	// nor stops a later action. This happens even when there is no back end to tell.
	++actionSerial;
	actionEndTime = 0.0;
	if (AnimationBackend *player = Backend())
		player->EndAction();
}

void BaseRemakeCharacterModel::StopSkillCastAnimation()
{
	++castSerial;
	if (AnimationBackend *player = Backend())
		player->EndCast();
}

bool BaseRemakeCharacterModel::GetRandomRightHandAttackAnimation(int dataId, int &animationIndex,
																 std::vector<float> &triggerDurations,
																 float &totalDuration)
{
	// The index is handed back so that the caller can play the same attack. With an empty list any
	// index leads to the empty action, and the query returns false.
	animationIndex = App().random.Range(0, static_cast<int>(GetRightHandAttackAnimations(dataId).size()));
	return GetRightHandAttackAnimation(dataId, animationIndex, triggerDurations, totalDuration);
}

bool BaseRemakeCharacterModel::GetRandomLeftHandAttackAnimation(int dataId, int &animationIndex,
																std::vector<float> &triggerDurations,
																float &totalDuration)
{
	animationIndex = App().random.Range(0, static_cast<int>(GetLeftHandAttackAnimations(dataId).size()));
	return GetLeftHandAttackAnimation(dataId, animationIndex, triggerDurations, totalDuration);
}

bool BaseRemakeCharacterModel::GetRightHandAttackAnimation(int dataId, int animationIndex,
														   std::vector<float> &triggerDurations, float &totalDuration)
{
	const ActionAnimation &action = GetActionAnimation(AnimActionType::AttackRightHand, dataId, animationIndex);
	// False for an index outside the list, though the outputs are still filled, from the empty
	// action.
	return GetTiming(action, triggerDurations, totalDuration) && &action != &emptyAction;
}

bool BaseRemakeCharacterModel::GetLeftHandAttackAnimation(int dataId, int animationIndex,
														  std::vector<float> &triggerDurations, float &totalDuration)
{
	const ActionAnimation &action = GetActionAnimation(AnimActionType::AttackLeftHand, dataId, animationIndex);
	// For the data id of a skill this gives the skill's activation and returns true whatever the
	// index.
	return GetTiming(action, triggerDurations, totalDuration) && &action != &emptyAction;
}

bool BaseRemakeCharacterModel::GetSkillActivateAnimation(int dataId, std::vector<float> &triggerDurations,
														 float &totalDuration)
{
	return GetTiming(GetActionAnimation(AnimActionType::SkillRightHand, dataId, 0), triggerDurations, totalDuration);
}

bool BaseRemakeCharacterModel::GetRightHandReloadAnimation(int dataId, std::vector<float> &triggerDurations,
														   float &totalDuration)
{
	return GetTiming(GetActionAnimation(AnimActionType::ReloadRightHand, dataId, 0), triggerDurations, totalDuration);
}

bool BaseRemakeCharacterModel::GetLeftHandReloadAnimation(int dataId, std::vector<float> &triggerDurations,
														  float &totalDuration)
{
	return GetTiming(GetActionAnimation(AnimActionType::ReloadLeftHand, dataId, 0), triggerDurations, totalDuration);
}

SkillActivateAnimationType BaseRemakeCharacterModel::UseSkillActivateAnimationType(int dataId)
{
	const SkillAnimations *set = FindSkillAnims(dataId);
	return set ? set->activateAnimationType : SkillActivateAnimationType::UseActivateAnimation;
}

void BaseRemakeCharacterModel::OnLoaded(const Json &json, Loader &loader)
{
	BaseCharacterModel::OnLoaded(json, loader);
	CheckActions({}, json, loader);
}

void BaseRemakeCharacterModel::AddingNewModel(SceneObject &newModel, const EquipmentContainer &equipmentContainer)
{
	SkinnedRenderer *skeleton = skinnedMeshRenderer;
	// A skinned mesh inside the container's default model takes precedence over the body as the
	// skeleton to follow. If neither exists, the new meshes are left as they are.
	if (equipmentContainer.defaultModel)
		if (auto *replaced = equipmentContainer.defaultModel->GetInChildren<SkinnedRenderer>(true))
			skeleton = replaced;
	if (skeleton)
		for (SkinnedRenderer *mesh : newModel.GetAllInChildren<SkinnedRenderer>(true))
			mesh->FollowSkeleton(*skeleton);
}

// Control can change during a wait, so routines must call this again after each one instead of
// keeping the pointer.
AnimationBackend *BaseRemakeCharacterModel::Backend()
{
	SetupComponent();
	return IsInControl() ? backend.get() : nullptr;
}

// Has no effect while another model is in control, and the chosen set is not remembered for later.
void BaseRemakeCharacterModel::SetupClips(const CommonAnimations &set)
{
	AnimationBackend *player = Backend();
	if (!player)
		return;
	CommonAnimations resolved;
	// Each slot falls back by itself: a weapon type with only an idle clip keeps that one and
	// takes the other 47 from the defaults.
	for (std::size_t slot = 0; slot < resolved.clips.size(); ++slot)
		resolved.clips[slot] = set.clips[slot] ? set.clips[slot] : defaultAnimations.clips[slot];
	// Rates are resolved apart from the clips. An unset rate with a default of 1.3 gives 1.3, and
	// 1 if the default is unset too; negative rates count as unset.
	for (const auto rate : {&CommonAnimations::moveAnimSpeedRate, &CommonAnimations::sprintAnimSpeedRate,
							&CommonAnimations::crouchMoveAnimSpeedRate, &CommonAnimations::crawlMoveAnimSpeedRate,
							&CommonAnimations::swimMoveAnimSpeedRate})
		resolved.*rate = set.*rate > 0.0f ? set.*rate : defaultAnimations.*rate > 0.0f ? defaultAnimations.*rate : 1.0f;
	player->SetClips(resolved);
}

Routine BaseRemakeCharacterModel::PlayReaction(void (AnimationBackend::*play)())
{
	// Waits like an action does before it starts, then asks for the back end again, since the
	// model may have lost control.
	if (Backend() && backend->StartsNextFrame())
		co_await NextFrame{};
	if (AnimationBackend *player = Backend())
		(player->*play)();
}

}
