/*
 * Picks random sound clips for characters and describes the sound and footstep settings.
 */
#include "core/actors/CharacterSounds.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/audio/SoundClip.h"

namespace Talvaro
{

SoundClip *PickRandomClip(Application &app, const std::vector<SoundClip *> &clips)
{
	// The empty check avoids indexing a list without elements. The code relies on the integer
	// Range leaving out its upper bound: with 3 clips the index must be 0, 1 or 2.
	return clips.empty() ? nullptr : clips[app.random.Range(0, static_cast<int>(clips.size()))];
}

SoundClip *CharacterSoundData::GetRandomedAudioClip() const
{
	return PickRandomClip(Application::Current(), randomAudioClips);
}

void CharacterSoundData::Describe(ClassInfo<CharacterSoundData> &c)
{
	c.MainField<&CharacterSoundData::randomAudioClips>();
}

void FootstepSettings::Describe(ClassInfo<FootstepSettings> &c)
{
	c.Fields<&FootstepSettings::soundData, &FootstepSettings::stepDelay, &FootstepSettings::stepThreshold,
			 &FootstepSettings::randomVolumeMin, &FootstepSettings::randomVolumeMax, &FootstepSettings::randomPitchMin,
			 &FootstepSettings::randomPitchMax>();
}

}
