#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/core/math/Maths.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

// The compact encoding of moving objects. Precision and rate fall with the distance from the observer. A pose carries
// only the low bits of its quantized coordinates, and the receiver restores the others from the observer's position.
// So it is quantized once for all observers and needs no acknowledged baseline. Poses are never resent: an object that
// comes to rest sends its exact transform as an ordinary field. docs/network.md has the format.
namespace Talvaro
{

// Quantized for every distance tier.
struct QuantizedPose
{
	static constexpr std::size_t TierCount = 3;

	QuantizedPose() = default;
	QuantizedPose(std::uint32_t id, std::uint32_t count, Vector3 position, float yawDegrees);

	Vector3 position = Zero;
	std::array<std::uint32_t, TierCount> codes{};
	std::uint32_t objectId = 0;
	std::uint32_t sampleCount = 0; // distant observers get every second or fourth sample
	std::uint8_t yaw = 0;
};

// The distances at which one observer's rates drop to a half and to a quarter. In a crowd they shrink, so that only the
// nearest few dozen objects are sent at the full rate.
struct PoseRates
{
	static constexpr float MaxFullRateRadius = 12.0f, MinFullRateRadius = 3.0f, HalfRateFactor = 28.0f / 12.0f;
	static constexpr int MaxFullRateCount = 24;

	void Adapt(int fullRateCount); // of the last frame

	float fullRateRadius = MaxFullRateRadius;
};

// Builds the batches of poses for one observer.
class PoseWriter
{
public:
	// Without a viewpoint, every pose is written in full.
	void Begin(std::optional<Vector3> viewpoint, PoseRates rates);
	void Add(const QuantizedPose &pose); // skips a sample that is not due at its distance
	int FullRateCount() const { return fullRateCount; }
	bool IsEmpty() const { return entries.IsEmpty(); }
	bool IsFull() const { return entries.Size() >= maxBatchSize; }
	// Writes the batch as a block of a state packet and starts the next one.
	void Finish(NetWriter &block);

private:
	static constexpr std::size_t maxBatchSize = 540; // two fit into a packet

	NetWriter entries, header;
	Vector3 observer = Zero; // decides the rates
	Vector3 origin = Zero;   // the same in whole metres; decides the precision
	bool hasViewpoint = false;
	float fullRateRadius = 0.0f;
	int fullRateCount = 0;
	std::uint32_t previousId = 0;
};

class PoseReader
{
public:
	struct Pose
	{
		std::uint32_t objectId = 0;
		Vector3 position = Zero;
		float yawDegrees = 0.0f;
	};

	explicit PoseReader(NetReader &batch);
	bool Next(Pose &pose); // false at the end, and for malformed input

private:
	NetReader &reader;
	glm::ivec3 origin{};
	std::uint32_t previousId = 0;
};

}
