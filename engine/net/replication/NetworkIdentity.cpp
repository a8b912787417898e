#include "engine/net/replication/NetworkIdentity.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkBehaviour.h"
#include "engine/net/replication/NetworkObjectsServer.h"

namespace Talvaro
{

NetworkIdentity::NetworkIdentity() = default;
NetworkIdentity::~NetworkIdentity() = default;

void NetworkIdentity::Describe(ClassInfo<NetworkIdentity> &c)
{
	c.Base<Component>();
	c.Field("visibleRange", &NetworkIdentity::visibleRange);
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

NetworkGameManager *NetworkIdentity::Manager() const
{
	return App().Get<NetworkObjects>().manager;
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
	const NetworkGameManager *manager = Manager();
	return owner != NoConnection && manager && manager->IsClient() && manager->LocalConnection() == owner;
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
	behaviours = Self().GetAll<NetworkBehaviour>();
	std::size_t key = templateId;
	for (const NetworkBehaviour *behaviour : behaviours)
		key = key * 31 + std::hash<const ClassType *>()(&behaviour->Type());
	auto &known = App().Get<NetworkObjects>().Layout(key);
	NetworkSetup setup(*this, known);
	for (NetworkBehaviour *behaviour : behaviours)
	{
		setup.behaviour = behaviour;
		Detail::CallGuarded(behaviour, [&] { behaviour->SetupNetwork(setup); });
	}
	layout = known = setup.Finish();
	replication = std::make_unique<Replication>();
	replication->lastSentTime.assign(fields.size(), -1e9);
}

void NetworkIdentity::RaiseInitial()
{
	for (SyncFieldBase *field : fields)
		if (field->isWritten)
			field->RaiseInitial();
	for (SyncListBase *list : lists)
		list->RaiseInitial();
}

void NetworkIdentity::NotifyOwnerChanged(bool isOwner)
{
	for (NetworkBehaviour *behaviour : std::vector(behaviours))
		Detail::CallGuarded(behaviour, [&] { behaviour->OnSetOwnerClient(isOwner); });
}

// --- changes

void NetworkIdentity::FieldChanged(std::uint8_t index)
{
	if (!isSpawned)
		return;
	const std::uint64_t bit = std::uint64_t{1} << index;
	if (!IsServer() && !(isOwnerClient && layout->ownerWrittenFields & bit))
		return;
	replication->dirty |= bit;
	replication->fromOwner &= ~bit;
	App().Get<NetworkObjects>().Queue(*this);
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
	App().Get<NetworkObjects>().Queue(*this);
}

void NetworkIdentity::WriteFields(NetWriter &writer, std::uint64_t fieldMask) const
{
	for (std::size_t i = 0; i < fields.size(); ++i)
		if (fieldMask >> i & 1)
		{
			writer.Value(static_cast<std::uint8_t>(i));
			fields[i]->Write(writer);
		}
}

// Writes everything that differs from the template: fields by index, then whole lists.
void NetworkIdentity::WriteState(NetWriter &writer, bool isForOwner) const
{
	std::uint64_t fieldMask = 0;
	for (std::size_t i = 0; i < fields.size(); ++i)
		if (fields[i]->isWritten)
			fieldMask |= std::uint64_t{1} << i;
	WriteFields(writer, isForOwner ? fieldMask : fieldMask & ~layout->ownerFields);
	for (SyncListBase *list : lists)
		if (list->isWritten && (isForOwner || layout->lists[list->index].to == Receivers::All))
		{
			writer.Value(static_cast<std::uint8_t>(0x80 | list->index));
			list->WriteAll(isForOwner, writer);
		}
}

bool NetworkIdentity::ReadState(NetReader &reader)
{
	while (!reader.IsAtEnd())
	{
		const auto index = reader.Read<std::uint8_t>();
		if (index < fields.size())
		{
			if (fields[index]->Receive(reader, SyncFieldBase::Source::InitialState) ==
				SyncFieldBase::ReceiveResult::Malformed)
				return false;
		}
		else if (const std::size_t list = index & 0x7F;
				 !(index & 0x80) || list >= lists.size() || !lists[list]->ReceiveAll(reader))
			return false;
	}
	return !reader.HasFailed();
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
		plan.isSent = isSpawned && (function->runsOn == RunsOn::Server || function->options.isOwnerCallable);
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
	App().Get<NetworkObjects>().SendCall(*this, layout->functions[function], function, arguments);
}

}
