#include "engine/client/ui/BatchOrder.h"

#include <algorithm>
#include <cmath>

namespace Talvaro
{

std::size_t BatchOrder::Add(const void *material, const UiRect &area)
{
	const int fromX = static_cast<int>(std::floor(area.x)) >> 3,
			  toX = static_cast<int>(std::ceil(area.Right()) - 1.0f) >> 3;
	const int fromY = static_cast<int>(std::floor(area.y)) >> 3,
			  toY = static_cast<int>(std::ceil(area.Bottom()) - 1.0f) >> 3;
	const auto visit = [&](const auto &visitor)
	{
		for (int y = fromY; y <= std::min(toY, fromY + GridSize - 1); ++y)
			for (int x = fromX; x <= std::min(toX, fromX + GridSize - 1); ++x)
				visitor(coverage[static_cast<std::size_t>((y & (GridSize - 1)) * GridSize + (x & (GridSize - 1)))]);
	};
	// The first batch with this material that is not drawn before anything the area overlaps.
	std::size_t highest = 0;
	visit([&](std::uint16_t batch) { highest = std::max<std::size_t>(highest, batch); });
	const auto chosen = std::find(materials.begin() + static_cast<std::ptrdiff_t>(highest > 0 ? highest - 1 : 0),
								  materials.end(), material);
	const auto index = static_cast<std::size_t>(chosen - materials.begin());
	if (chosen == materials.end())
		materials.push_back(material);
	visit([&](std::uint16_t &batch) { batch = static_cast<std::uint16_t>(index + 1); });
	coveredRows = fromY < 0 || toY >= GridSize ? GridSize : std::max(coveredRows, toY + 1);
	return index;
}

void BatchOrder::Clear()
{
	materials.clear();
	std::fill_n(coverage.begin(), static_cast<std::size_t>(coveredRows) * GridSize, std::uint16_t{0});
	coveredRows = 0;
}

}
