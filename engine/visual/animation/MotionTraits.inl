// Lets described classes have members that are key poses. For sources that include Describe.h.
#pragma once

#include "engine/core/object/Describe.h"
#include "engine/visual/animation/Motion.h"

namespace Talvaro
{

template <> struct ValueTraits<KeyData> : Detail::PlainTraits<KeyData>
{
	static std::string Name() { return "a key pose"; }
	static void Load(KeyData &value, const Json &json, Loader &loader)
	{
		if (!json.IsObject())
			return loader.WrongKind(json, Name());
		for (const auto &[name, item] : json.Members())
		{
			if (name == "at")
				ValueTraits<float>::Load(value.at, item, loader);
			else if (name == "ease")
				ValueTraits<Ease>::Load(value.ease, item, loader);
			else if (name == "like")
				ValueTraits<std::string>::Load(value.like, item, loader);
			else if (item.IsFlag())
				value.moves[name] = Vector4(0.0f);
			else
			{
				Vector3 numbers = Zero;
				ValueTraits<Vector3>::Load(numbers, item, loader);
				value.moves[name] = Vector4(numbers, 1.0f);
			}
		}
	}
	static std::string Print(const KeyData &value) { return "a key at " + PlainNumber(value.at); }
};

}
