#include "engine/net/transport/LocalTransport.h"

#include <algorithm>
#include <array>
#include <deque>
#include <utility>
#include <vector>

#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

using Bytes = std::vector<std::uint8_t>;

// A duplex in-memory connection. Each side reads its own queue and writes to the other's.
struct Pipe
{
	std::deque<Bytes> inbox[2];
	bool isClosed[2] = {}; // indexed by the side that closed
};

}

class LocalTransport final : public Transport
{
public:
	LocalTransport(std::shared_ptr<LocalNetwork> value, std::string ownAddress)
		: network(std::move(value)), address(std::move(ownAddress))
	{
	}
	~LocalTransport() override { Stop(); }

	bool Listen(int requestedPort, int maxLinks) override
	{
		Stop();
		port = requestedPort != 0 ? requestedPort : network->nextPort++;
		linkLimit = maxLinks;
		if (network->listeners.emplace(port, this).second)
			return true;
		LogError("[LocalTransport] Port {} is in use: not listening", port);
		port = 0;
		return false;
	}

	void Connect(const std::string &, int requestedPort) override
	{
		Stop();
		const auto found = network->listeners.find(requestedPort);
		if (found == network->listeners.end() || found->second->CountOpen() >= found->second->linkLimit)
		{
			events.push_back({.kind = Event::Kind::Disconnected, .reason = DisconnectReason::ConnectionFailed});
			return;
		}
		auto pipe = std::make_shared<Pipe>();
		found->second->Open(pipe, 0, address);
		Open(pipe, 1, found->second->address);
	}

	int Port() const override { return port; }

	void Send(LinkId link, Channel, std::span<const std::uint8_t> packet) override
	{
		if (link < links.size() && links[link].pipe)
			links[link].pipe->inbox[1 - links[link].side].emplace_back(packet.begin(), packet.end());
	}

	bool Poll(Event &event) override
	{
		if (!events.empty())
		{
			event = events.front();
			events.pop_front();
			return true;
		}
		for (std::size_t tried = 0; tried < links.size(); ++tried, ++next)
		{
			const auto link = static_cast<LinkId>(next % links.size());
			Link &from = links[link];
			if (!from.pipe)
				continue;
			if (auto &inbox = from.pipe->inbox[from.side]; !inbox.empty())
			{
				current = std::move(inbox.front());
				inbox.pop_front();
				event = {.kind = Event::Kind::Data, .link = link, .data = current};
				return true;
			}
			if (from.pipe->isClosed[1 - from.side])
			{
				from.pipe = nullptr;
				event = {.kind = Event::Kind::Disconnected, .link = link};
				event.reason = DisconnectReason::RemoteConnectionClose;
				return true;
			}
		}
		return false;
	}

	void Disconnect(LinkId link) override
	{
		if (link < links.size() && links[link].pipe)
		{
			links[link].pipe->isClosed[links[link].side] = true;
			links[link].pipe = nullptr;
		}
	}

	void Stop() override
	{
		for (LinkId link = 0; link < links.size(); ++link)
			Disconnect(link);
		links.clear();
		events.clear();
		if (port != 0)
			network->listeners.erase(std::exchange(port, 0));
	}

private:
	struct Link
	{
		std::shared_ptr<Pipe> pipe; // null if the link is free
		int side = 0;
	};

	int CountOpen() const
	{
		return static_cast<int>(
			std::count_if(links.begin(), links.end(), [](const Link &l) { return l.pipe != nullptr; }));
	}

	void Open(std::shared_ptr<Pipe> pipe, int side, const std::string &remoteAddress)
	{
		auto slot = std::find_if(links.begin(), links.end(), [](const Link &l) { return !l.pipe; });
		if (slot == links.end())
			slot = links.insert(links.end(), Link{});
		*slot = {std::move(pipe), side};
		events.push_back({.kind = Event::Kind::Connected, .link = static_cast<LinkId>(slot - links.begin())});
		events.back().address = remoteAddress;
	}

	std::shared_ptr<LocalNetwork> network;
	std::string address;
	std::vector<Link> links;
	std::deque<Event> events;
	Bytes current;
	std::size_t next = 0;
	int port = 0, linkLimit = 0;
};

std::unique_ptr<Transport> LocalNetwork::MakeTransport(std::string address)
{
	return std::make_unique<LocalTransport>(shared_from_this(), std::move(address));
}

