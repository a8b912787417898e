// The engine's own: games talk to NetworkGameManager, NetworkIdentity and NetworkBehaviour.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "engine/net/NetworkGameManager.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/ObserverGrid.h"
#include "engine/net/StateStream.h"

namespace Talvaro
{

class Application;
class NetworkTransform;

enum class LayerMessage : std::uint16_t
{
	SceneChange = FirstLayerMessage + 3, // server: number and name of the scene
	Ready,                               // client: number of the scene, the game's bytes
	Spawn,
	Destroy,
	Owner,
	Update,  // reliable fields and list operations
	State,   // numbered packets of other fields
	Receipt, // which of them came
	Call,
};

// A client, as far as the server shows it objects.
struct Viewer
{
	Viewer(ConnectionId connection, NetWriter &buffer, StateStream::Send send)
		: id(connection), stream(buffer, std::move(send))
	{
	}

	ConnectionId id;
	bool isLocal = false; // the host's own: sees the server's objects themselves
	bool isReady = false;
	StateStream stream;
	GridViewer sight;
	std::map<std::uint32_t, std::uint64_t> again; // fields to be repeated, by object
};

// What the sending side remembers of an object.
struct NetworkIdentity::Replication
{
	std::uint64_t dirty = 0;     // fields to be sent
	std::uint64_t fromOwner = 0; // fields that the owner's client wrote last: it need not be told
	std::vector<double> sent;    // when, by field
	bool isQueued = false;

	// Server.
	std::uint32_t slot = 0;
	std::vector<Viewer *> viewers;
	int remoteViewers = 0;
	NetWriter listsForOwner, listsForOthers; // operations to be sent
	double spawned = 0.0;
	bool isFresh = false; // nobody has been shown it yet
	struct EarlyCall
	{
		bool isForOwner;
		std::vector<std::uint8_t> bytes;
	};
	std::vector<EarlyCall> early; // calls made since

	// Client: the number of the packet that last set it, by field.
	std::vector<std::uint32_t> received;
};

// The objects of one peer that are on the network, and what is told of them. The server's side shows each object to the
// clients that are near; the client's side copies them and reports what their owner may write.
class NetworkObjects
{
public:
	explicit NetworkObjects(Application &value) : app(value) {}

	NetworkGameManager *manager = nullptr; // sets and clears it itself

	NetworkIdentity *Find(ObjectId id) const
	{
		const auto found = spawned.find(id);
		return found == spawned.end() ? nullptr : found->second;
	}
	const std::map<std::uint32_t, NetworkIdentity *> &Spawned() const { return spawned; }

	// --- server
	NetworkIdentity &Spawn(SceneObject &object, ConnectionId owner);
	NetworkIdentity *SpawnSceneObject(ObjectId id, Vector3 position, const Quaternion &rotation, ConnectionId owner);
	void RegisterTemplate(SceneObject &object);
	void Destroy(NetworkIdentity &identity, float delay);
	void SetOwner(NetworkIdentity &identity, ConnectionId connection);
	void SpawnScene();                                           // all that the loaded scene holds
	void SyncViewers(const std::vector<NetworkPlayer> &players); // shows objects to those who are ready
	void RemoveViewer(ConnectionId connection);
	void FlushServer();

	// --- client
	void HideScene(); // until the server says what is there
	void FlushClient();

	// Everything leaves the network. `destroysCopies`: also the scene, where no other one takes its place.
	void End(bool destroysCopies);

	void RegisterServerMessages(Endpoint &endpoint);
	void RegisterClientMessages(Endpoint &endpoint);

	// --- for identities
	void Queue(NetworkIdentity &identity);
	void AddMover(NetworkTransform &mover);
	void RemoveMover(NetworkTransform &mover);
	void Follow();                        // moves what others move
	void Gone(NetworkIdentity &identity); // destroyed by other means
	void SendCall(NetworkIdentity &identity, const Detail::RemoteFunction &function, std::uint8_t number,
				  const NetWriter &arguments);
	std::shared_ptr<const Detail::NetworkLayout> &Layout(std::size_t key) { return layouts[key]; }

private:
	struct Timer
	{
		Ref<NetworkIdentity> identity;
		double due;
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
	struct OwnerNotice
	{
		Ref<NetworkIdentity> identity;
		bool isOwner;
	};

