#include "model/audio/SoundEffects.h"

#include "engine/core/scene/Application.h"
#include "engine/visual/audio/SoundSource.h"
#include "model/audio/AudioManager.h"

namespace Talvaro
{

void PlaySoundEffect(Application &app, SoundClip *clip, Vector3 position)
{
	if (clip)
		app.Get<AudioSystem>().PlayAt(clip, position, AudioManager::SfxLevel());
}

}
