#pragma once

#include "engine/net/replication/NetworkBehaviour.h"

namespace Talvaro
{

// Where an object stands, as one peer says and the others follow.
struct TransformSample
{
	Vector3 position = Zero;
	Quaternion rotation = NoRotation;
	std::uint8_t teleports = 0; // how often the server has put it elsewhere

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const TransformSample &) const = default;
};

// Keeps an object's position and rotation the same on all peers. They follow the server or, where the owner moves his
// object himself, the owner's client.
class NetworkTransform : public NetworkBehaviour
{
public:
	static void Describe(ClassInfo<NetworkTransform> &c);

	float sendInterval = 0.05f; // seconds
	float ownerSendInterval = 0.01f;
	float snapDistance = 5.0f;        // units; a longer way is jumped
	float movementThreshold = 0.075f; // units; less is not sent
	float rotationThreshold = 1.0f;   // degrees

	// Set on all peers alike, at any time.
	bool ownerCanSend = false;     // the owner's client moves it
	bool ownerInterpolates = true; // what the owner's client is told, it shows smoothly

	// Server: puts the object there on every peer, also one that its owner moves.
	void Teleport(Vector3 position, const Quaternion &rotation);

protected:
	void SetupNetwork(NetworkSetup &net) override;
	void OnEnable() override;
	void OnDisable() override;

private:
	friend class NetworkObjects;

	// In each frame: moves it on towards what was told last; and notices that it was moved here. Gives its identity
	// then.
	void Follow();
	NetworkIdentity *Report();

	class Field final : public SyncField<TransformSample>
	{
	public:
		using SyncField::operator=;
		explicit Field(NetworkTransform &value) : transform(value) {}
		// Samples from before a teleport that has not reached the owner yet are refused as well.
		bool AcceptsOwner(const TransformSample &offered) const override
		{
			return transform.ownerCanSend && offered.teleports == Value().teleports;
		}

	private:
		void Raise(bool isInitial) override
		{
			if (!transform.isWriting)
				transform.SampleCame(isInitial);
		}

		NetworkTransform &transform;
	};

	bool IsMovedHere() const;
	void SampleCame(bool isInitial);
	void Write(const TransformSample &value);

	Field sample{*this};
	TransformSample from; // shown when the last sample came
	double arrived = 0.0, began = 0.0, way = 0.0;
	std::uint32_t placeVersion = 0;
	std::uint8_t shownTeleports = 0;
	bool isFollowing = false;
	bool isWriting = false;
};

}
