#include "core/actors/CharacterSounds.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

std::string PickRandomClip(const std::vector<std::string> &clips)
{
	return clips.empty() ? std::string()
						 : clips[Application::Current().random.Range(0, static_cast<int>(clips.size()))];
}

}

std::string DeathSoundData::GetRandomedAudioClip() const
{
	return PickRandomClip(randomAudioClips);
}

void DeathSoundData::Describe(ClassInfo<DeathSoundData> &c)
{
	c.MainField("randomAudioClips", &DeathSoundData::randomAudioClips);
}

std::string FootstepSoundData::GetRandomedAudioClip() const
{
	return PickRandomClip(randomAudioClips);
}

void FootstepSoundData::Describe(ClassInfo<FootstepSoundData> &c)
{
	c.MainField("randomAudioClips", &FootstepSoundData::randomAudioClips);
}

void FootstepSettings::Describe(ClassInfo<FootstepSettings> &c)
{
	c.Field("soundData", &FootstepSettings::soundData);
	c.Field("stepDelay", &FootstepSettings::stepDelay);
	c.Field("stepThreshold", &FootstepSettings::stepThreshold);
	c.Field("randomVolumeMin", &FootstepSettings::randomVolumeMin);
	c.Field("randomVolumeMax", &FootstepSettings::randomVolumeMax);
	c.Field("randomPitchMin", &FootstepSettings::randomPitchMin);
	c.Field("randomPitchMax", &FootstepSettings::randomPitchMax);
}

}
