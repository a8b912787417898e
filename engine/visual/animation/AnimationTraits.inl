// Content loading for clip and keyframe fields. Include from sources that use Describe.h.
#pragma once

#include "engine/core/object/Describe.h"
#include "engine/visual/animation/SkeletalAnimation.h"

namespace Talvaro
{

// A clip of a rig: "Human.Slash".
template <> struct ValueTraits<const AnimationClip *> : Detail::PlainTraits<const AnimationClip *>
{
	static std::string Name() { return "a clip (\"Rig.Clip\")"; }
	static void Load(const AnimationClip *&value, const Json &json, Loader &loader);
	static std::string Print(const AnimationClip *value) { return value ? value->name : "none"; }
};

template <> struct ValueTraits<KeyData> : Detail::PlainTraits<KeyData>
{
	static std::string Name() { return "a keyframe"; }
	static void Load(KeyData &value, const Json &json, Loader &loader)
	{
		if (!json.IsObject())
			return loader.ReportTypeMismatch(json, Name());
		for (const auto &[name, item] : json.Members())
		{
			if (name == "time")
				ValueTraits<float>::Load(value.time, item, loader);
			else if (name == "ease")
				ValueTraits<Ease>::Load(value.ease, item, loader);
			else if (name == "basePose")
				ValueTraits<std::string>::Load(value.basePose, item, loader);
			else if (item.IsBool())
				value.channels[name] = Vector4(0.0f);
			else
			{
				Vector3 numbers = Zero;
				ValueTraits<Vector3>::Load(numbers, item, loader);
				value.channels[name] = Vector4(numbers, 1.0f);
			}
		}
	}
	static std::string Print(const KeyData &value) { return "a key at " + NumberToString(value.time); }
};

}
