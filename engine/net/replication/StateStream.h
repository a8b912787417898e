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

// Values that are overtaken by their successors, such as positions, travel in numbered packets that may get lost. The
// receiver tells which ones came; from what got lost, the sender repeats the values that are still the newest.
// One for each direction of a connection; it lasts as long as the connection, so that numbers never start again.
class StateStream
{
public:
	using Send = std::function<void(const NetWriter &packet)>;
	// Some of an object's fields, one bit each.
	struct Part
	{
		std::uint32_t object;
		std::uint64_t fields;
	};
	// A packet got lost. It held all that its sender sent at this time, and these repetitions.
	using Lost = std::function<void(double sent, std::span<const Part> repeated)>;

	// Packets are put together in `buffer`, which other streams may use in between.
	StateStream(NetWriter &buffer, Send value) : packet(buffer), send(std::move(value)) {}

	// --- sending side: first what there is to send at this time, then Finish.

	void Add(std::span<const std::uint8_t> bytes, double now)
	{
		if (size + bytes.size() > packetSize && size > 0)
			Finish(now);
		if (size == 0)
		{
			packet.Clear();
			packet.Value(static_cast<std::uint16_t>(next));
		}
		packet.Append(bytes);
		size = packet.Size();
	}
	void Repeat(const Part &part, std::span<const std::uint8_t> bytes, double now)
	{
		Add(bytes, now);
		repeated.push_back({next, part});
	}
	void Finish(double now);
	// Asks the memory for what the next packet needs.
	void Fetch() const
	{
		__builtin_prefetch(&flight[next % window]);
		__builtin_prefetch(&flight[oldest % window]);
	}
	// The number that the next packet will have.
	std::uint32_t Next() const { return next; }

	void TakeReceipt(NetReader &receipt, double now, const Lost &lost);
	void CheckTimes(double now, const Lost &lost);

	// --- receiving side

	// A packet's number, counted on from its 16 bits. 0 for one that came before, or is too old to be told apart.
	std::uint32_t Open(NetReader &packet);
	// Tells the sender that it came and was of use.
	void Accept(std::uint32_t number);
	// The receipt, when there is something new to tell.
	bool WriteReceipt(NetWriter &receipt, double now);
	// A packet number from another message, in full.
	std::uint32_t Unwrap(std::uint16_t number) const;

private:
	static constexpr std::size_t packetSize = 1150;
	static constexpr std::uint32_t window = 256; // packets that may be on their way
	static constexpr std::uint32_t receiptSize = 64;
	static constexpr double receiptInterval = 0.2;

	struct Flight
	{
		double sent = 0.0;
		bool isOpen = false; // sent, and nothing heard of it
	};
	struct Repeated
	{
		std::uint32_t number; // of the packet
		Part part;
	};

	void Report(std::uint32_t number, const Lost &lost);
	void Forget();

	NetWriter &packet;
	std::size_t size = 0; // of the one that is being put together
	Send send;
	std::vector<Flight> flight = std::vector<Flight>(window);
	std::vector<Repeated> repeated; // seldom any
	std::uint32_t next = 1, oldest = 1;
	double roundTrip = 0.3;

	std::uint32_t newest = 0;   // received
	std::uint64_t received = 0; // bit i: the packet i before the newest was accepted
	std::uint64_t seen = 0;     // the same for all that came
	bool hasNews = false;
	double lastReceipt = -1.0;
};

}
