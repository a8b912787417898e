// Content loading for MaterialPtr fields. Include from sources that use Describe.h.
#pragma once

#include "engine/core/object/Describe.h"
#include "engine/visual/scene/SurfaceMaterial.h"

namespace Talvaro
{

template <> struct ValueTraits<MaterialPtr> : Detail::PlainTraits<MaterialPtr>
{
	static std::string Name() { return ValueTraits<SurfaceMaterial *>::Name(); }
	static void Load(MaterialPtr &value, const Json &json, Loader &loader)
	{
		SurfaceMaterial *found = nullptr;
		if (!json.IsNull())
			ValueTraits<SurfaceMaterial *>::Load(found, json, loader);
		value = found;
	}
	static std::string Print(const MaterialPtr &value) { return Detail::PrintObject(value); }
};

}
