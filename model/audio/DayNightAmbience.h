#pragma once

#include "model/audio/AudioComponent.h"

namespace Talvaro
{

class Sky;
class SoundSource;

// Cross-fades two ambience loops as the sky turns to night and back, at the volume of its channel.
class DayNightAmbience : public AudioComponent
{
public:
	static void Describe(ClassInfo<DayNightAmbience> &c);

	Ref<Sky> sky; // without one it is always day
	Ref<SoundSource> day, night;
	float fadeSeconds = 20.0f;

protected:
	void OnStart() override;
	void OnUpdate() override;

private:
	float TargetFade() const;

	float fade = 0.0f; // 0: day, 1: night
};

}
