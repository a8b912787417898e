#include "tests/support/MortalTransport.h"

#include <map>

namespace Talvaro
{

namespace
{

// An empty packet tells the remote side that the close which follows is a death. Links have ids of their own, since the
// inner transport reuses that of a dead link while it still counts as open here.
class MortalTransport final : public Transport
{
public:
	MortalTransport(std::unique_ptr<Transport> transport, std::shared_ptr<const bool> killed, double timeout,
					std::function<double()> clock)
		: inner(std::move(transport)), isKilled(std::move(killed)), silenceTimeout(timeout), now(std::move(clock))
	{
	}

	bool Listen(int port, int maxLinks) override
	{
		Stop();
		return inner->Listen(port, maxLinks);
	}
	void Connect(const std::string &address, int port) override
	{
		Stop();
		inner->Connect(address, port);
	}
	int Port() const override { return inner->Port(); }

	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		if (const auto found = innerLinks.find(link); found != innerLinks.end() && !*isKilled)
			inner->Send(found->second, channel, packet);
	}

	bool Poll(Event &event) override
	{
		while (inner->Poll(event))
			if (Translate(event))
				return true;
		for (const auto &[link, deadline] : silentLinks)
			if (now() >= deadline)
			{
				event = {.kind = Event::Kind::Disconnected, .link = link, .reason = DisconnectReason::Timeout};
				silentLinks.erase(event.link);
				return true;
			}
		return false;
	}

	void Disconnect(LinkId link) override
	{
		silentLinks.erase(link);
		const auto entry = innerLinks.extract(link);
		if (!entry)
			return;
		if (*isKilled)
			inner->Send(entry.mapped(), Channel::Reliable, {});
		inner->Disconnect(entry.mapped());
		ownLinks.erase(entry.mapped());
	}

	void Stop() override
	{
		while (!innerLinks.empty())
			Disconnect(innerLinks.begin()->first);
		silentLinks.clear();
		inner->Stop();
	}

private:
	// Returns false for an event that the endpoint must not see.
	bool Translate(Event &event)
	{
		if (event.kind == Event::Kind::Connected)
		{
			LinkId link = 0;
			while (innerLinks.contains(link) || silentLinks.contains(link))
				++link;
			innerLinks[link] = event.link;
			ownLinks[event.link] = link;
		}
		const auto own = ownLinks.find(event.link);
		if (own == ownLinks.end())
			return true; // a failed attempt to connect
		const LinkId link = event.link = own->second;
		if (event.kind == Event::Kind::Data && event.data.empty())
		{
			Disconnect(link);
			silentLinks[link] = now() + (Port() != 0 ? 2.0 : 1.0) * silenceTimeout;
			return false;
		}
		if (event.kind == Event::Kind::Disconnected)
		{
			innerLinks.erase(link);
			ownLinks.erase(own);
		}
		return true;
	}

	std::unique_ptr<Transport> inner;
	std::shared_ptr<const bool> isKilled;
	double silenceTimeout;
	std::function<double()> now;
	std::map<LinkId, LinkId> innerLinks, ownLinks; // each by the other
	std::map<LinkId, double> silentLinks;          // with the time at which they time out
};

}

std::unique_ptr<Transport> MakeMortalTransport(std::unique_ptr<Transport> inner, std::shared_ptr<const bool> isKilled,
											   double silenceTimeout, std::function<double()> now)
{
	return std::make_unique<MortalTransport>(std::move(inner), std::move(isKilled), silenceTimeout, std::move(now));
}

}
