#include "model/audio/Music.h"

#include "core/actors/CharacterSounds.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/audio/SoundSource.h"
#include "world/survival/DayNightCycle.h"

namespace Talvaro
{

void BaseMusic::Describe(ClassInfo<BaseMusic> &c)
{
	c.Base<Component>();
	c.Methods<&BaseMusic::RandomPlay>();
}

void BaseMusic::RandomPlay()
{
	const std::vector<SoundClip *> &tracks = Tracks();
	auto *source = Get<SoundSource>();
	if (!source || tracks.empty())
		return;
	source->clip = PickRandomClip(App(), tracks);
	source->Play();
}

void BaseMusic::OnUpdate()
{
	if (const auto *source = Get<SoundSource>(); !source || source->IsPlaying())
		return;
	timer += DeltaTime();
	if (timer <= static_cast<float>(waitingTime))
		return;
	RandomPlay();
	timer = 0.0f;
}

void Music::Describe(ClassInfo<Music> &c)
{
	c.Base<BaseMusic>();
	c.Fields<&Music::daySounds, &Music::nightSounds>();
}

const std::vector<SoundClip *> &Music::Tracks() const
{
	// Looked up for each track: a networked sun appears after the scene has loaded.
	const SceneObject *object = App().scenes.Find("Sun");
	const DayNightCycle *sun = object ? object->Get<DayNightCycle>() : nullptr;
	return !sun || sun->isDay ? daySounds : nightSounds;
}

void Music::OnCreate()
{
	waitingTime = App().random.Range(5, 10);
}

void Music2::Describe(ClassInfo<Music2> &c)
{
	c.Base<BaseMusic>();
	c.Fields<&Music2::audioClips>();
}

}
