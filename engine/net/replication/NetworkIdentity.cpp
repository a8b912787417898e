#include "engine/net/replication/NetworkIdentity.h"

#include <algorithm>
#include <bit>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/UpdateScheduler.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkBehaviour.h"
#include "engine/net/replication/NetworkObjectsServer.h"
#include "engine/net/replication/NetworkTransform.h"

namespace Talvaro
{

NetworkIdentity::NetworkIdentity() = default;

// An object that was never active gets no OnDestroy. Its other components may already be deleted here.
NetworkIdentity::~NetworkIdentity()
{
	for (FieldSlot &slot : fields)
		if (slot.field)
			std::exchange(slot.field, nullptr)->identity = nullptr;
	for (SyncListBase *list : lists)
		if (list)
			list->identity = nullptr;
	if (isSpawned)
		objects->OnObjectDestroyed(*this);
}

void NetworkIdentity::Describe(ClassInfo<NetworkIdentity> &c)
{
	c.Base<Component>();
	c.Fields<&NetworkIdentity::visibleRange>();
}

void NetworkBehaviour::Describe(ClassInfo<NetworkBehaviour> &c)
{
	c.Base<Component>();
}

NetworkIdentity &NetworkBehaviour::GetNetworkIdentity() const
{
	if (!identity)
		identity = &Self().GetOrAdd<NetworkIdentity>();
	return *identity;
}

// Every entity calls this several times per frame; the cached pointer halves the indirections.
const NetworkGameManager *NetworkBehaviour::CachedManager() const
{
	if (!objects)
		objects = &App().Get<NetworkObjects>();
	return objects->manager;
}

bool NetworkBehaviour::IsServer() const
{
	const NetworkGameManager *manager = CachedManager();
	return manager && manager->IsServer();
}

bool NetworkBehaviour::IsClient() const
{
	const NetworkGameManager *manager = CachedManager();
	return manager && manager->IsClient();
}

bool NetworkBehaviour::IsOwnerClient() const
{
	// A dedicated server controls no player. It asks in every frame, and is spared the identity's cold cache line.
	const NetworkGameManager *manager = CachedManager();
	const bool isDedicatedServer = manager && manager->IsServer() && !manager->IsClient();
	return !isDedicatedServer && GetNetworkIdentity().IsOwnerClient();
}

NetworkGameManager *NetworkIdentity::Manager() const
{
	return (objects ? *objects : App().Get<NetworkObjects>()).manager;
}

bool NetworkIdentity::IsServer() const
{
	const NetworkGameManager *manager = Manager();
	return manager && manager->IsServer();
}

bool NetworkIdentity::IsClient() const
{
	const NetworkGameManager *manager = Manager();
	return manager && manager->IsClient();
}

bool NetworkIdentity::IsOwnerClient() const
{
	if (!isSpawned)
		return false;
	if (isOwnerClient)
		return true;
	if (owner == NoConnection)
		return false;
	const NetworkGameManager *manager = Manager();
	return manager && manager->IsClient() && manager->LocalConnection() == owner;
}

int NetworkIdentity::ObserverCount() const
{
	return replication ? static_cast<int>(replication->observers.size()) : 0;
}

void NetworkIdentity::SetOwner(ConnectionId connection)
{
	if (IsServer())
		App().Get<NetworkObjects>().ServerSide().SetOwner(*this, connection);
}

void NetworkIdentity::NetworkDestroy(float delay)
{
	if (IsServer())
		App().Get<NetworkObjects>().ServerSide().Destroy(*this, delay);
}

std::vector<const std::type_info *> NetworkIdentity::SyncedTypes() const
{
	std::vector<const std::type_info *> types;
	for (const FieldSlot &slot : fields)
		types.push_back(&typeid(*slot.field));
	for (const SyncListBase *list : lists)
		types.push_back(&typeid(*list));
	return types;
}

void NetworkIdentity::OnDestroy()
{
	if (isSpawned || isSceneObject)
		App().Get<NetworkObjects>().OnObjectDestroyed(*this);
}

// --- setup

void NetworkIdentity::SetUp()
{
	if (isSetUp)
		return;
	isSetUp = true;
	for (NetworkBehaviour *behaviour : Self().GetAll<NetworkBehaviour>())
		behaviours.push_back(behaviour);
	std::size_t key = templateId;
	for (const NetworkBehaviour *behaviour : behaviours)
		key = key * 31 + std::hash<const ClassType *>()(&behaviour->Type());
	objects = &App().Get<NetworkObjects>();
	auto &known = objects->Layout(key);
	NetworkSetup setup(*this, known);
	for (NetworkBehaviour *behaviour : behaviours)
	{
		setup.behaviour = behaviour;
		if (behaviour)
			Detail::CallGuarded(behaviour, [&] { behaviour->SetupNetwork(setup); });
	}
	layout = known = setup.Finish();
	replication = std::make_unique<Replication>();
	NetworkObjects::RegisterTransform(*this);
	for (const NetworkBehaviour *behaviour : behaviours)
		if (WorkingSets *sets = behaviour ? App().GetUpdateScheduler().FindWorkingSets(*behaviour) : nullptr)
		{
			sets->update.Add(owner, objects, isSpawned, replication, replication->observers);
			sets->lateUpdate.Add(owner, objects, isSpawned);
			if (const NetworkTransform *transform = replication->transform)
				sets->lateUpdate.Add(transform->ownerCanSend);
		}
}

void NetworkIdentity::RaiseInitial(bool isReplacement)
{
	for (const FieldSlot &slot : fields)
		if (slot.field && slot.field->isWritten)
			slot.field->RaiseInitial();
	for (SyncListBase *list : lists)
		if (list && list->isWritten)
			list->RaiseInitial(isReplacement);
}

void NetworkIdentity::NotifyOwnerChanged(bool isOwner)
{
	for (NetworkBehaviour *behaviour : behaviours)
		if (behaviour)
			Detail::CallGuarded(behaviour, [&] { behaviour->OnSetOwnerClient(isOwner); });
}

void NetworkIdentity::NotifyObserved()
{
	for (NetworkBehaviour *behaviour : behaviours)
		if (behaviour)
			Detail::CallGuarded(behaviour, [&] { behaviour->OnObserved(); });
}

// Called from the element's base destructor. The others keep their indices.
void NetworkIdentity::ElementDestroyed(const SyncElement &element)
{
	if (element.index < fields.size() && fields[element.index].field == &element)
		fields[element.index].field = nullptr;
	else if (element.index < lists.size())
		lists[element.index] = nullptr;
}

// --- changes

void NetworkIdentity::FieldChanged(std::uint8_t index)
{
	if (!isSpawned)
		return;
	const std::uint64_t bit = std::uint64_t{1} << index;
	const bool isOwnerWritten = layout->ownerWrittenFields & bit;
	Replication &r = *replication;
	if (objects->IsServer())
	{
		r.fromOwner &= ~bit;
		if (isOwnerWritten && owner != NoConnection)
			fields[index].revision = ++r.lastRevision;
	}
	else if (isOwnerClient && isOwnerWritten)
		r.fromOwner |= bit;
	else
		return;
	r.dirty |= bit;
	objects->Queue(*this);
}

// List operations are serialized immediately: the element may change or be removed before the frame ends.
void NetworkIdentity::ListChanged(SyncListBase &list, ListOperation operation, int elementIndex)
{
	if (!isSpawned || replication->remoteObserverCount == 0 || !IsServer())
		return;
	const bool isForAll = layout->lists[list.index].to == Receivers::All;
	if (!isForAll && (owner == NoConnection || IsOwnerClient()))
		return;
	Replication &r = *replication;
	const std::size_t before = r.listsForOwner.Size();
	list.WriteOperation(true, r.listsForOwner, operation, elementIndex);
	if (isForAll)
	{
		if (SyncListBase::DiffersForOwner(r.listsForOwner))
			list.WriteOperation(false, r.listsForOthers, operation, elementIndex);
		else
			r.listsForOthers.Append(std::span(r.listsForOwner.Bytes()).subspan(before));
	}
	objects->Queue(*this);
}

void NetworkIdentity::WriteFields(NetWriter &writer, std::uint64_t fieldMask, bool hasRevisions) const
{
	for (; fieldMask; fieldMask &= fieldMask - 1)
	{
		const auto i = static_cast<std::uint8_t>(std::countr_zero(fieldMask));
		const FieldSlot &slot = fields[i];
		if (!slot.field)
			continue;
		if (hasRevisions && layout->ownerWrittenFields >> i & 1)
		{
			writer.Value(static_cast<std::uint8_t>(RevisionFlag | i));
			writer.Packed(slot.revision);
		}
		else
			writer.Value(i);
		slot.field->Write(writer);
	}
}

// Writes everything that differs from the template: fields by index, then whole lists.
void NetworkIdentity::WriteState(NetWriter &writer, bool isForOwner) const
{
	// A scene object's replica outlives a despawn, and may still hold a write that the server refused.
	const std::uint64_t fieldMask =
		NetworkObjects::WrittenFields(*this) | (isSceneObject ? layout->ownerWrittenFields : 0);
	WriteFields(writer, isForOwner ? fieldMask : fieldMask & ~layout->ownerFields, false);
	for (SyncListBase *list : lists)
		if (list && list->isWritten && (isForOwner || layout->lists[list->index].to == Receivers::All))
		{
			writer.Value(static_cast<std::uint8_t>(ListFlag | list->index));
			list->WriteAll(isForOwner, writer);
		}
}

// --- RPCs

NetworkIdentity::CallPlan NetworkIdentity::PlanCall(Component &target, const Detail::MethodKey &method,
													std::optional<RunsOn> expected) const
{
	const bool isServer = IsServer();
	const Detail::RemoteFunction *function = nullptr;
	CallPlan plan;
	if (layout)
		for (const Detail::RemoteFunction &known : layout->functions)
			if (known.method == method && targets[known.target].Identity() == target.Identity())
			{
				function = &known;
				plan.function = static_cast<std::uint8_t>(&known - layout->functions.data());
				break;
			}
	if (!function)
	{
		if (layout)
			LogError("[NetworkIdentity] {} calls an RPC that it did not register: call ignored", DisplayName());
		return {};
	}
	if (expected && *expected != function->runsOn)
		LogError("[NetworkIdentity] {} calls {} with the wrong target: using the registered one", DisplayName(),
				 function->name);
	if (!isServer)
	{
		const bool isOwnerCallable = function->runsOn == RunsOn::Server || function->options.isOwnerCallable;
		plan.isSent = isSpawned && isOwnerCallable;
		if (isSpawned && !(isOwnerCallable && IsOwnerClient()) && objects->refusedCalls.insert(function->name).second)
			LogWarning("[NetworkIdentity] {} is refused to {}: {}", function->name, DisplayName(),
					   isOwnerCallable ? "this client does not own the object. Call through one that it owns, such as "
										 "the player's character"
									   : "only the server may call it");
		return plan;
	}
	const bool isLocal = IsOwnerClient();
	plan.runsHere = function->runsOn != RunsOn::Owner || isLocal;
	if (isSpawned && function->runsOn == RunsOn::Owner)
		plan.isSent = owner != NoConnection && !isLocal;
	else if (isSpawned && function->runsOn == RunsOn::Everyone)
		plan.isSent = replication->remoteObserverCount > 0 || replication->isSpawnPending;
	return plan;
}

void NetworkIdentity::SendCall(std::uint8_t function, const NetWriter &arguments)
{
	if (isOwnerClient && layout->functions[function].options.channel == Channel::Reliable)
		for (NetworkBehaviour *behaviour : behaviours)
			if (behaviour)
				behaviour->OnBeforeServerCall();
	objects->onCallSent(layout->functions[function].name, arguments);
	objects->SendCall(*this, layout->functions[function], function, arguments);
}

}
