#include "engine/net/replication/NetworkObjectsClient.h"

#include <utility>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/net/replication/NetworkBehaviour.h"
#include "engine/net/transport/ClientEndpoint.h"

namespace Talvaro
{

NetworkObjects::Client::Client(NetworkObjects &value) : objects(value) {}

void NetworkObjects::Client::HideScene()
{
	for (NetworkIdentity *identity : objects.CollectScene())
		identity->Self().SetActive(false);
}

void NetworkObjects::Client::Clear()
{
	again.clear();
}

// --- receiving

void NetworkObjects::Client::RegisterMessages(Endpoint &endpoint)
{
	upstream = nullptr;
	const auto handle = [&](LayerMessage number, void (Client::*take)(NetReader &))
	{
		endpoint.Handle(Number(number),
						[this, take](ConnectionId, NetReader &message)
						{
							if (!objects.IsServer()) // a host has the objects themselves
								(this->*take)(message);
						});
	};
	handle(LayerMessage::Spawn, &Client::TakeSpawn);
	handle(LayerMessage::Destroy, &Client::TakeDestroy);
	handle(LayerMessage::Owner, &Client::TakeOwner);
	handle(LayerMessage::Update, &Client::TakeUpdate);
	handle(LayerMessage::State, &Client::TakeState);
	handle(LayerMessage::Call, &Client::TakeCall);
	endpoint.Handle(Number(LayerMessage::Receipt), [this](ConnectionId, NetReader &message)
					{ Upstream().TakeReceipt(message, objects.app.clock.UnscaledTime(), Lost()); });
}

void NetworkObjects::Client::TakeSpawn(NetReader &message)
{
	const auto id = message.Read<ObjectId>();
	const auto flags = message.Read<std::uint8_t>();
	const auto source = flags & 1 ? message.ReadPacked<std::uint32_t>() : message.Read<std::uint32_t>();
	const auto position = message.Read<Vector3>();
	const auto rotation = message.Read<Quaternion>();
	const std::uint32_t packet = Upstream().Unwrap(message.Read<std::uint16_t>());
	if (message.HasFailed() || objects.Find(id))
		return;

	NetworkIdentity *identity = nullptr;
	if (flags & 1)
	{
		identity = source < objects.scene.size() ? static_cast<NetworkIdentity *>(objects.scene[source]) : nullptr;
		if (!identity)
			return LogError("[NetworkObjects] This scene has no object {}: it is not the server's", source);
		identity->Self().SetPlace(position, rotation);
	}
	else
	{
		const auto known = objects.living.find(source);
		const SceneObject *original =
			known == objects.living.end() ? nullptr : static_cast<SceneObject *>(known->second);
		if (!original)
			original = objects.app.content.TemplateById(source);
		if (!original)
			return LogError("[NetworkObjects] There is no template {}: object {} stays unseen", source, id);
		identity = &Instantiate(*original, position, rotation).GetOrAdd<NetworkIdentity>();
		identity->templateId = source;
	}
	identity->Self().SetActive(true);
	identity->SetUp();
	identity->id = id;
	identity->isSpawned = true;
	objects.spawned[id] = identity;
	identity->replication->dirty = 0;
	identity->replication->received.assign(identity->fields.size(), packet - 1);
	if (!identity->ReadState(message))
		LogError("[NetworkObjects] {} can't be read: it is incomplete", identity->DisplayName());
	if (flags & 2)
	{
		identity->isOwnerClient = true;
		identity->owner = objects.manager->Client()->Id();
	}
	identity->RaiseInitial();
	if (identity->isOwnerClient)
		identity->RaiseOwner(true);
}

void NetworkObjects::Client::TakeDestroy(NetReader &message)
{
	NetworkIdentity *identity = objects.Find(message.Read<ObjectId>());
	const auto reason = message.Read<DestroyReason>();
	if (identity && !message.HasFailed())
		objects.Leave(*identity, reason);
}

void NetworkObjects::Client::TakeOwner(NetReader &message)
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
		// He may know things now that were not for him before.
		identity->replication->received.assign(identity->fields.size(),
											   Upstream().Unwrap(message.Read<std::uint16_t>()) - 1);
		if (!identity->ReadState(message))
			LogError("[NetworkObjects] {} can't be read: it is incomplete", identity->DisplayName());
		identity->RaiseInitial();
	}
	if (identity)
		identity->RaiseOwner(isOwner);
}