	bool IsServer() const { return manager && manager->IsServer(); }
	Endpoint *ServerEnd() const { return manager ? manager->Server() : nullptr; }
	Viewer *FindViewer(ConnectionId connection) const;
	void AddViewer(ConnectionId connection);
	void HideAll(); // from all viewers, who need not be told

	std::vector<NetworkIdentity *> CollectScene();
	void Join(NetworkIdentity &identity, ObjectId id, ConnectionId owner);
	void Leave(NetworkIdentity &identity, DestroyReason reason);
	void Unlist(NetworkIdentity &identity);
	void Remove(NetworkIdentity &identity);

	void Show(Viewer &viewer, NetworkIdentity &identity);
	void Hide(Viewer &viewer, NetworkIdentity &identity, DestroyReason reason);
	void Look(Viewer &viewer);

	std::uint64_t Due(const NetworkIdentity &identity, double now) const;
	void SendChanges(NetworkIdentity &identity, std::uint64_t fields);
	void SendState(NetworkIdentity &identity, std::uint64_t fields, double now);
	void SendStateTo(Viewer &viewer, double now);
	void SendDue(NetworkIdentity &identity, double now);
	void SendQueue(double now);
	void WriteBlock(NetWriter &block, const NetworkIdentity &identity, std::uint64_t fields);
	void Repeat(Viewer &viewer, double now);
	StateStream::Lost LostBy(Viewer &viewer);
	StateStream::Lost LostUpstream();
	using Repetitions = std::map<std::uint32_t, std::uint64_t>; // fields, by object
	static void Missed(const NetworkIdentity &identity, double sent, Repetitions &again);
	void MissedAgain(std::span<const StateStream::Part> parts, double sent, Repetitions &again) const;
	void SendToViewer(Viewer &viewer, LayerMessage message, const NetWriter &writer,
					  Channel channel = Channel::Reliable);

	void TakeOwnerUpdate(ConnectionId sender, NetReader &message);
	void TakeOwnerState(ConnectionId sender, NetReader &message);
	void TakeOwnerCall(ConnectionId sender, NetReader &message);
	void TakeSpawn(NetReader &message);
	void TakeDestroy(NetReader &message);
	void TakeOwner(NetReader &message);
	void TakeUpdate(NetReader &message);
	void TakeState(NetReader &message);
	void TakeCall(NetReader &message);
	// Reads one field from the owner's client into the server's object, if he may write it.
	bool TakeOwnerField(NetworkIdentity &identity, ConnectionId sender, NetReader &message, std::uint32_t packet);
	StateStream &Upstream();

	Application &app;
	std::map<std::uint32_t, NetworkIdentity *> spawned;
	std::unordered_map<std::uint32_t, NetworkIdentity *> dormant; // objects of the scene that can come back
	std::vector<Ref<NetworkIdentity>> scene;                      // by their place in it
	std::unordered_map<std::uint32_t, Ref<SceneObject>> living;   // registered as templates
	std::unordered_map<std::size_t, std::shared_ptr<const Detail::NetworkLayout>> layouts;
	std::vector<NetworkIdentity *> queue; // with something to send; none: gone since
	std::vector<Ref<NetworkIdentity>> fresh;
	std::vector<Ref<NetworkIdentity>> constant; // with fields that are always sent
	// With what is read of it in each frame, so that it can be fetched from memory ahead.
	struct Mover
	{
		NetworkTransform *transform;
		const SceneObject *object;
		const NetworkIdentity *identity;
	};
	std::vector<Mover> movers;
	std::vector<Timer> timers;
	std::vector<OwnerNotice> notices;
	std::unordered_map<ConnectionId, std::unique_ptr<Viewer>> viewers;
	std::vector<Viewer *> watching; // those who are ready
	ObserverGrid grid;
	std::vector<Changed> changed; // by slot
	NetWriter blocks;
	std::uint32_t frame = 0;
	std::uint32_t lastId = 0;

	std::unique_ptr<StateStream> upstream; // client
	std::map<std::uint32_t, std::uint64_t> upstreamAgain;

	std::uint32_t nextMoved = 0;
	std::vector<std::uint32_t> inside, edge, before;                    // what a client sees
	NetWriter scratch, scratchForOwner, values, block, receipt, packet; // kept for their memory
};

}
