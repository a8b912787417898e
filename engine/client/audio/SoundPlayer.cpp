#include "engine/client/audio/SoundPlayer.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include <AL/al.h>
#include <AL/alc.h>
#include <vorbis/vorbisfile.h>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/visual/audio/SoundSource.h"
#include "engine/visual/scene/Camera.h"

namespace Talvaro
{

namespace
{

constexpr std::size_t mostVoices = 32;

// Which Play of a source was heard last, so that one that has ended isn't begun again.
struct Heard : VisualMirror
{
	unsigned turn = 0;
};

float Decibels(float value)
{
	return std::pow(10.0f, value / 20.0f);
}

bool IsKind(const SoundClip &clip, const char *name)
{
	return clip.kind && clip.kind->Name() == name;
}

}

SoundPlayer::SoundPlayer(Application &app, std::string folder) : app(app), folder(std::move(folder))
{
	device = alcOpenDevice(nullptr);
	context = device ? alcCreateContext(device, nullptr) : nullptr;
	if (!context || !alcMakeContextCurrent(context))
	{
		LogWarning("[SoundPlayer] No sound device: the game stays silent");
		return;
	}
	alDistanceModel(AL_NONE); // how far a sound carries is its kind's affair
	app.Get<Sounds>().onPlay.Add(this, &SoundPlayer::Hear);
}

SoundPlayer::~SoundPlayer()
{
	EndReferences();
	for (const auto &voice : voices)
		alDeleteSources(1, &voice->source);
	for (const auto &[file, buffer] : buffers)
		if (buffer)
			alDeleteBuffers(1, &buffer);
	alcMakeContextCurrent(nullptr);
	if (context)
		alcDestroyContext(context);
	if (device)
		alcCloseDevice(device);
}

// True when it is known whether there is such a sound. Long ones are read beside the game.
bool SoundPlayer::Load(const std::string &file, bool mustWait, unsigned &buffer)
{
	if (const auto known = buffers.find(file); known != buffers.end())
	{
		buffer = known->second;
		return true;
	}
	auto &coming = loading[file];
	if (!coming.valid())
		coming = std::async(std::launch::async,
							[path = folder + "/" + file]
							{
								Samples samples;
								OggVorbis_File stream;
								if (ov_fopen(path.c_str(), &stream) != 0)
									return samples;
								const vorbis_info *info = ov_info(&stream, -1);
								samples.sides = info->channels;
								samples.rate = static_cast<int>(info->rate);
								char part[16384];
								int section = 0;
								for (long size; (size = ov_read(&stream, part, sizeof part, 0, 2, 1, &section)) > 0;)
									samples.data.insert(samples.data.end(), reinterpret_cast<short *>(part),
														reinterpret_cast<short *>(part + size));
								ov_clear(&stream);
								return samples;
							});
	if (!mustWait && coming.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
		return false;
	const Samples samples = coming.get();
	loading.erase(file);
	buffer = 0;
	if (!samples.data.empty())
	{
		alGenBuffers(1, &buffer);
		alBufferData(buffer, samples.sides == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, samples.data.data(),
					 static_cast<ALsizei>(samples.data.size() * sizeof(short)), samples.rate);
	}
	else if (!std::exchange(hasComplained, true))
		LogWarning("[SoundPlayer] No file {}/{}: what is missing there stays silent", folder, file);
	buffers[file] = buffer;
	return true;
}

unsigned SoundPlayer::BufferOf(const SoundClip &clip, int version, bool mustWait)
{
	unsigned buffer = 0;
	Load(clip.Name() + (clip.Versions() > 1 ? std::to_string(version) : "") + ".ogg", mustWait, buffer);
	return buffer;
}

// Full up to `near`, then in inverse proportion, and nothing from `far` on.
float SoundPlayer::FarGain(const SoundClip &clip, const Vector3 &place) const
{
	const SoundKind *kind = clip.kind;
	if (!kind || kind->far <= 0.0f)
		return 1.0f;
	const float distance = Distance(place, ear);
	return std::min(1.0f, kind->near / std::max(distance, 0.01f)) *
		   Clamp01((kind->far - distance) / (kind->far * 0.2f));
}

float SoundPlayer::GainOf(const Voice &voice) const
{
	const Sounds &sounds = app.Get<Sounds>();
	float gain = sounds.volume * voice.volume * voice.chance * voice.fade;
	if (IsKind(*voice.clip, "Music"))
		gain *= sounds.musicVolume * duck;
	else
		gain *= IsKind(*voice.clip, "Air") || IsKind(*voice.clip, "Place") ? sounds.airVolume : sounds.effectsVolume;
	if (voice.hasPlace)
		gain *= FarGain(*voice.clip, voice.place);
	return std::max(gain, 0.0f);
}

void SoundPlayer::Stop(Voice &voice, float seconds)
{
	voice.fadeTo = 0.0f;
	voice.fadeSeconds = std::max(seconds, 0.001f);
	voice.from = nullptr;
}

SoundPlayer::Voice *SoundPlayer::Start(SoundClip &clip, const Vector3 *place, bool isLoop)
{
	if (place && FarGain(clip, *place) <= 0.0f)
		return nullptr;
	// Of too many the farthest stops, which may be the new one.
	std::vector<Voice *> same;
	for (const auto &voice : voices)
		if (voice->clip->kind == clip.kind && voice->fadeTo > 0.0f)
			same.push_back(voice.get());
	const auto far = [&](const Voice *voice) { return voice->hasPlace ? Distance(voice->place, ear) : 0.0f; };
	if (clip.kind && static_cast<int>(same.size()) >= clip.kind->atOnce && !same.empty())
	{
		Voice *farthest = *std::ranges::max_element(same, {}, far);
		if (place && far(farthest) < Distance(*place, ear))
			return nullptr;
		Stop(*farthest);
	}
	if (voices.size() >= mostVoices)
		return nullptr;

	int version = 1;
	if (const int count = clip.Versions(); count > 1)
	{
		int &last = lastVersion[&clip];
		version = last == 0 ? random.Range(1, count + 1) : (last - 1 + random.Range(1, count)) % count + 1;
		last = version;
	}
	const unsigned buffer = BufferOf(clip, version, clip.Length() < 5.0f);
	if (!buffer)
		return nullptr;
	auto voice = std::make_unique<Voice>();
	alGetError();
	alGenSources(1, &voice->source);
	if (alGetError() != AL_NO_ERROR)
		return nullptr;
	voice->clip = &clip;
	voice->hasPlace = place != nullptr && clip.kind && clip.kind->sides == 1;
	voice->place = place ? *place : Zero;
	voice->isLoop = isLoop || clip.IsLoop();
	if (!voice->isLoop && clip.Versions() > 1)
	{
		voice->chance = Decibels(random.Range(-2.0f, 0.0f));
		voice->chancePitch = random.Range(0.97f, 1.03f);
	}
	alSourcei(voice->source, AL_BUFFER, static_cast<ALint>(buffer));
	alSourcei(voice->source, AL_LOOPING, voice->isLoop && !IsKind(clip, "Music"));
	alSourcei(voice->source, AL_SOURCE_RELATIVE, !voice->hasPlace);
	alSourcef(voice->source, AL_GAIN, 0.0f);
	voices.push_back(std::move(voice));
	return voices.back().get();
}

void SoundPlayer::Hear(const OneShot &sound)
{
	if (IsKind(*sound.clip, "Reward"))
		sinceReward = 0.0f;
	if (IsKind(*sound.clip, "Fight"))
		sinceFight = 0.0f;
	Voice *voice = Start(*sound.clip, sound.place ? &*sound.place : nullptr, false);
	if (!voice)
		return;
	voice->volume = sound.volume;
	voice->pitch = sound.pitch;
	alSourcef(voice->source, AL_GAIN, GainOf(*voice));
	alSourcePlay(voice->source);
}

void SoundPlayer::Follow(SoundSource &source)
{
	const auto found = std::ranges::find_if(voices, [&](const auto &voice) { return voice->from == &source; });
	Voice *voice = found == voices.end() ? nullptr : found->get();
	if (voice && (!source.IsPlaying() || voice->turn != source.Turn() || voice->clip != source.clip))
	{
		Stop(*voice, IsKind(*voice->clip, "Air") ? 4.0f : 0.03f);
		voice = nullptr;
	}
	if (!source.IsPlaying())
		return;
	const Vector3 place = source.Position();
	if (!voice)
	{
		if (!source.Mirror())
			source.SetMirror(std::make_unique<Heard>());
		auto &heard = static_cast<Heard &>(*source.Mirror());
		if (std::exchange(heard.turn, source.Turn()) == source.Turn() && !source.loops && !source.clip->IsLoop())
			return;
		voice = Start(*source.clip, source.hasPlace ? &place : nullptr, source.loops);
		if (!voice)
			return;
		voice->from = &source;
		voice->turn = source.Turn();
		if (IsKind(*source.clip, "Air"))
		{
			voice->fade = 0.0f;
			voice->fadeSeconds = 4.0f;
		}
		alSourcePlay(voice->source);
	}
	voice->place = place;
	voice->volume = source.isMuted ? 0.0f : source.volume;
	voice->pitch = source.pitch;
}

void SoundPlayer::UpdateMusic(float seconds)
{
	SoundClip *wanted = app.Get<Sounds>().Music();
	const auto found =
		std::ranges::find_if(voices, [&](const auto &voice)
							 { return voice->clip == music && voice->fadeTo > 0.0f && IsKind(*voice->clip, "Music"); });
	if (wanted != music)
	{
		if (found != voices.end())
			Stop(**found, 4.0f);
		music = wanted;
		musicTurns = 0;
		musicRest = 0.0f;
		return;
	}
	if (!music || found != voices.end())
		return;
	musicRest -= seconds;
	if (musicRest > 0.0f)
		return;
	if (musicTurns == 2) // the meadow is music too
	{
		musicTurns = 0;
		musicRest = random.Range(120.0f, 240.0f);
		return;
	}
	if (Voice *voice = Start(*music, nullptr, false))
	{
		voice->fade = musicTurns == 0 ? 0.0f : 1.0f;
		voice->fadeSeconds = 4.0f;
		++musicTurns;
		alSourcePlay(voice->source);
	}
	else
		musicRest = buffers.contains(music->Name() + ".ogg") ? 5.0f : 0.2f;
}

void SoundPlayer::Update(float seconds)
{
	if (!context)
		return;
	alcMakeContextCurrent(context);
	const Sounds &sounds = app.Get<Sounds>();
	if (std::exchange(isPaused, sounds.isPaused) != sounds.isPaused)
		for (const auto &voice : voices)
			isPaused ? alSourcePause(voice->source) : alSourcePlay(voice->source);
	if (isPaused)
		return;

	// OpenAL's z points the other way.
	if (const Camera *camera = Camera::Main(app))
	{
		ear = camera->Position();
		const Vector3 ahead = camera->Self().Forward(), up = camera->Self().Up();
		const float facing[] = {ahead.x, ahead.y, -ahead.z, up.x, up.y, -up.z};
		alListener3f(AL_POSITION, ear.x, ear.y, -ear.z);
		alListenerfv(AL_ORIENTATION, facing);
	}
	for (Visual *visual : app.Get<VisualWorld>().Shown())
		if (auto *source = visual->Type().Cast<SoundSource>(visual))
			Follow(*source);
	UpdateMusic(seconds);

	// Rewards and fights push the music back.
	sinceReward += seconds;
	sinceFight += seconds;
	const float wanted = sinceReward < 4.0f ? Decibels(-8.0f) : sinceFight < 6.0f ? Decibels(-5.0f) : 1.0f;
	duck = MoveTowards(duck, wanted, seconds / (wanted < duck ? 0.2f : 2.0f));

	for (const auto &voice : voices)
	{
		if (voice->from.Identity() != 0 && (!voice->from || !voice->from->IsPlaying()))
			Stop(*voice);
		voice->fade = MoveTowards(voice->fade, voice->fadeTo, seconds / voice->fadeSeconds);
		alSourcef(voice->source, AL_GAIN, GainOf(*voice));
		alSourcef(voice->source, AL_PITCH, std::clamp(voice->pitch * voice->chancePitch, 0.1f, 4.0f));
		if (voice->hasPlace)
			alSource3f(voice->source, AL_POSITION, voice->place.x, voice->place.y, -voice->place.z);
	}
	std::erase_if(voices,
				  [](const auto &voice)
				  {
					  ALint state = 0;
					  alGetSourcei(voice->source, AL_SOURCE_STATE, &state);
					  if (state != AL_STOPPED && (voice->fade > 0.0f || voice->fadeTo > 0.0f))
						  return false;
					  alDeleteSources(1, &voice->source);
					  return true;
				  });
}

}
