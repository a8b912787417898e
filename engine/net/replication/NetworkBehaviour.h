#pragma once

#include <utility>

#include "engine/net/replication/NetworkIdentity.h"
#include "engine/net/replication/NetworkSetup.h"

namespace Talvaro
{

// Base class of components with synced fields, synced lists or remote procedure calls (RPCs).
//
// Callback order on spawn. Server: OnCreate and OnEnable have run; Spawn calls SetupNetwork and raises the change
// handlers of the fields written so far. Client: the replica is instantiated (OnCreate, OnEnable), SetupNetwork runs,
// the complete initial state is applied, the change handlers are raised, then OnSetOwnerClient. OnStart follows as
// usual.
class NetworkBehaviour : public Component
{
public:
	static void Describe(ClassInfo<NetworkBehaviour> &c);

	// Added to the scene object on first use.
	NetworkIdentity &GetNetworkIdentity() const;

	ObjectId GetObjectId() const { return GetNetworkIdentity().Id(); }
	// The owner's connection, or NoConnection.
	ConnectionId GetConnectionId() const { return GetNetworkIdentity().Owner(); }
	bool IsServer() const;
	bool IsClient() const;
	bool IsOwnerClient() const;
	NetworkGameManager *Manager() const { return GetNetworkIdentity().Manager(); }
	void NetworkDestroy(float delay = 0.0f) { GetNetworkIdentity().NetworkDestroy(delay); }

protected:
	friend class NetworkIdentity;
	friend class NetworkObjects;

	// Called once, when the object is first spawned. Overrides call the base implementation first.
	virtual void SetupNetwork(NetworkSetup &net) {}
	// Called on every peer after each spawn, owner or not, and whenever the local player gains or loses ownership. The
	// complete state has been applied. On the server it runs at the end of the frame.
	virtual void OnSetOwnerClient(bool isOwner) {}
	// The object is being despawned on this peer.
	virtual void OnNetworkDestroy(DestroyReason reason) {}
	// Server: the object, which no client observed, has gained an observer. Must not spawn or despawn anything.
	virtual void OnObserved() {}

	// Remote client: a reliable RPC of this object is about to be sent. Calls made here arrive before it.
	virtual void OnBeforeServerCall() {}

	// RPCs are identified by their method: CallServer(&BeekeeperEntity::NetFuncTakeHoney, hive, wanted). They run
	// immediately if this peer is a target. CallOwner does nothing on an unowned object. Earlier changes to this
	// object's reliable fields arrive before the call.
	template <class R, class T, class... Params, class... Args>
	void CallServer(R (T::*method)(Params...), Args &&...args)
	{
		GetNetworkIdentity().CallOn(RunsOn::Server, *this, method, std::forward<Args>(args)...);
	}
	template <class R, class T, class... Params, class... Args>
	void CallOwner(R (T::*method)(Params...), Args &&...args)
	{
		GetNetworkIdentity().CallOn(RunsOn::Owner, *this, method, std::forward<Args>(args)...);
	}
	template <class R, class T, class... Params, class... Args>
	void CallEveryone(R (T::*method)(Params...), Args &&...args)
	{
		GetNetworkIdentity().CallOn(RunsOn::Everyone, *this, method, std::forward<Args>(args)...);
	}

private:
	const NetworkGameManager *CachedManager() const;

	mutable NetworkIdentity *identity = nullptr;
	mutable const NetworkObjects *objects = nullptr; // cached
};

}
