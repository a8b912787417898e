#pragma once

#include <string>
#include <utility>

#include "engine/net/transport/Endpoint.h"

namespace Talvaro
{

// A client's endpoint: a single connection to a server. Connect may be called again after a disconnect.
class ClientEndpoint : public Endpoint
{
public:
	using Endpoint::Endpoint;

	void Connect(const std::string &address, int port);
	bool IsConnected() const { return isConnected; }
	// The id that the server assigned to this connection.
	ConnectionId Id() const { return id; }

	// These send to the server.
	template <class M> void Send(std::uint16_t messageId, const M &message, Channel channel = Channel::Reliable)
	{
		if (isConnected)
			Endpoint::Send(serverConnection, messageId, message, channel);
	}
	void SendBytes(std::uint16_t messageId, std::span<const std::uint8_t> bytes, Channel channel = Channel::Reliable)
	{
		if (isConnected)
			Endpoint::SendBytes(serverConnection, messageId, bytes, channel);
	}
	template <class M> std::uint32_t Request(std::uint16_t messageId, const M &message, ResponseCallback callback)
	{
		return Endpoint::Request(serverConnection, messageId, message, std::move(callback));
	}
	template <class Response, class M>
	std::uint32_t Request(std::uint16_t messageId, const M &message,
						  std::function<void(AckResponseCode, const Response &)> callback)
	{
		return Endpoint::Request<Response>(serverConnection, messageId, message, std::move(callback));
	}
	template <class M>
	void Respond(std::uint16_t messageId, std::uint32_t ackId, AckResponseCode code, const M &message)
	{
		Endpoint::Respond(serverConnection, messageId, ackId, code, message);
	}

	void Stop() override;

protected:
	virtual void OnConnected() {}
	// Also called when a connection attempt fails. Not called after Stop.
	virtual void OnDisconnected(const DisconnectInfo &info) {}

private:
	friend class Endpoint;

	void OnPeerConnected(ConnectionId connection) final;
	void OnPeerDisconnected(ConnectionId connection, const DisconnectInfo &info) final;

	ConnectionId serverConnection = NoConnection; // the local id of the connection
	ConnectionId id = NoConnection;
	bool isConnected = false;
};

}
