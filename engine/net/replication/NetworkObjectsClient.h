#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "engine/net/replication/NetworkObjects.h"

namespace Talvaro
{

// The client's side of replication: maintains replicas of the server's objects and sends owner-written changes.
class NetworkObjects::Client
{
public:
	explicit Client(NetworkObjects &value);

	void DeactivateSceneObjects(); // until the server spawns them
	void RegisterMessages(Endpoint &endpoint);
	void Flush();

	// --- for NetworkObjects
	void Clear();
	void Send(ReplicationMessage message, const NetWriter &writer, Channel channel = Channel::Reliable);
	void SendChanges(NetworkIdentity &identity, std::uint64_t fields);
	void SendState(NetworkIdentity &identity, std::uint64_t fields, double now);

private:
	void HandleSpawn(NetReader &message);
	void HandleDestroy(NetReader &message);
	void HandleOwner(NetReader &message);
	void HandleUpdate(NetReader &message);
	void HandleState(NetReader &message);
	void HandlePoses(NetReader &batch, std::uint32_t sequence);
	void HandleSnapshot(NetReader &message);
	void HandleCall(NetReader &message);

	// Orders a received value against those of the same field that came on the other channel.
	struct Order
	{
		std::uint32_t sequence; // of the state packet that carried it, or else of the first one sent after it
		bool isStatePacket;
	};
	// These return false for malformed input.
	static bool ReceiveField(NetworkIdentity &identity, std::uint8_t head, NetReader &reader,
							 std::optional<Order> order, SyncFieldBase::Source source);
	static bool ReceiveState(NetworkIdentity &identity, NetReader &reader, std::uint32_t nextSequence,
							 SyncFieldBase::Source source);
	static void ClearLists(NetworkIdentity &identity);
	void RequestRefresh(ObjectId id);
	void Leave(std::string_view reason); // a text key, like a server's

	StateStream &Stream();
	StateStream::LossCallback MakeLossCallback();

	NetworkObjects &objects;
	std::unique_ptr<StateStream> stateStream; // recreated for each connection
	ResendMap toResend;
	NetWriter scratch, packet; // reused to avoid allocations
};

}
