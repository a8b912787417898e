#include "engine/net/replication/NetworkObjectsServer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/object/Fetch.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkBehaviour.h"

namespace Talvaro
{

namespace
{

constexpr double lookInterval = 0.4;  // seconds between two looks at what a client sees
constexpr double moveInterval = 0.25; // in which every object's place in the grid is brought up to date
constexpr double soonAfterSpawn = 2.0;

template <class List, class Value> void EraseOne(List &list, const Value &value)
{
	if (const auto place = std::find(list.begin(), list.end(), value); place != list.end())
	{
		*place = std::move(list.back());
		list.pop_back();
	}
}

}

NetworkObjects::Server::Server(NetworkObjects &value) : objects(value) {}

Endpoint *NetworkObjects::Server::ServerEnd() const
{
	return objects.manager ? objects.manager->Server() : nullptr;
}

// --- the world

NetworkIdentity &NetworkObjects::Server::Spawn(SceneObject &object, ConnectionId owner)
{
	NetworkIdentity &identity = object.GetOrAdd<NetworkIdentity>();
	if (identity.isSpawned)
		return identity;
	if (!objects.IsServer())
	{
		LogError("[NetworkObjects] Only a server spawns objects: {} stays on this peer", object.Name());
		return identity;
	}
	identity.templateId = object.TemplateId();
	if (const std::uint32_t byName = Content::TemplateId(object.Name()); objects.living.contains(byName))
		identity.templateId = byName;
	if (identity.templateId == 0)
		LogError("[NetworkObjects] {} comes from no template: clients won't see it", object.Name());
	Join(identity, ++lastId, owner);
	return identity;
}

NetworkIdentity *NetworkObjects::Server::SpawnSceneObject(ObjectId id, Vector3 position, const Quaternion &rotation,
														  ConnectionId owner)
{
	const auto found = objects.dormant.find(id);
	if (found == objects.dormant.end())
	{
		LogWarning("[NetworkObjects] The scene has no object {} to be spawned again", id);
		return nullptr;
	}
	NetworkIdentity &identity = *found->second;
	objects.dormant.erase(found);
	identity.Self().SetPlace(position, rotation);
	identity.Self().SetActive(true);
	Join(identity, id, owner);
	return &identity;
}

void NetworkObjects::Server::Join(NetworkIdentity &identity, ObjectId id, ConnectionId owner)
{
	const bool isNew = !identity.isSetUp;
	identity.SetUp();
	identity.id = id;
	identity.owner = owner;
	identity.isSpawned = true;
	objects.spawned[id] = &identity;

	NetworkIdentity::Replication &r = *identity.replication;
	r.dirty = r.fromOwner = 0;
	r.received.clear();
	r.isFresh = true;
	r.slot = grid.Add(&identity, identity.Position(), identity.visibleRange);
	if (Viewer *viewer = FindViewer(owner))
		viewer->sight.owned.push_back(r.slot);
	fresh.push_back(&identity);
	if (identity.layout->alwaysSentFields)
		constant.push_back(&identity);
	if (identity.IsOwnerClient())
		notices.push_back({&identity, true});
	if (isNew)
		identity.RaiseInitial();
}

void NetworkObjects::Server::Destroy(NetworkIdentity &identity, float delay)
{
	if (!identity.isSpawned)
		return;
	if (delay > 0.0f)
		timers.push_back({&identity, objects.app.clock.Time() + delay});
	else
		objects.Leave(identity, DestroyReason::Requested);
}

void NetworkObjects::Server::Remove(NetworkIdentity &identity)
{
	const NetworkIdentity::Replication &r = *identity.replication;
	objects.SendChanges(identity, r.dirty & identity.layout->reliableFields);
	for (Viewer *viewer : std::vector(r.viewers))
		Hide(*viewer, identity, DestroyReason::Requested);
	if (Viewer *viewer = FindViewer(identity.owner))
		EraseOne(viewer->sight.owned, r.slot);
	grid.Remove(r.slot);
	for (Timer &timer : timers)
		if (timer.identity.Identity() == identity.Identity())
			timer.due = -1.0; // it may come back, and then not be destroyed for something long past
}

void NetworkObjects::Server::SetOwner(NetworkIdentity &identity, ConnectionId connection)
{
	if (!identity.isSpawned || identity.owner == connection)
		return;
	NetworkIdentity::Replication &r = *identity.replication;
	objects.SendChanges(identity, r.dirty & identity.layout->reliableFields);
	const bool wasOwner = identity.IsOwnerClient();
	if (Viewer *before = FindViewer(identity.owner))
	{
		EraseOne(before->sight.owned, r.slot);
		if (!before->isLocal && before->sight.Sees(r.slot))
		{
			scratch.Clear();
			scratch.Value(identity.id);
			scratch.Value(false);
			SendToViewer(*before, LayerMessage::Owner, scratch);
		}
	}
	identity.owner = connection;
	r.fromOwner = 0;
	r.received.clear(); // the new owner numbers his packets himself
	if (wasOwner || identity.IsOwnerClient())
		notices.push_back({&identity, identity.IsOwnerClient()});
	Viewer *after = FindViewer(connection);
	if (!after)
		return;
	after->sight.owned.push_back(r.slot);
	after->sight.nextLook = 0.0; // it may look from somewhere else now
	if (r.isFresh || !after->isReady)
		return;
	if (!after->sight.Sees(r.slot))
		return Show(*after, identity);
	if (after->isLocal)
		return;
	scratch.Clear();
	scratch.Value(identity.id);
	scratch.Value(true);
	scratch.Value(static_cast<std::uint16_t>(after->stream.Next()));
	identity.WriteState(scratch, true);
	SendToViewer(*after, LayerMessage::Owner, scratch);
}

void NetworkObjects::Server::SpawnScene()
{
	for (NetworkIdentity *identity : objects.CollectScene())
	{
		const ObjectId id = ++lastId;
		if (identity->Self().IsActive())
			Join(*identity, id, NoConnection);
		else
		{
			identity->id = id;
			objects.dormant[id] = identity;
		}
	}
}

void NetworkObjects::Server::Clear()
{
	for (const auto &[id, viewer] : viewers)
		viewer->sight.owned.clear();
	fresh.clear();
	constant.clear();
	timers.clear();
	notices.clear();
}

// --- who sees what

Viewer *NetworkObjects::Server::FindViewer(ConnectionId connection) const
{
	const auto found = viewers.find(connection);
	return found == viewers.end() ? nullptr : found->second.get();
}

void NetworkObjects::Server::AddViewer(ConnectionId connection)
{
	auto &viewer = viewers[connection];
	if (!viewer)
	{
		const LinkId link = ServerEnd()->LinkOf(connection);
		viewer = std::make_unique<Viewer>(connection, link, packet,
										  [this, link](const NetWriter &state)
										  {
											  if (Endpoint *server = ServerEnd())
												  server->SendAlone(link, Number(LayerMessage::State), state.Bytes());
										  });
		viewer->isLocal = objects.manager->LocalConnection() == connection;
	}
	viewer->isReady = true;
	watching.clear();
	viewer->sight.nextLook = 0.0;
	viewer->sight.owned.clear();
	for (const auto &[id, identity] : objects.spawned)
		if (identity->owner == connection)
			viewer->sight.owned.push_back(identity->replication->slot);
}

void NetworkObjects::Server::SyncViewers(const std::vector<NetworkPlayer> &players)
{
	// In the order of their connections, both; nearly always they are the same.
	std::size_t i = 0;
	bool isSame = true;
	for (const NetworkPlayer &player : players)
		if (player.isReady)
			isSame &= i < watching.size() && watching[i++]->id == player.connection;
	if (isSame && i == watching.size())
		return;
	for (const NetworkPlayer &player : players)
		if (const Viewer *viewer = FindViewer(player.connection); player.isReady && !(viewer && viewer->isReady))
			AddViewer(player.connection);
	watching.clear();
	for (const auto &[id, viewer] : viewers)
		if (viewer->isReady)
			watching.push_back(viewer.get());
	std::sort(watching.begin(), watching.end(), [](const Viewer *a, const Viewer *b) { return a->id < b->id; });
}

void NetworkObjects::Server::RemoveViewer(ConnectionId connection)
{
	const auto found = viewers.find(connection);
	if (found == viewers.end())
		return;
	for (const auto &[id, identity] : objects.spawned)
		if (auto &r = *identity->replication;
			std::find(r.viewers.begin(), r.viewers.end(), found->second.get()) != r.viewers.end())
		{
			EraseOne(r.viewers, found->second.get());
			r.remoteViewers -= found->second->isLocal ? 0 : 1;
		}
	viewers.erase(found);
	watching.clear();
}

void NetworkObjects::Server::HideAll()
{
	for (const auto &[id, viewer] : viewers)
	{
		viewer->isReady = false;
		watching.clear();
		viewer->sight.seen.clear();
		viewer->again.clear();
	}
	for (const auto &[id, identity] : objects.spawned)
		if (identity->replication)
		{
			identity->replication->viewers.clear();
			identity->replication->remoteViewers = 0;
		}
}

void NetworkObjects::Server::Show(Viewer &viewer, NetworkIdentity &identity)
{
	NetworkIdentity::Replication &r = *identity.replication;
	auto &seen = viewer.sight.seen;
	seen.insert(std::lower_bound(seen.begin(), seen.end(), r.slot), r.slot);
	r.viewers.push_back(&viewer);
	if (viewer.isLocal)
		return;
	++r.remoteViewers;

	const bool isOwner = identity.owner == viewer.id;
	const bool isScene = identity.isSceneObject;
	scratch.Clear();
	scratch.Value(identity.id);
	scratch.Value(static_cast<std::uint8_t>((isScene ? 1 : 0) | (isOwner ? 2 : 0)));
	if (isScene)
		scratch.Packed(static_cast<std::uint32_t>(std::find_if(objects.scene.begin(), objects.scene.end(),
															   [&](const auto &entry) { return entry == &identity; }) -
												  objects.scene.begin()));
	else
		scratch.Value(identity.templateId);
	scratch.Value(identity.Position());
	scratch.Value(identity.Rotation());
	scratch.Value(static_cast<std::uint16_t>(viewer.stream.Next()));
	identity.WriteState(scratch, isOwner);
	SendToViewer(viewer, LayerMessage::Spawn, scratch);
	if (r.isFresh)
		for (const auto &call : r.early)
			if (isOwner || !call.isForOwner)
				ServerEnd()->SendBytes(viewer.id, Number(LayerMessage::Call), call.bytes);
}

void NetworkObjects::Server::Hide(Viewer &viewer, NetworkIdentity &identity, DestroyReason reason)
{
	NetworkIdentity::Replication &r = *identity.replication;
	auto &seen = viewer.sight.seen;
	if (const auto place = std::lower_bound(seen.begin(), seen.end(), r.slot); place != seen.end() && *place == r.slot)
		seen.erase(place);
	EraseOne(r.viewers, &viewer);
	if (viewer.isLocal)
		return;
	--r.remoteViewers;
	scratch.Clear();
	scratch.Value(identity.id);
	scratch.Value(reason);
	SendToViewer(viewer, LayerMessage::Destroy, scratch);
}

void NetworkObjects::Server::Look(Viewer &viewer)
{
	GridViewer &sight = viewer.sight;
	for (std::uint32_t slot : sight.owned)
		grid.Move(slot, static_cast<NetworkIdentity *>(grid.Object(slot))->Position());
	grid.Look(sight, inside, edge);
	before = sight.seen;
	// Who owns nothing has no place to look from, and keeps what he saw.
	if (!sight.owned.empty())
		for (std::uint32_t slot : before)
			if (!std::binary_search(inside.begin(), inside.end(), slot) &&
				!std::binary_search(edge.begin(), edge.end(), slot))
				Hide(viewer, *static_cast<NetworkIdentity *>(grid.Object(slot)), DestroyReason::OutOfView);
	for (std::uint32_t slot : inside)
		if (!std::binary_search(before.begin(), before.end(), slot))
			Show(viewer, *static_cast<NetworkIdentity *>(grid.Object(slot)));
}

// --- sending

void NetworkObjects::Server::SendToViewer(Viewer &viewer, LayerMessage message, const NetWriter &writer,
										  Channel channel)
{
	if (Endpoint *server = ServerEnd())
		server->SendBytes(viewer.id, Number(message), writer.Bytes(), channel);
}

void NetworkObjects::Server::SendChanges(NetworkIdentity &identity, std::uint64_t fields)
{
	NetworkIdentity::Replication &r = *identity.replication;
	if (r.remoteViewers > 0)
	{
		const std::uint64_t forOthers = fields & ~identity.layout->ownerFields;
		const std::uint64_t forOwner = fields & ~r.fromOwner;
		bool isWritten = false;
		for (Viewer *viewer : r.viewers)
		{
			if (viewer->isLocal)
				continue;
			const bool isOwner = viewer->id == identity.owner;
			const NetWriter &lists = isOwner ? r.listsForOwner : r.listsForOthers;
			if (!(isOwner ? forOwner : forOthers) && lists.IsEmpty())
				continue;
			NetWriter &message = isOwner ? scratchForOwner : scratch;
			if (isOwner || !isWritten)
			{
				message.Clear();
				message.Value(identity.id);
				identity.WriteFields(message, isOwner ? forOwner : forOthers);
				message.Append(lists.Bytes());
				isWritten |= !isOwner;
			}
			SendToViewer(*viewer, LayerMessage::Update, message);
		}
	}
	r.listsForOwner.Clear();
	r.listsForOthers.Clear();
}

// Written once for all who see it; SendStateTo hands it out.
void NetworkObjects::Server::SendState(NetworkIdentity &identity, std::uint64_t fields)
{
	const NetworkIdentity::Replication &r = *identity.replication;
	if (r.remoteViewers == 0)
		return;
	if (changed.size() < grid.SlotCount())
		changed.resize(grid.SlotCount());
	const std::uint64_t forOthers = fields & ~identity.layout->ownerFields;
	const std::uint64_t forOwner = fields & ~r.fromOwner;
	Changed &entry = changed[r.slot];
	const auto write = [&](std::uint64_t which)
	{
		const std::size_t begin = blocks.Size();
		if (which)
			objects.WriteBlock(blocks, identity, which);
		return static_cast<std::uint32_t>(blocks.Size() - begin);
	};
	entry.frame = frame;
	entry.begin = static_cast<std::uint32_t>(blocks.Size());
	entry.size = write(forOthers);
	entry.isOwnersDifferent = forOwner != forOthers && identity.owner != NoConnection;
	entry.ownerSize = entry.isOwnersDifferent ? write(forOwner) : 0;
}

// Client by client: his packet and the few objects around him stay in the cache.
void NetworkObjects::Server::SendStateTo(Viewer &viewer, double now)
{
	const std::span<const std::uint8_t> all = blocks.Bytes();
	for (const std::uint32_t slot : viewer.sight.seen)
	{
		if (slot >= changed.size() || changed[slot].frame != frame)
			continue;
		const Changed &entry = changed[slot];
		const auto &owned = viewer.sight.owned;
		const bool isOwners = entry.isOwnersDifferent && std::find(owned.begin(), owned.end(), slot) != owned.end();
		const std::size_t size = isOwners ? entry.ownerSize : entry.size;
		if (size > 0)
			viewer.stream.Add(all.subspan(entry.begin + (isOwners ? entry.size : 0u), size), now);
	}
}

StateStream::Lost NetworkObjects::Server::LostBy(Viewer &viewer)
{
	return [this, &viewer](double sent, std::span<const StateStream::Part> repeated)
	{
		for (const std::uint32_t slot : viewer.sight.seen)
			NetworkObjects::Missed(*static_cast<NetworkIdentity *>(grid.Object(slot)), sent, viewer.again);
		objects.MissedAgain(repeated, sent, viewer.again);
	};
}

void NetworkObjects::Server::Repeat(Viewer &viewer, double now)
{
	viewer.stream.CheckTimes(now, LostBy(viewer));
	if (viewer.again.empty())
		return;
	for (auto [id, fields] : std::exchange(viewer.again, {}))
	{
		NetworkIdentity *identity = objects.Find(id);
		if (!identity || !viewer.sight.Sees(identity->replication->slot))
			continue;
		fields &= identity->owner == viewer.id ? ~identity->replication->fromOwner : ~identity->layout->ownerFields;
		if (!fields)
			continue;
		block.Clear();
		objects.WriteBlock(block, *identity, fields);
		viewer.stream.Repeat({id, fields}, block.Bytes(), now);
	}
}

void NetworkObjects::Server::SendCall(NetworkIdentity &identity, const Detail::RemoteFunction &function,
									  const NetWriter &message)
{
	NetworkIdentity::Replication &r = *identity.replication;
	const bool isForOwner = function.runsOn == RunsOn::Owner;
	if (r.isFresh)
	{
		r.early.push_back({isForOwner, message.Bytes()});
		return;
	}
	// Nothing may overtake the object itself.
	const Channel channel =
		objects.app.clock.UnscaledTime() - r.spawned < soonAfterSpawn ? Channel::Reliable : function.options.channel;
	for (Viewer *viewer : r.viewers)
		if (!viewer->isLocal && (!isForOwner || viewer->id == identity.owner))
			SendToViewer(*viewer, LayerMessage::Call, message, channel);
}

void NetworkObjects::Server::Flush()
{
	const double now = objects.app.clock.UnscaledTime();
	for (std::size_t i = 0; i < timers.size(); ++i)
		if (timers[i].due >= 0.0 && timers[i].due <= objects.app.clock.Time())
		{
			timers[i].due = -1.0;
			if (NetworkIdentity *identity = timers[i].identity)
				objects.Leave(*identity, DestroyReason::Requested);
		}
	std::erase_if(timers, [](const Timer &timer) { return timer.due < 0.0; });

	for (const auto &reference : constant)
		if (NetworkIdentity *identity = reference; identity && identity->isSpawned)
		{
			identity->replication->dirty |= identity->layout->alwaysSentFields;
			objects.Queue(*identity);
		}

	// Changes first: who is shown an object afterwards gets its state with them.
	++frame;
	blocks.Clear();
	objects.SendQueue(now);

	// Each object's place is looked at some times a second, a few of them in each frame.
	grid.SetRange(objects.manager->visibleRange);
	if (const std::uint32_t slots = grid.SlotCount())
	{
		const double share = std::min(objects.app.clock.UnscaledDeltaTime() / moveInterval, 1.0);
		for (auto left = static_cast<std::uint32_t>(std::ceil(share * slots)); left > 0; --left)
		{
			nextMoved = (nextMoved + 1) % slots;
			if (void *object = grid.Object(nextMoved))
				grid.Move(nextMoved, static_cast<NetworkIdentity *>(object)->Position());
		}
	}

	for (std::size_t i = 0; i < watching.size(); ++i)
	{
		Viewer *viewer = watching[i];
		if (i + 4 < watching.size())
			Fetch(watching[i + 4], sizeof(Viewer));
		if (i + 2 < watching.size())
		{
			Fetch(watching[i + 2]->sight.seen.data(), watching[i + 2]->sight.seen.size() * sizeof(std::uint32_t));
			watching[i + 2]->stream.Fetch();
		}
		if (!viewer->isLocal && !blocks.IsEmpty())
			SendStateTo(*viewer, now);
		for (const auto &reference : fresh)
			if (NetworkIdentity *identity = reference;
				identity && identity->isSpawned && identity->replication->isFresh)
			{
				const std::uint32_t slot = identity->replication->slot;
				if (!viewer->sight.Sees(slot) && grid.IsInSight(viewer->sight, slot))
					Show(*viewer, *identity);
			}
		if (now >= viewer->sight.nextLook)
		{
			Look(*viewer);
			// Not all in the same frame.
			viewer->sight.nextLook = now + lookInterval * (0.8 + 0.05 * static_cast<double>(i % 8));
		}
		if (viewer->isLocal)
			continue;
		Repeat(*viewer, now);
		viewer->stream.Finish(now);
		receipt.Clear();
		if (viewer->stream.WriteReceipt(receipt, now))
			SendToViewer(*viewer, LayerMessage::Receipt, receipt, Channel::Unreliable);
		// Sent some at a time, while they are in the cache.
		ServerEnd()->FinishLink(viewer->link);
		if (i % 64 == 63)
			ServerEnd()->FlushFinished();
	}
	for (const auto &reference : std::exchange(fresh, {}))
		if (NetworkIdentity *identity = reference; identity && identity->isSpawned)
		{
			identity->replication->isFresh = false;
			identity->replication->spawned = now;
			identity->replication->early.clear();
		}
	std::erase_if(constant, [](const auto &reference) { return !reference || !reference->IsSpawned(); });

	// The host's own player hears of his objects when all that the frame wrote to them is there, like the others.
	for (const OwnerNotice &notice : std::exchange(notices, {}))
		if (NetworkIdentity *identity = notice.identity; identity && identity->IsOwnerClient() == notice.isOwner)
			identity->RaiseOwner(notice.isOwner);
}

// --- receiving. Everything here comes from strangers.

void NetworkObjects::Server::RegisterMessages(Endpoint &endpoint)
{
	endpoint.Handle(Number(LayerMessage::Update), this, &Server::TakeOwnerUpdate);
	endpoint.Handle(Number(LayerMessage::State), this, &Server::TakeOwnerState);
	endpoint.Handle(Number(LayerMessage::Call), this, &Server::TakeOwnerCall);
	endpoint.Handle(Number(LayerMessage::Receipt),
					[this](ConnectionId sender, NetReader &message)
					{
						if (Viewer *viewer = FindViewer(sender))
							viewer->stream.TakeReceipt(message, objects.app.clock.UnscaledTime(), LostBy(*viewer));
					});
}

bool NetworkObjects::Server::TakeOwnerField(NetworkIdentity &identity, ConnectionId sender, NetReader &message,
											std::uint32_t packet)
{
	const auto number = message.Read<std::uint8_t>();
	if (message.HasFailed() || number >= identity.fields.size())
		return false;
	const std::uint64_t bit = std::uint64_t{1} << number;
	const bool isReliable = identity.layout->reliableFields & bit;
	if (identity.owner != sender || !(identity.layout->ownerWrittenFields & bit) || isReliable != (packet == 0))
		return false;
	SyncFieldBase &field = *identity.fields[number];
	auto &received = identity.replication->received;
	received.resize(identity.fields.size());
	const bool isNews = packet == 0 || packet > received[number];
	const auto taken = field.Take(message, isNews ? SyncFieldBase::Source::Owner : SyncFieldBase::Source::Stale);
	if (taken != SyncFieldBase::Taken::Yes || !identity.isSpawned)
		return taken != SyncFieldBase::Taken::Unreadable && identity.isSpawned;
	received[number] = packet;
	identity.replication->dirty |= bit;
	identity.replication->fromOwner |= bit;
	objects.Queue(identity);
	return true;
}

void NetworkObjects::Server::TakeOwnerUpdate(ConnectionId sender, NetReader &message)
{
	NetworkIdentity *identity = objects.Find(message.Read<ObjectId>());
	while (identity && identity->isSpawned && !message.IsAtEnd())
		if (!TakeOwnerField(*identity, sender, message, 0))
			return;
}

void NetworkObjects::Server::TakeOwnerState(ConnectionId sender, NetReader &message)
{
	Viewer *viewer = FindViewer(sender);
	const std::uint32_t packet = viewer ? viewer->stream.Open(message) : 0;
	if (packet == 0)
		return;
	viewer->stream.Accept(packet);
	while (!message.IsAtEnd())
	{
		NetworkIdentity *identity = objects.Find(message.Read<ObjectId>());
		NetReader fields(message.Take(message.ReadPacked<std::uint32_t>()));
		fields.RefuseNonFinite();
		while (identity && identity->isSpawned && !fields.IsAtEnd())
			if (!TakeOwnerField(*identity, sender, fields, packet))
				break;
	}
}

void NetworkObjects::Server::TakeOwnerCall(ConnectionId sender, NetReader &message)
{
	const Ref<NetworkIdentity> identity = objects.Find(message.Read<ObjectId>());
	const auto number = message.Read<std::uint8_t>();
	if (message.HasFailed() || !identity || identity->owner != sender || number >= identity->layout->functions.size())
		return;
	const auto layout = identity->layout;
	const Detail::RemoteFunction &function = layout->functions[number];
	if (function.runsOn != RunsOn::Server && !function.options.isOwnerCallable)
		return;
	Component *target = identity->targets[function.target];
	NetWriter arguments;
	if (function.runsOn == RunsOn::Everyone)
		arguments.Append(message.Rest());
	if (!target || !function.call(*target, function.method, message))
		return;
	if (function.runsOn == RunsOn::Everyone && identity && identity->isSpawned)
		objects.SendCall(*identity, function, number, arguments);
}

}
