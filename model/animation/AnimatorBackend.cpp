/*
 * Turns what a character model wants to show into parameters, clips and layer restarts on an
 * Animator. SetClips fills the locomotion slots and keeps the play rates, which PlayMove later
 * multiplies into the movement speed. Actions and casts share Begin and End: the first puts the
 * clip into its slot and raises a pair of flags, the second lowers them. Movement, action speed
 * and Begin go through Claim, so that the model's own controller is in place before they write to
 * the animator.
 */
#include "model/animation/AnimatorBackend.h"

namespace Talvaro
{

namespace
{

namespace Parameter
{
constexpr auto isDead = AnimatorParameter("IsDead");
constexpr auto isGrounded = AnimatorParameter("IsGrounded");
constexpr auto isUnderWater = AnimatorParameter("IsUnderWater");
constexpr auto moveSpeed = AnimatorParameter("MoveSpeed");
constexpr auto sideMoveSpeed = AnimatorParameter("SideMoveSpeed");
constexpr auto doAction = AnimatorParameter("DoAction");
constexpr auto doActionAllLayers = AnimatorParameter("DoActionAllLayers");
constexpr auto isCastingSkill = AnimatorParameter("IsCastingSkill");
constexpr auto isCastingSkillAllLayers = AnimatorParameter("IsCastingSkillAllLayers");
constexpr auto hurt = AnimatorParameter("Hurt");
constexpr auto jump = AnimatorParameter("Jump");
constexpr auto moveSpeedMultiplier = AnimatorParameter("MoveSpeedMultiplier");
constexpr auto actionSpeedMultiplier = AnimatorParameter("ActionSpeedMultiplier");
constexpr auto moveType = AnimatorParameter("MoveType");
constexpr auto ySpeed = AnimatorParameter("YSpeed");
}

// If both directions are set, the positive one wins. Forward together with Left gives the axes
// (-1, 1), which are not normalised.
float AxisOf(MovementState state, MovementState positive, MovementState negative)
{
	return Has(state, positive) ? 1.0f : Has(state, negative) ? -1.0f : 0.0f;
}

}

std::unique_ptr<AnimationBackend> AnimatorBackend::Create(Animator *animator, const AnimatorController *controller,
														  const Settings &settings)
{
	if (animator && !controller)
		controller = animator->controller;
	return animator && controller ? std::make_unique<AnimatorBackend>(*animator, *controller, settings) : nullptr;
}

// Each back end makes an override controller of its own, so swapping clips does not reach other
// models built on the same controller.
AnimatorBackend::AnimatorBackend(Animator &animator, const AnimatorController &controller, const Settings &settings)
	: animator(&animator), overrides(std::make_shared<AnimatorOverrideController>(controller)), settings(settings)
{
}

// PlayMove uses the rates as they come, so unset ones (0) must be resolved beforehand, or moving
// would get a multiplier of 0. The action and cast slots are left to Begin.
void AnimatorBackend::SetClips(const CommonAnimations &animations)
{
	for (int slot = 0; slot < ClipSlot::MovementCount; ++slot)
		if (!settings.clipNames[slot].empty())
			overrides->SetClip(settings.clipNames[slot], animations.clips[slot]);
	moveRate = animations.moveAnimSpeedRate;
	sprintRate = animations.sprintAnimSpeedRate;
	crouchRate = animations.crouchMoveAnimSpeedRate;
	crawlRate = animations.crawlMoveAnimSpeedRate;
	swimRate = animations.swimMoveAnimSpeedRate;
}

void AnimatorBackend::PlayMove(const MovementInputs &inputs)
{
	Animator *target = Claim();
	if (!target)
		return;
	// The flags go down before IsDead is written below. From then on Begin reads IsDead and
	// refuses new actions and casts.
	if (inputs.isDead)
	{
		EndAction();
		EndCast();
	}
	Vector2 axes(AxisOf(inputs.state, MovementState::Right, MovementState::Left),
				 AxisOf(inputs.state, MovementState::Forward, MovementState::Backward));
	const bool isStanding = axes == Vector2(0.0f);
	const bool isUnderWater = settings.hasPostures && Has(inputs.state, MovementState::IsUnderWater);
	float multiplier = inputs.speedMultiplier;
	if (settings.hasPostures)
	{
		const bool isSprinting = inputs.extraState == ExtraMovementState::IsSprinting,
				   isCrouching = inputs.extraState == ExtraMovementState::IsCrouching,
				   isCrawling = inputs.extraState == ExtraMovementState::IsCrawling;
		if (isSprinting)
			axes *= 2.0f;
		// With a speed multiplier of 1.2, a crouch rate of 0.5 and a swim rate of 0.8, crouching
		// under water gives 1.2 * 0.5 * 0.8 = 0.48. Standing resets this to 1, so the idle clip
		// keeps its normal pace.
		multiplier *= isSprinting ? sprintRate : isCrouching ? crouchRate : isCrawling ? crawlRate : moveRate;
		if (isUnderWater)
			multiplier *= swimRate;
		if (isStanding)
			multiplier = 1.0f;
		target->SetBool(Parameter::isUnderWater, isUnderWater);
		target->SetInteger(Parameter::moveType, isCrouching ? 1 : isCrawling ? 2 : 0);
		target->SetFloat(Parameter::ySpeed, isStanding && !inputs.isDead ? 1.0f : 0.0f, settings.dampingTime);
	}
	target->SetFloat(Parameter::moveSpeed, inputs.isDead ? 0.0f : axes.y, settings.dampingTime);
	target->SetFloat(Parameter::sideMoveSpeed, inputs.isDead ? 0.0f : axes.x, settings.dampingTime);
	target->SetFloat(Parameter::moveSpeedMultiplier, multiplier);
	target->SetBool(Parameter::isDead, inputs.isDead);
	// Under water a model with postures counts as off the ground, even if the movement state says
	// it is grounded.
	target->SetBool(Parameter::isGrounded, Has(inputs.state, MovementState::IsGrounded) && !isUnderWater);
}

void AnimatorBackend::PlayHurt()
{
	Fire(Parameter::hurt);
}

void AnimatorBackend::PlayJump()
{
	Fire(Parameter::jump);
}

void AnimatorBackend::BeginAction(const AnimationClip &clip, float speed, bool isOnAllLayers)
{
	SetActionSpeed(speed);
	Begin(ClipSlot::Action, &clip, Parameter::doAction, Parameter::doActionAllLayers, isOnAllLayers,
		  settings.actionLayer);
}

bool AnimatorBackend::SetActionSpeed(float speed)
{
	Animator *target = Claim();
	// NaN, infinity, 0 and negative speeds become 1; dividing by a zero duration can produce the
	// first two.
	if (target)
		target->SetFloat(Parameter::actionSpeedMultiplier, IsFinite(speed) && speed > 0.0f ? speed : 1.0f);
	return target != nullptr;
}

void AnimatorBackend::EndAction()
{
	End(Parameter::doAction, Parameter::doActionAllLayers);
}

void AnimatorBackend::BeginCast(const AnimationClip *clip, bool isOnAllLayers)
{
	Begin(ClipSlot::CastSkill, clip, Parameter::isCastingSkill, Parameter::isCastingSkillAllLayers, isOnAllLayers,
		  settings.castLayer);
}

void AnimatorBackend::EndCast()
{
	End(Parameter::isCastingSkill, Parameter::isCastingSkillAllLayers);
}

// A different controller may have been installed on the animator since the last call. Comparing
// first avoids reinstalling this one every time.
Animator *AnimatorBackend::Claim()
{
	if (animator && animator->GetController() != overrides)
		animator->SetController(overrides);
	return animator;
}

void AnimatorBackend::Begin(int slot, const AnimationClip *clip, AnimatorParameterId flag,
							AnimatorParameterId allLayersFlag, bool isOnAllLayers, int layer)
{
	Animator *target = Claim();
	if (!target || target->GetBool(Parameter::isDead)) // a late action must not restart the death clip
		return;
	isOnAllLayers &= settings.hasPostures;
	overrides->SetClip(settings.clipNames[slot], clip);
	target->SetBool(flag, true);
	target->SetBool(allLayersFlag, isOnAllLayers);
	// The flag may still be up from the previous action, and then raising it changes nothing. The
	// restart makes the new clip play from its beginning.
	for (int i = 0; i < target->LayerCount(); ++i)
		if (isOnAllLayers || i == layer)
			target->RestartLayer(i);
}

// Does not Claim, so ending an action never takes the animator back from another controller. Both
// flags are lowered because nothing records which were raised.
void AnimatorBackend::End(AnimatorParameterId flag, AnimatorParameterId allLayersFlag)
{
	if (!animator)
		return;
	animator->SetBool(flag, false);
	animator->SetBool(allLayersFlag, false);
}

void AnimatorBackend::Fire(AnimatorParameterId trigger)
{
	if (animator && animator->IsRunning()) // on a hidden character it would play when they reappear
		animator->SetTrigger(trigger);
}

}
