/*
 * Samples keyframed clips on a skeleton and computes the joint transforms and skinning matrices
 * for drawing. Building a clip completes its sparse keys; Sample interpolates them, adds the
 * procedural gait, solves IK and applies the clip's turn. BlendInto bakes those samples into
 * frames at its first use and from then on only blends frames, so a changed copy of a clip has to
 * drop them. A pose holds rotations relative to the parent joints, ComputeModelPose brings them
 * into model space, and ComputeSkinningMatrices needs that result together with the same
 * proportions.
 */
#include "engine/visual/animation/SkeletalAnimation.h"

#include <algorithm>
#include <cmath>

#include <glm/geometric.hpp>
#include <glm/gtc/constants.hpp>
#include <glm/gtc/matrix_transform.hpp>

#include "engine/visual/animation/AnimationTraits.inl"

namespace Talvaro
{

namespace
{

constexpr float pi = glm::pi<float>();

// Turns the elapsed fraction between two keys into the blend fraction. At 0.5, CubicIn gives
// 0.125, QuadOut 0.75 and the other two 0.5.
float ApplyEasing(Ease ease, float t)
{
	switch (ease)
	{
	case Ease::CubicIn:
		return t * t * t;
	case Ease::QuadOut:
		return 1.0f - (1.0f - t) * (1.0f - t);
	case Ease::Linear:
		return t;
	default:
		return SmoothStep(0.0f, 1.0f, t);
	}
}

// The joint name of a "<joint>.translation" channel; empty for other channels.
std::string_view TranslatedJoint(std::string_view channel)
{
	constexpr std::string_view suffix = ".translation";
	return channel.ends_with(suffix) ? channel.substr(0, channel.size() - suffix.size()) : std::string_view();
}

// Normalized lerp along the shorter arc. Written out: it is the inner loop of all blending.
void BlendRotation(Quaternion &from, const Quaternion &to, float t)
{
	// A quaternion and its negative are the same rotation, so a negative dot product flips the
	// sign of the second share to take the shorter way. For unit inputs and t from 0 to 1 the sum
	// then can't vanish, which the division below depends on.
	const float s = 1.0f - t, u = from.x * to.x + from.y * to.y + from.z * to.z + from.w * to.w < 0.0f ? -t : t;
	const float x = from.x * s + to.x * u, y = from.y * s + to.y * u, z = from.z * s + to.z * u,
				w = from.w * s + to.w * u;
	const float scale = 1.0f / std::sqrt(x * x + y * y + z * z + w * w);
	from.x = x * scale;
	from.y = y * scale;
	from.z = z * scale;
	from.w = w * scale;
}

// The shortest-arc rotation from one direction to another.
Quaternion FromToRotation(Vector3 from, Vector3 to)
{
	const Vector3 a = Normalized(from), b = Normalized(to);
	const float cosine = glm::dot(a, b);
	// Opposite directions have no unique axis and a cross product near zero, so any perpendicular
	// axis serves for the half turn. Up replaces Right when the direction itself runs close to
	// Right.
	if (cosine < -0.99999f)
	{
		const Vector3 axis = Normalized(glm::cross(std::abs(a.x) < 0.9f ? Right : Up, a));
		return {0.0f, axis.x, axis.y, axis.z};
	}
	// The unnormalized quaternion (1 + cosine, cross product) already points to half the angle.
	// For perpendicular directions it is 1 and a unit axis, which normalizes to a turn of 90
	// degrees.
	const Vector3 axis = glm::cross(a, b);
	return glm::normalize(Quaternion(1.0f + cosine, axis.x, axis.y, axis.z));
}

}

void JointData::Describe(ClassInfo<JointData> &c)
{
	c.Fields<&JointData::name, &JointData::parent, &JointData::position, &JointData::rigid, &JointData::driver,
			 &JointData::side, &JointData::modelAxes>();
}

void LimbData::Describe(ClassInfo<LimbData> &c)
{
	c.Fields<&LimbData::name, &LimbData::upper, &LimbData::lower, &LimbData::end, &LimbData::bend, &LimbData::space>();
}

void GaitData::Describe(ClassInfo<GaitData> &c)
{
	c.Fields<&GaitData::speed, &GaitData::dutyFactor, &GaitData::stepHeight, &GaitData::roll, &GaitData::phases>();
}

void ClipData::Describe(ClassInfo<ClipData> &c)
{
	c.Fields<&ClipData::length, &ClipData::hitTime, &ClipData::mirror, &ClipData::mirrorOf, &ClipData::basedOn,
			 &ClipData::turn, &ClipData::counterTurn, &ClipData::slower, &ClipData::mask, &ClipData::speed,
			 &ClipData::gait, &ClipData::keys, &ClipData::props, &ClipData::propWindows>();
}

void Pose::BlendTowards(const Pose &other, float t, JointMask mask)
{
	if (t <= 0.0f)
		return;
	// A full blend of all joints is a plain copy. With a partial mask it has to go through the
	// loop, so that the other joints keep their values.
	if (t >= 1.0f && mask == AllJoints)
	{
		*this = other;
		return;
	}
	// The root offset belongs to bit 0, the first joint. A mask of binary 110 blends joints 1 and
	// 2 and leaves the body where it stands.
	if (mask & 1u)
		rootOffset += (other.rootOffset - rootOffset) * t;
	for (int i = 0; i < MaxJoints; ++i)
		if (mask >> i & 1u)
		{
			translations[i] += (other.translations[i] - translations[i]) * t;
			BlendRotation(rotations[i], other.rotations[i], t);
		}
}

// FindJoint searches the joints added so far, so a parent must be listed before its children;
// otherwise the joint becomes a root. Joints and limbs beyond the limits are dropped, and so are
// limbs that lack a joint or whose upper joint has no parent.
Skeleton::Skeleton(const std::vector<JointData> &jointList, const std::vector<LimbData> &limbList)
{
	for (const JointData &data : jointList)
		if (joints.size() < MaxJoints)
			joints.push_back({data.name, FindJoint(data.parent), -1, data.side, data.position, data.rigid,
							  data.modelAxes, data.name == "Head"});
	// Drivers are resolved once all joints exist, since a driver may be listed after the joint it
	// drives.
	for (std::size_t i = 0; i < joints.size(); ++i)
		joints[i].driver = FindJoint(jointList[i].driver);
	for (const LimbData &data : limbList)
	{
		const Limb limb{data.name, FindJoint(data.upper), FindJoint(data.lower), FindJoint(data.end),
						data.bend, FindJoint(data.space)};
		if (limb.upper >= 0 && limb.lower >= 0 && limb.end >= 0 && joints[limb.upper].parent >= 0 &&
			limbs.size() < MaxLimbs)
			limbs.push_back(limb);
	}
}

int Skeleton::FindJoint(std::string_view name) const
{
	const auto joint = std::ranges::find(joints, name, &Joint::name);
	return name.empty() || joint == joints.end() ? -1 : static_cast<int>(joint - joints.begin());
}

JointMask Skeleton::MaskOf(const std::vector<std::string> &names) const
{
	JointMask mask = 0;
	// Bit i stands for joint i. Names that the skeleton doesn't have add nothing.
	for (const std::string &name : names)
		if (const int joint = FindJoint(name); joint >= 0)
			mask |= 1u << joint;
	return mask;
}

JointMask Skeleton::WithDescendants(JointMask mask) const
{
	// One pass reaches all levels because parents come first. If 3 hangs on 2 and 4 on 3, a mask
	// with bit 2 gains bit 3 and, through it, bit 4.
	for (std::size_t i = 0; i < joints.size(); ++i)
		if (joints[i].parent >= 0 && (mask >> joints[i].parent & 1u))
			mask |= 1u << i;
	return mask;
}

// Follows the chain up to the root at each call, so IK sees the rotations it has just written.
// Body width, driven joints and model axes are not considered; those enter in ComputeModelPose.
Skeleton::JointTransform Skeleton::ModelTransform(const Pose &pose, int index) const
{
	const Joint &joint = joints[index];
	if (joint.parent < 0)
		return {joint.position + pose.rootOffset + pose.translations[index], pose.rotations[index]};
	const JointTransform parent = ModelTransform(pose, joint.parent);
	const Vector3 local = joint.position - joints[joint.parent].position + pose.translations[index];
	return {parent.position + parent.rotation * local, parent.rotation * pose.rotations[index]};
}

void Skeleton::SolveTwoBoneIk(const Limb &limb, Vector3 target, float weight, Pose &pose) const
{
	const Joint &upperJoint = joints[limb.upper];
	const JointTransform parent = ModelTransform(pose, upperJoint.parent);
	// Taken from the joint itself rather than from its rest position, so that a translation of the
	// upper joint moves the root of the limb too.
	const Vector3 root = ModelTransform(pose, limb.upper).position;
	// In the space of the upper joint's parent, the same one in which its rotation is stored.
	const Vector3 toTarget = glm::inverse(parent.rotation) * (target - root);
	const Vector3 upper = joints[limb.lower].position - upperJoint.position,
				  lower = joints[limb.end].position - joints[limb.lower].position;
	// An unreachable target is treated as one at 99.8 percent of the limb's length, so the middle
	// joint keeps a slight bend. The minimum prevents a complete fold.
	const float a = Length(upper), b = Length(lower), distance = std::clamp(Length(toTarget), 0.1f, 0.998f * (a + b));
	// Law of cosines: bones of 0.4 and 0.3 with the target 0.5 away give 0 and thus 90 degrees,
	// and the lower bone turns by the remaining 90.
	const float interiorAngle =
		std::acos(std::clamp((a * a + b * b - distance * distance) / (2.0f * a * b), -1.0f, 1.0f));
	const Quaternion bend = glm::angleAxis(limb.bend * (pi - interiorAngle), Right);
	Quaternion &upperRotation = pose.rotations[limb.upper], &lowerRotation = pose.rotations[limb.lower];
	// The bent limb as posed is swung onto the target, which preserves the twist from the keys.
	// The weight then blends both joints from their keyed rotations.
	const Quaternion swing = FromToRotation(upperRotation * (upper + bend * lower), toTarget) * upperRotation;
	upperRotation = Lerp(upperRotation, swing, weight);
	lowerRotation = Lerp(lowerRotation, bend, weight);
}

void Skeleton::ComputeModelPose(const Pose &pose, const Proportions &proportions, ModelPose &modelSpace) const
{
	const Vector3 widthScale(proportions.width, 1.0f, proportions.width);
	// Each parent's transform is read from the output, so this relies on parents having lower
	// indices than their children.
	for (std::size_t i = 0; i < joints.size(); ++i)
	{
		const Joint &joint = joints[i];
		Quaternion rotation = pose.rotations[i];
		if (joint.driver >= 0) // driven joint: a thigh pushes the skirt in front of or behind it
		{
			const Vector3 thigh = pose.rotations[joint.driver] * -Up;
			const float angle = thigh.z * joint.side > 0.0f ? std::atan2(thigh.z * joint.side, -thigh.y) : 0.0f;
			// Half the angle, as the quaternion is written out directly. With side 1 and a thigh
			// raised by 60 degrees this is -30, a turn of -60 about x. The limit is 95 degrees for
			// the full angle.
			const float halfPitch = -0.5f * joint.side * std::min(angle, glm::radians(95.0f));
			// The second factor tilts the skirt sideways with the thigh: at thigh.x = 0.2 the
			// tangent of the half angle is 0.07, about 8 degrees. The joint's own keyed rotation
			// is replaced.
			rotation = Quaternion(std::cos(halfPitch), std::sin(halfPitch), 0.0f, 0.0f) *
					   glm::normalize(Quaternion(1.0f, 0.0f, 0.0f, thigh.x * 0.35f));
		}
		if (joint.parent < 0)
			modelSpace[i] = {joint.position + pose.rootOffset + pose.translations[i], rotation};
		else
		{
			const JointTransform &parent = modelSpace[joint.parent];
			// Width scales the distance between joints but not the keyed translation, which stays
			// in metres on broad bodies.
			modelSpace[i].position =
				parent.position + parent.rotation * ((joint.position - joints[joint.parent].position) * widthScale +
													 pose.translations[i]);
			// With model axes the joint's rotation is applied after the parent's, so it turns
			// about the axes of the model and not those of the parent.
			modelSpace[i].rotation = joint.hasModelAxes ? rotation * parent.rotation : parent.rotation * rotation;
		}
	}
}

void Skeleton::ComputeSkinningMatrices(const ModelPose &pose, const Proportions &proportions,
									   std::vector<Matrix4> &palette) const
{
	palette.resize(joints.size());
	const Vector3 widthScale(proportions.width, 1.0f, proportions.width);
	for (std::size_t i = 0; i < joints.size(); ++i)
	{
		const Joint &joint = joints[i];
		const Vector3 scale = joint.isHead ? Vector3(proportions.head) : joint.isRigid ? One : widthScale;
		glm::mat3 basis = glm::mat3_cast(pose[i].rotation);
		// The assignment also scales the basis itself, and the translation below needs it scaled:
		// a vertex v ends at basis * (v - rest position) + joint position.
		for (int axis = 0; axis < 3; ++axis)
			palette[i][axis] = Vector4(basis[axis] *= scale[axis], 0.0f);
		palette[i][3] = Vector4(pose[i].position - basis * joint.position, 1.0f);
	}
}

AnimationClip::AnimationClip(const std::string &name, const ClipData &data, const std::map<std::string, KeyData> &poses,
							 const Skeleton &skeleton)
	: name(name), hitTime(data.hitTime), speed(data.gait.speed != Zero ? data.gait.speed : data.speed),
	  isLoop(data.length > 0.0f), props(data.props), mask(skeleton.WithDescendants(skeleton.MaskOf(data.mask))),
	  skeleton(&skeleton), gait(data.gait), propWindows(data.propWindows), counterTurn(data.counterTurn),
	  groundSpeed(isLoop ? Length(speed) : 0.0f)
{
	// The same key is carried from one step to the next, which makes every stored key complete
	// even where the data names a few channels only.
	Key key;
	for (std::size_t i = 0; i < MaxLimbs; ++i) // foot IK starts enabled, hand IK disabled
		key.ikTargets[i] = Vector4(0.0f, 0.0f, 0.0f, i < skeleton.Limbs().size() && skeleton.Limbs()[i].space < 0);
	for (const KeyData &next : data.keys)
	{
		ApplyKey(next, poses, key);
		// The weight stays 0 in the earlier keys; only the target changes. Otherwise the limb
		// would slide over from an outdated target while the weight rises. It goes back as far as
		// the limb has been free.
		for (std::size_t i = 0; i < MaxLimbs; ++i) // backfill the target so that IK blends in towards it
			for (auto old = keys.rbegin();
				 key.ikTargets[i].w > 0.0f && old != keys.rend() && old->ikTargets[i].w == 0.0f; ++old)
				old->ikTargets[i] = Vector4(Vector3(key.ikTargets[i]), 0.0f);
		keys.push_back(key);
		hasRootMotion |= key.rootMotion != Zero;
	}
	// Guarantees one key, so that a clip without any shows the default pose and front() and back()
	// are valid.
	if (keys.empty())
		keys.push_back(key);
	length = isLoop ? data.length : keys.back().time;
	// For a loop of 1 second, keys at 0 and 0.25 are repeated for the other side at 0.5 and 0.75.
	// The count is fixed before the list grows.
	if (data.mirror)
		for (std::size_t i = 0, count = keys.size(); i < count; ++i)
		{
			keys.push_back(Mirrored(keys[i]));
			keys.back().time += length / 2.0f;
		}
	if (isLoop)
	{
		// Closes the loop by repeating the first key one length later, so the last key blends into
		// it.
		keys.push_back(keys.front());
		keys.back().time += length;
		// Root motion accumulates and must not run back to its starting value at the end of the
		// loop. RootDisplacement also reads this key as the distance of one cycle.
		keys.back().rootMotion = key.rootMotion;
	}
}

AnimationClip AnimationClip::Mirrored(const std::string &newName) const
{
	AnimationClip clip = *this;
	clip.name = newName;
	// Frames baked for the original would otherwise be played instead of the mirrored keys.
	clip.frames.clear();
	clip.turn = -turn;
	clip.speed.x = -speed.x;
	clip.gait.speed.x = -gait.speed.x;
	std::ranges::transform(keys, clip.keys.begin(), [&](const Key &key) { return Mirrored(key); });
	// A phase belongs to the limb with the same index, so left and right limbs must stand next to
	// each other in the list.
	for (std::size_t i = 0; i + 1 < gait.phases.size(); i += 2)
		std::swap(clip.gait.phases[i], clip.gait.phases[i + 1]);
	// A new clip is made for it, since the pointer is shared with the original.
	if (slower)
		clip.slower = std::make_shared<AnimationClip>(slower->Mirrored(newName));
	return clip;
}

AnimationClip AnimationClip::Turned(const std::string &newName, float degrees) const
{
	AnimationClip clip = *this;
	clip.name = newName;
	clip.frames.clear();
	clip.turn += degrees;
	// Only the speed as seen from outside turns. The gait's own speed stays, because Sample turns
	// the finished pose with the steps already in it.
	clip.speed = FromEuler({0.0f, degrees, 0.0f}) * speed;
	if (slower)
		clip.slower = std::make_shared<AnimationClip>(slower->Turned(newName, degrees));
	return clip;
}

// Channels that the key omits keep their values from the previous key.
void AnimationClip::ApplyKey(const KeyData &data, const std::map<std::string, KeyData> &poses, Key &key,
							 int depth) const
{
	// The base pose goes first so that the key's own channels override it; the time and ease it
	// sets are replaced below.
	if (const auto pose = poses.find(data.basePose); pose != poses.end() && depth < 8) // poses may form a cycle
		ApplyKey(pose->second, poses, key, depth + 1);
	key.time = data.time;
	key.ease = data.ease;
	// For other channels TranslatedJoint returns an empty name, which FindJoint answers with -1,
	// so they fall through to the rotations and then the limbs. Unknown channels are skipped. A
	// limb with a last number of 0 keeps its old target, so IK fades out in place.
	for (const auto &[channel, value] : data.channels)
	{
		const auto limb = std::ranges::find(skeleton->Limbs(), channel, &Skeleton::Limb::name);
		if (channel == "RootOffset")
			key.rootOffset = Vector3(value);
		else if (channel == "RootMotion")
			key.rootMotion = Vector3(value);
		else if (const int translated = skeleton->FindJoint(TranslatedJoint(channel)); translated >= 0)
			key.translations[translated] = Vector3(value);
		else if (const int joint = skeleton->FindJoint(channel); joint >= 0)
			key.rotations[joint] = Vector3(value);
		else if (limb == skeleton->Limbs().end())
			continue;
		else if (Vector4 &ikTargets = key.ikTargets[limb - skeleton->Limbs().begin()]; value.w == 0.0f)
			ikTargets.w = 0.0f;
		else
			ikTargets = value;
	}
}

AnimationClip::Key AnimationClip::Mirrored(const Key &key) const
{
	// A name without a side letter stays the same, so joints on the middle line are reflected onto
	// themselves. Where the opposite joint doesn't exist, nothing is written.
	const auto oppositeName = [](std::string side)
	{
		if (side.ends_with('L') || side.ends_with('R'))
			side.back() = side.back() == 'L' ? 'R' : 'L';
		return side;
	};
	Key other = key;
	other.rootOffset.x = -key.rootOffset.x;
	other.rootMotion.x = -key.rootMotion.x;
	for (std::size_t i = 0; i < skeleton->Joints().size(); ++i)
		if (const int joint = skeleton->FindJoint(oppositeName(skeleton->Joints()[i].name)); joint >= 0)
		{
			other.translations[joint] = key.translations[i] * Vector3(-1.0f, 1.0f, 1.0f);
			other.rotations[joint] = key.rotations[i] * Vector3(1.0f, -1.0f, -1.0f);
		}
	const auto &limbs = skeleton->Limbs();
	for (std::size_t i = 0; i < limbs.size(); ++i)
		if (const auto limb = std::ranges::find(limbs, oppositeName(limbs[i].name), &Skeleton::Limb::name);
			limb != limbs.end())
			other.ikTargets[limb - limbs.begin()] = key.ikTargets[i] * Vector4(-1.0f, 1.0f, 1.0f, 1.0f);
	return other;
}

AnimationClip::Key AnimationClip::Interpolate(float seconds) const
{
	// Keys must be sorted by time. The key found is strictly later than the moment, so the time
	// difference below is above 0; of several keys at one time the last one counts, which allows
	// jumps.
	const auto next = std::ranges::upper_bound(keys, seconds, {}, &Key::time);
	if (next == keys.end() || next == keys.begin())
		return next == keys.end() ? keys.back() : keys.front();
	const Key &a = *(next - 1), &b = *next;
	const float t = ApplyEasing(b.ease, (seconds - a.time) / (b.time - a.time));
	Key key;
	key.rootOffset = Lerp(a.rootOffset, b.rootOffset, t);
	key.rootMotion = Lerp(a.rootMotion, b.rootMotion, t);
	for (int i = 0; i < MaxJoints; ++i)
		key.translations[i] = Lerp(a.translations[i], b.translations[i], t);
	// From 350 to 10 degrees the remainder is 20, so the joint goes on through 360 instead of back
	// by 340. A turn of more than 180 degrees needs a key in between.
	for (int i = 0; i < MaxJoints; ++i)
		for (int axis = 0; axis < 3; ++axis) // shortest path, so that rotations can wrap past 360 degrees
			key.rotations[i][axis] =
				a.rotations[i][axis] + t * std::remainder(b.rotations[i][axis] - a.rotations[i][axis], 360.0f);
	for (int i = 0; i < MaxLimbs; ++i)
		key.ikTargets[i] = a.ikTargets[i] + (b.ikTargets[i] - a.ikTargets[i]) * t;
	return key;
}

// Procedural gait. In the stance phase the foot moves backwards at body speed; in the swing phase it arcs forward and
// lands heel first.
void AnimationClip::ApplyGait(float seconds, Key &key) const
{
	// The distance covered during one stance phase: 3 metres a second, a length of 0.7 seconds and
	// a duty factor of 0.4 give 0.84, from 0.42 ahead to 0.42 behind.
	const Vector3 stride = gait.speed * length * gait.dutyFactor;
	for (std::size_t i = 0; i < skeleton->Limbs().size() && i < gait.phases.size(); ++i)
	{
		const Skeleton::Limb &limb = skeleton->Limbs()[i];
		if (limb.space >= 0)
			continue;
		const float phase = std::fmod(seconds / length + gait.phases[i], 1.0f), t = phase / gait.dutyFactor;
		const float swing = Clamp01((phase - gait.dutyFactor) / (1.0f - gait.dutyFactor));
		// The foot leaves the ground with most of its speed (a Hermite tangent), so a runner's leg trails behind.
		const float followThrough = 0.8f * (1.0f / gait.dutyFactor - 1.0f) * swing * (1.0f - swing) * (1.0f - swing);
		const Vector3 path = stride * (t < 1.0f ? 0.5f - t : SmoothStep(0.0f, 1.0f, swing) - 0.5f - followThrough);
		key.ikTargets[i] +=
			Vector4(path.x, path.y + gait.stepHeight * std::sin(pi * std::pow(swing, 0.75f)), path.z, 0.0f);
		// Both branches meet at either end of the stance: the roll is full when the foot leaves
		// and -0.6 of it when the heel lands, so the foot never jumps.
		key.rotations[limb.end].x += t < 1.0f
										 ? gait.roll * (SmoothStep(0.55f, 1.0f, t) - 0.6f * SmoothStep(0.25f, 0.0f, t))
										 : gait.roll * (1.0f - 1.6f * SmoothStep(0.0f, 0.9f, swing));
	}
}

Pose AnimationClip::SolvePose(const Key &key) const
{
	const auto &joints = skeleton->Joints();
	const auto &limbs = skeleton->Limbs();
	Pose pose;
	pose.rootOffset = key.rootOffset;
	pose.translations = key.translations;
	for (std::size_t i = 0; i < joints.size(); ++i)
		pose.rotations[i] = FromEuler(key.rotations[i]);

	// Foot roll pivots about the toe or heel, which moves the ankle. The pelvis drops until every ankle is reachable.
	std::array<Vector3, MaxLimbs> footTargets{};
	float pelvisDrop = 0.0f;
	for (std::size_t i = 0; i < limbs.size(); ++i)
	{
		const Skeleton::Limb &limb = limbs[i];
		if (limb.space >= 0 || key.ikTargets[i].w == 0.0f)
			continue;
		const Vector3 rest = joints[limb.end].position, angles = key.rotations[limb.end];
		// The pivot relative to the ankle: on the ground, two ankle heights ahead for the toe or
		// one behind for the heel. Subtracting its rotated position keeps that point still while
		// the ankle moves.
		const Vector3 pivot(0.0f, -rest.y, angles.x > 0.0f ? rest.y * 2.0f : -rest.y);
		footTargets[i] = rest + Vector3(key.ikTargets[i]) +
						 FromEuler({0.0f, angles.y, 0.0f}) * (pivot - FromEuler({angles.x, 0.0f, 0.0f}) * pivot);
		const Vector3 toTarget = footTargets[i] - skeleton->ModelTransform(pose, limb.upper).position;
		const float maxLength = 0.99f * (Distance(joints[limb.upper].position, joints[limb.lower].position) +
										 Distance(joints[limb.lower].position, joints[limb.end].position));
		// The vertical reach left over after the horizontal distance. With a usable length of 0.5
		// and the foot 0.3 away it is 0.4; an ankle 0.45 below the hip then lowers the pelvis by
		// 0.05.
		const float maxHeight =
			std::sqrt(std::max(0.0f, maxLength * maxLength - toTarget.x * toTarget.x - toTarget.z * toTarget.z));
		pelvisDrop = std::max(pelvisDrop, key.ikTargets[i].w * (-toTarget.y - maxHeight));
	}
	// Done before any IK, because the hips decide where the legs start. The foot targets don't
	// depend on the pelvis and stay where they are.
	pose.rootOffset.y -= pelvisDrop;

	for (std::size_t i = 0; i < limbs.size(); ++i)
	{
		const Skeleton::Limb &limb = limbs[i];
		const float weight = key.ikTargets[i].w;
		if (weight == 0.0f)
			continue;
		const bool isHand = limb.space >= 0;
		// Read from the pose as it is at this point, so a hand that holds on to another limb must
		// come after that limb in the list.
		const Skeleton::JointTransform space =
			isHand ? skeleton->ModelTransform(pose, limb.space) : Skeleton::JointTransform{};
		skeleton->SolveTwoBoneIk(
			limb, isHand ? space.position + space.rotation * Vector3(key.ikTargets[i]) : footTargets[i], weight, pose);
		// The end effector's rotation is given in the target's space, which keeps soles flat on the ground.
		const Quaternion rotation = glm::inverse(skeleton->ModelTransform(pose, limb.lower).rotation) * space.rotation *
									FromEuler(key.rotations[limb.end]);
		pose.rotations[limb.end] = Lerp(pose.rotations[limb.end], rotation, weight);
	}
	return pose;
}

Pose AnimationClip::Sample(float seconds) const
{
	// Time is held at the ends and not wrapped, so the end of a loop shows its closing key instead
	// of jumping to the start.
	const float localTime = std::clamp(seconds, 0.0f, std::max(length, 0.0f));
	Key key = Interpolate(localTime);
	if (gait.dutyFactor > 0.0f && isLoop)
		ApplyGait(localTime, key);
	Pose pose = SolvePose(key);
	if (turn == 0.0f)
		return pose;
	// Applied after IK, so the whole solved body turns as one piece, legs included. This expects
	// joint 0 to be the root.
	const Quaternion yaw = FromEuler({0.0f, turn, 0.0f});
	pose.rootOffset = yaw * pose.rootOffset;
	pose.rotations[0] = yaw * pose.rotations[0];
	// Gives back a part of the turn at single joints: with a turn of 40 and a fraction of 0.5 the
	// joint turns back by 20.
	for (const auto &[jointName, fraction] : counterTurn)
		if (const int joint = skeleton->FindJoint(jointName); joint >= 0)
			pose.rotations[joint] = FromEuler({0.0f, -turn * fraction, 0.0f}) * pose.rotations[joint];
	return pose;
}

void AnimationClip::BlendInto(Pose &pose, float seconds, float weight) const
{
	// The first call samples the whole clip and is far more expensive than later ones. Keys or
	// turn changed afterwards would have no effect.
	if (frames.empty())
	{
		const float framesPerSecond = length > 2.5f ? 15.0f : 60.0f; // long clips are slow idles
		// At least one step means at least two frames, so index + 1 below always exists, even for
		// a clip of length 0.
		const int steps = std::clamp(static_cast<int>(std::ceil(length * framesPerSecond)), 1, 600);
		for (int i = 0; i <= steps; ++i)
			frames.push_back(Sample(length * static_cast<float>(i) / static_cast<float>(steps)));
	}
	const float position = (seconds > 0.0f && length > 0.0f ? std::min(seconds / length, 1.0f) : 0.0f) *
						   static_cast<float>(frames.size() - 1);
	// In a clip of 1 second with 61 frames, 0.505 seconds is position 30.3: index 30 and fraction
	// 0.3. The limit keeps the very end on the last pair of frames.
	const std::size_t index = std::min(static_cast<std::size_t>(position), frames.size() - 2);
	const float fraction = position - static_cast<float>(index);
	// Blending towards the two frames in turn gives them the shares weight * (1 - fraction) and weight * fraction.
	const float second = weight * fraction;
	// With weight 0.5 and fraction 0.4 the first blend is 0.3 / 0.8 = 0.375. The second, 0.2,
	// shrinks that to 0.3, leaving shares of 0.3, 0.2 and 0.5 for the old pose. The condition
	// avoids a division by 0.
	if (second < 1.0f)
		pose.BlendTowards(frames[index], weight >= 1.0f ? 1.0f : (weight - second) / (1.0f - second));
	pose.BlendTowards(frames[index + 1], second);
}

Vector3 AnimationClip::RootDisplacement(float seconds, bool loops) const
{
	// Whole cycles count with their full distance: at 2.4 seconds in a loop of 1 second that moves
	// 1.5 metres, two cycles give 3 metres, plus the motion at 0.4. Looping needs a length above
	// 0.
	const float cycles = loops ? std::floor(seconds / length) : 0.0f;
	return FromEuler({0.0f, turn, 0.0f}) *
		   (keys.back().rootMotion * cycles + Interpolate(seconds - cycles * length).rootMotion);
}

std::vector<std::string> AnimationClip::PropsAt(float seconds) const
{
	std::vector<std::string> result = props;
	// The window includes its start but not its end; an entry without exactly two times leaves the
	// prop in place throughout.
	for (const auto &[prop, times] : propWindows)
		if (times.size() == 2 && (seconds < times[0] || seconds >= times[1]))
			std::erase(result, prop);
	return result;
}

std::vector<std::string> AnimationClip::TimedPropsAt(float seconds) const
{
	std::vector<std::string> result = PropsAt(seconds);
	// Leaves out the props that are held for the whole clip and keeps those with an entry of their
	// own.
	std::erase_if(result, [this](const std::string &prop) { return !propWindows.contains(prop); });
	return result;
}

}
