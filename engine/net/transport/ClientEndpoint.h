#pragma once

#include <string>
#include <utility>

#include "engine/net/transport/Endpoint.h"

namespace Talvaro
{

// The connecting side: one connection, to a server. Connect may be called again after the connection is lost.
class ClientEndpoint : public Endpoint
{
public:
	using Endpoint::Endpoint;

	void Connect(const std::string &address, int port);
	bool IsConnected() const { return isConnected; }
	// The server's id of this connection.
	ConnectionId Id() const { return id; }

	// To the server.
	template <class M> void Send(std::uint16_t messageId, const M &message, Channel channel = Channel::Reliable)
	{
		if (isConnected)
			Endpoint::Send(link, messageId, message, channel);
	}
	void SendBytes(std::uint16_t messageId, std::span<const std::uint8_t> bytes, Channel channel = Channel::Reliable)
	{
		if (isConnected)
			Endpoint::SendBytes(link, messageId, bytes, channel);
	}
	template <class M> std::uint32_t Request(std::uint16_t messageId, const M &message, Answer answer)
	{
		return Endpoint::Request(link, messageId, message, std::move(answer));
	}
	template <class Response, class M>
	std::uint32_t Request(std::uint16_t messageId, const M &message,
						  std::function<void(AckResponseCode, const Response &)> answer)
	{
		return Endpoint::Request<Response>(link, messageId, message, std::move(answer));
	}
	template <class M>
	void Respond(std::uint16_t messageId, std::uint32_t ackId, AckResponseCode code, const M &message)
	{
		Endpoint::Respond(link, messageId, ackId, code, message);
	}

	void Stop() override;

protected:
	virtual void OnConnected() {}
	// Failed attempts end here too. Not after one's own Stop.
	virtual void OnDisconnected(const DisconnectInfo &info) {}

private:
	friend class Endpoint;

	void OnPeerConnected(ConnectionId connection) final;
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) final;

	ConnectionId link = NoConnection; // this side's id of the connection
	ConnectionId id = NoConnection;
	bool isConnected = false;
};

}
