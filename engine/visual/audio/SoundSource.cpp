#include "engine/visual/audio/SoundSource.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void AudioSystem::Play(SoundClip *clip, float gain)
{
	if (clip)
		onPlay({clip, std::nullopt, gain, 1.0f});
}

void AudioSystem::PlayAt(SoundClip *clip, Vector3 position, float gain, float pitch)
{
	if (clip)
		onPlay({clip, position, gain, pitch});
}

void SoundSource::Describe(ClassInfo<SoundSource> &c)
{
	c.Base<Visual>();
	c.MainField<&SoundSource::clip>();
	c.Fields<&SoundSource::volume, &SoundSource::pitch, &SoundSource::isMuted, &SoundSource::loops,
			 &SoundSource::playOnEnable, &SoundSource::isSpatial>();
	c.Methods<&SoundSource::Play, &SoundSource::Stop>();
}

void SoundSource::OnEnable()
{
	Visual::OnEnable();
	if (playOnEnable)
		Play();
}

void SoundSource::OnDisable()
{
	Stop();
	Visual::OnDisable();
}

void SoundSource::Play()
{
	if (!clip || !IsRunning())
		return;
	startedAt = App().clock.UnscaledTime();
	++playCount;
	Changed();
}

void SoundSource::Stop()
{
	if (startedAt < 0.0)
		return;
	startedAt = -1.0;
	Changed();
}

bool SoundSource::IsPlaying() const
{
	if (!clip || startedAt < 0.0)
		return false;
	const double elapsed = App().clock.UnscaledTime() - startedAt;
	return loops || clip->IsLoop() || elapsed * std::max(pitch, 0.01f) < clip->Length();
}

void SoundSource::PlayOneShot(SoundClip *other, float volumeScale)
{
	AudioSystem &audio = App().Get<AudioSystem>();
	const float gain = isMuted ? 0.0f : volume * volumeScale;
	if (isSpatial)
		audio.PlayAt(other, Position(), gain, pitch);
	else
		audio.Play(other, gain);
}

}
