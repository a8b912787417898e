/*
 * Sits between an endpoint and its real transport and copies the bytes of outgoing packets into a
 * shared map, where a test can inspect them. Incoming events pass through Poll unrecorded.
 */
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "engine/net/transport/Transport.h"

namespace Talvaro
{

// All packets that an endpoint sent, by link.
using Record = std::map<LinkId, std::vector<std::vector<std::uint8_t>>>;

// Passes everything on and keeps what is sent.
class Recorder final : public Transport
{
public:
	// The record is shared, so a test that keeps its own pointer can still read it after the
	// transport is gone. Neither pointer may be null, as both are used unchecked.
	Recorder(std::unique_ptr<Transport> value, std::shared_ptr<Record> to)
		: inner(std::move(value)), record(std::move(to))
	{
	}

	bool Listen(int port, int maxLinks) override { return inner->Listen(port, maxLinks); }
	void Connect(const std::string &address, int port) override { inner->Connect(address, port); }
	int Port() const override { return inner->Port(); }
	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		(*record)[link].emplace_back(packet.begin(), packet.end());
		inner->Send(link, channel, packet);
	}
	void Flush() override { inner->Flush(); }
	bool Poll(Event &event) override { return inner->Poll(event); }
	void Disconnect(LinkId link) override { inner->Disconnect(link); }
	void Block(LinkId link) override { inner->Block(link); }
	void Stop() override { inner->Stop(); }

private:
	std::unique_ptr<Transport> inner;
	std::shared_ptr<Record> record;
};

}
