#include "engine/net/replication/NetworkObjectsClient.h"

#include <utility>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkBehaviour.h"
#include "engine/net/transport/ClientEndpoint.h"

namespace Talvaro
{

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
	const auto rotation = message.Read<Quaternion>();
	const std::uint32_t sequence = Stream().Unwrap(message.Read<std::uint16_t>());
	if (message.HasFailed() || objects.Find(id))
		return;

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
	identity->SetUp();
	identity->id = id;
	identity->isSpawned = true;
	objects.spawned[id] = identity;
	identity->replication->dirty = 0;
	identity->replication->lastSequence.assign(identity->fields.size(), sequence - 1);
	if (!identity->ReadState(message))
		LogError("[NetworkObjects] Malformed state for {}: the object is incomplete", identity->DisplayName());
	if (flags & 2)
	{
		identity->isOwnerClient = true;
		identity->owner = objects.manager->Client()->Id();
	}
	identity->RaiseInitial();
	if (identity->isOwnerClient)
		identity->NotifyOwnerChanged(true);
}

void NetworkObjects::Client::HandleDestroy(NetReader &message)
{
	NetworkIdentity *identity = objects.Find(message.Read<ObjectId>());
	const auto reason = message.Read<DestroyReason>();
	if (identity && !message.HasFailed())
		objects.Despawn(*identity, reason);
}

void NetworkObjects::Client::HandleOwner(NetReader &message)
{
	const Ref<NetworkIdentity> identity = objects.Find(message.Read<ObjectId>());
	const bool isOwner = message.Read<bool>();
	if (!identity || message.HasFailed())
		return;
	identity->isOwnerClient = isOwner;
	identity->owner = isOwner ? objects.manager->Client()->Id() : NoConnection;
	identity->replication->dirty = 0;
	if (isOwner)
	{
		// The new owner also receives the owner-only state.
		identity->replication->lastSequence.assign(identity->fields.size(),
												   Stream().Unwrap(message.Read<std::uint16_t>()) - 1);
		if (!identity->ReadState(message))
			LogError("[NetworkObjects] Malformed state for {}: the object is incomplete", identity->DisplayName());
		identity->RaiseInitial();
	}
	if (identity)
		identity->NotifyOwnerChanged(isOwner);
}

void NetworkObjects::Client::HandleUpdate(NetReader &message)
{
	const Ref<NetworkIdentity> identity = objects.Find(message.Read<ObjectId>());
	while (identity && identity->isSpawned && !message.IsAtEnd())
	{
		const auto index = message.Read<std::uint8_t>();
		bool isApplied = false;
		if (index < identity->fields.size())
			isApplied = identity->fields[index]->Receive(message, SyncFieldBase::Source::Server) ==
						SyncFieldBase::ReceiveResult::Applied;
		else if (index >= 0x80 && (index & 0x7Fu) < identity->lists.size())
			isApplied = identity->lists[index & 0x7F]->ReceiveOperation(message);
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
		const Ref<NetworkIdentity> identity = objects.Find(message.Read<ObjectId>());
		NetReader fields(message.ReadBytes(message.ReadPacked<std::uint32_t>()));
		if (!identity)
			areAllKnown = false; // not spawned yet, or already gone: withhold the ack
		while (identity && identity->isSpawned && !fields.IsAtEnd())
		{
			const auto index = fields.Read<std::uint8_t>();
			if (index >= identity->fields.size())
				break;
			std::uint32_t &lastSequence = identity->replication->lastSequence[index];
			const bool isNewer = sequence > lastSequence;
			if (isNewer)
				lastSequence = sequence;
			const auto source = isNewer ? SyncFieldBase::Source::Server : SyncFieldBase::Source::Stale;
			if (identity->fields[index]->Receive(fields, source) == SyncFieldBase::ReceiveResult::Malformed)
				break;
		}
	}
	if (areAllKnown && !message.HasFailed())
		stream.Acknowledge(sequence);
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
	identity.WriteFields(scratch, fields);
	Send(ReplicationMessage::Update, scratch);
}

void NetworkObjects::Client::SendState(NetworkIdentity &identity, std::uint64_t fields, double now)
{
	scratch.Clear();
	objects.WriteBlock(scratch, identity, fields);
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
			objects.WriteBlock(scratch, *identity, fields);
			stream.Resend({id, fields}, scratch.Bytes(), now);
		}
	stream.Flush(now);
	scratch.Clear();
	if (stream.WriteAck(scratch, now))
		Send(ReplicationMessage::Ack, scratch, Channel::Unreliable);
}

}
