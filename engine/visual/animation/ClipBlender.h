#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/visual/animation/SkeletalAnimation.h"

namespace Talvaro
{

enum class WrapMode
{
	Default, // as the clip was authored
	Once,    // holds the last pose
	Loop,
};

struct WeightedClip
{
	const AnimationClip *clip;
	float weight;
};

// Plays one clip or a weighted mix of clips, and cross-fades from the last evaluated pose.
//
// Gaits, the clips with a speed, share one phase that advances with the ground speed, so that feet don't slide. Below
// its own speed a gait blends into its slower one. A character that stays in place plays them at the given rate.
class ClipBlender
{
public:
	// Restarts with these clips. The gait phase carries over.
	void Play(std::span<const WeightedClip> mix, float fadeDuration, WrapMode wrapMode = WrapMode::Default);
	void Play(const AnimationClip &clip, float fadeDuration, WrapMode wrapMode = WrapMode::Default);
	// Changes the mix without a restart. The weights must add up to 1.
	void SetMix(std::span<const WeightedClip> mix) { clips.assign(mix.begin(), mix.end()); }
	void FadeFromLastPose(float duration);
	void SetTime(double seconds) { time = seconds; }

	// `groundSpeed` is in model units per second. Returns the root motion of this step, in model space.
	Vector3 Advance(float seconds, float rate, float groundSpeed);
	// Requires a clip. The result is valid until the next call.
	const Pose &Evaluate();

	const AnimationClip *MainClip() const; // the one with the highest weight, or null
	float Time() const { return static_cast<float>(time); }
	float NormalizedTime() const; // 1 at the end of the main clip's first pass

private:
	struct Poses
	{
		Pose last, fadeFrom;
	};

	template <class F> void ForEachResolvedClip(F &&visit) const;
	bool Loops(const AnimationClip &clip) const;
	void AdvanceGait(float seconds, float rate, float groundSpeed);

	std::vector<WeightedClip> clips;
	WrapMode wrap = WrapMode::Default;
	double time = 0.0; // a loop may run for days
	float gaitPhase = 0.0f, gaitSpeed = 0.0f;
	float fadeTime = 0.0f, fadeLength = 0.0f;
	std::unique_ptr<Poses> poses; // allocated by the first Evaluate, so never on servers
};

}
