#include "engine/visual/audio/Sound.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

template <> struct ValueTraits<RecipePart> : Detail::PlainTraits<RecipePart>
{
	static std::string Name() { return "a part of a recipe"; }
	static void Load(RecipePart &value, const Json &json, Loader &) { value.json = &json; }
	static std::string Print(const RecipePart &value) { return value.json ? value.json->ToText() : "none"; }
};

void SoundKind::Describe(ClassInfo<SoundKind> &c)
{
	c.Base<Asset>();
	c.Field("loud", &SoundKind::loud);
	c.Field("warmth", &SoundKind::warmth);
	c.Field("versions", &SoundKind::versions);
	c.Field("sides", &SoundKind::sides);
	c.Field("near", &SoundKind::near);
	c.Field("far", &SoundKind::far);
	c.Field("atOnce", &SoundKind::atOnce);
}

void SoundBody::Describe(ClassInfo<SoundBody> &c)
{
	c.Base<Asset>();
	c.Field("modes", &SoundBody::modes);
	c.Field("damping", &SoundBody::damping);
	c.Field("hz", &SoundBody::hz);
	c.Field("ring", &SoundBody::ring);
	c.Field("dry", &SoundBody::dry);
}

void SoundClip::Describe(ClassInfo<SoundClip> &c)
{
	c.Base<Asset>();
	c.Field("kind", &SoundClip::kind);
	c.Field("versions", &SoundClip::versions);
	c.Field("loud", &SoundClip::loud);
	c.Field("loop", &SoundClip::loop);
	c.Field("length", &SoundClip::length);
	c.Field("layers", &SoundClip::layers);
	c.Field("voices", &SoundClip::voices);
	c.Field("room", &SoundClip::room);
	c.Field("echo", &SoundClip::echo);
	c.Field("tempo", &SoundClip::tempo);
	c.Field("bar", &SoundClip::bar);
}

}
