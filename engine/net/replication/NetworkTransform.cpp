#include "engine/net/replication/NetworkTransform.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/net/replication/NetworkObjects.h"

namespace Talvaro
{

namespace
{

constexpr float turn = 65536.0f / 360.0f;

}

// Most things stand upright: then the yaw alone travels, in 16 bits. Otherwise all four parts of the rotation do.
void TransformSample::Serialize(NetWriter &writer) const
{
	writer.Value(position);
	const bool isUpright = std::abs(rotation.x) < 0.001f && std::abs(rotation.z) < 0.001f;
	writer.Value(static_cast<std::uint8_t>(teleports << 1 | (isUpright ? 1 : 0)));
	if (isUpright)
	{
		const float yaw = 2.0f * std::atan2(rotation.y, rotation.w) * (180.0f / std::numbers::pi_v<float>);
		return writer.Value(static_cast<std::uint16_t>(std::lround(yaw * turn)));
	}
	for (float part : {rotation.x, rotation.y, rotation.z, rotation.w})
		writer.Value(static_cast<std::int16_t>(std::lround(std::clamp(part, -1.0f, 1.0f) * 32767.0f)));
}

void TransformSample::Deserialize(NetReader &reader)
{
	reader.Value(position);
	const auto flags = reader.Read<std::uint8_t>();
	teleports = flags >> 1;
	if (flags & 1)
	{
		rotation = FromEuler({0.0f, reader.Read<std::uint16_t>() / turn, 0.0f});
		return;
	}
	float parts[4];
	for (float &part : parts)
		part = reader.Read<std::int16_t>() / 32767.0f;
	const Quaternion read(parts[3], parts[0], parts[1], parts[2]);
	rotation = glm::dot(read, read) > 0.5f ? glm::normalize(read) : NoRotation;
}

void NetworkTransform::Describe(ClassInfo<NetworkTransform> &c)
{
	c.Base<NetworkBehaviour>();
	c.Field("sendInterval", &NetworkTransform::sendInterval);
	c.Field("ownerSendInterval", &NetworkTransform::ownerSendInterval);
	c.Field("snapDistance", &NetworkTransform::snapDistance);
	c.Field("movementThreshold", &NetworkTransform::movementThreshold);
	c.Field("rotationThreshold", &NetworkTransform::rotationThreshold);
	c.Field("ownerCanSend", &NetworkTransform::ownerCanSend);
	c.Field("ownerInterpolates", &NetworkTransform::ownerInterpolates);
}

void NetworkTransform::SetupNetwork(NetworkSetup &net)
{
	net.Field(sample, {.isOwnerWritten = true, .interval = IsServer() ? sendInterval : ownerSendInterval});
}

// Whether this peer says where the object stands.
bool NetworkTransform::IsMovedHere() const
{
	const NetworkIdentity &identity = Identity();
	if (!identity.IsSpawned())
		return false;
	if (ownerCanSend && identity.Owner() != NoConnection)
		return identity.IsOwnerClient();
	return identity.IsServer();
}

void NetworkTransform::Teleport(Vector3 position, const Quaternion &rotation)
{
	Self().SetPlace(position, rotation);
	isFollowing = false;
	if (!IsServer() || !Identity().IsSpawned())
		return;
	Write({position, rotation, static_cast<std::uint8_t>((sample->teleports + 1) & 0x7F)});
	shownTeleports = sample->teleports;
	placeVersion = Self().PlaceVersion();
}

void NetworkTransform::OnEnable()
{
	isFollowing = false;
	placeVersion = Self().PlaceVersion() - 1;
	App().Get<NetworkObjects>().AddMover(*this);
}

void NetworkTransform::OnDisable()
{
	App().Get<NetworkObjects>().RemoveMover(*this);
}

void NetworkTransform::Write(const TransformSample &value)
{
	isWriting = true;
	sample = value;
	isWriting = false;
}

// From whoever moves the object.
void NetworkTransform::SampleCame(bool isInitial)
{
	const TransformSample &value = sample;
	const bool isTeleport = value.teleports != shownTeleports;
	if (IsMovedHere() && !isTeleport)
		return;
	shownTeleports = value.teleports;
	const double now = App().clock.UnscaledTime();
	const bool isShownAtOnce = isInitial || isTeleport || Distance(Position(), value.position) > snapDistance ||
							   (IsServer() && !IsClient()) || (IsOwnerClient() && !ownerInterpolates);
	if (isShownAtOnce)
	{
		isFollowing = false;
		Self().SetPlace(value.position, value.rotation);
		placeVersion = Self().PlaceVersion();
	}
	else
	{
		from = {Position(), Rotation()};
		// Over the time that the next one will probably take; the first after a rest gets the usual time.
		const double usual = sendInterval;
		way = std::clamp(now - arrived, usual * 0.5, usual * 2.0);
		began = now;
		isFollowing = true;
	}
	arrived = now;
}

void NetworkTransform::Follow()
{
	if (!isFollowing || IsMovedHere())
		return;
	const auto share = static_cast<float>((App().clock.UnscaledTime() - began) / way);
	Self().SetPlace(Lerp(from.position, sample->position, share), Slerp(from.rotation, sample->rotation, share));
	placeVersion = Self().PlaceVersion();
	isFollowing = share < 1.0f;
}

NetworkIdentity *NetworkTransform::Report()
{
	if (Self().PlaceVersion() == placeVersion || !IsMovedHere())
		return nullptr;
	placeVersion = Self().PlaceVersion();
	const Vector3 position = Position();
	const Quaternion rotation = Rotation();
	if (Distance(position, sample->position) < movementThreshold &&
		Angle(rotation, sample->rotation) < rotationThreshold)
		return nullptr;
	Write({position, rotation, sample->teleports});
	return &Identity();
}

}
