#pragma once

#include <cstdint>

namespace Talvaro
{

template <class T> class ClassInfo;

// A physics layer. In content: the layer index.
struct PhysicsLayer
{
	int layerIndex = 0;

	static void Describe(ClassInfo<PhysicsLayer> &c);

	int LayerIndex() const { return layerIndex; }
	std::uint32_t Mask() const { return std::uint32_t{1} << (layerIndex & 31); }
	// Ignores indices outside 1 to 31.
	void Set(int index)
	{
		if (index > 0 && index < 32)
			layerIndex = index;
	}
	operator int() const { return layerIndex; }
};

}