namespace
{

class LossyTransport final : public Transport
{
public:
	LossyTransport(std::unique_ptr<Transport> transport, std::shared_ptr<const LinkConditions> value,
				   std::function<double()> clock, std::uint32_t seed)
		: inner(std::move(transport)), conditions(std::move(value)), now(std::move(clock)), random(seed)
	{
	}

	bool Listen(int port, int maxLinks) override { return inner->Listen(port, maxLinks); }
	void Connect(const std::string &address, int port) override
	{
		delayed.clear();
		inner->Connect(address, port);
	}
	int Port() const override { return inner->Port(); }
	void Flush() override { inner->Flush(); }

	// Prefixes the channel and sends reliably: the conditions are simulated on the receiving side only.
	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		sendBuffer.assign(1, static_cast<std::uint8_t>(channel));
		sendBuffer.insert(sendBuffer.end(), packet.begin(), packet.end());
		inner->Send(link, Channel::Reliable, sendBuffer);
	}

	bool Poll(Event &event) override
	{
		Event incoming;
		while (inner->Poll(incoming))
			Schedule(incoming);
		const auto due = std::min_element(delayed.begin(), delayed.end(),
										  [](const DelayedEvent &a, const DelayedEvent &b)
										  { return std::pair(a.time, a.order) < std::pair(b.time, b.order); });
		if (due == delayed.end() || due->time > now())
			return false;
		current = std::move(*due);
		delayed.erase(due);
		event = current.event;
		event.data = current.bytes;
		return true;
	}

	void Disconnect(LinkId link) override
	{
		std::erase_if(delayed, [&](const DelayedEvent &entry) { return entry.event.link == link; });
		inner->Disconnect(link);
	}

	void Stop() override
	{
		delayed.clear();
		inner->Stop();
	}

private:
	struct DelayedEvent
	{
		double time = 0.0;
		std::uint64_t order = 0;
		Event event;
		Channel channel = Channel::Reliable;
		Bytes bytes;
	};

	bool Chance(double probability) { return std::uniform_real_distribution<double>(0.0, 1.0)(random) < probability; }

	double RandomLatency()
	{
		return conditions->delay + std::uniform_real_distribution<double>(0.0, 1.0)(random) * conditions->jitter;
	}

	void Schedule(const Event &event)
	{
		if (event.link >= lastDelivery.size())
			lastDelivery.resize(event.link + 1);
		DelayedEvent entry{now() + RandomLatency(), ++order, event};
		// A reused link opens only after everything of its previous connection has been delivered.
		if (event.kind == Event::Kind::Connected)
		{
			for (const DelayedEvent &other : delayed)
				if (other.event.link == event.link)
					entry.time = std::max(entry.time, other.time);
			lastDelivery[event.link] = {};
		}
		if (event.kind == Event::Kind::Data && !event.data.empty())
		{
			entry.channel = static_cast<Channel>(event.data[0]);
			entry.bytes.assign(event.data.begin() + 1, event.data.end());
		}
		double &last = lastDelivery[event.link][static_cast<std::size_t>(entry.channel) % 3];
		if (entry.channel == Channel::Reliable)
			while (Chance(std::min(conditions->loss, 0.9))) // each loss costs a retransmission
				entry.time += 2.0 * conditions->delay + 0.05;
		else if (Chance(conditions->loss))
			return;
		if (entry.channel == Channel::Reliable || conditions->keepsOrder)
			entry.time = std::max(entry.time, last);
		else if (entry.channel == Channel::Sequenced) // drops the packets that it overtakes
			std::erase_if(delayed,
						  [&](const DelayedEvent &other) {
							  return other.event.link == event.link && other.channel == Channel::Sequenced &&
									 other.time > entry.time;
						  });
		else if (Chance(conditions->duplicates))
		{
			delayed.push_back(entry);
			delayed.back().time += RandomLatency();
		}
		last = entry.time;
		delayed.push_back(std::move(entry));
	}

	std::unique_ptr<Transport> inner;
	std::shared_ptr<const LinkConditions> conditions;
	std::function<double()> now;
	std::mt19937 random;
	std::vector<DelayedEvent> delayed;
	std::vector<std::array<double, 3>> lastDelivery; // delivery time of the last packet, per link and channel
	DelayedEvent current;
	Bytes sendBuffer;
	std::uint64_t order = 0;
};

}

std::unique_ptr<Transport> MakeLossyTransport(std::unique_ptr<Transport> inner,
											  std::shared_ptr<const LinkConditions> conditions,
											  std::function<double()> now, std::uint32_t seed)
{
	return std::make_unique<LossyTransport>(std::move(inner), std::move(conditions), std::move(now), seed);
}

}
