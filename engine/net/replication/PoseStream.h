#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/core/math/Maths.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"
#include "engine/net/wire/WireTypes.h"

// The compact encoding of moving objects. Precision and rate fall with the distance from the observer. A pose carries
// only the low bits of its quantized coordinates, and the receiver restores the others from the observer's position.
// So it is quantized once for all observers and needs no acknowledged baseline. Poses are never resent: an object that
// comes to rest sends its exact transform as an ordinary field. docs/network.md has the format.
namespace Talvaro
{

// What an object has to do with others, wherever they stand in a crowd.
struct PoseBonds
{
	ObjectId target, opponent; // selected, and last fought with
	std::int32_t group = 0;    // a party, for example; 0 is none
};

struct PosedObject
{
	Vector3 position = Zero;
	ObjectId id;
	PoseBonds bonds;
};

// Quantized for every distance tier.
struct QuantizedPose : PosedObject
{
	static constexpr std::size_t TierCount = 3;

	QuantizedPose() = default;
	QuantizedPose(const PosedObject &object, std::uint32_t count, float yawDegrees);

	std::array<std::uint32_t, TierCount> codes{};
	std::uint32_t sampleCount = 0; // distant observers get every second sample, every fourth and so on
	std::uint8_t yaw = 0;
};

// The distances beyond which one client gets every second sample, every fourth and so on. They shrink until no more
// than a fixed number of moving objects is within each, so the traffic of a crowd hardly grows with its size.
struct PoseRates
{
	static constexpr std::size_t StepCount = 5;
	using Counts = std::array<int, StepCount>;
	static constexpr std::array<float, StepCount> MaxRadii = {12.0f, 28.0f, 1000.0f, 1000.0f, 1000.0f};
	static constexpr Counts MaxCounts = {24, 48, 96, 192, 384};
	static constexpr float MinRadius = 3.0f;

	void Adapt(const Counts &counts); // within each radius in the last frame

	std::array<float, StepCount> radii = MaxRadii;
};

// What decides how often and how exactly a client gets the poses of others.
struct PoseViewer
{
	// True for what stands among the nearest hundred, and for what has a bond with the client's own object.
	bool IsClose(const PosedObject &object) const;
	bool HasBond(const PosedObject &object) const;

	std::optional<Vector3> position; // none: it gets every pose in full
	ObjectId id;                     // of its own object
	PoseBonds bonds;
	PoseRates rates;
};

// Builds the batches of poses for one observer.
class PoseWriter
{
public:
	void Begin(const PoseViewer &value);
	void Add(const QuantizedPose &pose);                       // skips a sample that is not due at its distance
	const PoseRates::Counts &Counts() const { return counts; } // see PoseRates::Adapt
	bool IsEmpty() const { return entries.IsEmpty(); }
	bool IsFull() const { return entries.Size() >= maxBatchSize; }
	// Writes the batch as a block of a state packet and starts the next one.
	void Finish(NetWriter &block);

private:
	static constexpr std::size_t maxBatchSize = 540; // two fit into a packet
	static constexpr int maxBondCount = 64;          // a thousand players may all select the same one

	NetWriter entries, header;
	PoseViewer viewer;
	Vector3 origin = Zero; // its position in whole metres; decides the precision
	PoseRates::Counts counts{};
	int bondCount = 0;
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
