// Content loading for PaddedVector and Paint fields. Include from sources that use Describe.h.
#pragma once

#include "engine/core/object/Describe.h"
#include "engine/visual/shapes/Shape.h"

namespace Talvaro
{

template <> struct ValueTraits<PaddedVector> : Detail::PlainTraits<PaddedVector>
{
	static std::string Name() { return "a number or a list of up to four"; }
	static void Load(PaddedVector &value, const Json &json, Loader &loader)
	{
		value = PaddedVector();
		if (json.IsNumber())
			for (int i = 0; i < 3; ++i)
				value.numbers[i] = static_cast<float>(json.AsNumber());
		else if (!json.IsArray() || json.Items().size() > 4 || !std::ranges::all_of(json.Items(), &Json::IsNumber))
			loader.ReportTypeMismatch(json, Name());
		else
			for (std::size_t i = 0; i < json.Items().size(); ++i)
				value.numbers[static_cast<int>(i)] = static_cast<float>(json.Items()[i].AsNumber());
	}
	static std::string Print(const PaddedVector &value) { return ValueTraits<Vector4>::Print(value.numbers); }
};

template <> struct ValueTraits<Paint> : Detail::PlainTraits<Paint>
{
	static std::string Name() { return "a list of colours or the name of a dye"; }
	static void Load(Paint &value, const Json &json, Loader &loader)
	{
		if (json.IsString())
			ValueTraits<Dye>::Load(value.dye, json, loader);
		else
			ValueTraits<std::vector<Color>>::Load(value.colors, json, loader);
	}
	static std::string Print(const Paint &value)
	{
		return value.colors.empty() ? std::string(NameOf(value.dye))
									: ValueTraits<std::vector<Color>>::Print(value.colors);
	}
};

}
