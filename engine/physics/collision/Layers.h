#pragma once

#include <cstdint>

#include "engine/core/scene/SceneObject.h"

namespace Talvaro
{

// One bit for each layer.
using LayerMask = std::uint32_t;

constexpr LayerMask MaskOf(int layer)
{
	return LayerMask{1} << (layer & 31);
}

inline constexpr LayerMask AllLayers = ~LayerMask{0};
inline constexpr LayerMask RayLayers = AllLayers & ~MaskOf(Layers::IgnoreRays); // unless a ray names others

}
