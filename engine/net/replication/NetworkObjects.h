// The engine's own: games talk to NetworkGameManager, NetworkIdentity and NetworkBehaviour.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/net/replication/NetworkGameManager.h"
#include "engine/net/replication/NetworkIdentity.h"
#include "engine/net/replication/StateStream.h"

namespace Talvaro
{

class Application;
class NetworkTransform;
struct Viewer;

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

constexpr std::uint16_t Number(LayerMessage message)
{
	return static_cast<std::uint16_t>(message);
}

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

	// The number of the packet that last set it, by field.
	std::vector<std::uint32_t> received;
};

// The objects of one peer that are on the network, and what both sides have in common: finding out what was changed and
// is due. The server's side then shows it to the clients, the client's side reports it to the server.
class NetworkObjects
{
public:
	class Server;
	class Client;

	explicit NetworkObjects(Application &value);
	~NetworkObjects();

	NetworkGameManager *manager = nullptr; // sets and clears it itself
	Server &ServerSide() { return *server; }
	Client &ClientSide() { return *client; }

	NetworkIdentity *Find(ObjectId id) const
	{
		const auto found = spawned.find(id);
		return found == spawned.end() ? nullptr : found->second;
	}
	const std::map<std::uint32_t, NetworkIdentity *> &Spawned() const { return spawned; }
	void RegisterTemplate(SceneObject &object);

	// Everything leaves the network. `destroysCopies`: also the scene, where no other one takes its place.
	void End(bool destroysCopies);

	// --- for identities
	void Queue(NetworkIdentity &identity); // it has something to send
	void AddMover(NetworkTransform &mover);
	void RemoveMover(NetworkTransform &mover);
	void Follow();                        // moves what others move
	void Gone(NetworkIdentity &identity); // destroyed by other means
	void SendCall(NetworkIdentity &identity, const Detail::RemoteFunction &function, std::uint8_t number,
				  const NetWriter &arguments);
	std::shared_ptr<const Detail::NetworkLayout> &Layout(std::size_t key) { return layouts[key]; }

private:
	using Repetitions = std::map<std::uint32_t, std::uint64_t>; // fields, by object
	// With what is read of it in each frame, so that it can be fetched from memory ahead.
	struct Mover
	{
		NetworkTransform *transform;
		const SceneObject *object;
		const NetworkIdentity *identity;
	};

	bool IsServer() const { return manager && manager->IsServer(); }
	std::vector<NetworkIdentity *> CollectScene();
	// Takes it off this peer, and on the server off all others. Remove leaves the object itself alone.
	void Leave(NetworkIdentity &identity, DestroyReason reason);
	void Remove(NetworkIdentity &identity);

	void SendQueue(double now);
	void SendDue(NetworkIdentity &identity, double now);
	std::uint64_t Due(const NetworkIdentity &identity, double now) const;
	void SendChanges(NetworkIdentity &identity, std::uint64_t fields); // reliable ones, and all list operations
	static void MarkSent(NetworkIdentity &identity, std::uint64_t fields, double now);
	void WriteBlock(NetWriter &to, const NetworkIdentity &identity, std::uint64_t fields);
	static void Missed(const NetworkIdentity &identity, double sent, Repetitions &again);
	void MissedAgain(std::span<const StateStream::Part> parts, double sent, Repetitions &again) const;

	Application &app;
	std::map<std::uint32_t, NetworkIdentity *> spawned;
	std::unordered_map<std::uint32_t, NetworkIdentity *> dormant; // objects of the scene that can come back
	std::vector<Ref<NetworkIdentity>> scene;                      // by their place in it
	std::unordered_map<std::uint32_t, Ref<SceneObject>> living;   // registered as templates
	std::unordered_map<std::size_t, std::shared_ptr<const Detail::NetworkLayout>> layouts;
	std::vector<NetworkIdentity *> queue; // none: gone since
	std::vector<Mover> movers;
	NetWriter values; // kept for its memory
	std::unique_ptr<Server> server;
	std::unique_ptr<Client> client;
};

}
