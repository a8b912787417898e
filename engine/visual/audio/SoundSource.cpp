#include "engine/visual/audio/SoundSource.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void Sounds::Play(SoundClip *clip, float loudness)
{
	if (clip)
		onPlay({clip, std::nullopt, loudness, 1.0f});
}

void Sounds::PlayAt(SoundClip *clip, Vector3 place, float loudness, float pitch)
{
	if (clip)
		onPlay({clip, place, loudness, pitch});
}

void SoundSource::Describe(ClassInfo<SoundSource> &c)
{
	c.Base<Visual>();
	c.MainField("clip", &SoundSource::clip);
	c.Field("volume", &SoundSource::volume);
	c.Field("pitch", &SoundSource::pitch);
	c.Field("isMuted", &SoundSource::isMuted);
	c.Field("loops", &SoundSource::loops);
	c.Field("playsAtActivation", &SoundSource::playsAtActivation);
	c.Field("hasPlace", &SoundSource::hasPlace);
	c.Operation("Play", &SoundSource::Play);
	c.Operation("Stop", &SoundSource::Stop);
}

void SoundSource::OnEnable()
{
	Visual::OnEnable();
	if (playsAtActivation)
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
	++turn;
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
	const double heard = App().clock.UnscaledTime() - startedAt;
	return loops || clip->IsLoop() || heard * std::max(pitch, 0.01f) < clip->Length();
}

void SoundSource::PlayOnce(SoundClip *other, float ownVolume)
{
	Sounds &sounds = App().Get<Sounds>();
	const float loudness = isMuted ? 0.0f : volume * ownVolume;
	if (hasPlace)
		sounds.PlayAt(other, Position(), loudness, pitch);
	else
		sounds.Play(other, loudness);
}

}
