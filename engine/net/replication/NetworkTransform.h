#pragma once

#include <functional>
#include <limits>

#include "engine/net/replication/NetworkBehaviour.h"
#include "engine/net/replication/PoseStream.h"

namespace Talvaro
{

// A snapshot of a transform, sent by the peer that has authority.
struct TransformSample
{
	Vector3 position = Zero;
	Quaternion rotation = IdentityRotation;
	std::uint8_t teleportCount = 0; // counts the server's teleports, modulo 128

	bool IsUpright() const;
	float Yaw() const; // degrees, if it is upright
	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const TransformSample &) const = default;
};

// Replicates an object's position and rotation. The server has authority, or the owner's client if `ownerCanSend` is
// set; other clients interpolate. While it keeps moving, they get compact poses (PoseStream.h).
class NetworkTransform : public NetworkBehaviour
{
public:
	static void Describe(ClassInfo<NetworkTransform> &c);

	float sendInterval = 0.05f; // seconds
	float ownerSendInterval = 0.01f;
	float snapDistance = 5.0f;        // units; larger corrections snap instead of interpolating
	float movementThreshold = 0.075f; // units; smaller movements are not sent
	float rotationThreshold = 1.0f;   // degrees

	// May be changed at any time, but must match on all peers.
	bool ownerCanSend = false;     // client-authoritative movement
	bool ownerInterpolates = true; // the owner's client interpolates incoming samples too

	// The server refuses an owner's position with a larger coordinate. Floats resolve about a centimetre there.
	static constexpr float MaxCoordinate = 100'000.0f;

	// Server: returns the owner's top speed at present, in units per second; 0 is no limit. There is room for a line
	// that stalls for some seconds, and for any fall. Positions farther away are refused, and the object must then be
	// teleported back.
	std::function<float()> maxOwnerSpeed;
	// Server: whether the owner can have moved the object between two positions. Others are ignored. Also called for
	// positions that are refused as too far away, which HasRefusedOwner tells.
	std::function<bool(Vector3 from, Vector3 to)> canOwnerMove;
	bool HasRefusedOwner() const { return hasRefusedOwner; }

	// Server: in a crowd, clients get distant objects more seldom, but not those that have a bond with their own.
	PoseBonds bonds;
	template <class T> static void SetBond(const Component &component, T PoseBonds::*bond, T value)
	{
		if (auto *transform = component.Get<NetworkTransform>())
			transform->bonds.*bond = value;
	}

	// Server: moves the object on all peers without interpolation, even if its owner has authority. Ordered with the
	// object's reliable changes and calls.
	void Teleport(Vector3 position, const Quaternion &rotation);

	// Where the peer with authority last reported the object. The displayed position lags behind while it interpolates.
	Vector3 LatestPosition() const { return isInterpolating ? sample->position : Position(); }

protected:
	void SetupNetwork(NetworkSetup &net) override;
	void OnEnable() override;
	void OnDisable() override;

private:
	friend class NetworkObjects;

	// Called every frame. Interpolate moves towards the latest sample. SampleIfMoved records a local movement and
	// returns the object's identity, or null if there is nothing to send.
	void Interpolate();
	NetworkIdentity *SampleIfMoved();
	// Server. Called when the sample is sent; true if it continues a movement and can go as a compact pose.
	bool ContinuesStream(double now);
	void Settle(); // ends a movement with the exact transform

	class SampleField final : public SyncField<TransformSample>
	{
	public:
		using SyncField::operator=;
		explicit SampleField(NetworkTransform &value) : transform(value) {}
		bool AcceptsOwnerValue(const TransformSample &candidate) const override;

	private:
		void RaiseChange(bool isInitial) override
		{
			if (!transform.isWriting)
				transform.OnSampleReceived(isInitial);
		}

		NetworkTransform &transform;
	};

	PosedObject Posed() const { return {sample->position, GetNetworkIdentity().Id(), bonds}; }
	bool HasAuthority() const;
	bool TakeDistance(Vector3 position);
	void OnSampleReceived(bool isInitial);
	void PlanInterpolation();
	void SnapToSample();
	void Write(const TransformSample &value);

	SampleField sample{*this};
	TransformSample from; // the displayed pose when the latest sample arrived
	double startTime = 0.0, endTime = 0.0; // of the way from there to the sample
	double lastSampleTime = 0.0;
	double sampleInterval = 0.0; // smoothed, while the object moves; 0 before the first sample
	static constexpr double never = std::numeric_limits<double>::infinity();
	double settleTime = never;
	double streamEndTime = -never;   // server
	std::uint32_t streamedCount = 0; // server
	std::uint32_t entryIndex = 0;    // in NetworkObjects::transforms, while it is enabled
	std::uint32_t transformVersion = 0;
	std::uint8_t sentTeleportCount = 0; // server
	// Server: how far the owner may move the object now.
	float allowedDistance = 0.0f;
	double allowanceTime = -never;
	bool hasRefusedOwner = false;
	bool isReceivingPose = false; // client: of those, it may get only every fourth
	std::uint8_t appliedTeleportCount = 0;
	bool isInterpolating = false;
	bool isWriting = false;
	bool hasSampleWhileDisabled = false;
};

}
