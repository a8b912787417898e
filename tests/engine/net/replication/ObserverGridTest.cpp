#include <random>
#include <vector>

#include <gtest/gtest.h>

#include "engine/net/replication/ObserverGrid.h"

namespace Talvaro
{
namespace
{

TEST(ObserverGrid, MatchesBruteForceSearch)
{
	std::mt19937 random(4);
	const auto randomValue = [&](float low, float high)
	{ return std::uniform_real_distribution<float>(low, high)(random); };
	for (const bool isUpright : {false, true})
		for (const float defaultRange : {0.0f, 20.0f})
		{
			SCOPED_TRACE(isUpright ? "2D" : "3D");
			ObserverGrid grid;
			grid.SetRange(defaultRange);
			const auto randomPosition = [&]
			{
				return isUpright ? Vector3(randomValue(-100, 100), randomValue(-100, 100), 0)
								 : Vector3(randomValue(-100, 100), randomValue(-5, 5), randomValue(-100, 100));
			};
			struct Placed
			{
				std::uint32_t slot;
				Vector3 position;
				float range;
			};
			std::vector<Placed> objects;
			int object = 0;
			for (int i = 0; i < 300; ++i)
			{
				const float range = i % 10 == 0 ? -1.0f : i % 10 == 1 ? 60.0f : i % 10 == 2 ? 5.0f : 0.0f;
				const Vector3 position = randomPosition();
				objects.push_back({grid.Add(&object, position, range), position, range});
			}
			for (int round = 0; round < 50; ++round)
			{
				Placed &moved = objects[random() % objects.size()];
				grid.Move(moved.slot, moved.position = randomPosition());
				const std::size_t removed = random() % objects.size();
				grid.Remove(objects[removed].slot);
				objects[removed].position = randomPosition();
				objects[removed].slot = grid.Add(&object, objects[removed].position, objects[removed].range);

				AreaOfInterest area;
				for (int i = 0; i < round % 3; ++i)
					area.owned.push_back(objects[random() % objects.size()].slot);
				std::vector<std::uint32_t> inside, edge, expected;
				grid.Query(area, inside, edge);
				for (const Placed &placed : objects)
				{
					const float range = placed.range == 0.0f ? defaultRange : placed.range;
					bool isSeen = range <= 0.0f;
					for (const std::uint32_t own : area.owned)
						for (const Placed &from : objects)
							if (from.slot == own)
								isSeen |= own == placed.slot || Distance(from.position, placed.position) <= range;
					if (isSeen)
						expected.push_back(placed.slot);
					EXPECT_EQ(grid.IsInRange(area, placed.slot), isSeen);
				}
				std::sort(expected.begin(), expected.end());
				ASSERT_EQ(inside, expected);
			}
		}
}

}
}
