/*
 * Tracks sent packets until they are acked or lost, and records which packets arrived. The sending
 * side keeps send times in a ring indexed by sequence number, valid from oldest up to next;
 * HandleAck and CheckTimeouts take packets out of it and report losses. The receiving side calls
 * ReadSequence, then Acknowledge once the content is applied, and WriteAck from time to time. A
 * packet that arrived but was not acknowledged therefore counts as lost for the sender.
 */
#include "engine/net/replication/StateStream.h"

#include <algorithm>
#include <utility>

namespace Talvaro
{

void StateStream::Flush(double now)
{
	if (size == 0)
		return;
	size = 0;
	// Stored before sending, while next is still this packet's number.
	sentTimes[next % windowSize] = now;
	send(packet);
	++next;
	// Without acks the window fills up, and the oldest packet is no longer tracked.
	if (next - oldest >= windowSize)
		++oldest;
}

void StateStream::ReportLoss(std::uint32_t sequence, const LossCallback &onLoss)
{
	// Clearing the time first ensures that a packet is reported only once. The field sets are
	// copied, so the callback can call Resend without disturbing this loop.
	const double sentTime = std::exchange(sentTimes[sequence % windowSize], notInFlight);
	std::vector<FieldSet> fieldSets;
	for (const ResendRecord &entry : resent)
		if (entry.sequence == sequence)
			fieldSets.push_back(entry.fieldSet);
	onLoss(sentTime, fieldSets);
}

void StateStream::HandleAck(NetReader &ack, double now, const LossCallback &onLoss)
{
	const auto sequence = ack.Read<std::uint16_t>();
	const auto ackedBits = ack.Read<std::uint64_t>();
	if (ack.HasFailed())
		return;
	// Expands the 16-bit sequence number to the latest matching packet that was sent.
	const std::uint32_t latest = next - 1 - static_cast<std::uint16_t>(static_cast<std::uint16_t>(next - 1) - sequence);
	// An ack for a number not yet sent wraps around to a huge value and is dropped here, as are
	// acks from before the window.
	if (latest >= next || latest < oldest)
		return;
	// Only a newest packet that is still in flight is measured, so a repeated ack does not count
	// twice. A sample of 0.5 moves 0.3 to 0.34.
	if (const double sentTime = sentTimes[latest % windowSize]; sentTime != notInFlight && ackedBits & 1)
		roundTripTime += (std::clamp(now - sentTime, 0.0, 5.0) - roundTripTime) * 0.2;
	for (std::uint32_t i = oldest; i <= latest; ++i)
	{
		double &sentTime = sentTimes[i % windowSize];
		if (sentTime == notInFlight)
			continue;
		const std::uint32_t age = latest - i;
		// The age test also prevents a shift by 64 or more, which is undefined. If packet 10 is
		// the latest, a missing 7 is lost, but a missing 8 may just be late.
		if (age < ackBitCount && ackedBits >> age & 1)
			sentTime = notInFlight;
		else if (age >= 3) // three later packets were acked, as in TCP's fast retransmit
			ReportLoss(i, onLoss);
	}
	while (oldest < next && sentTimes[oldest % windowSize] == notInFlight)
		++oldest;
	PruneResends();
}

void StateStream::CheckTimeouts(double now, const LossCallback &onLoss)
{
	// Leaves time for an ack that the receiver holds back: 0.85 seconds at the initial round trip
	// of 0.3.
	const double timeout = 1.5 * roundTripTime + 2.0 * ackInterval;
	for (; oldest < next; ++oldest)
	{
		const double sentTime = sentTimes[oldest % windowSize];
		// A window that overflows would forget its oldest packets without a resend.
		const bool isCrowded = next - oldest > windowSize * 3 / 4;
		if (sentTime != notInFlight && now - sentTime < timeout && !isCrowded)
			break;
		if (sentTime != notInFlight)
			ReportLoss(oldest, onLoss);
	}
	PruneResends();
}

// Drops the resend records of packets that are no longer in flight.
void StateStream::PruneResends()
{
	if (!resent.empty())
		std::erase_if(resent, [&](const ResendRecord &entry) { return entry.sequence < oldest; });
}

std::uint32_t StateStream::Unwrap(std::uint16_t sequence) const
{
	// The signed 16-bit difference handles wrapping: after 65535, a received 2 is 3 steps ahead
	// and becomes 65538.
	const auto step = static_cast<std::int16_t>(sequence - static_cast<std::uint16_t>(newest));
	return static_cast<std::uint32_t>(std::max<std::int64_t>(std::int64_t{newest} + step, 0));
}

std::uint32_t StateStream::ReadSequence(NetReader &reader)
{
	const std::uint32_t sequence = Unwrap(reader.Read<std::uint16_t>());
	if (reader.HasFailed() || sequence == 0)
		return 0;
	if (sequence > newest)
	{
		const std::uint32_t step = sequence - newest;
		// Both masks shift along, so that bit i still stands for newest - i.
		ackBits = step < ackBitCount ? ackBits << step : 0;
		receivedBits = step < ackBitCount ? receivedBits << step : 0;
		newest = sequence;
	}
	const std::uint32_t age = newest - sequence;
	// Set for duplicates too, since the earlier ack may have been lost.
	isAckPending = true;
	if (age >= ackBitCount || receivedBits >> age & 1)
		return 0;
	receivedBits |= std::uint64_t{1} << age;
	return sequence;
}

void StateStream::Acknowledge(std::uint32_t sequence)
{
	if (const std::uint32_t age = newest - sequence; age < ackBitCount)
		ackBits |= std::uint64_t{1} << age;
}

bool StateStream::WriteAck(NetWriter &ack, double now)
{
	if (!isAckPending || now - lastAckTime < ackInterval)
		return false;
	isAckPending = false;
	lastAckTime = now;
	ack.Value(static_cast<std::uint16_t>(newest));
	ack.Value(ackBits);
	return true;
}

}
