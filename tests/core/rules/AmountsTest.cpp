/*
 * Checks the small calculators behind level-based amounts and random picks. The first two are
 * plain arithmetic; the randomizer draws from the app's random source, so its test needs a
 * TestPeer and queues the value before each pick.
 */
#include <gtest/gtest.h>

#include "core/util/GraphCalculator.h"
#include "core/util/Incremental.h"
#include "core/util/WeightedRandomizer.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

TEST(Incremental, TruncatesTheIncreaseBeforeAddingIt)
{
	const struct
	{
		float increase;
		short level;
		int amount;
	} cases[] = {{1.5f, 0, 9},  {1.5f, 1, 10}, {1.5f, 2, 11}, {1.5f, 3, 13},
				 {1.5f, 4, 14}, {-1.5f, 2, 9}, {-1.5f, 3, 7}};
	// The amount is 10 plus the truncated increase * (level - 1). For -1.5 at level 2 that is 10 -
	// 1 = 9, whereas truncating the sum 8.5 would give 8.
	for (const auto &c : cases)
	{
		EXPECT_EQ((IncrementalInt{10, c.increase}.GetAmount(c.level)), c.amount) << c.increase << " at " << c.level;
		EXPECT_EQ((IncrementalShort{10, c.increase}.GetAmount(c.level)), c.amount) << c.increase << " at " << c.level;
	}
	// A short wraps around past its maximum instead of being clamped.
	EXPECT_EQ((IncrementalShort{32767, 1.0f}.GetAmount(2)), -32768);
	EXPECT_FLOAT_EQ((IncrementalFloat{1.0f, 0.25f}.GetAmount(3)), 1.5f);
	EXPECT_EQ((IncrementalMinMaxFloat{{10, 20}, {2, 2}}.GetAmount(3)), (MinMaxFloat{14, 24}));
}

TEST(GraphCalculator, InterpolatesFromFirstToMaxLevel)
{
	Int32GraphCalculator curve;
	curve.minValue = 100;
	curve.maxValue = 1000;
	curve.growth = 1.0f;
	const struct
	{
		short level, maxLevel;
		int value;
	} cases[] = {{0, 10, 100}, {1, 10, 100}, {5, 10, 500}, {10, 10, 1000}, {11, 10, 1100}, {2, 1, 1000}, {3, 0, 1000}};
	// Level 5 of 10 gives 100 + 900 * 4 / 9 = 500. Levels below 1 stay at the minimum, but those
	// above the maximum extrapolate. A maximum level of 1 or 0 returns maxValue.
	for (const auto &c : cases)
		EXPECT_EQ(curve.Calculate(c.level, c.maxLevel), c.value) << c.level << " of " << c.maxLevel;
	EXPECT_EQ((curve * 0.5f).Calculate(10, 10), 500);

	SingleGraphCalculator steep;
	steep.maxValue = 8.0f;
	steep.growth = 2.0f;
	EXPECT_FLOAT_EQ(steep.Calculate(3, 5), 2.0f);
}

TEST(WeightedRandomizer, PicksByWeight)
{
	TestPeer peer;
	const auto pick = [&](int noResultWeight, float fraction)
	{
		auto weights = WeightedRandomizer<std::string>::From({{"B", 3}, {"A", 1}});
		weights.noResultWeight = noResultWeight;
		peer.App().random.QueueValues({fraction});
		return weights.TakeOne();
	};
	const struct
	{
		int noResultWeight;
		float fraction; // of all weights
		std::string result;
	} cases[] = {
		{0, 0.0f, "A"},    {0, 0.3f, "B"},
		{0, 0.99f, "B"},   {2, 4.5f / 6, "B"}, // the first no-result roll still picks the heaviest
		{2, 5.5f / 6, ""},
	};
	// The lighter A comes first although it is listed second: 0.3 of the total 4 is 1.2, past A's
	// weight 1, so B is taken.
	for (const auto &c : cases)
		EXPECT_EQ(pick(c.noResultWeight, c.fraction), c.result) << c.fraction;
	EXPECT_EQ(WeightedRandomizer<std::string>().TakeOne(), "");
	EXPECT_EQ(WeightedRandomizer<std::string>::From({{"A", 0}}).TakeOne(), "");
}
