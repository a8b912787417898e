/*
 * Keeps networked objects alike on a server and its clients, from their spawning to their end.
 * Dirty bits and a queue gather what changed on an object. FlushServer sends it, then works out
 * what each viewer sees, shows and hides objects for him and finishes his packet; FlushClient
 * sends the fields of owned objects upstream. Reliable fields, list operations and calls travel as
 * messages of their own, the other fields in numbered state packets whose losses are made good by
 * repeating current values. The writers `scratch`, `block`, `blocks` and `values` are shared, so
 * what one holds lasts until the next method that clears it.
 */
#include "engine/net/NetworkObjects.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <tuple>
#include <utility>

#include "engine/core/Application.h"
#include "engine/core/Log.h"
#include "engine/net/ClientEndpoint.h"
#include "engine/net/NetworkBehaviour.h"
#include "engine/net/NetworkTransform.h"

namespace Talvaro
{

namespace
{

constexpr double lookInterval = 0.4;  // seconds between two looks at what a client sees
constexpr double moveInterval = 0.25; // in which every object's place in the grid is brought up to date
// Seconds after an object's first flush in which SendCall sends its calls reliably, whatever
// channel the function asks for.
constexpr double soonAfterSpawn = 2.0;

std::uint16_t Number(LayerMessage message)
{
	return static_cast<std::uint16_t>(message);
}

// Large worlds don't fit into the processor's cache. What is needed soon is asked for early.
void Fetch(const void *memory, std::size_t size)
{
	// One request for every 64 bytes: a size of 128 asks at offsets 0 and 64, a size of 0 asks for
	// nothing. A prefetch is a hint and doesn't fault, so the address needn't be valid.
	for (std::size_t i = 0; i < size; i += 64)
		__builtin_prefetch(static_cast<const char *>(memory) + i);
}

// Fills the gap with the last element instead of moving the rest, so the order is lost. It mustn't
// be used on `seen`, which has to stay sorted. It takes out the first match and does nothing if
// there is none.
template <class List, class Value> void EraseOne(List &list, const Value &value)
{
	if (const auto place = std::find(list.begin(), list.end(), value); place != list.end())
	{
		*place = std::move(list.back());
		list.pop_back();
	}
}

}

// --- joining and leaving

NetworkIdentity &NetworkObjects::Spawn(SceneObject &object, ConnectionId owner)
{
	NetworkIdentity &identity = object.GetOrAdd<NetworkIdentity>();
	// A second Spawn changes nothing, not even the owner: that takes SetOwner.
	if (identity.isSpawned)
		return identity;
	if (!IsServer())
	{
		LogError("[NetworkObjects] Only a server spawns objects: {} stays on this peer", object.Name());
		return identity;
	}
	// A template registered under the object's name goes before the one it was made from.
	// TakeSpawn searches in the same order, `living` first and the content after it.
	identity.templateId = object.TemplateId();
	if (const std::uint32_t byName = Content::TemplateId(object.Name()); living.contains(byName))
		identity.templateId = byName;
	if (identity.templateId == 0)
		LogError("[NetworkObjects] {} comes from no template: clients won't see it", object.Name());
	// Ids come from one counter shared with SpawnScene, so the two can't give out the same one.
	Join(identity, ++lastId, owner);
	return identity;
}

// Brings back a scene object that waits in `dormant`, either inactive from the start or destroyed
// since. It keeps its old id.
NetworkIdentity *NetworkObjects::SpawnSceneObject(ObjectId id, Vector3 position, const Quaternion &rotation,
												  ConnectionId owner)
{
	const auto found = dormant.find(id);
	if (found == dormant.end())
	{
		LogWarning("[NetworkObjects] The scene has no object {} to be spawned again", id);
		return nullptr;
	}
	NetworkIdentity &identity = *found->second;
	dormant.erase(found);
	// Placed before Join, which enters the position into the grid.
	identity.Self().SetPlace(position, rotation);
	identity.Self().SetActive(true);
	Join(identity, id, owner);
	return &identity;
}

void NetworkObjects::RegisterTemplate(SceneObject &object)
{
	// A later object of the same name replaces the earlier one.
	living[Content::TemplateId(object.Name())] = &object;
}

// The server's way in for new objects, scene objects and returning ones alike. Nothing is sent
// here: the object goes into `fresh`, and the next FlushServer shows it to those who have it in
// sight.
void NetworkObjects::Join(NetworkIdentity &identity, ObjectId id, ConnectionId owner)
{
	const bool isNew = !identity.isSetUp;
	// Comes first, because the replication and the layout used below have to exist.
	identity.SetUp();
	identity.id = id;
	identity.owner = owner;
	identity.isSpawned = true;
	spawned[id] = &identity;

	NetworkIdentity::Replication &r = *identity.replication;
	// An object that comes back still has the bits and packet numbers of its earlier life.
	r.dirty = r.fromOwner = 0;
	r.received.clear();
	// Stays set until the end of the next FlushServer. Until then SendCall keeps calls in `early`,
	// since no viewer has the object yet.
	r.isFresh = true;
	r.slot = grid.Add(&identity, identity.Position(), identity.visibleRange);
	// A viewer looks from the places of what he owns, so the new slot widens his sight.
	if (Viewer *viewer = FindViewer(owner))
		viewer->sight.owned.push_back(r.slot);
	fresh.push_back(&identity);
	if (identity.layout->alwaysSentFields)
		constant.push_back(&identity);
	if (identity.IsOwnerClient())
		notices.push_back({&identity, true});
	// An object that was set up before, such as a returning scene object, isn't announced to its
	// behaviours a second time.
	if (isNew)
		identity.RaiseInitial();
}

// A delay runs on the clock's Time(), while sending is measured in unscaled time. Timers are
// looked at in FlushServer, so a delayed destruction takes place there; without a delay it happens
// at once.
void NetworkObjects::Destroy(NetworkIdentity &identity, float delay)
{
	if (!identity.isSpawned)
		return;
	if (delay > 0.0f)
		timers.push_back({&identity, app.clock.Time() + delay});
	else
		Leave(identity, DestroyReason::Requested);
}

// Takes it off this peer, and on the server off all others.
void NetworkObjects::Leave(NetworkIdentity &identity, DestroyReason reason)
{
	// The flag stops a handler that destroys the same object again from starting this anew. The
	// handlers run over a copy of the list, which they may therefore change.
	if (!identity.isSpawned || std::exchange(identity.isLeaving, true))
		return;
	// While it can still be found and can still call its clients.
	for (NetworkBehaviour *behaviour : std::vector(identity.behaviours))
		Detail::CallGuarded(behaviour, [&] { behaviour->OnNetworkDestroy(reason); });
	identity.isLeaving = false;
	// A handler may have led to the object's removal by another way; then nothing is left to do.
	if (!identity.isSpawned)
		return;
	Remove(identity);
	if (identity.isSceneObject)
	{
		// Unlist leaves the id in place, so SpawnSceneObject can find the object under it later.
		dormant[identity.id] = &identity;
		identity.Self().SetActive(false);
	}
	else
		identity.Self().Destroy();
}

// Tells the viewers and frees the slot. The order counts: the last reliable changes need the
// viewers, Hide needs the slot, and only then may the grid give it up.
void NetworkObjects::Remove(NetworkIdentity &identity)
{
	if (IsServer() && identity.replication)
	{
		const NetworkIdentity::Replication &r = *identity.replication;
		SendChanges(identity, r.dirty & identity.layout->reliableFields);
		// Over a copy, because Hide takes the viewer out of `r.viewers`.
		for (Viewer *viewer : std::vector(r.viewers))
			Hide(*viewer, identity, DestroyReason::Requested);
		if (Viewer *viewer = FindViewer(identity.owner))
			EraseOne(viewer->sight.owned, r.slot);
		grid.Remove(r.slot);
	}
	Unlist(identity);
}

// Clears this peer's own records and sends nothing. The id stays, as the callers still need it for
// `dormant`.
void NetworkObjects::Unlist(NetworkIdentity &identity)
{
	spawned.erase(identity.id);
	identity.isSpawned = false;
	identity.isOwnerClient = false;
	identity.owner = NoConnection;
	for (Timer &timer : timers)
		if (timer.identity.Identity() == identity.Identity())
			timer.due = -1.0; // it may come back, and then not be destroyed for something long past
	if (!identity.replication)
		return;
	NetworkIdentity::Replication &r = *identity.replication;
	// The entry becomes null instead of being erased, so that places in the queue don't shift.
	// SendQueue skips it and drops it.
	if (r.isQueued)
		std::replace(queue.begin(), queue.end(), &identity, static_cast<NetworkIdentity *>(nullptr));
	// `fresh` may still hold the object; without the flag FlushServer passes over it.
	r.isQueued = r.isFresh = false;
	r.viewers.clear();
	r.remoteViewers = 0;
	r.early.clear();
	r.listsForOwner.Clear();
	r.listsForOthers.Clear();
}

// For an object that goes without Leave. Viewers are told through Remove, but no OnNetworkDestroy
// is called, and the scene object itself is left alone.
void NetworkObjects::Gone(NetworkIdentity &identity)
{
	if (identity.isSpawned)
		Remove(identity);
	dormant.erase(identity.id);
}

void NetworkObjects::SetOwner(NetworkIdentity &identity, ConnectionId connection)
{
	if (!identity.isSpawned || identity.owner == connection)
		return;
	NetworkIdentity::Replication &r = *identity.replication;
	// Sent while the old owner still counts as the owner, because SendChanges picks the fields for
	// each viewer by that.
	SendChanges(identity, r.dirty & identity.layout->reliableFields);
	const bool wasOwner = identity.IsOwnerClient();
	if (Viewer *before = FindViewer(identity.owner))
	{
		EraseOne(before->sight.owned, r.slot);
		if (!before->isLocal && before->sight.Sees(r.slot))
		{
			// The id and `false` are all that TakeOwner reads when ownership ends; no state
			// follows.
			scratch.Clear();
			scratch.Value(identity.id);
			scratch.Value(false);
			SendToViewer(*before, LayerMessage::Owner, scratch);
		}
	}
	identity.owner = connection;
	// These bits hold back what the owner wrote himself. The new owner wrote none of it and has to
	// get it all.
	r.fromOwner = 0;
	r.received.clear(); // the new owner numbers his packets himself
	// Raised later by FlushServer, and there only if the notice still agrees with who owns the
	// object.
	if (wasOwner || identity.IsOwnerClient())
		notices.push_back({&identity, identity.IsOwnerClient()});
	Viewer *after = FindViewer(connection);
	if (!after)
		return;
	after->sight.owned.push_back(r.slot);
	after->sight.nextLook = 0.0; // it may look from somewhere else now
	// A fresh object is shown by the next flush, with the owner's flag in its Spawn message. A
	// viewer who isn't ready gets no messages yet.
	if (r.isFresh || !after->isReady)
		return;
	// An owner is shown his object even if it lies outside his sight. Show writes the state for an
	// owner, so no Owner message is needed.
	if (!after->sight.Sees(r.slot))
		return Show(*after, identity);
	if (after->isLocal)
		return;
	// He has the object already but lacks the fields meant for owners, so the whole state goes out
	// again. The packet number tells him which state packets are older than it.
	scratch.Clear();
	scratch.Value(identity.id);
	scratch.Value(true);
	scratch.Value(static_cast<std::uint16_t>(after->stream.Next()));
	identity.WriteState(scratch, true);
	SendToViewer(*after, LayerMessage::Owner, scratch);
}

// --- scenes

std::vector<NetworkIdentity *> NetworkObjects::CollectScene()
{
	std::vector<NetworkIdentity *> found;
	// The place in `scene` is what Show sends for a scene object and what TakeSpawn looks up.
	// Server and client must therefore collect the same objects in the same order.
	scene.clear();
	for (SceneObject *root : app.scenes.Roots())
	{
		if (manager && &manager->Self().Root() == root)
			continue;
		// An object with several behaviours turns up several times in a row, so comparing with the
		// last one found is enough to list it once.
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

void NetworkObjects::SpawnScene()
{
	for (NetworkIdentity *identity : CollectScene())
	{
		const ObjectId id = ++lastId;
		// An inactive object gets its id too, but waits in `dormant` until SpawnSceneObject wakes
		// it.
		if (identity->Self().IsActive())
			Join(*identity, id, NoConnection);
		else
		{
			identity->id = id;
			dormant[id] = identity;
		}
	}
}

// Collects the scene for its numbering and switches the objects off. TakeSpawn switches on those
// that the server shows.
void NetworkObjects::HideScene()
{
	for (NetworkIdentity *identity : CollectScene())
		identity->Self().SetActive(false);
}

void NetworkObjects::End(bool destroysCopies)
{
	// Before all else, so that no viewer is left in the objects' lists and no Destroy messages go
	// out one by one.
	HideAll();
	// A copy, since Unlist erases from `spawned` during the walk.
	const auto all = spawned;
	for (const auto &[id, identity] : all)
	{
		// A handler called for an earlier object may have removed this one.
		if (!identity->isSpawned)
			continue;
		for (NetworkBehaviour *behaviour : std::vector(identity->behaviours))
			Detail::CallGuarded(behaviour, [&] { behaviour->OnNetworkDestroy(DestroyReason::Ended); });
		if (!identity->isSpawned)
			continue;
		if (IsServer() && identity->replication)
			grid.Remove(identity->replication->slot);
		Unlist(*identity);
		if (destroysCopies && !identity->isSceneObject)
			identity->Self().Destroy();
	}
	// The slots in these lists were given back to the grid above.
	for (const auto &[id, viewer] : viewers)
		viewer->sight.owned.clear();
	spawned.clear();
	dormant.clear();
	scene.clear();
	fresh.clear();
	queue.clear();
	constant.clear();
	timers.clear();
	notices.clear();
	upstreamAgain.clear();
}

// --- who sees what

Viewer *NetworkObjects::FindViewer(ConnectionId connection) const
{
	const auto found = viewers.find(connection);
	return found == viewers.end() ? nullptr : found->second.get();
}

// Also called for a viewer who is known but not ready, as after HideAll. He keeps his stream, and
// with it the numbering of his packets.
void NetworkObjects::AddViewer(ConnectionId connection)
{
	auto &viewer = viewers[connection];
	if (!viewer)
	{
		const LinkId link = ServerEnd()->LinkOf(connection);
		// The server's end is asked for anew at each sending, because the viewer may outlive it.
		viewer = std::make_unique<Viewer>(connection, packet,
										  [this, link](const NetWriter &state)
										  {
											  if (Endpoint *server = ServerEnd())
												  server->SendAlone(link, Number(LayerMessage::State), state.Bytes());
										  });
		// The host's own player. He is entered as a viewer like the others, but the objects are
		// here already and nothing is sent to him.
		viewer->isLocal = manager->LocalConnection() == connection;
	}
	viewer->isReady = true;
	watching.clear();
	viewer->sight.nextLook = 0.0;
	// Built from `spawned`, because objects may have been given to this connection before it had a
	// viewer.
	viewer->sight.owned.clear();
	for (const auto &[id, identity] : spawned)
		if (identity->owner == connection)
			viewer->sight.owned.push_back(identity->replication->slot);
}

// Brings `watching` into line with the players who are ready. The methods that add, remove or hide
// viewers empty the list, which makes the comparison here fail and the list be built again.
void NetworkObjects::SyncViewers(const std::vector<NetworkPlayer> &players)
{
	// In the order of their connections, both; nearly always they are the same.
	std::size_t i = 0;
	// With 1 and 2 watched and 1, 2 and 3 ready, the third finds no partner and this turns false.
	// With just 1 ready it stays true, but `i` ends at 1 instead of 2, which the check after the
	// loop catches.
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

void NetworkObjects::RemoveViewer(ConnectionId connection)
{
	const auto found = viewers.find(connection);
	if (found == viewers.end())
		return;
	// The objects hold plain pointers to the viewer, which have to go before the map frees him.
	for (const auto &[id, identity] : spawned)
		if (auto &r = *identity->replication;
			std::find(r.viewers.begin(), r.viewers.end(), found->second.get()) != r.viewers.end())
		{
			EraseOne(r.viewers, found->second.get());
			r.remoteViewers -= found->second->isLocal ? 0 : 1;
		}
	viewers.erase(found);
	// It may hold the freed viewer; SyncViewers fills it again.
	watching.clear();
}

// Forgets who sees what without telling anyone. The viewers stay in the map with their streams,
// but don't count as ready until AddViewer.
void NetworkObjects::HideAll()
{
	for (const auto &[id, viewer] : viewers)
	{
		viewer->isReady = false;
		watching.clear();
		viewer->sight.seen.clear();
		viewer->again.clear();
	}
	for (const auto &[id, identity] : spawned)
		if (identity->replication)
		{
			identity->replication->viewers.clear();
			identity->replication->remoteViewers = 0;
		}
}

// Mustn't be called for an object the viewer sees already: it would be entered twice. Callers ask
// Sees first or compare with the list of what he saw.
void NetworkObjects::Show(Viewer &viewer, NetworkIdentity &identity)
{
	NetworkIdentity::Replication &r = *identity.replication;
	auto &seen = viewer.sight.seen;
	// Inserted in order, since Look and Hide search this list by halves.
	seen.insert(std::lower_bound(seen.begin(), seen.end(), r.slot), r.slot);
	r.viewers.push_back(&viewer);
	if (viewer.isLocal)
		return;
	++r.remoteViewers;

	const bool isOwner = identity.owner == viewer.id;
	const bool isScene = identity.isSceneObject;
	scratch.Clear();
	scratch.Value(identity.id);
	// Bit 1 marks a scene object, bit 2 the owner; a scene object shown to its owner has 3.
	// TakeSpawn tests the same bits.
	scratch.Value(static_cast<std::uint8_t>((isScene ? 1 : 0) | (isOwner ? 2 : 0)));
	// The client has scene objects already and needs their place in the list; any other object he
	// makes from its template.
	if (isScene)
		scratch.Packed(static_cast<std::uint32_t>(
			std::find_if(scene.begin(), scene.end(), [&](const auto &entry) { return entry == &identity; }) -
			scene.begin()));
	else
		scratch.Value(identity.templateId);
	scratch.Value(identity.Position());
	scratch.Value(identity.Rotation());
	// The number of the packet that comes next: what is older than this state must not overwrite
	// it.
	scratch.Value(static_cast<std::uint16_t>(viewer.stream.Next()));
	identity.WriteState(scratch, isOwner);
	SendToViewer(viewer, LayerMessage::Spawn, scratch);
	// Calls made before the object was shown follow it here, those for the owner to him alone. Who
	// first sees the object in a later frame doesn't get them.
	if (r.isFresh)
		for (const auto &call : r.early)
			if (isOwner || !call.isForOwner)
				ServerEnd()->SendBytes(viewer.id, Number(LayerMessage::Call), call.bytes);
}

void NetworkObjects::Hide(Viewer &viewer, NetworkIdentity &identity, DestroyReason reason)
{
	NetworkIdentity::Replication &r = *identity.replication;
	auto &seen = viewer.sight.seen;
	if (const auto place = std::lower_bound(seen.begin(), seen.end(), r.slot); place != seen.end() && *place == r.slot)
		seen.erase(place);
	// This list, unlike `seen`, has no order to keep.
	EraseOne(r.viewers, &viewer);
	if (viewer.isLocal)
		return;
	--r.remoteViewers;
	scratch.Clear();
	scratch.Value(identity.id);
	scratch.Value(reason);
	SendToViewer(viewer, LayerMessage::Destroy, scratch);
}

// Compares what the grid finds with what the viewer saw. With 3, 5 and 9 seen, 3 and 7 inside and
// 5 at the edge, 9 is hidden, 7 is shown and 5 stays. An object at the edge is kept but not newly
// shown, so one that wanders along the border doesn't come and go.
void NetworkObjects::Look(Viewer &viewer)
{
	GridViewer &sight = viewer.sight;
	// The grid's places may be some time old; those he looks from are brought up to date first.
	for (std::uint32_t slot : sight.owned)
		grid.Move(slot, static_cast<NetworkIdentity *>(grid.Object(slot))->Position());
	grid.Look(sight, inside, edge);
	// A copy, because Hide and Show change `seen` while it is compared.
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

// --- sending, server

void NetworkObjects::SendToViewer(Viewer &viewer, LayerMessage message, const NetWriter &writer, Channel channel)
{
	if (Endpoint *server = ServerEnd())
		server->SendBytes(viewer.id, Number(message), writer.Bytes(), channel);
}

void NetworkObjects::Queue(NetworkIdentity &identity)
{
	// One entry for each object, however many of its fields change.
	if (std::exchange(identity.replication->isQueued, true))
		return;
	queue.push_back(&identity);
}

// What was changed and whose interval has passed.
std::uint64_t NetworkObjects::Due(const NetworkIdentity &identity, double now) const
{
	const NetworkIdentity::Replication &r = *identity.replication;
	std::uint64_t due = 0;
	// Goes from set bit to set bit, as `left & (left - 1)` clears the lowest: 0b0110 gives 1, then
	// 2.
	for (std::uint64_t left = r.dirty; left; left &= left - 1)
	{
		const int i = std::countr_zero(left);
		// The millisecond forgives frames that come slightly early: a field with an interval of
		// 0.05 sent at 10.0 is due at 10.0495, not a frame later.
		if (r.sent[static_cast<std::size_t>(i)] + identity.layout->fields[static_cast<std::size_t>(i)].interval <=
			now + 0.001)
			due |= std::uint64_t{1} << i;
	}
	return due;
}

// Reliable fields and all list operations, to everybody who sees the object.
void NetworkObjects::SendChanges(NetworkIdentity &identity, std::uint64_t fields)
{
	NetworkIdentity::Replication &r = *identity.replication;
	// The caller's bits are cleared and their time is noted whether or not anybody receives them.
	r.dirty &= ~fields;
	const double now = app.clock.UnscaledTime();
	for (std::uint64_t left = fields; left; left &= left - 1)
		r.sent[static_cast<std::size_t>(std::countr_zero(left))] = now;
	if (!IsServer())
	{
		if (!fields)
			return;
		scratch.Clear();
		scratch.Value(identity.id);
		identity.WriteFields(scratch, fields);
		manager->Client()->SendBytes(Number(LayerMessage::Update), scratch.Bytes());
		return;
	}
	if (r.remoteViewers > 0)
	{
		// With fields 0b0111, owner fields 0b0100 and 0b0001 written by the owner, the others get
		// 0b0011 and the owner 0b0110.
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
			// The message for the others is written once and sent to each of them. The owner's has
			// its own buffer, or it would overwrite theirs in the middle of the loop.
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
	// Dropped even if nobody was there to get them: a viewer who comes later starts from the state
	// in his Spawn message.
	r.listsForOwner.Clear();
	r.listsForOthers.Clear();
}

// An object's part of a state packet: its id, the length of the rest, fields by number.
void NetworkObjects::WriteBlock(NetWriter &to, const NetworkIdentity &identity, std::uint64_t fields)
{
	// Written apart first, because the length stands before the fields. By it a receiver can step
	// over an object he doesn't know.
	values.Clear();
	identity.WriteFields(values, fields);
	to.Value(identity.id);
	to.Packed(static_cast<std::uint32_t>(values.Size()));
	to.Append(values.Bytes());
}

// Unreliable and sequenced fields.
void NetworkObjects::SendState(NetworkIdentity &identity, std::uint64_t fields, double now)
{
	// On the server nothing is sent yet. The block is written once into `blocks`, and SendStateTo
	// copies it into the packet of each viewer who sees the object.
	NetworkIdentity::Replication &r = *identity.replication;
	r.dirty &= ~fields;
	for (std::uint64_t left = fields; left; left &= left - 1)
		r.sent[static_cast<std::size_t>(std::countr_zero(left))] = now;
	if (!IsServer())
	{
		block.Clear();
		WriteBlock(block, identity, fields);
		Upstream().Add(block.Bytes(), now);
		return;
	}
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
			WriteBlock(blocks, identity, which);
		return static_cast<std::uint32_t>(blocks.Size() - begin);
	};
	// An entry counts in the frame it was written in, so `changed` needn't be cleared from one
	// frame to the next.
	entry.frame = frame;
	entry.begin = static_cast<std::uint32_t>(blocks.Size());
	// The owner's block lies right behind that of the others. With begin 100, size 24 and
	// ownerSize 30 the others read 100 to 123 and the owner 124 to 153. If both would be the same,
	// there is one block for all.
	entry.size = write(forOthers);
	entry.isOwnersDifferent = forOwner != forOthers && identity.owner != NoConnection;
	entry.ownerSize = entry.isOwnersDifferent ? write(forOwner) : 0;
}

// Client by client: his packet and the few objects around him stay in the cache.
void NetworkObjects::SendStateTo(Viewer &viewer, double now)
{
	const std::span<const std::uint8_t> all = blocks.Bytes();
	for (const std::uint32_t slot : viewer.sight.seen)
	{
		// The table may be shorter than the slot number, as it grows only when SendState needs it.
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

// What was sent for the last time in a packet of this time: later values need no repetition of earlier ones.
void NetworkObjects::Missed(const NetworkIdentity &identity, double sent, Repetitions &again)
{
	std::uint64_t fields = 0;
	// The times can be compared exactly, because the field and the packet got the same `now`. A
	// field sent at 12.5 and again at 12.6 doesn't match the lost packet of 12.5 and isn't
	// repeated.
	for (std::size_t i = 0; i < identity.fields.size(); ++i)
		if (identity.replication->sent[i] == sent)
			fields |= std::uint64_t{1} << i;
	if (fields &= ~identity.layout->reliableFields)
		again[identity.id] |= fields;
}

// For fields that were themselves repetitions in the lost packet. Repeating leaves `sent` as it
// was, so an equal or earlier time means that no newer value has gone out since.
void NetworkObjects::MissedAgain(std::span<const StateStream::Part> parts, double sent, Repetitions &again) const
{
	for (const StateStream::Part &part : parts)
		if (const NetworkIdentity *identity = Find(part.object))
			for (std::size_t i = 0; i < identity->fields.size(); ++i)
				if (part.fields >> i & 1 && identity->replication->sent[i] <= sent)
					again[part.object] |= std::uint64_t{1} << i;
}

StateStream::Lost NetworkObjects::LostBy(Viewer &viewer)
{
	// Collects into `viewer.again`, which Repeat empties in the flush. It holds a reference to the
	// viewer and mustn't outlive him.
	return [this, &viewer](double sent, std::span<const StateStream::Part> repeated)
	{
		for (const std::uint32_t slot : viewer.sight.seen)
			Missed(*static_cast<NetworkIdentity *>(grid.Object(slot)), sent, viewer.again);
		MissedAgain(repeated, sent, viewer.again);
	};
}

StateStream::Lost NetworkObjects::LostUpstream()
{
	return [this](double sent, std::span<const StateStream::Part> repeated)
	{
		// A client sends state for what it owns, so other objects can't have been in the packet.
		for (const auto &[id, identity] : spawned)
			if (identity->isOwnerClient)
				Missed(*identity, sent, upstreamAgain);
		MissedAgain(repeated, sent, upstreamAgain);
	};
}

void NetworkObjects::Repeat(Viewer &viewer, double now)
{
	viewer.stream.CheckTimes(now, LostBy(viewer));
	if (viewer.again.empty())
		return;
	// The list is taken out whole and starts empty for the next losses.
	for (auto [id, fields] : std::exchange(viewer.again, {}))
	{
		NetworkIdentity *identity = Find(id);
		if (!identity || !viewer.sight.Sees(identity->replication->slot))
			continue;
		// Who owns the object may have changed since the loss, so the fields are chosen again by
		// today's owner.
		fields &= identity->owner == viewer.id ? ~identity->replication->fromOwner : ~identity->layout->ownerFields;
		if (!fields)
			continue;
		block.Clear();
		// Writes the values of now, not those that were lost.
		WriteBlock(block, *identity, fields);
		viewer.stream.Repeat({id, fields}, block.Bytes(), now);
	}
}

void NetworkObjects::SendCall(NetworkIdentity &identity, const Detail::RemoteFunction &function, std::uint8_t number,
							  const NetWriter &arguments)
{
	NetworkIdentity::Replication &r = *identity.replication;
	// What was written before the call arrives before it.
	if (r.dirty & identity.layout->reliableFields || !r.listsForOwner.IsEmpty())
		SendChanges(identity, r.dirty & identity.layout->reliableFields);
	// Filled after SendChanges, which uses the same buffer.
	scratch.Clear();
	scratch.Value(identity.id);
	scratch.Value(number);
	scratch.Append(arguments.Bytes());
	if (!IsServer())
	{
		manager->Client()->SendBytes(Number(LayerMessage::Call), scratch.Bytes(), function.options.channel);
		return;
	}
	const bool isForOwner = function.runsOn == RunsOn::Owner;
	// Kept for Show, which sends them behind the Spawn message.
	if (r.isFresh)
	{
		r.early.push_back({isForOwner, scratch.Bytes()});
		return;
	}
	// Nothing may overtake the object itself.
	const Channel channel =
		app.clock.UnscaledTime() - r.spawned < soonAfterSpawn ? Channel::Reliable : function.options.channel;
	for (Viewer *viewer : r.viewers)
		if (!viewer->isLocal && (!isForOwner || viewer->id == identity.owner))
			SendToViewer(*viewer, LayerMessage::Call, scratch, channel);
}

void NetworkObjects::AddMover(NetworkTransform &mover)
{
	// The object and the identity are noted beside the transform, so SendQueue can fetch all three
	// without reading the transform first.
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

// What of an object is due. What has to wait keeps it in the queue.
void NetworkObjects::SendDue(NetworkIdentity &identity, double now)
{
	NetworkIdentity::Replication &r = *identity.replication;
	// Without a receiver, or on a client that doesn't own the object, the changes are dropped. Who
	// sees it later gets the whole state with its Spawn message.
	if (IsServer() ? r.remoteViewers == 0 : !identity.isOwnerClient)
		r.dirty = 0;
	// Reliable fields go out in messages of their own, the rest into state packets. The two kinds
	// need not be due together.
	const std::uint64_t due = Due(identity, now), reliable = identity.layout->reliableFields;
	if (due & reliable || !r.listsForOwner.IsEmpty() || !r.listsForOthers.IsEmpty())
		SendChanges(identity, due & reliable);
	if (due & ~reliable)
		SendState(identity, due & ~reliable, now);
	// A field whose interval hasn't passed stays dirty and so keeps its object in the queue.
	r.isQueued = r.dirty != 0;
}

void NetworkObjects::SendQueue(double now)
{
	// Whatever moves is likely to be sent, so both are done in one go.
	for (std::size_t i = 0; i < movers.size(); ++i)
	{
		// Fetching goes in three steps, each relying on the one before: six ahead the objects
		// themselves, three ahead what their pointers lead to, one ahead the times of sending.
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
		// What is sent here loses its mark, and the walk through the queue below skips it.
		NetworkIdentity *identity = movers[i].transform->Report();
		if (identity && identity->replication->isQueued)
			SendDue(*identity, now);
	}
	// Objects that have to wait move to the front of the same list: from A, null, B and C, with B
	// alone waiting, B is left. `kept` can't overtake `i`.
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

void NetworkObjects::FlushServer()
{
	const double now = app.clock.UnscaledTime();
	// By index, because Leave calls handlers, and these may add timers.
	for (std::size_t i = 0; i < timers.size(); ++i)
		if (timers[i].due >= 0.0 && timers[i].due <= app.clock.Time())
		{
			// Marked before Leave, and erased after the loop so that no place shifts during it.
			timers[i].due = -1.0;
			if (NetworkIdentity *identity = timers[i].identity)
				Leave(*identity, DestroyReason::Requested);
		}
	std::erase_if(timers, [](const Timer &timer) { return timer.due < 0.0; });

	for (const auto &reference : constant)
		if (NetworkIdentity *identity = reference; identity && identity->isSpawned)
		{
			// Marked in each frame, but sent no more often than the field's interval allows, as
			// Due decides.
			identity->replication->dirty |= identity->layout->alwaysSentFields;
			Queue(*identity);
		}

	// Changes first: who is shown an object afterwards gets its state with them.
	++frame;
	// Goes together with the new frame number, which makes the entries pointing into the old
	// blocks void.
	blocks.Clear();
	SendQueue(now);

	// Each object's place is looked at some times a second, a few of them in each frame.
	grid.SetRange(manager->visibleRange);
	if (const std::uint32_t slots = grid.SlotCount())
	{
		// With 1000 slots and a frame of 0.016 seconds the share is 0.064, so 64 slots are
		// visited. After a frame longer than the interval each slot is visited once and no more.
		// Empty slots count as visited.
		const double share = std::min(app.clock.UnscaledDeltaTime() / moveInterval, 1.0);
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
		// Before anything is shown: an object he sees from this frame on brings its state in the
		// Spawn message and needs no block as well.
		if (!viewer->isLocal && !blocks.IsEmpty())
			SendStateTo(*viewer, now);
		// New objects needn't wait for the viewer's next look.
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
		// Before Finish, so that repetitions can still go with this frame's packet.
		Repeat(*viewer, now);
		viewer->stream.Finish(now);
		receipt.Clear();
		if (viewer->stream.WriteReceipt(receipt, now))
			SendToViewer(*viewer, LayerMessage::Receipt, receipt, Channel::Unreliable);
	}
	// Only after the loop, since each viewer had to find the objects still fresh. The time noted
	// here starts the span in which calls go reliably.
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

// --- receiving, server. Everything here comes from strangers.

void NetworkObjects::RegisterServerMessages(Endpoint &endpoint)
{
	endpoint.Handle(Number(LayerMessage::Update), this, &NetworkObjects::TakeOwnerUpdate);
	endpoint.Handle(Number(LayerMessage::State), this, &NetworkObjects::TakeOwnerState);
	endpoint.Handle(Number(LayerMessage::Call), this, &NetworkObjects::TakeOwnerCall);
	// A receipt tells which packets arrived; what LostBy gathers from the others goes out with the
	// next flush.
	endpoint.Handle(Number(LayerMessage::Receipt),
					[this](ConnectionId sender, NetReader &message)
					{
						if (Viewer *viewer = FindViewer(sender))
							viewer->stream.TakeReceipt(message, app.clock.UnscaledTime(), LostBy(*viewer));
					});
}

// Takes one field from its owner. A packet number of 0 means the reliable message, any other the
// state packet it came in. False ends the reading, because the length of a field that wasn't read
// is unknown and what follows can't be found.
bool NetworkObjects::TakeOwnerField(NetworkIdentity &identity, ConnectionId sender, NetReader &message,
									std::uint32_t packet)
{
	const auto number = message.Read<std::uint8_t>();
	if (message.HasFailed() || number >= identity.fields.size())
		return false;
	const std::uint64_t bit = std::uint64_t{1} << number;
	const bool isReliable = identity.layout->reliableFields & bit;
	// The sender must own the object, the field must be one that owners write, and it must come by
	// the way that belongs to it.
	if (identity.owner != sender || !(identity.layout->ownerWrittenFields & bit) || isReliable != (packet == 0))
		return false;
	SyncFieldBase &field = *identity.fields[number];
	auto &received = identity.replication->received;
	// SetOwner empties the list; new places start at 0, so a new owner's first packet counts as
	// news.
	received.resize(identity.fields.size());
	// With 7 received, packet 6 is stale. Its value is still read, so that the next field can be
	// reached, but it isn't passed on.
	const bool isNews = packet == 0 || packet > received[number];
	const auto taken = field.Take(message, isNews ? SyncFieldBase::Source::Owner : SyncFieldBase::Source::Stale);
	if (taken != SyncFieldBase::Taken::Yes || !identity.isSpawned)
		return taken != SyncFieldBase::Taken::Unreadable && identity.isSpawned;
	received[number] = packet;
	// Passes the value on to the other viewers, while `fromOwner` keeps it from going back to its
	// writer.
	identity.replication->dirty |= bit;
	identity.replication->fromOwner |= bit;
	Queue(identity);
	return true;
}

void NetworkObjects::TakeOwnerUpdate(ConnectionId sender, NetReader &message)
{
	NetworkIdentity *identity = Find(message.Read<ObjectId>());
	while (identity && identity->isSpawned && !message.IsAtEnd())
		if (!TakeOwnerField(*identity, sender, message, 0))
			return;
}

void NetworkObjects::TakeOwnerState(ConnectionId sender, NetReader &message)
{
	Viewer *viewer = FindViewer(sender);
	// Open gives 0 for a packet that is not to be used, which leaves 0 free to mean the reliable
	// way in TakeOwnerField.
	const std::uint32_t packet = viewer ? viewer->stream.Open(message) : 0;
	if (packet == 0)
		return;
	viewer->stream.Accept(packet);
	while (!message.IsAtEnd())
	{
		NetworkIdentity *identity = Find(message.Read<ObjectId>());
		// Each object has a reader of its own, so one that is unknown or refused doesn't keep the
		// following ones from being read.
		NetReader fields(message.Take(message.ReadPacked<std::uint32_t>()));
		fields.RefuseNonFinite();
		while (identity && identity->isSpawned && !fields.IsAtEnd())
			if (!TakeOwnerField(*identity, sender, fields, packet))
				break;
	}
}

void NetworkObjects::TakeOwnerCall(ConnectionId sender, NetReader &message)
{
	// A Ref, because the called function may destroy the object; it is asked again before the call
	// is passed on.
	const Ref<NetworkIdentity> identity = Find(message.Read<ObjectId>());
	const auto number = message.Read<std::uint8_t>();
	if (message.HasFailed() || !identity || identity->owner != sender || number >= identity->layout->functions.size())
		return;
	const auto layout = identity->layout;
	const Detail::RemoteFunction &function = layout->functions[number];
	// Functions that run on the server are open to the owner; others need the option as well.
	if (function.runsOn != RunsOn::Server && !function.options.isOwnerCallable)
		return;
	Component *target = identity->targets[function.target];
	NetWriter arguments;
	// Copied before the call below reads the arguments out of the message.
	if (function.runsOn == RunsOn::Everyone)
		arguments.Append(message.Rest());
	if (!target || !function.call(*target, function.method, message))
		return;
	// The server runs it first, then sends it to the remote viewers, the caller among them if he
	// sees the object.
	if (function.runsOn == RunsOn::Everyone && identity && identity->isSpawned)
		SendCall(*identity, function, number, arguments);
}

// --- the client's side

void NetworkObjects::RegisterClientMessages(Endpoint &endpoint)
{
	// A new registration starts with a new stream and new packet numbers; Upstream makes it when
	// it is first needed.
	upstream = nullptr;
	const auto handle = [&](LayerMessage number, void (NetworkObjects::*take)(NetReader &))
	{
		endpoint.Handle(Number(number),
						[this, take](ConnectionId, NetReader &message)
						{
							if (!IsServer()) // a host has the objects themselves
								(this->*take)(message);
						});
	};
	handle(LayerMessage::Spawn, &NetworkObjects::TakeSpawn);
	handle(LayerMessage::Destroy, &NetworkObjects::TakeDestroy);
	handle(LayerMessage::Owner, &NetworkObjects::TakeOwner);
	handle(LayerMessage::Update, &NetworkObjects::TakeUpdate);
	handle(LayerMessage::State, &NetworkObjects::TakeState);
	handle(LayerMessage::Call, &NetworkObjects::TakeCall);
	endpoint.Handle(Number(LayerMessage::Receipt), [this](ConnectionId, NetReader &message)
					{ Upstream().TakeReceipt(message, app.clock.UnscaledTime(), LostUpstream()); });
}

StateStream &NetworkObjects::Upstream()
{
	if (!upstream)
		upstream = std::make_unique<StateStream>(
			packet,
			[this](const NetWriter &packet)
			{
				if (manager && manager->Client())
					manager->Client()->SendBytes(Number(LayerMessage::State), packet.Bytes(), Channel::Unreliable);
			});
	return *upstream;
}

// Reads what Show wrote, in the same order. Whatever precedes the state is read before anything is
// made, so a broken message leaves no half-made object behind.
void NetworkObjects::TakeSpawn(NetReader &message)
{
	const auto id = message.Read<ObjectId>();
	const auto flags = message.Read<std::uint8_t>();
	const auto source = flags & 1 ? message.ReadPacked<std::uint32_t>() : message.Read<std::uint32_t>();
	const auto position = message.Read<Vector3>();
	const auto rotation = message.Read<Quaternion>();
	const std::uint32_t packet = Upstream().Unwrap(message.Read<std::uint16_t>());
	// An object that is here already is left as it is.
	if (message.HasFailed() || Find(id))
		return;

	NetworkIdentity *identity = nullptr;
	if (flags & 1)
	{
		identity = source < scene.size() ? static_cast<NetworkIdentity *>(scene[source]) : nullptr;
		if (!identity)
			return LogError("[NetworkObjects] This scene has no object {}: it is not the server's", source);
		identity->Self().SetPlace(position, rotation);
	}
	else
	{
		const auto known = living.find(source);
		const SceneObject *original = known == living.end() ? nullptr : static_cast<SceneObject *>(known->second);
		if (!original)
			original = app.content.TemplateById(source);
		if (!original)
			return LogError("[NetworkObjects] There is no template {}: object {} stays unseen", source, id);
		identity = &Instantiate(*original, position, rotation).GetOrAdd<NetworkIdentity>();
		identity->templateId = source;
	}
	identity->Self().SetActive(true);
	identity->SetUp();
	identity->id = id;
	identity->isSpawned = true;
	spawned[id] = identity;
	// Whatever set-up wrote to the fields is no change to be sent.
	identity->replication->dirty = 0;
	// If the number stands for packet 40, each field starts at 39: packet 40 is news, while 39 and
	// older can't undo the state read here.
	identity->replication->received.assign(identity->fields.size(), packet - 1);
	if (!identity->ReadState(message))
		LogError("[NetworkObjects] {} can't be read: it is incomplete", identity->DisplayName());
	// Set after the state is read but before the behaviours are told, so that their handlers find
	// the ownership already in place.
	if (flags & 2)
	{
		identity->isOwnerClient = true;
		identity->owner = manager->Client()->Id();
	}
	identity->RaiseInitial();
	if (identity->isOwnerClient)
		identity->RaiseOwner(true);
}

void NetworkObjects::TakeDestroy(NetReader &message)
{
	NetworkIdentity *identity = Find(message.Read<ObjectId>());
	const auto reason = message.Read<DestroyReason>();
	if (identity && !message.HasFailed())
		Leave(*identity, reason);
}

void NetworkObjects::TakeOwner(NetReader &message)
{
	const Ref<NetworkIdentity> identity = Find(message.Read<ObjectId>());
	const bool isOwner = message.Read<bool>();
	if (!identity || message.HasFailed())
		return;
	identity->isOwnerClient = isOwner;
	identity->owner = isOwner ? manager->Client()->Id() : NoConnection;
	// Values the client wrote but hasn't sent yet are given up; the server's count from here on.
	identity->replication->dirty = 0;
	if (isOwner)
	{
		// He may know things now that were not for him before.
		identity->replication->received.assign(identity->fields.size(),
											   Upstream().Unwrap(message.Read<std::uint16_t>()) - 1);
		if (!identity->ReadState(message))
			LogError("[NetworkObjects] {} can't be read: it is incomplete", identity->DisplayName());
		identity->RaiseInitial();
	}
	// Asked again, because a handler of RaiseInitial may have destroyed the object.
	if (identity)
		identity->RaiseOwner(isOwner);
}

// Numbers below the count of fields mean a field, those from 0x80 a list: 0x83 is list 3. An entry
// that can't be taken ends the message, as nobody knows where the next one begins.
void NetworkObjects::TakeUpdate(NetReader &message)
{
	const Ref<NetworkIdentity> identity = Find(message.Read<ObjectId>());
	while (identity && identity->isSpawned && !message.IsAtEnd())
	{
		const auto number = message.Read<std::uint8_t>();
		bool isTaken = false;
		if (number < identity->fields.size())
			isTaken =
				identity->fields[number]->Take(message, SyncFieldBase::Source::Server) == SyncFieldBase::Taken::Yes;
		else if (number >= 0x80 && (number & 0x7Fu) < identity->lists.size())
			isTaken = identity->lists[number & 0x7F]->TakeOperation(message);
		if (!isTaken)
			return LogError("[NetworkObjects] A change of {} makes no sense: it is left out",
							identity ? identity->DisplayName() : "an object that is gone");
	}
}

void NetworkObjects::TakeState(NetReader &message)
{
	StateStream &stream = Upstream();
	const std::uint32_t packet = stream.Open(message);
	if (packet == 0)
		return;
	// A packet with an object unknown here isn't accepted, although its other objects are used. To
	// the server it then counts as lost, and what the client still sees is repeated.
	bool isKnown = true;
	while (!message.IsAtEnd())
	{
		const Ref<NetworkIdentity> identity = Find(message.Read<ObjectId>());
		NetReader fields(message.Take(message.ReadPacked<std::uint32_t>()));
		if (!identity)
			isKnown = false; // it is still on its way, or gone: the server finds out
		while (identity && identity->isSpawned && !fields.IsAtEnd())
		{
			const auto number = fields.Read<std::uint8_t>();
			if (number >= identity->fields.size())
				break;
			std::uint32_t &received = identity->replication->received[number];
			const bool isNews = packet > received;
			if (isNews)
				received = packet;
			// A stale value is read all the same, to get to the field behind it.
			const auto source = isNews ? SyncFieldBase::Source::Server : SyncFieldBase::Source::Stale;
			if (identity->fields[number]->Take(fields, source) == SyncFieldBase::Taken::Unreadable)
				break;
		}
	}
	if (isKnown && !message.HasFailed())
		stream.Accept(packet);
}

void NetworkObjects::TakeCall(NetReader &message)
{
	const NetworkIdentity *identity = Find(message.Read<ObjectId>());
	const auto number = message.Read<std::uint8_t>();
	if (message.HasFailed() || !identity || number >= identity->layout->functions.size())
		return;
	// Taken before the call, as the identity may be gone after it.
	const auto layout = identity->layout;
	const Detail::RemoteFunction &function = layout->functions[number];
	if (Component *target = identity->targets[function.target])
		function.call(*target, function.method, message);
}

// Goes in the order of the server's flush: changes first, then the repetitions, then Finish, so
// that all of it can share the frame's packet. The receipt for the server's packets goes out
// separately.
void NetworkObjects::FlushClient()
{
	const double now = app.clock.UnscaledTime();
	SendQueue(now);
	StateStream &stream = Upstream();
	stream.CheckTimes(now, LostUpstream());
	// What was lost for an object that has since changed hands is dropped, since its values are no
	// longer this client's to send.
	for (const auto &[id, fields] : std::exchange(upstreamAgain, {}))
		if (const NetworkIdentity *identity = Find(id); identity && identity->isOwnerClient)
		{
			block.Clear();
			WriteBlock(block, *identity, fields);
			stream.Repeat({id, fields}, block.Bytes(), now);
		}
	stream.Finish(now);
	receipt.Clear();
	if (stream.WriteReceipt(receipt, now))
		manager->Client()->SendBytes(Number(LayerMessage::Receipt), receipt.Bytes(), Channel::Unreliable);
}

}
