#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/net/replication/NetworkObjects.h"
#include "engine/net/replication/ObserverGrid.h"

namespace Talvaro
{

// A client, as far as the server shows it objects.
struct Viewer
{
	Viewer(ConnectionId connection, LinkId itsLink, NetWriter &buffer, StateStream::Send send)
		: id(connection), link(itsLink), stream(buffer, std::move(send))
	{
	}

	ConnectionId id;
	LinkId link;
	bool isLocal = false; // the host's own: sees the server's objects themselves
	bool isReady = false;
	StateStream stream;
	GridViewer sight;
	std::map<std::uint32_t, std::uint64_t> again; // fields to be repeated, by object
};

// Spawns objects, shows each to the clients that are near, and takes what their owners may say.
class NetworkObjects::Server
{
public:
	explicit Server(NetworkObjects &value);

	NetworkIdentity &Spawn(SceneObject &object, ConnectionId owner);
	NetworkIdentity *SpawnSceneObject(ObjectId id, Vector3 position, const Quaternion &rotation, ConnectionId owner);
	void SpawnScene(); // all that the loaded scene holds
	void Destroy(NetworkIdentity &identity, float delay);
	void SetOwner(NetworkIdentity &identity, ConnectionId connection);

	void RegisterMessages(Endpoint &endpoint);
	void SyncViewers(const std::vector<NetworkPlayer> &players); // shows objects to those who are ready
	void RemoveViewer(ConnectionId connection);
	void Flush();

	// --- for NetworkObjects
	void Remove(NetworkIdentity &identity);
	void HideAll(); // from all viewers, who need not be told
	void Clear();
	void SendChanges(NetworkIdentity &identity, std::uint64_t fields);
	void SendState(NetworkIdentity &identity, std::uint64_t fields);
	void SendCall(NetworkIdentity &identity, const Detail::RemoteFunction &function, const NetWriter &message);

private:
	struct Timer
	{
		Ref<NetworkIdentity> identity;
		double due;
	};
	struct OwnerNotice
	{
		Ref<NetworkIdentity> identity;
		bool isOwner;
	};
	// An object's unreliable fields that are due in this frame, written once for all who see it.
	struct Changed
	{
		std::uint32_t frame = 0;
		std::uint32_t begin = 0; // in `blocks`
		std::uint32_t size = 0;
		std::uint32_t ownerSize = 0; // of the owner's own form, behind it
		bool isOwnersDifferent = false;
	};

	Endpoint *ServerEnd() const;
	void Join(NetworkIdentity &identity, ObjectId id, ConnectionId owner);

	Viewer *FindViewer(ConnectionId connection) const;
	void AddViewer(ConnectionId connection);
	void Show(Viewer &viewer, NetworkIdentity &identity);
	void Hide(Viewer &viewer, NetworkIdentity &identity, DestroyReason reason);
	void Look(Viewer &viewer);

	void SendToViewer(Viewer &viewer, LayerMessage message, const NetWriter &writer,
					  Channel channel = Channel::Reliable);
	void SendStateTo(Viewer &viewer, double now);
	StateStream::Lost LostBy(Viewer &viewer);
	void Repeat(Viewer &viewer, double now);

	void TakeOwnerUpdate(ConnectionId sender, NetReader &message);
	void TakeOwnerState(ConnectionId sender, NetReader &message);
	void TakeOwnerCall(ConnectionId sender, NetReader &message);
	// Reads one field from the owner's client into the server's object, if he may write it.
	bool TakeOwnerField(NetworkIdentity &identity, ConnectionId sender, NetReader &message, std::uint32_t packet);

	NetworkObjects &objects;
	std::uint32_t lastId = 0;
	std::vector<Ref<NetworkIdentity>> fresh;    // spawned in this frame
	std::vector<Ref<NetworkIdentity>> constant; // with fields that are always sent
	std::vector<Timer> timers;
	std::vector<OwnerNotice> notices; // for the host's own player

	std::unordered_map<ConnectionId, std::unique_ptr<Viewer>> viewers;
	std::vector<Viewer *> watching; // those who are ready
	ObserverGrid grid;
	std::uint32_t nextMoved = 0;                     // the slot whose place is looked at next
	std::vector<std::uint32_t> inside, edge, before; // what a client sees

	std::uint32_t frame = 0;
	std::vector<Changed> changed; // by slot
	NetWriter blocks;
	NetWriter scratch, scratchForOwner, block, receipt, packet; // kept for their memory
};

}
