/*
 * Packs moving objects' poses into batches and unpacks them again. QuantizedPose prepares the
 * codes of all tiers once, and PoseWriter then decides for each viewer whether a pose is due and
 * which tier it can use. Begin sets up a viewer, Add appends poses, and Finish emits a batch; the
 * origin and counts survive Finish, so one viewer can get several batches. PoseReader must walk a
 * batch from its start, because ids are stored as differences.
 */
#include "engine/net/replication/PoseStream.h"

#include <algorithm>
#include <cmath>

#include <glm/geometric.hpp>

namespace Talvaro
{

namespace
{

// The bits set the limits: at 64 steps per metre, 11 bits span 32 metres, or 16 to either side of
// the origin, and the 10 bits for height span 8 to either side. The maxima stay below that.
struct PoseTier
{
	int stepsPerMetre;
	float maxDistance, maxHeight; // from the origin; within what the bits can tell apart
};
constexpr PoseTier poseTiers[QuantizedPose::TierCount] = {{64, 12.0f, 7.5f}, {32, 28.0f, 15.5f}, {8, 127.0f, 63.0f}};
constexpr std::uint32_t exactTier = QuantizedPose::TierCount; // three floats
constexpr int bitCounts[3] = {11, 10, 11}, bitOffsets[3] = {0, 11, 21};
constexpr float yawStepsPerDegree = 256.0f / 360.0f;

}

// The cast wraps the yaw to a full turn: -90 degrees become -64 steps, stored as 192, which reads
// back as 270.
QuantizedPose::QuantizedPose(const PosedObject &object, std::uint32_t count, float yawDegrees)
	: PosedObject(object), sampleCount(count),
	  yaw(static_cast<std::uint8_t>(std::lrint(yawDegrees * yawStepsPerDegree)))
{
	for (std::size_t tier = 0; tier < TierCount; ++tier)
		for (int axis = 0; axis < 3; ++axis)
		{
			const auto steps = static_cast<std::uint32_t>(
				std::lrint(position[axis] * static_cast<float>(poseTiers[tier].stepsPerMetre)));
			codes[tier] |= (steps & ((1u << bitCounts[axis]) - 1)) << bitOffsets[axis];
		}
}

// A radius of 12 with 25 objects inside shrinks to 11.4, then needs about ten frames with 24 or
// fewer to grow back.
void PoseRates::Adapt(const Counts &counts)
{
	// Slowly, since on a fast server a frame sees only some of the moving objects.
	for (std::size_t i = 0; i < StepCount; ++i)
		radii[i] = std::clamp(radii[i] * (counts[i] > MaxCounts[i] ? 0.95f : 1.005f), MinRadius, MaxRadii[i]);
}

bool PoseViewer::HasBond(const PosedObject &object) const
{
	// The check for id 0 keeps a viewer without an object from matching everyone whose target or
	// opponent is unset.
	return object.id == bonds.target || object.id == bonds.opponent ||
		   (id != 0 && (object.bonds.target == id || object.bonds.opponent == id)) ||
		   (bonds.group != 0 && object.bonds.group == bonds.group);
}

bool PoseViewer::IsClose(const PosedObject &object) const
{
	constexpr std::size_t step = 2;
	return !position || glm::distance(object.position, *position) < rates.radii[step] || HasBond(object);
}

void PoseWriter::Begin(const PoseViewer &value)
{
	viewer = value;
	// Whole metres survive the trip as integers, so the reader decodes against exactly the origin
	// that was used here. Pending entries are not cleared, so finish a batch before beginning
	// another.
	origin = glm::round(viewer.position.value_or(Zero));
	counts = {};
	bondCount = 0;
}

void PoseWriter::Add(const QuantizedPose &pose)
{
	if (viewer.position)
	{
		const Vector3 way = pose.position - *viewer.position;
		const float distanceSquared = glm::dot(way, way);
		std::uint32_t step = 0;
		// The step follows from the outermost radius that the object is beyond. At the initial
		// radii, a distance of 30 gives step 2, so samples 0, 4, 8 and so on are due. Skipped
		// poses are counted too, since Adapt needs the whole crowd.
		for (std::uint32_t i = 0; i < PoseRates::StepCount; ++i) // without branches: a crowd's distances are random
		{
			const bool isWithin = distanceSquared < viewer.rates.radii[i] * viewer.rates.radii[i];
			counts[i] += isWithin;
			step = isWithin ? step : i + 1;
		}
		const bool isDue = (pose.sampleCount & ((1u << step) - 1)) == 0;
		if (!isDue && (!viewer.HasBond(pose) || ++bondCount > maxBondCount))
			return;
	}

	const Vector3 offset = pose.position - origin;
	const float distanceSquared = glm::dot(offset, offset);
	// The tier is measured from the rounded origin, which is all the reader knows. The negated
	// comparison makes NaN end up in the exact tier.
	std::uint32_t tier = viewer.position ? 0 : exactTier;
	while (tier < exactTier && !(distanceSquared < poseTiers[tier].maxDistance * poseTiers[tier].maxDistance &&
								 std::abs(offset.y) < poseTiers[tier].maxHeight))
		++tier;
	// The two low bits hold the tier. From id 10 to id 7 in tier 2, the value is -3 * 4 + 2 = -10,
	// from which the reader gets 2 and -3 back.
	entries.Packed(std::int64_t{static_cast<std::int32_t>(pose.id - previousId)} * 4 + tier);
	previousId = pose.id;
	if (tier < exactTier)
		entries.Value(pose.codes[tier]);
	else
		entries.Value(pose.position);
	entries.Value(pose.yaw);
}

void PoseWriter::Finish(NetWriter &block)
{
	header.Clear();
	for (int axis = 0; axis < 3; ++axis)
		header.Packed(static_cast<std::int32_t>(origin[axis]));
	block.Value(ObjectId{});
	block.Packed(static_cast<std::uint32_t>(header.Size() + entries.Size()));
	block.Append(header.Bytes());
	block.Append(entries.Bytes());
	entries.Clear();
	// Each batch starts from id 0, as its reader does, so it can be decoded even if others are
	// lost.
	previousId = 0;
}

PoseReader::PoseReader(NetReader &batch) : reader(batch)
{
	for (int axis = 0; axis < 3; ++axis)
		reader.Packed(origin[axis]);
}

bool PoseReader::Next(Pose &pose)
{
	if (reader.IsAtEnd())
		return false;
	const auto head = reader.ReadPacked<std::int64_t>();
	const auto tier = static_cast<std::uint32_t>(head & 3);
	pose.objectId = previousId += static_cast<std::uint32_t>(head >> 2);
	if (tier == exactTier)
		reader.Value(pose.position);
	else
	{
		const auto code = reader.Read<std::uint32_t>();
		const int stepsPerMetre = poseTiers[tier].stepsPerMetre;
		for (int axis = 0; axis < 3; ++axis)
		{
			// Of all values with these low bits, the one nearest to the origin: sign-extend the difference.
			const std::int64_t base = std::int64_t{origin[axis]} * stepsPerMetre;
			// In tier 0 with origin 100, x = 103.25 is step 6608, sent as 464. The base is 6400,
			// whose low bits are 256, so the difference is 208 and the sum is 6608 again.
			const int unused = 32 - bitCounts[axis];
			const auto difference =
				static_cast<std::int32_t>(((code >> bitOffsets[axis]) - static_cast<std::uint32_t>(base)) << unused) >>
				unused;
			pose.position[axis] = static_cast<float>(base + difference) / static_cast<float>(stepsPerMetre);
		}
	}
	pose.yawDegrees = reader.Read<std::uint8_t>() / yawStepsPerDegree;
	return !reader.HasFailed();
}

}
