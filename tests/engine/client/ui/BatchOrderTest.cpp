/*
 * Checks that elements share batches by material without changing what covers what: an element may
 * join an earlier batch only if it overlaps nothing painted after that batch.
 */
#include "engine/client/ui/BatchOrder.h"

#include <gtest/gtest.h>

using namespace Talvaro;

TEST(BatchOrder, KeepsThePaintingOrderWhereAreasOverlap)
{
	// Only the addresses matter, as two distinct materials.
	const char shapes = 0, glyphs = 0;
	// The covering plate overlaps the first name in batch 1, so it can't join batch 0 and opens
	// batch 2; the name on it then needs batch 3.
	const struct
	{
		const char *what;
		const char *material;
		UiRect area;
		std::size_t batch;
	} cases[] = {
		{"a plate", &shapes, {0, 0, 80, 20}, 0},
		{"its name", &glyphs, {10, 2, 60, 12}, 1},
		{"a plate beside it", &shapes, {200, 0, 80, 20}, 0},
		{"the name of that one", &glyphs, {210, 2, 60, 12}, 1},
		{"a plate that covers the first name", &shapes, {40, 10, 80, 20}, 2},
		{"a name below both", &glyphs, {40, 40, 60, 12}, 1},
		{"a name on the covering plate", &glyphs, {50, 12, 60, 12}, 3},
		{"left of and above the screen", &shapes, {-90, -50, 80, 20}, 0},
	};
	BatchOrder order;
	for (int pass = 0; pass < 2; ++pass, order.Clear())
		for (const auto &c : cases)
			EXPECT_EQ(order.Add(c.material, c.area), c.batch) << c.what << ", pass " << pass;
}
