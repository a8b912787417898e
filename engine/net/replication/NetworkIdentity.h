#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <tuple>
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

// Why an object leaves a peer.
enum class DestroyReason : std::uint8_t
{
	Requested, // the server destroyed it
	OutOfView, // it lives on, but this client sees it no more
	Ended,     // the session or its scene ended
};

// Makes a scene object known to all peers under one number. Objects with a NetworkBehaviour get one by themselves.
class NetworkIdentity : public Component
{
public:
	static void Describe(ClassInfo<NetworkIdentity> &c);
	NetworkIdentity();
	~NetworkIdentity() override;

	// From how far away clients see it, in units. 0: as far as the manager says; below 0: from everywhere.
	float visibleRange = 0.0f;

	// 0 before the object is spawned, and for copies that never join the network. Never reused.
	ObjectId Id() const { return id; }
	bool IsSpawned() const { return id != 0 && isSpawned; }
	// Placed in the scene, not made at run time.
	bool IsSceneObject() const { return isSceneObject; }
	// The template's, the same in every process and build.
	std::uint32_t TemplateId() const { return templateId; }

	// Server: the connection that owns it, or NoConnection. On a client: its own connection for what it owns.
	ConnectionId Owner() const { return owner; }
	void SetOwner(ConnectionId connection); // server

	bool IsServer() const;      // this peer decides
	bool IsClient() const;      // this peer shows
	bool IsOwnerClient() const; // this peer's player owns it; on a host all three can be true

	// Server: how many clients see it now, the host's own included.
	int ObserverCount() const;

	// Server: takes it off the network, on all peers, at the end of the frame or after so many seconds of game time. Of
	// several pending ones the first counts. An object of the scene stays, dormant, and can be spawned again.
	void NetworkDestroy(float delay = 0.0f);

	NetworkGameManager *Manager() const;

	// Runs a remote function of a component of this object where it belongs; see NetworkBehaviour for the shorter form.
	template <class R, class T, class... Params, class... Args>
	void Call(Component &target, R (T::*method)(Params...), Args &&...args)
	{
		CallOn(std::nullopt, target, method, std::forward<Args>(args)...);
	}
	// The same by somebody who knows where that is.
	template <class R, class T, class... Params, class... Args>
	void CallOn(std::optional<RunsOn> meant, Component &target, R (T::*method)(Params...), Args &&...args)
	{
		static_assert(sizeof...(Params) == sizeof...(Args));
		std::tuple<std::decay_t<Params>...> values(std::forward<Args>(args)...);
		const CallPlan plan = PlanCall(target, Detail::KeyOf(method), meant);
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
	friend class SyncFieldBase;
	friend class SyncListBase;

	struct CallPlan
	{
		std::uint8_t function = 0;
		bool isSent = false;
		bool runsHere = false;
	};
	struct Replication; // what the sending side remembers

	CallPlan PlanCall(Component &target, const Detail::MethodKey &method, std::optional<RunsOn> meant) const;
	void SendCall(std::uint8_t function, const NetWriter &arguments);

	// Once, when the object joins the network.
	void SetUp();
	void RaiseInitial();
	void RaiseOwner(bool isOwner);

	void FieldChanged(std::uint8_t index);
	void ListChanged(SyncListBase &list, ListOperation operation, int elementIndex);

	void WriteFields(NetWriter &writer, std::uint64_t which) const;
	void WriteState(NetWriter &writer, bool isForOwner) const;
	bool ReadState(NetReader &reader);

	ObjectId id;
	ConnectionId owner = NoConnection;
	std::uint32_t templateId = 0;
	bool isSpawned = false;
	bool isLeaving = false;
	bool isSceneObject = false;
	bool isSetUp = false;
	bool isOwnerClient = false; // of a client that is no server

	std::shared_ptr<const Detail::NetworkLayout> layout;
	std::vector<SyncFieldBase *> fields;
	std::vector<SyncListBase *> lists;
	std::vector<Ref<Component>> targets;
	std::vector<NetworkBehaviour *> behaviours;
	std::unique_ptr<Replication> replication;
};

}
