#pragma once

#include <future>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/core/math/Random.h"
#include "engine/core/object/Object.h"

struct ALCdevice_struct;
struct ALCcontext_struct;

namespace Talvaro
{

class Application;
class SoundClip;
class SoundSource;
class Visual;
struct OneShot;

// Makes a peer's sounds heard. Without a device, or without the files, it says so once and stays silent.
class SoundPlayer final : public Object
{
public:
	// The sound files lie in `folder`, as the build makes them.
	SoundPlayer(Application &app, std::string folder);
	~SoundPlayer() override;

	void Update(float seconds); // of real time

	// Voices that sound now, for tests.
	std::size_t Sounding() const { return voices.size(); }

private:
	struct Voice
	{
		unsigned source = 0;
		SoundClip *clip = nullptr;
		Ref<SoundSource> from; // never set for one-shots
		unsigned turn = 0;
		Vector3 place = Zero;
		bool hasPlace = false, isLoop = false;
		float volume = 1.0f, pitch = 1.0f;
		float chance = 1.0f, chancePitch = 1.0f;               // no two are quite alike
		float fade = 1.0f, fadeTo = 1.0f, fadeSeconds = 0.03f; // 0 ends it
	};
	struct Samples
	{
		std::vector<short> data;
		int sides = 1, rate = 48000;
	};

	void Hear(const OneShot &sound);
	void Follow(SoundSource &source);
	void UpdateMusic(float seconds);
	Voice *Start(SoundClip &clip, const Vector3 *place, bool isLoop);
	unsigned BufferOf(const SoundClip &clip, int version, bool mustWait);
	bool Load(const std::string &file, bool mustWait, unsigned &buffer);
	float GainOf(const Voice &voice) const;
	float FarGain(const SoundClip &clip, const Vector3 &place) const;
	void Stop(Voice &voice, float seconds = 0.03f);

	Application &app;
	const std::string folder;
	ALCdevice_struct *device = nullptr;
	ALCcontext_struct *context = nullptr;
	Random random{5};
	std::vector<std::unique_ptr<Voice>> voices;
	std::map<std::string, unsigned> buffers; // 0: there is no such file
	std::map<std::string, std::future<Samples>> loading;
	std::unordered_map<const SoundClip *, int> lastVersion;
	Vector3 ear = Zero;

	SoundClip *music = nullptr;
	int musicTurns = 0;
	float musicRest = 0.0f, musicTime = 0.0f;
	float sinceReward = 1e6f, sinceFight = 1e6f, duck = 1.0f;
	bool isPaused = false, hasComplained = false;
};

}
