#include "engine/visual/scene/ParticleSource.h"

#include <cmath>
#include <limits>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void ParticleEffect::Describe(ClassInfo<ParticleEffect> &c)
{
	c.Base<Asset>();
	c.Field("duration", &ParticleEffect::duration);
	c.Field("loop", &ParticleEffect::loop);
	c.Field("rate", &ParticleEffect::rate);
	c.Field("burst", &ParticleEffect::burst);
	c.Field("lifetime", &ParticleEffect::lifetime);
	c.Field("speed", &ParticleEffect::speed);
	c.Field("spread", &ParticleEffect::spread);
	c.Field("radius", &ParticleEffect::radius);
	c.Field("gravity", &ParticleEffect::gravity);
	c.Field("drag", &ParticleEffect::drag);
	c.Field("turbulence", &ParticleEffect::turbulence);
	c.Field("size", &ParticleEffect::size);
	c.Field("startColor", &ParticleEffect::startColor);
	c.Field("endColor", &ParticleEffect::endColor);
	c.Field("emission", &ParticleEffect::emission);
	c.Field("softness", &ParticleEffect::softness);
	c.Field("stretch", &ParticleEffect::stretch);
	c.Field("isLocalSpace", &ParticleEffect::isLocalSpace);
}

void ParticleSource::Describe(ClassInfo<ParticleSource> &c)
{
	c.Base<Visual>();
	c.MainField("effect", &ParticleSource::effect);
	c.Field("rate", &ParticleSource::rate);
	c.Field("playOnEnable", &ParticleSource::playOnEnable);
	c.Field("surface", &ParticleSource::surface);
	c.Method("Play", &ParticleSource::Play);
	c.Method("Stop", &ParticleSource::Stop);
}

void ParticleSource::OnEnable()
{
	Visual::OnEnable();
	if (playOnEnable)
		Play();
}

void ParticleSource::OnDisable()
{
	endsAt = -1.0;
	Visual::OnDisable();
}

void ParticleSource::Play()
{
	if (!effect)
		return;
	if (!hasLoopOverride)
		loops = effect->loop;
	startedAt = App().clock.Time();
	endsAt = loops ? std::numeric_limits<double>::infinity() : startedAt + effect->duration;
	++cycle;
	Changed();
}

void ParticleSource::Stop()
{
	endsAt = std::min(endsAt, App().clock.Time());
}

void ParticleSource::SetLoop(bool value)
{
	hasLoopOverride = true;
	loops = value;
	if (!effect || !IsEmitting())
		return;
	const double cycles = std::ceil((App().clock.Time() - startedAt) / std::max(effect->duration, 0.01f));
	endsAt = value ? std::numeric_limits<double>::infinity() : startedAt + std::max(cycles, 1.0) * effect->duration;
}

bool ParticleSource::IsEmitting() const
{
	return effect && App().clock.Time() < endsAt;
}

bool ParticleSource::IsPlaying() const
{
	return effect && endsAt >= 0.0 && App().clock.Time() < endsAt + effect->lifetime.y;
}

}
