#pragma once

#include <utility>

#include "engine/net/replication/NetworkIdentity.h"
#include "engine/net/replication/NetworkSetup.h"

namespace Talvaro
{

// A component with synced fields, synced lists or remote functions.
//
// Order when an object joins: on the server its creation and enabled steps have run, then Spawn calls SetupNetwork and
// raises the change handlers of what was written before. A client makes its copy (creation, enabled), calls
// SetupNetwork, takes the complete first state, raises the change handlers, then OnSetOwnerClient; the start step
// follows as ever.
class NetworkBehaviour : public Component
{
public:
	static void Describe(ClassInfo<NetworkBehaviour> &c);

	// Exists from the first use on.
	NetworkIdentity &Identity() const;

	ObjectId GetObjectId() const { return Identity().Id(); }
	// Of whoever owns it: for messages. NoConnection when nobody does.
	ConnectionId GetConnectionId() const { return Identity().Owner(); }
	bool IsServer() const;
	bool IsClient() const;
	bool IsOwnerClient() const { return Identity().IsOwnerClient(); }
	NetworkGameManager *Manager() const { return Identity().Manager(); }
	void NetworkDestroy(float delay = 0.0f) { Identity().NetworkDestroy(delay); }

protected:
	friend class NetworkIdentity;
	friend class NetworkObjects;

	// Once, when the object joins the network. The derived class calls its base first.
	virtual void SetupNetwork(NetworkSetup &net) {}
	// This peer's player has become its owner, or is it no more. The complete state is there.
	virtual void OnSetOwnerClient(bool isOwner) {}
	// The object leaves this peer.
	virtual void OnNetworkDestroy(DestroyReason reason) {}

	// Remote functions by their method: CallServer(&BeehiveEntity::NetFuncTakeHoney, wanted). Where the caller is the
	// peer that is meant, they run at once. A call for an owner who doesn't exist does nothing. All that this peer
	// changed in reliable fields before arrives before the call.
	template <class R, class T, class... Params, class... Args>
	void CallServer(R (T::*method)(Params...), Args &&...args)
	{
		Identity().CallOn(RunsOn::Server, *this, method, std::forward<Args>(args)...);
	}
	template <class R, class T, class... Params, class... Args>
	void CallOwner(R (T::*method)(Params...), Args &&...args)
	{
		Identity().CallOn(RunsOn::Owner, *this, method, std::forward<Args>(args)...);
	}
	template <class R, class T, class... Params, class... Args>
	void CallEveryone(R (T::*method)(Params...), Args &&...args)
	{
		Identity().CallOn(RunsOn::Everyone, *this, method, std::forward<Args>(args)...);
	}

private:
	const NetworkGameManager *KnownManager() const;

	mutable NetworkIdentity *identity = nullptr;
	mutable const NetworkObjects *objects = nullptr; // of this peer
};

}
