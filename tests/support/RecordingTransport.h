#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "engine/net/transport/Transport.h"

namespace Talvaro
{

// The packets that an endpoint sent, per link.
using PacketLog = std::map<LinkId, std::vector<std::vector<std::uint8_t>>>;

// A transport decorator that logs every outgoing packet.
class RecordingTransport final : public Transport
{
public:
	RecordingTransport(std::unique_ptr<Transport> value, std::shared_ptr<PacketLog> to)
		: inner(std::move(value)), packetLog(std::move(to))
	{
	}

	bool Listen(int port, int maxLinks) override { return inner->Listen(port, maxLinks); }
	void Connect(const std::string &address, int port) override { inner->Connect(address, port); }
	int Port() const override { return inner->Port(); }
	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		(*packetLog)[link].emplace_back(packet.begin(), packet.end());
		inner->Send(link, channel, packet);
	}
	void Flush() override { inner->Flush(); }
	bool Poll(Event &event) override { return inner->Poll(event); }
	void Disconnect(LinkId link) override { inner->Disconnect(link); }
	void Block(LinkId link) override { inner->Block(link); }
	void Stop() override { inner->Stop(); }

private:
	std::unique_ptr<Transport> inner;
	std::shared_ptr<PacketLog> packetLog;
};

}
