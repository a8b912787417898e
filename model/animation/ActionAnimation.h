#pragma once

#include <vector>

namespace Talvaro
{

template <class T> class ClassInfo;
class AnimationClip;
class SoundClip;

enum class AnimationDurationType
{
	ByClipLength = 0,
	ByFixValue = 1,
};

// When an action hits, and its sounds. Triggers are waited out one after the other: for hits at 0.3 and 0.7 of a clip,
// write the rates 0.3 and 0.4.
struct ActionTriggers
{
	float triggerDurationRate = 0.0f;                // fraction of the clip length
	std::vector<float> multiHitTriggerDurationRates; // if not empty, replaces triggerDurationRate
	float extraDuration = 0.0f;                      // seconds that the action lasts after its clip
	std::vector<SoundClip *> audioClips;

	// Seconds at play speed 1. There is always at least one trigger.
	std::vector<float> GetTriggerDurations(float clipLength) const;
	float GetTotalDuration(float clipLength) const { return clipLength + extraDuration; }
	float GetExtraDuration() const { return extraDuration; }
	SoundClip *GetRandomAudioClip() const; // null if there are none
};

// An attack, skill activation or reload. Servers schedule damage from it, so it defines combat timing.
struct ActionAnimation : ActionTriggers
{
	const AnimationClip *clip = nullptr; // in content: "Rig.Clip"
	bool playClipAllLayers = false;      // on the whole body, even while moving
	AnimationDurationType durationType = AnimationDurationType::ByClipLength;
	float fixDurationValue = 0.0f; // seconds, for ByFixValue

	float GetClipLength() const;
	float GetTotalDuration() const { return ActionTriggers::GetTotalDuration(GetClipLength()); }
	std::vector<float> GetTriggerDurations() const { return ActionTriggers::GetTriggerDurations(GetClipLength()); }

	static void Describe(ClassInfo<ActionAnimation> &c);
};

// Adds the fields of ActionTriggers to a record derived from it.
template <class T> void DescribeActionTriggers(ClassInfo<T> &c)
{
	c.template Fields<&T::triggerDurationRate, &T::multiHitTriggerDurationRates, &T::extraDuration, &T::audioClips>();
}

}
