#include <random>
#include <set>
#include <vector>

#include <gtest/gtest.h>

#include "engine/net/replication/ObserverGrid.h"
#include "engine/net/replication/StateStream.h"

namespace Talvaro
{
namespace
{

// Packet numbers have 16 bits, connections last for days.
TEST(StateStream, KnowsWhatGotLostAfterManyPackets)
{
	NetWriter buffer;
	std::vector<std::uint8_t> onItsWay;
	StateStream sender(buffer, [&](const NetWriter &packet) { onItsWay = packet.Bytes(); });
	StateStream receiver(buffer, [](const NetWriter &) {});
	std::mt19937 random(3);
	std::set<double> dropped, reported;
	const auto lost = [&](double sent, std::span<const StateStream::Part>) { reported.insert(sent); };
	const std::uint8_t content[] = {1, 2, 3};
	for (std::uint32_t i = 1; i <= 200'000; ++i)
	{
		const double now = i * 0.05;
		sender.Add(content, now);
		sender.Finish(now);
		NetReader packet(onItsWay);
		if (random() % 20 == 0 && i < 199'900)
			dropped.insert(now);
		else
		{
			const std::uint32_t number = receiver.Open(packet);
			ASSERT_EQ(number, i);
			receiver.Accept(number);
		}
		NetWriter receipt;
		if (receiver.WriteReceipt(receipt, now))
		{
			NetReader reader(receipt.Bytes());
			sender.TakeReceipt(reader, now, lost);
		}
		sender.CheckTimes(now, lost);
	}
	EXPECT_EQ(reported, dropped);
}

TEST(ObserverGrid, FindsWhatADirectSearchFinds)
{
	std::mt19937 random(4);
	const auto draw = [&](float low, float high) { return std::uniform_real_distribution<float>(low, high)(random); };
	for (const bool isUpright : {false, true})
		for (const float usual : {0.0f, 20.0f})
		{
			SCOPED_TRACE(isUpright ? "2D" : "3D");
			ObserverGrid grid;
			grid.SetRange(usual);
			const auto place = [&]
			{
				return isUpright ? Vector3(draw(-100, 100), draw(-100, 100), 0)
								 : Vector3(draw(-100, 100), draw(-5, 5), draw(-100, 100));
			};
			struct Thing
			{
				std::uint32_t slot;
				Vector3 position;
				float range;
			};
			std::vector<Thing> things;
			int object = 0;
			for (int i = 0; i < 300; ++i)
			{
				const float range = i % 10 == 0 ? -1.0f : i % 10 == 1 ? 60.0f : i % 10 == 2 ? 5.0f : 0.0f;
				const Vector3 position = place();
				things.push_back({grid.Add(&object, position, range), position, range});
			}
			for (int round = 0; round < 50; ++round)
			{
				Thing &moved = things[random() % things.size()];
				grid.Move(moved.slot, moved.position = place());
				const std::size_t gone = random() % things.size();
				grid.Remove(things[gone].slot);
				things[gone].position = place();
				things[gone].slot = grid.Add(&object, things[gone].position, things[gone].range);

				GridViewer viewer;
				for (int i = 0; i < round % 3; ++i)
					viewer.owned.push_back(things[random() % things.size()].slot);
				std::vector<std::uint32_t> inside, edge, expected;
				grid.Look(viewer, inside, edge);
				for (const Thing &thing : things)
				{
					const float range = thing.range == 0.0f ? usual : thing.range;
					bool isSeen = range <= 0.0f;
					for (const std::uint32_t own : viewer.owned)
						for (const Thing &from : things)
							if (from.slot == own)
								isSeen |= own == thing.slot || Distance(from.position, thing.position) <= range;
					if (isSeen)
						expected.push_back(thing.slot);
					EXPECT_EQ(grid.IsInSight(viewer, thing.slot), isSeen);
				}
				std::sort(expected.begin(), expected.end());
				ASSERT_EQ(inside, expected);
			}
		}
}

}
}
