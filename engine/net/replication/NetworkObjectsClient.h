#pragma once

#include <cstdint>
#include <memory>

#include "engine/net/replication/NetworkObjects.h"

namespace Talvaro
{

// Copies what the server shows, and reports what the player may write to his own objects.
class NetworkObjects::Client
{
public:
	explicit Client(NetworkObjects &value);

	void HideScene(); // until the server says what is there
	void RegisterMessages(Endpoint &endpoint);
	void Flush();

	// --- for NetworkObjects
	void Clear();
	void Send(LayerMessage message, const NetWriter &writer, Channel channel = Channel::Reliable);
	void SendChanges(NetworkIdentity &identity, std::uint64_t fields);
	void SendState(NetworkIdentity &identity, std::uint64_t fields, double now);

private:
	void TakeSpawn(NetReader &message);
	void TakeDestroy(NetReader &message);
	void TakeOwner(NetReader &message);
	void TakeUpdate(NetReader &message);
	void TakeState(NetReader &message);
	void TakeCall(NetReader &message);

	StateStream &Upstream();
	StateStream::Lost Lost();

	NetworkObjects &objects;
	std::unique_ptr<StateStream> upstream; // new with each connection
	Repetitions again;
	NetWriter scratch, packet; // kept for their memory
};

}
