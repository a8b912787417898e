#pragma once

#include <cstdint>

namespace Talvaro
{

template <class T> class ClassInfo;

// Names a physics layer. In content: its number.
struct PhysicsLayer
{
	int layerIndex = 0;

	static void Describe(ClassInfo<PhysicsLayer> &c);

	int LayerIndex() const { return layerIndex; }
	std::uint32_t Mask() const { return std::uint32_t{1} << (layerIndex & 31); }
	// Takes layers 1 to 31 only.
	void Set(int index)
	{
		if (index > 0 && index < 32)
			layerIndex = index;
	}
	operator int() const { return layerIndex; }
};

}
