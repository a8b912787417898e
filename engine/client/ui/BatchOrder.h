#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/ui/paint/Painter.h"

namespace Talvaro
{

// Assigns areas, painted in turn, to as few batches as possible, such that drawing one batch after the other gives the
// same picture. All areas of a batch have the same material.
class BatchOrder
{
public:
	// Returns the index of the area's batch. The area is in display pixels; its material is compared by address.
	std::size_t Add(const void *material, const UiRect &area);
	void Clear();

private:
	static constexpr int GridSize = 512; // cells of 8 x 8 pixels per axis; the grid repeats beyond them

	std::vector<const void *> materials; // of the batches
	// For each cell, 1 + the index of the last batch that covers it; 0 for none.
	std::vector<std::uint16_t> coverage = std::vector<std::uint16_t>(static_cast<std::size_t>(GridSize) * GridSize);
	int coveredRows = 0;
};

}
