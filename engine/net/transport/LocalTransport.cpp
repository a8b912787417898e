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

// The two directions of one connection. Each side reads its own queue and writes to the other's.
struct Pipe
{
	std::deque<Bytes> waiting[2];
	bool isClosed[2] = {}; // by this side
};

}

class LocalTransport final : public Transport
{
public:
	explicit LocalTransport(std::shared_ptr<LocalNetwork> value) : network(std::move(value)) {}
	~LocalTransport() override { Stop(); }

	bool Listen(int wanted, int maxLinks) override
	{
		Stop();
		port = wanted != 0 ? wanted : network->nextPort++;
		limit = maxLinks;
		if (network->listeners.emplace(port, this).second)
			return true;
		LogError("[LocalTransport] Port {} is taken: nobody can connect", port);
		port = 0;
		return false;
	}

	void Connect(const std::string &, int wanted) override
	{
		Stop();
		const auto found = network->listeners.find(wanted);
		if (found == network->listeners.end() || found->second->CountOpen() >= found->second->limit)
		{
			events.push_back({.kind = Event::Kind::Disconnected, .reason = DisconnectReason::ConnectionFailed});
			return;
		}
		auto pipe = std::make_shared<Pipe>();
		found->second->Open(pipe, 0);
		Open(pipe, 1);
	}

	int Port() const override { return port; }

	void Send(LinkId link, Channel, std::span<const std::uint8_t> packet) override
	{
		if (link < links.size() && links[link].pipe)
			links[link].pipe->waiting[1 - links[link].side].emplace_back(packet.begin(), packet.end());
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
			if (auto &waiting = from.pipe->waiting[from.side]; !waiting.empty())
			{
				current = std::move(waiting.front());
				waiting.pop_front();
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
		std::shared_ptr<Pipe> pipe; // none: free
		int side = 0;
	};

	int CountOpen() const
	{
		return static_cast<int>(
			std::count_if(links.begin(), links.end(), [](const Link &l) { return l.pipe != nullptr; }));
	}

	void Open(std::shared_ptr<Pipe> pipe, int side)
	{
		auto place = std::find_if(links.begin(), links.end(), [](const Link &l) { return !l.pipe; });
		if (place == links.end())
			place = links.insert(links.end(), Link{});
		*place = {std::move(pipe), side};
		events.push_back({.kind = Event::Kind::Connected, .link = static_cast<LinkId>(place - links.begin())});
	}

	std::shared_ptr<LocalNetwork> network;
	std::vector<Link> links;
	std::deque<Event> events;
	Bytes current;
	std::size_t next = 0;
	int port = 0, limit = 0;
};

std::unique_ptr<Transport> LocalNetwork::MakeTransport()
{
	return std::make_unique<LocalTransport>(shared_from_this());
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

	// The channel travels along in one byte: only the receiving side spoils anything.
	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		marked.assign(1, static_cast<std::uint8_t>(channel));
		marked.insert(marked.end(), packet.begin(), packet.end());
		inner->Send(link, Channel::Reliable, marked);
	}

	bool Poll(Event &event) override
	{
		Event arrived;
		while (inner->Poll(arrived))
			Take(arrived);
		const auto due = std::min_element(delayed.begin(), delayed.end(),
										  [](const Delayed &a, const Delayed &b)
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
		std::erase_if(delayed, [&](const Delayed &entry) { return entry.event.link == link; });
		inner->Disconnect(link);
	}
	void Block(LinkId link) override
	{
		Disconnect(link);
		inner->Block(link);
	}

	void Stop() override
	{
		delayed.clear();
		inner->Stop();
	}

private:
	struct Delayed
	{
		double time = 0.0;
		std::uint64_t order = 0;
		Event event;
		Channel channel = Channel::Reliable;
		Bytes bytes;
	};

	bool Chance(double share) { return std::uniform_real_distribution<double>(0.0, 1.0)(random) < share; }

	double TravelTime()
	{
		return conditions->delay + std::uniform_real_distribution<double>(0.0, 1.0)(random) * conditions->jitter;
	}

	void Take(const Event &event)
	{
		if (event.link >= newest.size())
			newest.resize(event.link + 1);
		Delayed entry{now() + TravelTime(), ++order, event};
		if (event.kind == Event::Kind::Connected)
			newest[event.link] = {};
		if (event.kind == Event::Kind::Data && !event.data.empty())
		{
			entry.channel = static_cast<Channel>(event.data[0]);
			entry.bytes.assign(event.data.begin() + 1, event.data.end());
		}
		double &last = newest[event.link][static_cast<std::size_t>(entry.channel) % 3];
		if (entry.channel == Channel::Reliable)
			while (Chance(std::min(conditions->loss, 0.9))) // asked for again
				entry.time += 2.0 * conditions->delay + 0.05;
		else if (Chance(conditions->loss))
			return;
		if (entry.channel == Channel::Reliable || conditions->keepsOrder)
			entry.time = std::max(entry.time, last);
		else if (entry.channel == Channel::Sequenced) // what it overtakes is dropped
			std::erase_if(delayed,
						  [&](const Delayed &other) {
							  return other.event.link == event.link && other.channel == Channel::Sequenced &&
									 other.time > entry.time;
						  });
		else if (Chance(conditions->duplicates))
		{
			delayed.push_back(entry);
			delayed.back().time += TravelTime();
		}
		last = entry.time;
		delayed.push_back(std::move(entry));
	}

	std::unique_ptr<Transport> inner;
	std::shared_ptr<const LinkConditions> conditions;
	std::function<double()> now;
	std::mt19937 random;
	std::vector<Delayed> delayed;
	std::vector<std::array<double, 3>> newest; // time of the last packet of each link and channel
	Delayed current;
	Bytes marked;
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
