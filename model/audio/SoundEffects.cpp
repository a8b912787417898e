#include "model/audio/SoundEffects.h"

#include "engine/core/scene/Application.h"
#include "engine/visual/audio/SoundSource.h"
#include "model/audio/AudioManager.h"

namespace Talvaro
{

SoundClip *PickRandomClip(Application &app, const std::vector<SoundClip *> &clips)
{
	return clips.empty() ? nullptr : clips[app.random.Range(0, static_cast<int>(clips.size()))];
}

void PlaySoundEffect(Application &app, SoundClip *clip, Vector3 position)
{
	if (clip)
		app.Get<AudioSystem>().PlayAt(clip, position, AudioManager::SfxLevel());
}

}
