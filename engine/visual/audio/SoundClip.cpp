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
	c.Field("loudness", &SoundCategory::loudness);
	c.Field("saturation", &SoundCategory::saturation);
	c.Field("variations", &SoundCategory::variations);
	c.Field("channels", &SoundCategory::channels);
	c.Field("minDistance", &SoundCategory::minDistance);
	c.Field("maxDistance", &SoundCategory::maxDistance);
	c.Field("maxVoices", &SoundCategory::maxVoices);
}

void Resonator::Describe(ClassInfo<Resonator> &c)
{
	c.Base<Asset>();
	c.Field("modes", &Resonator::modes);
	c.Field("damping", &Resonator::damping);
	c.Field("frequency", &Resonator::frequency);
	c.Field("decay", &Resonator::decay);
	c.Field("dry", &Resonator::dry);
}

void SoundClip::Describe(ClassInfo<SoundClip> &c)
{
	c.Base<Asset>();
	c.Field("category", &SoundClip::category);
	c.Field("variations", &SoundClip::variations);
	c.Field("loudness", &SoundClip::loudness);
	c.Field("loop", &SoundClip::loop);
	c.Field("length", &SoundClip::length);
	c.Field("layers", &SoundClip::layers);
	c.Field("voices", &SoundClip::voices);
	c.Field("reverb", &SoundClip::reverb);
	c.Field("reverbTime", &SoundClip::reverbTime);
	c.Field("tempo", &SoundClip::tempo);
	c.Field("bar", &SoundClip::bar);
}

}
