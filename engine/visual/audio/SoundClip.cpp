#include "engine/visual/audio/SoundClip.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

template <> struct ValueTraits<RawJson> : Detail::PlainTraits<RawJson>
{
	static std::string Name() { return "a recipe field"; }
	static void Load(RawJson &value, const Json &json, Loader &) { value.json = &json; }
	static std::string Print(const RawJson &value) { return value.json ? value.json->ToString() : "none"; }
};

void SoundCategory::Describe(ClassInfo<SoundCategory> &c)
{
	c.Base<Asset>();
	c.Fields<&SoundCategory::loudness, &SoundCategory::saturation, &SoundCategory::variations, &SoundCategory::channels,
			 &SoundCategory::minDistance, &SoundCategory::maxDistance, &SoundCategory::maxVoices>();
}

void Resonator::Describe(ClassInfo<Resonator> &c)
{
	c.Base<Asset>();
	c.Fields<&Resonator::modes, &Resonator::damping, &Resonator::frequency, &Resonator::decay, &Resonator::dry>();
}

void SoundClip::Describe(ClassInfo<SoundClip> &c)
{
	c.Base<Asset>();
	c.Fields<&SoundClip::category, &SoundClip::variations, &SoundClip::loudness, &SoundClip::loop, &SoundClip::length,
			 &SoundClip::layers, &SoundClip::voices, &SoundClip::reverb, &SoundClip::reverbTime, &SoundClip::tempo,
			 &SoundClip::bar>();
}

}
