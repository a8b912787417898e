#pragma once

#include "engine/visual/animation/AnimationPlayer.h"
#include "model/animation/AnimationBackend.h"

namespace Talvaro
{

// Cross-fade times of a clip-driven model, in seconds.
struct ClipFadeLengths
{
	float actionClipFadeLength = 0.1f; // also for casts
	float idleClipFadeLength = 0.1f, moveClipFadeLength = 0.1f, jumpClipFadeLength = 0.1f;
	float fallClipFadeLength = 0.1f, hurtClipFadeLength = 0.1f, deadClipFadeLength = 0.1f;
};

// Adds the fields of ClipFadeLengths to a class derived from it.
template <class T> void DescribeClipFadeLengths(ClassInfo<T> &c)
{
	c.template Fields<&T::actionClipFadeLength, &T::idleClipFadeLength, &T::moveClipFadeLength, &T::jumpClipFadeLength,
					  &T::fallClipFadeLength, &T::hurtClipFadeLength, &T::deadClipFadeLength>();
}

// Plays a model's clips through an AnimationPlayer, under their placeholder names. Actions play at normal speed. Death
// overrides everything; actions and casts override flinches and jumps, and all of these override movement.
class ClipBackend final : public AnimationBackend
{
public:
	// Without postures, as in the all-in-one model, only the move set is used and a swimmer counts as falling.
	ClipBackend(AnimationPlayer &player, const ClipFadeLengths &fades, bool hasPostures);

	void SetClips(const CommonAnimations &animations) override;
	void PlayMove(const MovementInputs &inputs) override;
	void PlayHurt() override;
	void PlayJump() override;
	bool StartsNextFrame() const override { return false; }
	void BeginAction(const AnimationClip &clip, float speed, bool isOnAllLayers) override;
	void EndAction() override;
	void BeginCast(const AnimationClip *clip, bool isOnAllLayers) override;
	void EndCast() override;

private:
	bool IsPlaying(int slot) const;
	bool IsActing() const;
	// Does not restart a clip that is playing.
	void CrossFade(int slot, float fadeLength, WrapMode wrapMode);
	void Begin(int slot, const AnimationClip *clip, WrapMode wrapMode);
	void End(int slot);

	Ref<AnimationPlayer> player;
	ClipFadeLengths fades;
	bool hasPostures;
	bool isDead = false;
};

}
