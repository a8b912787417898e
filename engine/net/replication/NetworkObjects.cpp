#include "engine/net/replication/NetworkObjects.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "engine/core/object/Fetch.h"
#include "engine/core/scene/Application.h"
#include "engine/net/replication/NetworkBehaviour.h"
#include "engine/net/replication/NetworkObjectsClient.h"
#include "engine/net/replication/NetworkObjectsServer.h"
#include "engine/net/replication/NetworkTransform.h"

namespace Talvaro
{

NetworkObjects::NetworkObjects(Application &value)
	: app(value), server(std::make_unique<Server>(*this)), client(std::make_unique<Client>(*this))
{
}

NetworkObjects::~NetworkObjects() = default;

void NetworkObjects::RegisterTemplate(SceneObject &object)
{
	living[Content::TemplateId(object.Name())] = &object;
}

// Takes it off this peer, and on the server off all others.
void NetworkObjects::Leave(NetworkIdentity &identity, DestroyReason reason)
{
	if (!identity.isSpawned || std::exchange(identity.isLeaving, true))
		return;
	// While it can still be found and can still call its clients.
	for (NetworkBehaviour *behaviour : std::vector(identity.behaviours))
		Detail::CallGuarded(behaviour, [&] { behaviour->OnNetworkDestroy(reason); });
	identity.isLeaving = false;
	if (!identity.isSpawned)
		return;
	Remove(identity);
	if (identity.isSceneObject)
	{
		dormant[identity.id] = &identity;
		identity.Self().SetActive(false);
	}
	else
		identity.Self().Destroy();
}

void NetworkObjects::Remove(NetworkIdentity &identity)
{
	if (IsServer())
		server->Remove(identity);
	spawned.erase(identity.id);
	identity.isSpawned = false;
	identity.isOwnerClient = false;
	identity.owner = NoConnection;
	NetworkIdentity::Replication &r = *identity.replication;
	if (r.isQueued)
		std::replace(queue.begin(), queue.end(), &identity, static_cast<NetworkIdentity *>(nullptr));
	r.isQueued = r.isFresh = false;
	r.viewers.clear();
	r.remoteViewers = 0;
	r.early.clear();
	r.listsForOwner.Clear();
	r.listsForOthers.Clear();
}

void NetworkObjects::Gone(NetworkIdentity &identity)
{
	if (identity.isSpawned)
		Remove(identity);
	dormant.erase(identity.id);
}

std::vector<NetworkIdentity *> NetworkObjects::CollectScene()
{
	std::vector<NetworkIdentity *> found;
	scene.clear();
	for (SceneObject *root : app.scenes.Roots())
	{
		if (manager && &manager->Self().Root() == root)
			continue;
		for (NetworkBehaviour *behaviour : root->GetAllInChildren<NetworkBehaviour>(true))
			if (NetworkIdentity &identity = behaviour->Identity();
				!identity.isSpawned && (found.empty() || found.back() != &identity))
				found.push_back(&identity);
	}
	for (NetworkIdentity *identity : found)
	{
		identity->isSceneObject = true;
		identity->templateId = identity->Self().TemplateId();
		scene.push_back(identity);
	}
	return found;
}

void NetworkObjects::End(bool destroysCopies)
{
	server->HideAll();
	const auto all = spawned;
	for (const auto &[id, identity] : all)
	{
		if (!identity->isSpawned)
			continue;
		for (NetworkBehaviour *behaviour : std::vector(identity->behaviours))
			Detail::CallGuarded(behaviour, [&] { behaviour->OnNetworkDestroy(DestroyReason::Ended); });
		if (!identity->isSpawned)
			continue;
		Remove(*identity);
		if (destroysCopies && !identity->isSceneObject)
			identity->Self().Destroy();
	}
	spawned.clear();
	dormant.clear();
	scene.clear();
	queue.clear();
	server->Clear();
	client->Clear();
}

// --- what moves

void NetworkObjects::AddMover(NetworkTransform &mover)
{
	movers.push_back({&mover, &mover.Self(), &mover.Identity()});
}

void NetworkObjects::RemoveMover(NetworkTransform &mover)
{
	const auto place =
		std::find_if(movers.begin(), movers.end(), [&](const Mover &entry) { return entry.transform == &mover; });
	if (place == movers.end())
		return;
	*place = movers.back();
	movers.pop_back();
}

void NetworkObjects::Follow()
{
	if (manager && manager->IsClient())
		for (const Mover &mover : movers)
			mover.transform->Follow();
}

// --- sending

void NetworkObjects::Queue(NetworkIdentity &identity)
{
	if (std::exchange(identity.replication->isQueued, true))
		return;
	queue.push_back(&identity);
}

// What was changed and whose interval has passed.
std::uint64_t NetworkObjects::Due(const NetworkIdentity &identity, double now) const
{
	const NetworkIdentity::Replication &r = *identity.replication;
	std::uint64_t due = 0;
	for (std::uint64_t left = r.dirty; left; left &= left - 1)
	{
		const int i = std::countr_zero(left);
		if (r.sent[static_cast<std::size_t>(i)] + identity.layout->fields[static_cast<std::size_t>(i)].interval <=
			now + 0.001)
			due |= std::uint64_t{1} << i;
	}
	return due;
}

void NetworkObjects::MarkSent(NetworkIdentity &identity, std::uint64_t fields, double now)
{
	NetworkIdentity::Replication &r = *identity.replication;
	r.dirty &= ~fields;
	for (; fields; fields &= fields - 1)
		r.sent[static_cast<std::size_t>(std::countr_zero(fields))] = now;
}

void NetworkObjects::SendChanges(NetworkIdentity &identity, std::uint64_t fields)
{
	MarkSent(identity, fields, app.clock.UnscaledTime());
	if (IsServer())
		server->SendChanges(identity, fields);
	else
		client->SendChanges(identity, fields);
}

// What of an object is due. What has to wait keeps it in the queue.
void NetworkObjects::SendDue(NetworkIdentity &identity, double now)
{
	NetworkIdentity::Replication &r = *identity.replication;
	if (IsServer() ? r.remoteViewers == 0 : !identity.isOwnerClient)
		r.dirty = 0;
	const std::uint64_t due = Due(identity, now), reliable = identity.layout->reliableFields;
	if (due & reliable || !r.listsForOwner.IsEmpty() || !r.listsForOthers.IsEmpty())
		SendChanges(identity, due & reliable);
	if (due & ~reliable)
	{
		MarkSent(identity, due & ~reliable, now);
		if (IsServer())
			server->SendState(identity, due & ~reliable);
		else
			client->SendState(identity, due & ~reliable, now);
	}
	r.isQueued = r.dirty != 0;
}

void NetworkObjects::SendQueue(double now)
{
	// Whatever moves is likely to be sent, so both are done in one go.
	for (std::size_t i = 0; i < movers.size(); ++i)
	{
		if (const std::size_t ahead = i + 6; ahead < movers.size())
		{
			Fetch(movers[ahead].transform, sizeof(NetworkTransform));
			Fetch(movers[ahead].object, sizeof(SceneObject));
			Fetch(movers[ahead].identity, sizeof(NetworkIdentity));
		}
		if (const std::size_t ahead = i + 3; ahead < movers.size())
			if (const NetworkIdentity &identity = *movers[ahead].identity; identity.replication)
			{
				Fetch(identity.replication.get(), 128);
				Fetch(identity.fields.data(), 64);
			}
		if (const std::size_t ahead = i + 1; ahead < movers.size())
			if (const NetworkIdentity &identity = *movers[ahead].identity; identity.replication)
				Fetch(identity.replication->sent.data(), identity.replication->sent.size() * sizeof(double));
		NetworkIdentity *identity = movers[i].transform->Report();
		if (identity && identity->replication->isQueued)
			SendDue(*identity, now);
	}
	std::size_t kept = 0;
	for (std::size_t i = 0; i < queue.size(); ++i)
	{
		NetworkIdentity *identity = queue[i];
		if (!identity || !identity->replication->isQueued)
			continue;
		SendDue(*identity, now);
		if (identity->replication->isQueued)
			queue[kept++] = identity;
	}
	queue.resize(kept);
}

// An object's part of a state packet: its id, the length of the rest, fields by number.
void NetworkObjects::WriteBlock(NetWriter &to, const NetworkIdentity &identity, std::uint64_t fields)
{
	values.Clear();
	identity.WriteFields(values, fields);
	to.Value(identity.id);
	to.Packed(static_cast<std::uint32_t>(values.Size()));
	to.Append(values.Bytes());
}

// What was sent for the last time in a packet of this time: later values need no repetition of earlier ones.
void NetworkObjects::Missed(const NetworkIdentity &identity, double sent, Repetitions &again)
{
	std::uint64_t fields = 0;
	for (std::size_t i = 0; i < identity.fields.size(); ++i)
		if (identity.replication->sent[i] == sent)
			fields |= std::uint64_t{1} << i;
	if (fields &= ~identity.layout->reliableFields)
		again[identity.id] |= fields;
}

void NetworkObjects::MissedAgain(std::span<const StateStream::Part> parts, double sent, Repetitions &again) const
{
	for (const StateStream::Part &part : parts)
		if (const NetworkIdentity *identity = Find(part.object))
			for (std::size_t i = 0; i < identity->fields.size(); ++i)
				if (part.fields >> i & 1 && identity->replication->sent[i] <= sent)
					again[part.object] |= std::uint64_t{1} << i;
}

void NetworkObjects::SendCall(NetworkIdentity &identity, const Detail::RemoteFunction &function, std::uint8_t number,
							  const NetWriter &arguments)
{
	const NetworkIdentity::Replication &r = *identity.replication;
	// What was written before the call arrives before it.
	if (r.dirty & identity.layout->reliableFields || !r.listsForOwner.IsEmpty())
		SendChanges(identity, r.dirty & identity.layout->reliableFields);
	NetWriter message;
	message.Value(identity.id);
	message.Value(number);
	message.Append(arguments.Bytes());
	if (IsServer())
		server->SendCall(identity, function, message);
	else
		client->Send(LayerMessage::Call, message, function.options.channel);
}

}
