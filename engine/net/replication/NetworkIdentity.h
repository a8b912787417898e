#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <tuple>
#include <typeinfo>
#include <utility>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/net/replication/NetworkSetup.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class NetworkBehaviour;
class NetworkGameManager;
class NetworkObjects;

// Why an object is despawned on a peer.
enum class DestroyReason : std::uint8_t
{
	Requested, // the server destroyed it
	OutOfView, // it left this client's area of interest
	Ended,     // the session or its scene ended
};

// Identifies a replicated object on all peers. Added automatically to objects with a NetworkBehaviour.
class NetworkIdentity : public Component
{
public:
	static void Describe(ClassInfo<NetworkIdentity> &c);
	NetworkIdentity();
	~NetworkIdentity() override;

	// The distance in units within which clients observe it. 0: the manager's range; negative: unlimited.
	float visibleRange = 0.0f;

	// 0 until the object is spawned. Never reused.
	ObjectId Id() const { return id; }
	bool IsSpawned() const { return id != 0 && isSpawned; }
	// Part of the scene file rather than instantiated at run time.
	bool IsSceneObject() const { return isSceneObject; }
	// Stable across processes and builds.
	std::uint32_t TemplateId() const { return templateId; }

	// The owning connection, or NoConnection. A client only knows this for its own objects.
	ConnectionId Owner() const { return owner; }
	void SetOwner(ConnectionId connection); // server

	bool IsServer() const;      // this peer has authority
	bool IsClient() const;      // this peer runs a client
	bool IsOwnerClient() const; // the local player owns it; on a host all three can be true

	// Server: the number of clients observing it, including the host's own.
	int ObserverCount() const;

	// Server: despawns it on all peers, now or after `delay` seconds of game time. Of several pending calls the
	// earliest wins. A scene object is deactivated instead of destroyed and can be respawned.
	void NetworkDestroy(float delay = 0.0f);

	NetworkGameManager *Manager() const;

	// The RPCs of a spawned object, by their index on the wire.
	const std::vector<Detail::RemoteFunction> &RemoteFunctions() const { return layout->functions; }
	// The types of its synced fields, then of its lists, in the same order.
	std::vector<const std::type_info *> SyncedTypes() const;

	// Calls an RPC of any component of this object, on the peers it was registered for. See also NetworkBehaviour.
	template <class R, class T, class... Params, class... Args>
	void Call(Component &target, R (T::*method)(Params...), Args &&...args)
	{
		CallOn(std::nullopt, target, method, std::forward<Args>(args)...);
	}
	// Like Call, but logs an error if the RPC was not registered for the `expected` peers.
	template <class R, class T, class... Params, class... Args>
	void CallOn(std::optional<RunsOn> expected, Component &target, R (T::*method)(Params...), Args &&...args)
	{
		static_assert(sizeof...(Params) == sizeof...(Args));
		std::tuple<std::decay_t<Params>...> values(std::forward<Args>(args)...);
		const CallPlan plan = PlanCall(target, Detail::KeyOf(method), expected);
		if (plan.isSent)
		{
			NetWriter writer;
			std::apply([&](const auto &...value) { (writer.Value(value), ...); }, values);
			SendCall(plan.function, writer);
		}
		if (plan.runsHere)
			std::apply([&](auto &...value) { (static_cast<T &>(target).*method)(value...); }, values);
	}

protected:
	void OnDestroy() override;

private:
	friend class NetworkObjects;
	friend class NetworkSetup;
	friend class SyncElement;
	friend class SyncFieldBase;
	friend class SyncListBase;

	struct CallPlan
	{
		std::uint8_t function = 0;
		bool isSent = false;
		bool runsHere = false;
	};
	struct Replication; // replication state, defined in NetworkObjects.h
	// Side by side, since sending and receiving a field touches all of it.
	struct FieldSlot
	{
		SyncFieldBase *field; // null once its component is deleted
		double lastSentTime = -1e9;
		// Optimistic concurrency for owner-written fields. Each write by the server gives the field a new revision. The
		// owner sends the last one it has seen with its own writes, and the server drops those with an older one.
		std::uint32_t revision = 0;
		std::uint32_t minSequence = 0; // state packets with a lower sequence number are older than the value
	};

	CallPlan PlanCall(Component &target, const Detail::MethodKey &method, std::optional<RunsOn> expected) const;
	void SendCall(std::uint8_t function, const NetWriter &arguments);

	// Runs SetupNetwork on all behaviours, once.
	void SetUp();
	void RaiseInitial(bool isReplacement); // `isReplacement`: the handlers have seen an earlier state
	void NotifyOwnerChanged(bool isOwner);
	void NotifyObserved();
	void ElementDestroyed(const SyncElement &element);

	void FieldChanged(std::uint8_t index);
	void ListChanged(SyncListBase &list, ListOperation operation, int elementIndex);

	// Between server and owner, owner-written fields carry their revision.
	void WriteFields(NetWriter &writer, std::uint64_t fieldMask, bool hasRevisions) const;
	void WriteState(NetWriter &writer, bool isForOwner) const;

	ObjectId id;
	ConnectionId owner = NoConnection;
	NetworkObjects *objects = nullptr; // set by SetUp
	std::uint32_t templateId = 0;
	bool isSpawned = false;
	bool isDespawning = false;
	bool isSceneObject = false;
	bool isSetUp = false;
	bool isOwnerClient = false; // only set on remote clients

	std::shared_ptr<const Detail::NetworkLayout> layout;
	std::vector<FieldSlot> fields;
	std::vector<SyncListBase *> lists; // an entry is null once its component is deleted
	std::vector<Ref<Component>> targets;
	std::vector<Ref<NetworkBehaviour>> behaviours;
	std::unique_ptr<Replication> replication;
};

}
