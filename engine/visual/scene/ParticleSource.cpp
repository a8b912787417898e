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
	c.Fields<&ParticleEffect::duration, &ParticleEffect::loop, &ParticleEffect::rate, &ParticleEffect::burst,
			 &ParticleEffect::lifetime, &ParticleEffect::speed, &ParticleEffect::spread, &ParticleEffect::radius,
			 &ParticleEffect::gravity, &ParticleEffect::drag, &ParticleEffect::turbulence, &ParticleEffect::size,
			 &ParticleEffect::startColor, &ParticleEffect::endColor, &ParticleEffect::emission,
			 &ParticleEffect::softness, &ParticleEffect::stretch, &ParticleEffect::isLocalSpace>();
}

void ParticleSource::Describe(ClassInfo<ParticleSource> &c)
{
	c.Base<Visual>();
	c.MainField<&ParticleSource::effect>();
	c.Fields<&ParticleSource::rate, &ParticleSource::playOnEnable, &ParticleSource::surface>();
	c.Methods<&ParticleSource::Play, &ParticleSource::Stop>();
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
