#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <utility>
#include <vector>

#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

// Sequence numbers, acks and loss detection for unreliable state such as positions, where only the latest value
// matters. The receiver acks with a bitfield; after a loss, the sender resends the values that are still current. Each
// end of a connection has one for the connection's lifetime, so sequence numbers never restart.
class StateStream
{
public:
	using SendCallback = std::function<void(const NetWriter &packet)>;
	// An object id and a bit mask of its fields.
	struct FieldSet
	{
		std::uint32_t object;
		std::uint64_t fields;
	};
	// Reports a lost packet. It carried state that was sent at `sentTime`, plus the `resent` fields.
	using LossCallback = std::function<void(double sentTime, std::span<const FieldSet> resent)>;

	// Packets are built in `buffer`, which may be shared with other streams between Flush and the next Add.
	StateStream(NetWriter &buffer, SendCallback callback) : packet(buffer), send(std::move(callback)) {}

	// --- sending: Add or Resend the frame's blocks, then Flush

	void Add(std::span<const std::uint8_t> bytes, double now)
	{
		if (size + bytes.size() > maxPacketSize && size > 0)
			Flush(now);
		if (size == 0)
		{
			packet.Clear();
			packet.Value(static_cast<std::uint16_t>(next));
		}
		packet.Append(bytes);
		size = packet.Size();
	}
	void Resend(const FieldSet &fieldSet, std::span<const std::uint8_t> bytes, double now)
	{
		Add(bytes, now);
		resent.push_back({next, fieldSet});
	}
	void Flush(double now);
	// Prefetches the window entries that the next packet touches.
	void Prefetch() const
	{
		__builtin_prefetch(&sentTimes[next % windowSize]);
		__builtin_prefetch(&sentTimes[oldest % windowSize]);
	}
	std::uint32_t NextSequence() const { return next; }

	void HandleAck(NetReader &ack, double now, const LossCallback &onLoss);
	void CheckTimeouts(double now, const LossCallback &onLoss);

	// --- receiving

	// Reads and unwraps a packet's sequence number. Returns 0 for a duplicate or a packet older than the ack window.
	std::uint32_t ReadSequence(NetReader &packet);
	// Marks the packet as applied, for the next ack.
	void Acknowledge(std::uint32_t sequence);
	// Returns false if nothing arrived since the last ack, or if the ack interval has not elapsed.
	bool WriteAck(NetWriter &ack, double now);
	// Expands a 16-bit sequence number to the 32-bit one nearest to the newest received.
	std::uint32_t Unwrap(std::uint16_t sequence) const;

private:
	static constexpr std::size_t maxPacketSize = 1150;
	static constexpr std::uint32_t windowSize = 192; // the maximum number of packets in flight
	static constexpr std::uint32_t ackBitCount = 64;
	static constexpr double ackInterval = 0.2;
	static constexpr double notInFlight = -1.0; // acked, or reported as lost

	struct ResendRecord
	{
		std::uint32_t sequence; // of the packet that carried it
		FieldSet fieldSet;
	};

	void ReportLoss(std::uint32_t sequence, const LossCallback &onLoss);
	void PruneResends();

	NetWriter &packet;
	std::size_t size = 0; // of the packet being built
	SendCallback send;
	std::vector<double> sentTimes = std::vector<double>(windowSize, notInFlight);
	std::vector<ResendRecord> resent; // usually empty
	std::uint32_t next = 1, oldest = 1;
	double roundTripTime = 0.3; // seconds, exponentially smoothed

	std::uint32_t newest = 0;       // the highest sequence number received
	std::uint64_t ackBits = 0;      // bit i: packet `newest - i` was applied
	std::uint64_t receivedBits = 0; // bit i: packet `newest - i` arrived
	bool isAckPending = false;
	double lastAckTime = -1.0;
};

}
