#include "model/animation/ActionAnimation.h"

#include "core/actors/CharacterSounds.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/animation/AnimationTraits.inl"
#include "engine/visual/audio/SoundClip.h"
#include "model/audio/SoundEffects.h"

namespace Talvaro
{

std::vector<float> ActionTriggers::GetTriggerDurations(float clipLength) const
{
	if (multiHitTriggerDurationRates.empty())
		return {clipLength * triggerDurationRate};
	std::vector<float> durations = multiHitTriggerDurationRates;
	for (float &duration : durations)
		duration *= clipLength;
	return durations;
}

SoundClip *ActionTriggers::GetRandomAudioClip() const
{
	return PickRandomClip(Application::Current(), audioClips);
}

float ActionAnimation::GetClipLength() const
{
	if (durationType == AnimationDurationType::ByFixValue)
		return fixDurationValue;
	return durationType == AnimationDurationType::ByClipLength && clip ? clip->length : 0.0f;
}

void ActionAnimation::Describe(ClassInfo<ActionAnimation> &c)
{
	c.Fields<&ActionAnimation::clip, &ActionAnimation::playClipAllLayers, &ActionAnimation::durationType,
			 &ActionAnimation::fixDurationValue>();
	DescribeActionTriggers(c);
}

}
