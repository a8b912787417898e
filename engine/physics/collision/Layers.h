#pragma once

#include <cstdint>

#include "engine/core/scene/SceneObject.h"

namespace Talvaro
{

// A set of collision layers, one bit each.
using LayerMask = std::uint32_t;

constexpr LayerMask MaskOf(int layer)
{
	return LayerMask{1} << (layer & 31);
}

inline constexpr LayerMask AllLayers = ~LayerMask{0};
inline constexpr LayerMask DefaultRaycastLayers =
	AllLayers & ~MaskOf(Layers::IgnoreRaycasts); // also the default of sweeps

}
