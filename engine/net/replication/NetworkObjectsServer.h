#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/net/replication/NetworkObjects.h"
#include "engine/net/replication/ObserverGrid.h"
#include "engine/net/replication/PoseStream.h"

namespace Talvaro
{

// The server's replication state for one client.
struct Observer
{
	Observer(ConnectionId connection, LinkId linkId, NetWriter &buffer, StateStream::SendCallback send)
		: id(connection), link(linkId), stream(buffer, std::move(send))
	{
	}

	ConnectionId id;
	LinkId link;
	bool isLocal = false; // the host's client, which uses the server's objects directly
	bool isReady = false;
	StateStream stream;
	AreaOfInterest interest;
	PoseViewer viewer;
	std::map<std::uint32_t, std::uint64_t> toResend; // lost field masks by object id
};

// The server's side of replication: spawns objects, sends them to nearby clients and validates owner writes.
class NetworkObjects::Server
{
public:
	explicit Server(NetworkObjects &value);

	NetworkIdentity &Spawn(SceneObject &object, ConnectionId owner);
	NetworkIdentity *SpawnSceneObject(ObjectId id, Vector3 position, const Quaternion &rotation, ConnectionId owner);
	void SpawnSceneObjects(); // of the loaded scene
	void Destroy(NetworkIdentity &identity, float delay);
	void SetOwner(NetworkIdentity &identity, ConnectionId connection);

	void RegisterMessages(Endpoint &endpoint);
	void SyncObservers(const std::vector<NetworkPlayer> &players); // makes every ready player an observer
	void RemoveObserver(ConnectionId connection);
	void Flush();

	// --- for NetworkObjects
	void Remove(NetworkIdentity &identity);
	void HideAll(); // from all observers, without sending messages
	void Clear();
	void SendChanges(NetworkIdentity &identity, std::uint64_t fields);
	void SendState(NetworkIdentity &identity, std::uint64_t fields, double now);
	void SendSnapshot(Observer &observer, NetworkIdentity &identity, std::uint64_t fields);
	void SendCall(NetworkIdentity &identity, const Detail::RemoteFunction &function, const NetWriter &message);

private:
	struct DestroyTimer
	{
		Ref<NetworkIdentity> identity;
		double due;
	};
	// An object's unreliable fields that are due in this frame, serialized once for all observers.
	struct StateBlock
	{
		std::uint32_t frame = 0;
		std::uint32_t begin = 0; // in `blocks`
		std::uint32_t size = 0;
		std::uint32_t ownerSize = 0; // of the owner's variant, which follows the block
		ConnectionId owner = NoConnection;
		bool hasOwnerVariant = false;
		bool hasPose = false; // replaces the transform for all but the owner
		bool mayWait = false, isLate = false; // a minor change; some client has not got it
		QuantizedPose pose;
	};

	Endpoint *ServerEndpoint() const;
	void Register(NetworkIdentity &identity, ObjectId id, ConnectionId owner);
	void QueueOwnerCallback(NetworkIdentity &identity);
	// Writes the next sequence number and the state, with a new revision for the owner.
	void WriteFullState(NetWriter &to, const Observer &observer, NetworkIdentity &identity);

	Observer *FindObserver(ConnectionId connection) const;
	Observer *FindOrMakeObserver(ConnectionId connection); // null for a closed connection
	void AddObserver(ConnectionId connection);
	void Show(Observer &observer, NetworkIdentity &identity);
	void Hide(Observer &observer, NetworkIdentity &identity, DestroyReason reason);
	void UpdateVisibility(Observer &observer); // what has come into range waits for ShowWaiting
	void ShowWaiting(Observer &observer);      // in a crowd, only some of it in each frame

	// Steps of Flush.
	void DestroyDueObjects();
	void RefreshGrid(); // a share of the positions in each frame, in turn
	void UpdateObserver(std::size_t index, double now);
	void PrefetchObservers(std::size_t index) const; // those after this one

	void SendToObserver(Observer &observer, ReplicationMessage message, const NetWriter &writer,
						Channel channel = Channel::Reliable);
	const NetworkIdentity *ViewpointOf(const Observer &observer) const; // its first object, or null
	// Minor changes go at once only to clients that watch the object closely, unless it is the object's turn. The
	// others get them in its next turn.
	bool MayWait(const NetworkIdentity &identity, std::uint64_t fields, double now) const;
	void NoteLateFields(NetworkIdentity &identity, std::uint64_t fields, double now);
	void QueueLateChanges(double now);
	void SendStateTo(Observer &observer, double now);
	void FlushPoses(Observer &observer, double now);
	StateStream::LossCallback MakeLossCallback(Observer &observer);
	void ResendLost(Observer &observer, double now);

	void HandleOwnerUpdate(ConnectionId sender, NetReader &message);
	void PrefetchOwnedObjects();
	void HandleOwnerState(ConnectionId sender, NetReader &message);
	void HandleOwnerCall(ConnectionId sender, NetReader &message);
	void HandleRefresh(ConnectionId sender, NetReader &message);
	// Reads one field and applies it if the sender may write it. `sequence` is 0 for a reliable update.
	bool ReceiveOwnerField(NetworkIdentity &identity, ConnectionId sender, NetReader &message, std::uint32_t sequence);

	NetworkObjects &objects;
	std::uint32_t lastId = 0;
	std::vector<Ref<NetworkIdentity>> pendingSpawns; // to be sent in this frame
	std::vector<Ref<NetworkIdentity>> laterSpawns;   // and in the next one
	std::vector<Ref<NetworkIdentity>> alwaysSent;    // with fields that set `isAlwaysSent`
	// The state of pending spawns by object id, serialized once for all observers but the owner. Valid during Flush.
	std::unordered_map<std::uint32_t, NetWriter> spawnStates;
	std::vector<DestroyTimer> destroyTimers;
	struct LateChange
	{
		Ref<NetworkIdentity> identity;
		double due;
	};
	std::vector<LateChange> lateChanges;
	std::vector<std::pair<std::uint32_t, std::uint64_t>> minorBlocks; // slots and fields of this frame's state
	std::vector<Ref<NetworkIdentity>> ownerCallbacks; // due at the end of the frame

	std::unordered_map<ConnectionId, std::unique_ptr<Observer>> observers;
	std::vector<Observer *> readyObservers; // sorted by connection id
	ObserverGrid grid;
	std::uint32_t nextRefreshSlot = 0;                   // round-robin cursor of the grid refresh
	std::vector<std::uint32_t> inside, edge, wasVisible; // scratch lists of UpdateVisibility

	std::vector<const NetworkIdentity *> ownedObjects; // scratch list of PrefetchOwnedObjects
	std::uint32_t frame = 0, prefetchedFrame = 0;
	std::vector<StateBlock> stateBlocks; // indexed by grid slot
	bool hasStateBlocks = false;         // in this frame
	NetWriter blocks;
	PoseWriter poses;
	NetWriter scratch, scratchForOwner, block, ack, packet; // reused to avoid allocations
};

}
