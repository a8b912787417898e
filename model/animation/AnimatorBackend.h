#pragma once

#include <memory>

#include "engine/visual/animation/Animator.h"
#include "model/animation/AnimationBackend.h"

namespace Talvaro
{

// Plays a model's clips through an Animator: swaps them into the model's own override controller and writes the
// controller's parameters.
class AnimatorBackend final : public AnimationBackend
{
public:
	struct Settings
	{
		std::array<std::string_view, ClipSlot::Count> clipNames; // what each slot replaces; empty: nothing
		int actionLayer = 0, castLayer = 0;
		float dampingTime = 0.0f; // seconds
		// False for the all-in-one model, which knows no sprinting, postures, swimming or play on all layers.
		bool hasPostures = true;
	};

	// The controller defaults to the animator's. Null if either is missing.
	static std::unique_ptr<AnimationBackend> Create(Animator *animator, const AnimatorController *controller,
													const Settings &settings);
	AnimatorBackend(Animator &animator, const AnimatorController &controller, const Settings &settings);

	void SetClips(const CommonAnimations &animations) override;
	void PlayMove(const MovementInputs &inputs) override;
	void PlayHurt() override;
	void PlayJump() override;
	bool StartsNextFrame() const override { return true; }
	void BeginAction(const AnimationClip &clip, float speed, bool isOnAllLayers) override;
	bool SetActionSpeed(float speed) override;
	void EndAction() override;
	void BeginCast(const AnimationClip *clip, bool isOnAllLayers) override;
	void EndCast() override;

private:
	// Gives the animator this model's controller. Null if the animator is gone.
	Animator *Claim();
	void Begin(int slot, const AnimationClip *clip, AnimatorParameterId flag, AnimatorParameterId allLayersFlag,
			   bool isOnAllLayers, int layer);
	void End(AnimatorParameterId flag, AnimatorParameterId allLayersFlag);
	void Fire(AnimatorParameterId trigger);

	Ref<Animator> animator;
	std::shared_ptr<AnimatorOverrideController> overrides;
	Settings settings;
	float moveRate = 1.0f, sprintRate = 1.0f, crouchRate = 1.0f, crawlRate = 1.0f, swimRate = 1.0f;
};

}
