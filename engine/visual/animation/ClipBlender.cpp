/*
 * Mixes weighted clips into one pose. A caller sets the mix, calls Advance for each step and then
 * Evaluate if it needs the pose. Ordinary clips follow the running time, while gaits follow a
 * shared phase. Both calls resolve the gait chains from the same smoothed speed, so the phase
 * advances to match the clips that are shown.
 */
#include "engine/visual/animation/ClipBlender.h"

#include <algorithm>
#include <cmath>

namespace Talvaro
{

void ClipBlender::Play(std::span<const WeightedClip> mix, float fadeDuration, WrapMode wrapMode)
{
	SetMix(mix);
	wrap = wrapMode;
	time = 0.0;
	FadeFromLastPose(fadeDuration);
}

void ClipBlender::Play(const AnimationClip &clip, float fadeDuration, WrapMode wrapMode)
{
	const WeightedClip single{&clip, 1.0f};
	Play({&single, 1}, fadeDuration, wrapMode);
}

void ClipBlender::FadeFromLastPose(float duration)
{
	fadeTime = 0.0f;
	// Before the first Evaluate there is no pose to fade from. The copied pose includes any
	// unfinished fade, so interrupting one causes no jump.
	fadeLength = poses ? duration : 0.0f;
	if (fadeLength > 0.0f)
		poses->fadeFrom = poses->last;
}

// Visits the mix, with each gait replaced by the one or two of its chain that suit the current speed.
template <class F> void ClipBlender::ForEachResolvedClip(F &&visit) const
{
	for (auto [clip, weight] : clips)
	{
		while (clip->slower && weight > 0.0f)
		{
			const float low = clip->slower->GroundSpeed(), high = clip->GroundSpeed();
			// With speeds 2 and 6, the faster clip's share rises from 0 at 2.6 to 1 at 4. The rest
			// of the weight goes down the chain, so the total is kept.
			const float share = SmoothStep(Lerp(low, high, 0.15f), Lerp(low, high, 0.5f), gaitSpeed);
			if (share > 0.0f)
				visit(*clip, weight * share);
			weight *= 1.0f - share;
			clip = clip->slower.get();
		}
		if (weight > 0.0f)
			visit(*clip, weight);
	}
}

Vector3 ClipBlender::Advance(float seconds, float rate, float groundSpeed)
{
	const float before = Time();
	time += seconds * rate;
	// The rate is left out, so a fade goes on while the clips are paused.
	fadeTime += seconds;
	AdvanceGait(seconds, rate, groundSpeed);

	Vector3 rootMotion = Zero;
	for (const auto &[clip, weight] : clips)
		if (clip->HasRootMotion())
			rootMotion +=
				(clip->RootDisplacement(Time(), Loops(*clip)) - clip->RootDisplacement(before, Loops(*clip))) * weight;
	return rootMotion;
}

const Pose &ClipBlender::Evaluate()
{
	if (!poses)
		poses = std::make_unique<Poses>();
	Pose &pose = poses->last;
	float total = 0.0f;
	ForEachResolvedClip(
		[&](const AnimationClip &clip, float weight)
		{
			const float seconds = clip.GroundSpeed() > 0.0f ? gaitPhase * clip.length
								  : Loops(clip)             ? static_cast<float>(std::fmod(time, clip.length))
															: Time();
			total += weight;
			// A running average: weights 0.5, 0.3 and 0.2 are blended in with 1, 0.375 and 0.2.
			// The first share of 1 overwrites the old pose.
			clip.BlendInto(pose, seconds, weight / total);
		});
	if (fadeTime < fadeLength)
		pose.BlendTowards(poses->fadeFrom, 1.0f - SmoothStep(0.0f, fadeLength, fadeTime));
	return pose;
}

const AnimationClip *ClipBlender::MainClip() const
{
	// Uses the weights before gaits are resolved; a tie goes to the first clip.
	return clips.empty() ? nullptr : std::ranges::max_element(clips, {}, &WeightedClip::weight)->clip;
}

float ClipBlender::NormalizedTime() const
{
	const AnimationClip *clip = MainClip();
	// Not wrapped, so a loop's second pass runs from 1 to 2. No clip or a zero length counts as
	// finished.
	return clip && clip->length > 0.0f ? Time() / clip->length : 1.0f;
}

bool ClipBlender::Loops(const AnimationClip &clip) const
{
	// Excluding zero lengths keeps fmod in Evaluate from dividing by zero.
	return clip.length > 0.0f && (wrap == WrapMode::Default ? clip.isLoop : wrap == WrapMode::Loop);
}

void ClipBlender::AdvanceGait(float seconds, float rate, float groundSpeed)
{
	const AnimationClip *main = MainClip();
	if (!main)
		return;
	const AnimationClip *slowest = main;
	while (slowest->slower)
		slowest = slowest->slower.get();
	constexpr float standstill = 0.1f; // m/s
	// In a preview or against a wall the gait runs in place, unless its chain ends in an idle clip.
	const bool isInPlace = groundSpeed < standstill && slowest->GroundSpeed() > 0.0f;
	// At 60 updates per second this closes a third of the gap each time.
	gaitSpeed = Lerp(gaitSpeed, isInPlace ? main->GroundSpeed() : groundSpeed, seconds * 20.0f);

	float weights = 0.0f, stride = 0.0f, period = 0.0f;
	ForEachResolvedClip(
		[&](const AnimationClip &clip, float weight)
		{
			if (clip.GroundSpeed() <= 0.0f)
				return;
			weights += weight;
			stride += weight * clip.GroundSpeed() * clip.length;
			period += weight * clip.length;
		});
	if (stride <= 0.0f)
		return;
	// A gait of speed 2 on ground passing at 3 plays 1.5 times as fast.
	const float speedUp = isInPlace ? rate : std::min(groundSpeed * period / stride, 2.5f);
	gaitPhase += seconds * speedUp * weights / period;
	gaitPhase -= std::floor(gaitPhase);
}

}
