#include "engine/net/replication/StateStream.h"

#include <algorithm>
#include <utility>

namespace Talvaro
{

void StateStream::Finish(double now)
{
	if (size == 0)
		return;
	size = 0;
	Flight &flown = flight[next % window];
	flown.sent = now;
	flown.isOpen = true;
	send(packet);
	++next;
	// A sender that gets no receipts for so long forgets the eldest.
	if (next - oldest >= window)
		++oldest;
}

void StateStream::Report(std::uint32_t number, const Lost &lost)
{
	flight[number % window].isOpen = false;
	std::vector<Part> parts;
	for (const Repeated &entry : repeated)
		if (entry.number == number)
			parts.push_back(entry.part);
	lost(flight[number % window].sent, parts);
}

void StateStream::TakeReceipt(NetReader &receipt, double now, const Lost &lost)
{
	const auto number = receipt.Read<std::uint16_t>();
	const auto accepted = receipt.Read<std::uint64_t>();
	if (receipt.HasFailed())
		return;
	// The latest packet with these 16 bits that was sent.
	const std::uint32_t latest = next - 1 - static_cast<std::uint16_t>(static_cast<std::uint16_t>(next - 1) - number);
	if (latest >= next || latest < oldest)
		return;
	if (Flight &flown = flight[latest % window]; flown.isOpen && accepted & 1)
		roundTrip += (std::clamp(now - flown.sent, 0.0, 5.0) - roundTrip) * 0.2;
	for (std::uint32_t i = oldest; i <= latest; ++i)
	{
		Flight &flown = flight[i % window];
		if (!flown.isOpen)
			continue;
		const std::uint32_t before = latest - i;
		if (before < receiptSize && accepted >> before & 1)
			flown.isOpen = false;
		else if (before >= 3) // nothing overtakes that many on a healthy way
			Report(i, lost);
	}
	while (oldest < next && !flight[oldest % window].isOpen)
		++oldest;
	Forget();
}

void StateStream::CheckTimes(double now, const Lost &lost)
{
	const double patience = 1.5 * roundTrip + 2.0 * receiptInterval;
	for (; oldest < next; ++oldest)
	{
		const Flight &flown = flight[oldest % window];
		if (flown.isOpen && now - flown.sent < patience)
			break;
		if (flown.isOpen)
			Report(oldest, lost);
	}
	Forget();
}

// Repetitions in packets that nobody waits for any more.
void StateStream::Forget()
{
	if (!repeated.empty())
		std::erase_if(repeated, [&](const Repeated &entry) { return entry.number < oldest; });
}

std::uint32_t StateStream::Unwrap(std::uint16_t number) const
{
	const auto step = static_cast<std::int16_t>(number - static_cast<std::uint16_t>(newest));
	return static_cast<std::uint32_t>(std::max<std::int64_t>(std::int64_t{newest} + step, 0));
}

std::uint32_t StateStream::Open(NetReader &reader)
{
	const std::uint32_t number = Unwrap(reader.Read<std::uint16_t>());
	if (reader.HasFailed() || number == 0)
		return 0;
	if (number > newest)
	{
		const std::uint32_t step = number - newest;
		received = step < receiptSize ? received << step : 0;
		seen = step < receiptSize ? seen << step : 0;
		newest = number;
	}
	const std::uint32_t before = newest - number;
	hasNews = true;
	if (before >= receiptSize || seen >> before & 1)
		return 0;
	seen |= std::uint64_t{1} << before;
	return number;
}

void StateStream::Accept(std::uint32_t number)
{
	if (const std::uint32_t before = newest - number; before < receiptSize)
		received |= std::uint64_t{1} << before;
}

bool StateStream::WriteReceipt(NetWriter &receipt, double now)
{
	if (!hasNews || now - lastReceipt < receiptInterval)
		return false;
	hasNews = false;
	lastReceipt = now;
	receipt.Value(static_cast<std::uint16_t>(newest));
	receipt.Value(received);
	return true;
}

}