void NetworkObjects::Client::TakeUpdate(NetReader &message)
{
	const Ref<NetworkIdentity> identity = objects.Find(message.Read<ObjectId>());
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

void NetworkObjects::Client::TakeState(NetReader &message)
{
	StateStream &stream = Upstream();
	const std::uint32_t packet = stream.Open(message);
	if (packet == 0)
		return;
	bool isKnown = true;
	while (!message.IsAtEnd())
	{
		const Ref<NetworkIdentity> identity = objects.Find(message.Read<ObjectId>());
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
			const auto source = isNews ? SyncFieldBase::Source::Server : SyncFieldBase::Source::Stale;
			if (identity->fields[number]->Take(fields, source) == SyncFieldBase::Taken::Unreadable)
				break;
		}
	}
	if (isKnown && !message.HasFailed())
		stream.Accept(packet);
}

void NetworkObjects::Client::TakeCall(NetReader &message)
{
	const NetworkIdentity *identity = objects.Find(message.Read<ObjectId>());
	const auto number = message.Read<std::uint8_t>();
	if (message.HasFailed() || !identity || number >= identity->layout->functions.size())
		return;
	const auto layout = identity->layout;
	const Detail::RemoteFunction &function = layout->functions[number];
	if (Component *target = identity->targets[function.target])
		function.call(*target, function.method, message);
}

// --- sending: what the owner may say

StateStream &NetworkObjects::Client::Upstream()
{
	if (!upstream)
		upstream = std::make_unique<StateStream>(packet, [this](const NetWriter &state)
												 { Send(LayerMessage::State, state, Channel::Unreliable); });
	return *upstream;
}

void NetworkObjects::Client::Send(LayerMessage message, const NetWriter &writer, Channel channel)
{
	if (objects.manager && objects.manager->Client())
		objects.manager->Client()->SendBytes(Number(message), writer.Bytes(), channel);
}

void NetworkObjects::Client::SendChanges(NetworkIdentity &identity, std::uint64_t fields)
{
	if (!fields)
		return;
	scratch.Clear();
	scratch.Value(identity.id);
	identity.WriteFields(scratch, fields);
	Send(LayerMessage::Update, scratch);
}

void NetworkObjects::Client::SendState(NetworkIdentity &identity, std::uint64_t fields, double now)
{
	scratch.Clear();
	objects.WriteBlock(scratch, identity, fields);
	Upstream().Add(scratch.Bytes(), now);
}

StateStream::Lost NetworkObjects::Client::Lost()
{
	return [this](double sent, std::span<const StateStream::Part> repeated)
	{
		for (const auto &[id, identity] : objects.spawned)
			if (identity->isOwnerClient)
				NetworkObjects::Missed(*identity, sent, again);
		objects.MissedAgain(repeated, sent, again);
	};
}

void NetworkObjects::Client::Flush()
{
	const double now = objects.app.clock.UnscaledTime();
	objects.SendQueue(now);
	StateStream &stream = Upstream();
	stream.CheckTimes(now, Lost());
	for (const auto &[id, fields] : std::exchange(again, {}))
		if (const NetworkIdentity *identity = objects.Find(id); identity && identity->isOwnerClient)
		{
			scratch.Clear();
			objects.WriteBlock(scratch, *identity, fields);
			stream.Repeat({id, fields}, scratch.Bytes(), now);
		}
	stream.Finish(now);
	scratch.Clear();
	if (stream.WriteReceipt(scratch, now))
		Send(LayerMessage::Receipt, scratch, Channel::Unreliable);
}

}
