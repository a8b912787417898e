#include "model/audio/DayNightAmbience.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/visual/audio/SoundSource.h"
#include "engine/visual/scene/Sky.h"

namespace Talvaro
{

void DayNightAmbience::Describe(ClassInfo<DayNightAmbience> &c)
{
	c.Base<AudioComponent>();
	c.Fields<&DayNightAmbience::sky, &DayNightAmbience::day, &DayNightAmbience::night,
			 &DayNightAmbience::fadeSeconds>();
}

void DayNightAmbience::OnStart()
{
	fade = TargetFade();
}

void DayNightAmbience::OnUpdate()
{
	fade = MoveTowards(fade, TargetFade(), DeltaTime() / std::max(fadeSeconds, 0.01f));
	// An equal-power cross-fade.
	const float level = VolumeLevel();
	if (day)
		day->volume = level * std::sqrt(1.0f - fade);
	if (night)
		night->volume = level * std::sqrt(fade);
}

float DayNightAmbience::TargetFade() const
{
	constexpr float afterDusk = 0.6f;
	return sky && sky->blend > afterDusk ? 1.0f : 0.0f;
}

}
