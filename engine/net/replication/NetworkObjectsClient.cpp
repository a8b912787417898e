#include "engine/net/replication/NetworkObjectsClient.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkTransform.h"
#include "engine/net/replication/PoseStream.h"
#include "engine/net/transport/ClientEndpoint.h"

namespace Talvaro
{

namespace
{

// A client leaves a server that spawns more objects for it, at some 25 kB each. A full map has fewer: a hundred players
// with 400 buildings each make 40,000.
constexpr std::size_t maxObjects = 50'000;

}

NetworkObjects::Client::Client(NetworkObjects &value) : objects(value) {}

void NetworkObjects::Client::DeactivateSceneObjects()
{
	for (NetworkIdentity *identity : objects.CollectSceneObjects())
		identity->Self().SetActive(false);
}

void NetworkObjects::Client::Clear()
{
	toResend.clear();
}

// --- receiving

void NetworkObjects::Client::RegisterMessages(Endpoint &endpoint)
{
	stateStream = nullptr;
	const auto handle = [&](ReplicationMessage type, void (Client::*method)(NetReader &))
	{
		endpoint.Handle(ToMessageId(type),
						[this, method](ConnectionId, NetReader &message)
						{
							if (!objects.IsServer()) // a host's client uses the server's objects directly
								(this->*method)(message);
						});
	};
	handle(ReplicationMessage::Spawn, &Client::HandleSpawn);
	handle(ReplicationMessage::Destroy, &Client::HandleDestroy);
	handle(ReplicationMessage::Owner, &Client::HandleOwner);
	handle(ReplicationMessage::Update, &Client::HandleUpdate);
	handle(ReplicationMessage::State, &Client::HandleState);
	handle(ReplicationMessage::Snapshot, &Client::HandleSnapshot);
	handle(ReplicationMessage::Call, &Client::HandleCall);
	endpoint.Handle(ToMessageId(ReplicationMessage::Ack), [this](ConnectionId, NetReader &message)
					{ Stream().HandleAck(message, objects.app.clock.UnscaledTime(), MakeLossCallback()); });
}

void NetworkObjects::Client::HandleSpawn(NetReader &message)
{
	const auto id = message.Read<ObjectId>();
	const auto flags = message.Read<std::uint8_t>();
	const auto source = flags & 1 ? message.ReadPacked<std::uint32_t>() : message.Read<std::uint32_t>();
	const auto position = message.Read<Vector3>();
	const Quaternion rotation = glm::normalize(message.Read<Quaternion>()); // a zero gives the identity
	const std::uint32_t sequence = Stream().Unwrap(message.Read<std::uint16_t>());
	const auto revision = flags & 2 ? message.ReadPacked<std::uint32_t>() : 0;
	if (message.HasFailed() || objects.spawned.contains(id))
		return;
	if (objects.spawned.size() >= maxObjects)
		return Leave("TooManyObjects");

	NetworkIdentity *identity = nullptr;
	if (flags & 1)
	{
		identity = source < objects.sceneObjects.size() ? static_cast<NetworkIdentity *>(objects.sceneObjects[source])
														: nullptr;
		if (!identity)
			return LogError("[NetworkObjects] No scene object {}: the scene differs from the server's", source);
		identity->Self().SetPositionAndRotation(position, rotation);
	}
	else
	{
		const auto known = objects.runtimeTemplates.find(source);
		const SceneObject *original =
			known == objects.runtimeTemplates.end() ? nullptr : static_cast<SceneObject *>(known->second);
		if (!original)
			original = objects.app.content.TemplateById(source);
		if (!original)
			return LogError("[NetworkObjects] Unknown template {}: object {} is not spawned", source, id);
		identity = &Instantiate(*original, position, rotation).GetOrAdd<NetworkIdentity>();
		identity->templateId = source;
	}
	identity->Self().SetActive(true);
	const bool isRespawn = identity->isSetUp;
	identity->SetUp();
	identity->id = id;
	identity->isSpawned = true;
	objects.spawned[id] = objects.spawnedById[id] = identity;
	NetworkIdentity::Replication &r = *identity->replication;
	r.dirty = r.fromOwner = 0;
	for (NetworkIdentity::FieldSlot &slot : identity->fields)
	{
		slot.minSequence = sequence;
		slot.revision = revision;
	}
	if (flags & 2)
	{
		identity->isOwnerClient = true;
		identity->owner = objects.manager->Client()->Id();
	}
	ClearLists(*identity);
	if (!ReceiveState(*identity, message, sequence, SyncFieldBase::Source::InitialState))
	{
		LogError("[NetworkObjects] Malformed state for {}: the object is incomplete", identity->DisplayName());
		if (identity->isOwnerClient) // an incomplete character must not be played, or it is saved like that
			return Leave("UI_ERROR_INVALID_PROTOCOL");
	}
	identity->RaiseInitial(isRespawn);
	identity->NotifyOwnerChanged(identity->isOwnerClient);
}

void NetworkObjects::Client::Leave(std::string_view reason)
{
	ClientEndpoint &client = *objects.manager->Client();
	client.Disconnect(client.Connections().front(), std::vector<std::uint8_t>(reason.begin(), reason.end()));
}

// A full state omits the lists that the server never wrote. Elements that were added locally would shift the indices of
// all later operations.
void NetworkObjects::Client::ClearLists(NetworkIdentity &identity)
{
	constexpr std::uint8_t noElements[4] = {};
	for (SyncListBase *list : identity.lists)
		if (list && list->ElementCount() > 0 &&
			(identity.isOwnerClient || identity.layout->lists[list->index].to == Receivers::All))
		{
			NetReader reader(noElements);
			list->ReceiveAll(reader);
		}
}

bool NetworkObjects::Client::ReceiveField(NetworkIdentity &identity, std::uint8_t head, NetReader &reader,
										  std::optional<Order> order, SyncFieldBase::Source source)
{
	const std::size_t index = head & ElementIndexMask;
	const auto revision = head & RevisionFlag ? reader.ReadPacked<std::uint32_t>() : 0;
	if (reader.HasFailed() || head & ListFlag || index >= identity.fields.size() || !identity.fields[index].field)
		return false;
	NetworkIdentity::Replication &r = *identity.replication;
	NetworkIdentity::FieldSlot &slot = identity.fields[index];
	bool isNewer = !order || order->sequence >= slot.minSequence;
	if (isNewer && order)
		slot.minSequence = order->sequence + (order->isStatePacket ? 1 : 0);
	// A repeated revision must not undo what the owner has written since it first arrived.
	if (isNewer && head & RevisionFlag)
	{
		isNewer = revision > slot.revision;
		slot.revision = std::max(slot.revision, revision);
	}
	if (isNewer)
	{
		r.dirty &= ~(std::uint64_t{1} << index);
		r.fromOwner &= ~(std::uint64_t{1} << index);
	}
	return slot.field->Receive(reader, isNewer ? source : SyncFieldBase::Source::Stale) !=
		   SyncFieldBase::ReceiveResult::Malformed;
}

// Reads the fields and whole lists of a reliable message. State packets from `nextSequence` on may have overtaken it.
bool NetworkObjects::Client::ReceiveState(NetworkIdentity &identity, NetReader &reader, std::uint32_t nextSequence,
										  SyncFieldBase::Source source)
{
	while (identity.isSpawned && !reader.IsAtEnd())
	{
		const auto head = reader.Read<std::uint8_t>();
		const std::size_t index = head & ElementIndexMask;
		if (head & ListFlag
				? index >= identity.lists.size() || !identity.lists[index] || !identity.lists[index]->ReceiveAll(reader)
				: !ReceiveField(identity, head, reader, Order{nextSequence, false}, source))
			return false;
	}
	return !reader.HasFailed();
}

void NetworkObjects::Client::RequestRefresh(ObjectId id)
{
	scratch.Clear();
	scratch.Value(id);
	Send(ReplicationMessage::Refresh, scratch);
}

void NetworkObjects::Client::HandleDestroy(NetReader &message)
{
	NetworkIdentity *identity = objects.Find(message.Read<ObjectId>());
	const auto reason = message.Read<DestroyReason>();
	const std::uint32_t sequence = Stream().Unwrap(message.Read<std::uint16_t>());
	if (!identity || message.HasFailed())
		return;
	// Values that overtook this message belong to the object's next spawn. They are acked, but go with this replica.
	if (std::ranges::any_of(identity->fields, [&](const auto &slot) { return slot.minSequence > sequence; }))
		RequestRefresh(identity->id);
	objects.Despawn(*identity, reason);
}

void NetworkObjects::Client::HandleOwner(NetReader &message)
{
	const Ref<NetworkIdentity> identity = objects.Find(message.Read<ObjectId>());
	const bool isOwner = message.Read<bool>();
	const std::uint32_t sequence = Stream().Unwrap(message.Read<std::uint16_t>());
	const auto revision = isOwner ? message.ReadPacked<std::uint32_t>() : 0;
	if (!identity || message.HasFailed())
		return;
	NetworkIdentity &object = *identity;
	NetworkIdentity::Replication &r = *object.replication;
	SampleTransform(object);
	object.isOwnerClient = isOwner;
	object.owner = isOwner ? objects.manager->Client()->Id() : NoConnection;
	r.dirty = 0;
	for (NetworkIdentity::FieldSlot &slot : object.fields)
		slot.revision = std::max(slot.revision, revision);
	// A new owner receives the full state, a former one the server's values of the fields that it could write.
	if (!ReceiveState(object, message, sequence,
					  isOwner ? SyncFieldBase::Source::InitialState : SyncFieldBase::Source::Server))
		LogError("[NetworkObjects] Malformed state for {}: the object is incomplete", object.DisplayName());
	// What is left are local writes over values that overtook this message: the server's are not known.
	if (r.fromOwner & ~object.layout->reliableFields)
		RequestRefresh(object.id);
	r.fromOwner = 0;
	if (isOwner)
		object.RaiseInitial(true);
	if (identity)
		identity->NotifyOwnerChanged(isOwner);
}

void NetworkObjects::Client::HandleUpdate(NetReader &message)
{
	const Ref<NetworkIdentity> identity = objects.Find(message.Read<ObjectId>());
	while (identity && identity->isSpawned && !message.IsAtEnd())
	{
		const auto head = message.Read<std::uint8_t>();
		const std::size_t index = head & ElementIndexMask;
		const bool isApplied =
			head & ListFlag ? index < identity->lists.size() && identity->lists[index] &&
								  identity->lists[index]->ReceiveOperation(message)
							: ReceiveField(*identity, head, message, std::nullopt, SyncFieldBase::Source::Server);
		if (!isApplied)
			return LogError("[NetworkObjects] Malformed update for {}: ignored",
							identity ? identity->DisplayName() : "a destroyed object");
	}
}

void NetworkObjects::Client::HandleState(NetReader &message)
{
	StateStream &stream = Stream();
	const std::uint32_t sequence = stream.ReadSequence(message);
	if (sequence == 0)
		return;
	bool areAllKnown = true;
	while (!message.IsAtEnd())
	{
		const auto id = message.Read<ObjectId>();
		const Ref<NetworkIdentity> identity = objects.Find(id);
		NetReader fields(message.ReadBytes(message.ReadPacked<std::uint32_t>()));
		fields.RejectNonFinite();
		if (id == 0)
			HandlePoses(fields, sequence);
		else if (!identity)
			areAllKnown = false; // not spawned yet, or already gone: withhold the ack
		while (identity && identity->isSpawned && !fields.IsAtEnd())
			if (!ReceiveField(*identity, fields.Read<std::uint8_t>(), fields, Order{sequence, true},
							  SyncFieldBase::Source::Server))
				break;
	}
	if (areAllKnown && !message.HasFailed())
		stream.Acknowledge(sequence);
}

// A pose counts as a value of the transform's field, and is ordered against the others like one.
void NetworkObjects::Client::HandlePoses(NetReader &batch, std::uint32_t sequence)
{
	PoseReader poses(batch);
	NetWriter value;
	for (PoseReader::Pose pose; poses.Next(pose);)
	{
		NetworkIdentity *identity = objects.Find(pose.objectId);
		NetworkTransform *transform = identity ? TransformOf(*identity) : nullptr;
		if (!transform)
			continue;
		transform->isReceivingPose = true;
		value.Clear();
		value.Value(
			TransformSample{pose.position, FromEuler({0.0f, pose.yawDegrees, 0.0f}), transform->sample->teleportCount});
		NetReader reader(value.Bytes());
		ReceiveField(*identity, identity->replication->transformField, reader, Order{sequence, true},
					 SyncFieldBase::Source::Server);
		transform->isReceivingPose = false;
	}
}

void NetworkObjects::Client::HandleSnapshot(NetReader &message)
{
	NetworkIdentity *identity = objects.Find(message.Read<ObjectId>());
	const std::uint32_t sequence = Stream().Unwrap(message.Read<std::uint16_t>());
	if (identity && !ReceiveState(*identity, message, sequence, SyncFieldBase::Source::Server))
		LogError("[NetworkObjects] Malformed snapshot for {}: ignored", identity->DisplayName());
}

void NetworkObjects::Client::HandleCall(NetReader &message)
{
	const NetworkIdentity *identity = objects.Find(message.Read<ObjectId>());
	const auto index = message.Read<std::uint8_t>();
	if (message.HasFailed() || !identity || index >= identity->layout->functions.size())
		return;
	const auto layout = identity->layout;
	const Detail::RemoteFunction &function = layout->functions[index];
	if (Component *target = identity->targets[function.target])
		function.call(*target, function.method, message);
}

// --- sending owner-written state

StateStream &NetworkObjects::Client::Stream()
{
	if (!stateStream)
		stateStream = std::make_unique<StateStream>(packet, [this](const NetWriter &state)
													{ Send(ReplicationMessage::State, state, Channel::Unreliable); });
	return *stateStream;
}

void NetworkObjects::Client::Send(ReplicationMessage message, const NetWriter &writer, Channel channel)
{
	if (objects.manager && objects.manager->Client())
		objects.manager->Client()->SendBytes(ToMessageId(message), writer.Bytes(), channel);
}

void NetworkObjects::Client::SendChanges(NetworkIdentity &identity, std::uint64_t fields)
{
	if (!fields)
		return;
	scratch.Clear();
	scratch.Value(identity.id);
	identity.WriteFields(scratch, fields, true);
	Send(ReplicationMessage::Update, scratch);
}

void NetworkObjects::Client::SendState(NetworkIdentity &identity, std::uint64_t fields, double now)
{
	scratch.Clear();
	objects.WriteBlock(scratch, identity, fields, true);
	Stream().Add(scratch.Bytes(), now);
}

StateStream::LossCallback NetworkObjects::Client::MakeLossCallback()
{
	return [this](double sentTime, std::span<const StateStream::FieldSet> resent)
	{
		for (const auto &[id, identity] : objects.spawned)
			if (identity->isOwnerClient)
				NetworkObjects::CollectLostFields(*identity, sentTime, toResend);
		objects.CollectLostResends(resent, sentTime, toResend);
	};
}

void NetworkObjects::Client::Flush()
{
	const double now = objects.app.clock.UnscaledTime();
	objects.SendQueue(now);
	StateStream &stream = Stream();
	stream.CheckTimeouts(now, MakeLossCallback());
	for (const auto &[id, fields] : std::exchange(toResend, {}))
		if (const NetworkIdentity *identity = objects.Find(id); identity && identity->isOwnerClient)
		{
			scratch.Clear();
			objects.WriteBlock(scratch, *identity, fields, true);
			stream.Resend({id, fields}, scratch.Bytes(), now);
		}
	stream.Flush(now);
	scratch.Clear();
	if (stream.WriteAck(scratch, now))
		Send(ReplicationMessage::Ack, scratch, Channel::Unreliable);
}

}
