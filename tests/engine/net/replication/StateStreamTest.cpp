#include <random>
#include <set>
#include <vector>

#include <gtest/gtest.h>

#include "engine/net/replication/StateStream.h"

namespace Talvaro
{
namespace
{

// Sequence numbers have 16 bits, but connections last for days.
TEST(StateStream, DetectsLossAcrossSequenceWraparound)
{
	NetWriter buffer;
	std::vector<std::uint8_t> inFlight;
	StateStream sender(buffer, [&](const NetWriter &packet) { inFlight = packet.Bytes(); });
	StateStream receiver(buffer, [](const NetWriter &) {});
	std::mt19937 random(3);
	std::set<double> dropped, reported;
	const auto lost = [&](double sentTime, std::span<const StateStream::FieldSet>) { reported.insert(sentTime); };
	const std::uint8_t content[] = {1, 2, 3};
	for (std::uint32_t i = 1; i <= 200'000; ++i)
	{
		const double now = i * 0.05;
		sender.Add(content, now);
		sender.Flush(now);
		NetReader packet(inFlight);
		if (random() % 20 == 0 && i < 199'900)
			dropped.insert(now);
		else
		{
			const std::uint32_t sequence = receiver.ReadSequence(packet);
			ASSERT_EQ(sequence, i);
			receiver.Acknowledge(sequence);
		}
		NetWriter ack;
		if (receiver.WriteAck(ack, now))
		{
			NetReader reader(ack.Bytes());
			sender.HandleAck(reader, now, lost);
		}
		sender.CheckTimeouts(now, lost);
	}
	EXPECT_EQ(reported, dropped);
}

}
}
