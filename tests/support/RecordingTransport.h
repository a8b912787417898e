/*
 * Forwards transport calls to an inner transport and hands each outgoing packet to a callback
 * first; incoming events are not shown. The log constructor builds on the same callback, so both
 * forms share one path through Send.
 */
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "engine/net/transport/Transport.h"

namespace Talvaro
{

// The packets that an endpoint sent, per link.
using PacketLog = std::map<LinkId, std::vector<std::vector<std::uint8_t>>>;

// A transport decorator that shows every outgoing packet to a callback, or copies it into a log.
class RecordingTransport final : public Transport
{
public:
	using Recorder = std::function<void(LinkId, Channel, std::span<const std::uint8_t>)>;

	RecordingTransport(std::unique_ptr<Transport> value, Recorder recorder)
		: inner(std::move(value)), record(std::move(recorder))
	{
	}
	// The lambda holds its own share of `log`, which therefore lives as long as this transport. It
	// copies the bytes, as the span need not outlive the call.
	RecordingTransport(std::unique_ptr<Transport> value, const std::shared_ptr<PacketLog> &log)
		: RecordingTransport(std::move(value), [log](LinkId link, Channel, std::span<const std::uint8_t> packet)
							 { (*log)[link].emplace_back(packet.begin(), packet.end()); })
	{
	}

	bool Listen(int port, int maxLinks) override { return inner->Listen(port, maxLinks); }
	void Connect(const std::string &address, int port) override { inner->Connect(address, port); }
	int Port() const override { return inner->Port(); }
	void Send(LinkId link, Channel channel, std::span<const std::uint8_t> packet) override
	{
		// Called unchecked, so the callback must not be empty.
		record(link, channel, packet);
		inner->Send(link, channel, packet);
	}
	void Flush() override
	{
		inner->Flush();
		if (onFlush)
			onFlush();
	}
	bool Poll(Event &event) override { return inner->Poll(event); }
	void Disconnect(LinkId link) override { inner->Disconnect(link); }
	void Drop(LinkId link) override { inner->Drop(link); }
	void Stop() override { inner->Stop(); }

	// Optional. Runs after the inner flush, so the packets have been passed down by then.
	std::function<void()> onFlush;

private:
	std::unique_ptr<Transport> inner;
	Recorder record;
};

}
