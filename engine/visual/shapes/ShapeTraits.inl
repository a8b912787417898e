// Lets described classes have members of these kinds. For sources that include Describe.h.
#pragma once

#include "engine/core/object/Describe.h"
#include "engine/visual/shapes/Shape.h"

namespace Talvaro
{

template <> struct ValueTraits<Numbers> : Detail::PlainTraits<Numbers>
{
	static std::string Name() { return "a number or a list of up to four"; }
	static void Load(Numbers &value, const Json &json, Loader &loader)
	{
		value = Numbers();
		if (json.IsNumber())
			for (int i = 0; i < 3; ++i)
				value.numbers[i] = static_cast<float>(json.Number());
		else if (!json.IsList() || json.Items().size() > 4 || !std::ranges::all_of(json.Items(), &Json::IsNumber))
			loader.WrongKind(json, Name());
		else
			for (std::size_t i = 0; i < json.Items().size(); ++i)
				value.numbers[static_cast<int>(i)] = static_cast<float>(json.Items()[i].Number());
	}
	static std::string Print(const Numbers &value) { return ValueTraits<Vector4>::Print(value.numbers); }
};

template <> struct ValueTraits<Paint> : Detail::PlainTraits<Paint>
{
	static std::string Name() { return "a list of colours or the name of a dye"; }
	static void Load(Paint &value, const Json &json, Loader &loader)
	{
		if (json.IsText())
			ValueTraits<Dye>::Load(value.dye, json, loader);
		else
			ValueTraits<std::vector<Color>>::Load(value.colours, json, loader);
	}
	static std::string Print(const Paint &value)
	{
		return value.colours.empty() ? std::string(NameOf(value.dye))
									 : ValueTraits<std::vector<Color>>::Print(value.colours);
	}
};

}
