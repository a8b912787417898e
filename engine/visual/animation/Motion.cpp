/*
 * Turns clips written as sparse keys into poses, mixes these for one body and makes the matrices
 * that move its corners. A Clip fills in its keys once, against a Skeleton; At then blends two of
 * them, adds the steps of a gait and solves the limbs that reach. A Performer runs one track for
 * the whole body and one above it, and Advance moves both on before Now is asked for the next
 * pose. Clips and performers hold plain pointers to the skeleton, and tracks to their clips, so
 * what they point to must outlive them.
 */
#include "engine/visual/animation/Motion.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <glm/geometric.hpp>
#include <glm/gtc/constants.hpp>
#include <glm/gtc/matrix_transform.hpp>

#include "engine/core/text/Log.h"
#include "engine/visual/animation/MotionTraits.inl"

namespace Talvaro
{

namespace
{

constexpr float Pi = glm::pi<float>();

float Run(Ease ease, float t)
{
	switch (ease)
	{
	case Ease::Blow:
		return t * t * t;
	case Ease::Settle:
		return 1.0f - (1.0f - t) * (1.0f - t);
	case Ease::Even:
		return t;
	default:
		return SmoothStep(0.0f, 1.0f, t);
	}
}

// The shortest turn from one direction to another.
Quaternion Between(Vector3 from, Vector3 to)
{
	const Vector3 a = Normalized(from), b = Normalized(to);
	const float cosine = glm::dot(a, b);
	// For opposite directions the cross product vanishes, so this makes a half turn about an axis
	// square to the first one. Up steps in where the direction lies close to Right itself.
	if (cosine < -0.99999f)
	{
		const Vector3 axis = Normalized(glm::cross(std::abs(a.x) < 0.9f ? Right : Up, a));
		return {0.0f, axis.x, axis.y, axis.z};
	}
	// 1 + cosine against the length of the cross product gives the tangent of half the angle, so
	// normalizing is enough and no trigonometry is needed. At 90 degrees both are 1, which becomes
	// 0.707 and 0.707.
	const Vector3 axis = glm::cross(a, b);
	return glm::normalize(Quaternion(1.0f + cosine, axis.x, axis.y, axis.z));
}

}

void JointData::Describe(ClassInfo<JointData> &c)
{
	c.Field("name", &JointData::name);
	c.Field("on", &JointData::on);
	c.Field("at", &JointData::at);
	c.Field("stiff", &JointData::stiff);
	c.Field("follows", &JointData::follows);
	c.Field("side", &JointData::side);
}

void LimbData::Describe(ClassInfo<LimbData> &c)
{
	c.Field("name", &LimbData::name);
	c.Field("upper", &LimbData::upper);
	c.Field("lower", &LimbData::lower);
	c.Field("end", &LimbData::end);
	c.Field("bend", &LimbData::bend);
	c.Field("on", &LimbData::on);
}

void GaitData::Describe(ClassInfo<GaitData> &c)
{
	c.Field("speed", &GaitData::speed);
	c.Field("ground", &GaitData::ground);
	c.Field("raise", &GaitData::raise);
	c.Field("roll", &GaitData::roll);
	c.Field("phases", &GaitData::phases);
}

void ClipData::Describe(ClassInfo<ClipData> &c)
{
	c.Field("length", &ClipData::length);
	c.Field("hit", &ClipData::hit);
	c.Field("mirror", &ClipData::mirror);
	c.Field("mirrorOf", &ClipData::mirrorOf);
	c.Field("speed", &ClipData::speed);
	c.Field("gait", &ClipData::gait);
	c.Field("keys", &ClipData::keys);
	c.Field("holds", &ClipData::holds);
	c.Field("shown", &ClipData::shown);
}

Pose Pose::Mix(const Pose &a, const Pose &b, float t)
{
	Pose mixed;
	mixed.lift = Lerp(a.lift, b.lift, t);
	mixed.pull = Lerp(a.pull, b.pull, t);
	for (int i = 0; i < MaxJoints; ++i)
		mixed.turns[i] = Lerp(a.turns[i], b.turns[i], t);
	return mixed;
}

Skeleton::Skeleton(const std::vector<JointData> &list, const std::vector<LimbData> &limbList)
{
	for (const JointData &data : list)
	{
		if (joints.size() == MaxJoints)
		{
			LogError("[Skeleton] More than {} joints: \"{}\" and all after it are left out", MaxJoints, data.name);
			break;
		}
		// Find sees only the joints added so far, so a parent has to come before its children in
		// the list. One that comes later or doesn't exist gives -1, and the joint becomes a root.
		Joint joint{data.name, Find(data.on), -1, data.side, data.at, data.stiff};
		joint.isAbove = joint.name == "Chest" || (joint.parent >= 0 && joints[joint.parent].isAbove);
		joints.push_back(joint);
	}
	// A second pass, because a joint may follow one that stands later in the list. Only the tail
	// of the list is ever cut off, so the indices still agree.
	for (std::size_t i = 0; i < joints.size(); ++i)
		joints[i].follows = Find(list[i].follows);
	for (const LimbData &data : limbList)
	{
		// The upper joint needs a parent because Reach works in that parent's space. An "on" that
		// isn't found gives -1, which counts as the ground.
		const Limb limb{data.name, Find(data.upper), Find(data.lower), Find(data.end), data.bend, Find(data.on)};
		if (limb.upper < 0 || limb.lower < 0 || limb.end < 0 || joints[limb.upper].parent < 0 ||
			limbs.size() == MaxLimbs)
			LogError("[Skeleton] Limb \"{}\" lacks a joint, or is one too many: it is left out", data.name);
		else
			limbs.push_back(limb);
	}
}

int Skeleton::Find(std::string_view name) const
{
	const auto joint = std::ranges::find(joints, name, &Joint::name);
	return name.empty() || joint == joints.end() ? -1 : static_cast<int>(joint - joints.begin());
}

// Walks up to the root on each call, so it sees changes made to the pose a moment ago; Solve
// depends on that. Width, cloth and bowstring are left to Place.
Skeleton::Spot Skeleton::Where(const Pose &pose, int index) const
{
	const Joint &joint = joints[index];
	if (joint.parent < 0)
		return {joint.at + pose.lift, pose.turns[index]};
	const Spot parent = Where(pose, joint.parent);
	return {parent.at + parent.turn * (joint.at - joints[joint.parent].at), parent.turn * pose.turns[index]};
}

void Skeleton::Reach(const Limb &limb, Vector3 target, float weight, Pose &pose) const
{
	const Joint &top = joints[limb.upper];
	const Spot body = Where(pose, top.parent);
	const Vector3 root = body.at + body.turn * (top.at - joints[top.parent].at);
	// The aim as the parent of the upper joint sees it, since that is the space in which the upper
	// joint's turn is given.
	const Vector3 way = glm::inverse(body.turn) * (target - root);
	const Vector3 upper = joints[limb.lower].at - top.at, lower = joints[limb.end].at - joints[limb.lower].at;
	// The upper limit keeps a limb just short of straight when the aim is too far away, the lower
	// one keeps it from folding up completely.
	const float a = Length(upper), b = Length(lower), far = std::clamp(Length(way), 0.1f, 0.998f * (a + b));
	// The law of cosines gives the angle inside the middle joint. With both bones 0.4 long and the
	// aim 0.4 away it is 60 degrees, so the lower bone turns by 120 from the straight limb.
	const float inside = std::acos(std::clamp((a * a + b * b - far * far) / (2.0f * a * b), -1.0f, 1.0f));
	const Quaternion bend = glm::angleAxis(limb.bend * (Pi - inside), Right);
	Quaternion &first = pose.turns[limb.upper], &second = pose.turns[limb.lower];
	// Turns the limb, already bent, from where the keys point it to the aim. Starting from the
	// keyed turn keeps the twist that the keys gave it.
	const Quaternion swing = Between(first * (upper + bend * lower), way) * first;
	first = Lerp(first, swing, weight);
	second = Lerp(second, bend, weight);
}

void Skeleton::Place(const Pose &pose, const Build &build, std::vector<Matrix4> &places) const
{
	std::array<Spot, MaxJoints> spots;
	places.resize(joints.size());
	const Vector3 broad(build.width, 1.0f, build.width);
	// One pass is enough because a parent's spot is ready before its children need it.
	for (std::size_t i = 0; i < joints.size(); ++i)
	{
		const Joint &joint = joints[i];
		Quaternion turn = pose.turns[i];
		if (joint.follows >= 0) // a thigh lifts the cloth before it or behind it
		{
			const Vector3 thigh = pose.turns[joint.follows] * -Up;
			// With side 1, a thigh raised 30 degrees to the front turns the cloth by -30 about x;
			// cloth with side -1 then gets 0 and hangs. The joint's own keyed turn is not used.
			const float raised = thigh.z * joint.side > 0.0f ? std::atan2(thigh.z * joint.side, -thigh.y) : 0.0f;
			turn = FromEuler({-joint.side * std::min(glm::degrees(raised), 95.0f), 0.0f, thigh.x * 40.0f});
		}
		if (joint.parent < 0)
			spots[i] = {joint.at + pose.lift, turn};
		else
		{
			const Spot &parent = spots[joint.parent];
			const Vector3 pull = joint.name == "String" ? pose.pull : Zero;
			spots[i].at = parent.at + parent.turn * ((joint.at - joints[joint.parent].at) * broad + pull);
			spots[i].turn = parent.turn * turn;
		}
		// Sizes aren't handed down: a spot holds only place and turn, so a head or a stiff joint
		// isn't stretched by the broad body it hangs on.
		const Vector3 size = joint.name == "Head" ? Vector3(build.head) : joint.isStiff ? One : broad;
		Matrix4 place = glm::mat4_cast(spots[i].turn);
		place[3] = Vector4(spots[i].at, 1.0f);
		// Read from the right: a corner of the rest pose is moved so that its joint is at 0, then
		// sized, turned and carried to the joint's new place.
		places[i] = glm::translate(glm::scale(place, size), -joint.at);
	}
}

Clip::Clip(const std::string &name, const ClipData &data, const std::map<std::string, KeyData> &poses,
		   const Skeleton &skeleton)
	: name(name), hit(data.hit), speed(data.gait.speed != Zero ? data.gait.speed : data.speed),
	  isLoop(data.length > 0.0f), holds(data.holds), skeleton(&skeleton), gait(data.gait), shown(data.shown)
{
	// One key runs through the whole list, so that each stored key is complete and Between needs
	// to look at two only.
	Key key;
	for (std::size_t i = 0; i < MaxLimbs; ++i) // feet stand, hands are free
		key.reach[i] = Vector4(0.0f, 0.0f, 0.0f, i < skeleton.Limbs().size() && skeleton.Limbs()[i].on < 0);
	for (const KeyData &next : data.keys)
	{
		Read(next, poses, key);
		// Weight 0 hides the change in the earlier keys. Without it the hand would sweep in from
		// an old aim while its weight grows. The walk back stops at the first key that already
		// reaches.
		for (std::size_t i = 0; i < MaxLimbs; ++i) // before a free limb reaches, it sets out for the right place
			for (auto old = keys.rbegin(); key.reach[i].w > 0.0f && old != keys.rend() && old->reach[i].w == 0.0f;
				 ++old)
				old->reach[i] = Vector4(Vector3(key.reach[i]), 0.0f);
		keys.push_back(key);
	}
	// From here on there is at least one key, which front() and back() rely on.
	if (keys.empty())
		keys.push_back(key);
	length = isLoop ? data.length : keys.back().at;
	// The count is taken first, since the list grows in the loop. In a loop of 1.2 seconds, keys
	// at 0 and 0.3 get mirrored partners at 0.6 and 0.9.
	if (data.mirror)
		for (std::size_t i = 0, count = keys.size(); i < count; ++i)
		{
			keys.push_back(Mirrored(keys[i]));
			keys.back().at += length / 2.0f;
		}
	if (isLoop)
	{
		// The first key again, one length later, gives the last stretch of the loop something to
		// run towards.
		keys.push_back(keys.front());
		keys.back().at += length;
	}
}

Clip Clip::Mirrored(const std::string &newName) const
{
	Clip clip = *this;
	clip.name = newName;
	clip.speed.x = -speed.x;
	clip.gait.speed.x = -gait.speed.x;
	std::ranges::transform(keys, clip.keys.begin(), [&](const Key &key) { return Mirrored(key); });
	// Phases go by the index of the limb, so swapping neighbours expects left and right limbs to
	// be listed in pairs.
	for (std::size_t i = 0; i + 1 < gait.phases.size(); i += 2)
		std::swap(clip.gait.phases[i], clip.gait.phases[i + 1]);
	return clip;
}

// What a key doesn't name stays as it was in the one before.
void Clip::Read(const KeyData &data, const std::map<std::string, KeyData> &poses, Key &key) const
{
	// The pose is read first so that the key's own moves win over it. Its time and ease are
	// overwritten just below.
	if (const auto pose = poses.find(data.like); pose != poses.end() && &pose->second != &data)
		Read(pose->second, poses, key);
	else if (!data.like.empty())
		LogWarning("[Clip] \"{}\": no pose \"{}\"", name, data.like);
	key.at = data.at;
	key.ease = data.ease;
	for (const auto &[what, move] : data.moves)
	{
		// Names are tried in a fixed order: Lift, Pull, joints, limbs. A limb that is let go loses
		// only its weight and keeps its aim, so it fades out from where it was.
		const auto limb = std::ranges::find(skeleton->Limbs(), what, &Skeleton::Limb::name);
		if (what == "Lift")
			key.lift = Vector3(move);
		else if (what == "Pull")
			key.pull = Vector3(move);
		else if (const int joint = skeleton->Find(what); joint >= 0)
			key.turns[joint] = Vector3(move);
		else if (limb == skeleton->Limbs().end())
			LogWarning("[Clip] \"{}\": no joint or limb \"{}\"", name, what);
		else if (Vector4 &reach = key.reach[limb - skeleton->Limbs().begin()]; move.w == 0.0f)
			reach.w = 0.0f;
		else
			reach = move;
	}
}

Clip::Key Clip::Mirrored(const Key &key) const
{
	// Joints without a side map to themselves and are flipped in place. A turn of (10, 20, 5)
	// becomes (10, -20, -5) on the other side.
	const auto across = [](std::string side)
	{
		if (side.back() == 'L' || side.back() == 'R')
			side.back() = side.back() == 'L' ? 'R' : 'L';
		return side;
	};
	Key other = key;
	other.lift.x = -key.lift.x;
	for (std::size_t i = 0; i < skeleton->Joints().size(); ++i)
		if (const int joint = skeleton->Find(across(skeleton->Joints()[i].name)); joint >= 0)
			other.turns[joint] = key.turns[i] * Vector3(1.0f, -1.0f, -1.0f);
	const auto &limbs = skeleton->Limbs();
	for (std::size_t i = 0; i < limbs.size(); ++i)
		if (const auto limb = std::ranges::find(limbs, across(limbs[i].name), &Skeleton::Limb::name);
			limb != limbs.end())
			other.reach[limb - limbs.begin()] = key.reach[i] * Vector4(-1.0f, 1.0f, 1.0f, 1.0f);
	return other;
}

Clip::Key Clip::Between(float seconds) const
{
	// The first key later than the moment, which needs keys in order of time. Since it is strictly
	// later, the division below never meets 0, and before the first or after the last key that key
	// is held.
	const auto next = std::ranges::upper_bound(keys, seconds, {}, &Key::at);
	if (next == keys.end() || next == keys.begin())
		return next == keys.end() ? keys.back() : keys.front();
	const Key &a = *(next - 1), &b = *next;
	const float t = Run(b.ease, (seconds - a.at) / (b.at - a.at));
	Key key;
	key.lift = Lerp(a.lift, b.lift, t);
	key.pull = Lerp(a.pull, b.pull, t);
	for (int i = 0; i < MaxJoints; ++i)
		for (int axis = 0; axis < 3; ++axis) // the short way round, so an arm can go on turning
			key.turns[i][axis] = a.turns[i][axis] + t * std::remainder(b.turns[i][axis] - a.turns[i][axis], 360.0f);
	for (int i = 0; i < MaxLimbs; ++i)
		key.reach[i] = a.reach[i] + (b.reach[i] - a.reach[i]) * t;
	return key;
}

// On the ground a foot goes back exactly as fast as the body goes on. Then it swings forward, heel first.
void Clip::Walk(float seconds, Key &key) const
{
	// How far the body travels while a foot is down. At 1.5 metres a second, a length of 1 second
	// and ground 0.6 it is 0.9, so the foot goes from 0.45 ahead to 0.45 behind.
	const Vector3 stride = gait.speed * length * gait.ground;
	for (std::size_t i = 0; i < skeleton->Limbs().size() && i < gait.phases.size(); ++i)
	{
		const Skeleton::Limb &limb = skeleton->Limbs()[i];
		if (limb.on >= 0)
			continue;
		const float phase = std::fmod(seconds / length + gait.phases[i], 1.0f), t = phase / gait.ground;
		const float swing = Clamp01((phase - gait.ground) / (1.0f - gait.ground));
		const Vector3 path = stride * (t < 1.0f ? 0.5f - t : SmoothStep(0.0f, 1.0f, swing) - 0.5f);
		// Added to what the keys say, so they can still widen or shift the steps. The power puts
		// the highest point at about 0.4 of the swing.
		key.reach[i] += Vector4(path.x, path.y + gait.raise * std::sin(Pi * std::pow(swing, 0.75f)), path.z, 0.0f);
		// With a roll of 30 the foot lands at -18, lies flat from 0.25 to 0.55 of its time down,
		// leaves at 30 and is back at -18 before it lands.
		key.turns[limb.end].x += t < 1.0f ? gait.roll * (SmoothStep(0.55f, 1.0f, t) - 0.6f * SmoothStep(0.25f, 0.0f, t))
										  : gait.roll * (1.0f - 1.6f * SmoothStep(0.0f, 0.9f, swing));
	}
}

Pose Clip::Solve(const Key &key) const
{
	const auto &joints = skeleton->Joints();
	const auto &limbs = skeleton->Limbs();
	Pose pose;
	pose.lift = key.lift;
	pose.pull = key.pull;
	for (std::size_t i = 0; i < joints.size(); ++i)
		pose.turns[i] = FromEuler(key.turns[i]);

	// A foot rolls over its toes or its heel, so the ankle moves. The body sinks until both ankles are within reach.
	std::array<Vector3, MaxLimbs> ends{};
	float sink = 0.0f;
	for (std::size_t i = 0; i < limbs.size(); ++i)
	{
		const Skeleton::Limb &limb = limbs[i];
		if (limb.on >= 0 || key.reach[i].w == 0.0f)
			continue;
		const Vector3 rest = joints[limb.end].at, turns = key.turns[limb.end];
		// Seen from the ankle, the toes are two ankle heights ahead and the heel is one behind. A
		// positive turn rolls over the toes.
		const Vector3 pivot(0.0f, -rest.y, turns.x > 0.0f ? rest.y * 2.0f : -rest.y);
		ends[i] = rest + Vector3(key.reach[i]) +
				  FromEuler({0.0f, turns.y, 0.0f}) * (pivot - FromEuler({turns.x, 0.0f, 0.0f}) * pivot);
		const Vector3 way = ends[i] - skeleton->Where(pose, limb.upper).at;
		const float whole = 0.99f * (Distance(joints[limb.upper].at, joints[limb.lower].at) +
									 Distance(joints[limb.lower].at, joints[limb.end].at));
		// How far down a leg gets at this sideways distance. A leg of 0.8 counts as 0.792; with
		// the foot 0.3 aside it gets 0.733 down, so an ankle 0.78 below the hip makes the body
		// sink 0.047.
		const float high = std::sqrt(std::max(0.0f, whole * whole - way.x * way.x - way.z * way.z));
		sink = std::max(sink, key.reach[i].w * (-way.y - high));
	}
	// Has to come before the limbs are bent, since Reach starts from where the hips are now.
	pose.lift.y -= sink;

	for (std::size_t i = 0; i < limbs.size(); ++i)
	{
		const Skeleton::Limb &limb = limbs[i];
		const float weight = key.reach[i].w;
		if (weight == 0.0f)
			continue;
		const bool isHand = limb.on >= 0;
		// Taken from the pose as solved so far, so a hand that aims at a joint of another limb
		// needs that limb earlier in the list.
		const Skeleton::Spot on = isHand ? skeleton->Where(pose, limb.on) : Skeleton::Spot{};
		skeleton->Reach(limb, isHand ? on.at + on.turn * Vector3(key.reach[i]) : ends[i], weight, pose);
		// What reaches is turned as seen from the thing it reaches for, so soles lie flat.
		const Quaternion turn =
			glm::inverse(skeleton->Where(pose, limb.lower).turn) * on.turn * FromEuler(key.turns[limb.end]);
		pose.turns[limb.end] = Lerp(pose.turns[limb.end], turn, weight);
	}
	return pose;
}

Pose Clip::At(float seconds) const
{
	// The track's time just grows; loops are wrapped here, other clips hold their last key.
	const float time = isLoop ? std::fmod(std::max(seconds, 0.0f), length) : seconds;
	Key key = Between(time);
	if (gait.ground > 0.0f)
		Walk(time, key);
	return Solve(key);
}

std::vector<std::string> Clip::HoldsAt(float seconds) const
{
	std::vector<std::string> things = holds;
	// There from the first time up to, but not including, the second. A list without exactly two
	// numbers has no effect.
	for (const auto &[thing, times] : shown)
		if (times.size() == 2 && (seconds < times[0] || seconds >= times[1]))
			std::erase(things, thing);
	return things;
}

Pose Performer::Track::Now() const
{
	return Pose::Mix(before, clip->At(time), fade > 0.0f ? SmoothStep(0.0f, fade, time - start) : 1.0f);
}

void Performer::Play(const Clip &clip, float fade, float from)
{
	// A loop that already runs isn't started again, so this may be called every frame; other clips
	// start over.
	if (whole.clip == &clip && clip.isLoop)
		return;
	const bool isWalking = whole.clip && whole.clip->speed != Zero && clip.speed != Zero;
	// 0.3 seconds into a walk of 1.2 is a quarter, so a run of 0.8 starts at 0.2.
	if (isWalking) // the same foot stays in front
		from = std::fmod(whole.time / whole.clip->length, 1.0f) * clip.length;
	// The right side is worked out while the old track is still in place, so a fade that is cut
	// short goes on from the pose it had reached.
	whole = {&clip, from, from, whole.clip ? fade : 0.0f, whole.clip ? whole.Now() : Pose()};
}

void Performer::PlayAbove(const Clip &clip, float fade)
{
	if (skeleton->Find("Chest") < 0 || !whole.clip)
		return Play(clip, fade);
	above = {&clip, 0.0f, 0.0f, fade, Now()};
	leaves = clip.isLoop ? std::numeric_limits<float>::max() : clip.length;
}

void Performer::StopAbove()
{
	// Leaving starts now, unless it has started already; a second call doesn't prolong it.
	leaves = std::min(leaves, above.time);
}

void Performer::Advance(float seconds)
{
	whole.time += seconds;
	above.time += seconds;
	if (above.time > leaves + leaving)
		above.clip = nullptr;
}

Pose Performer::Now() const
{
	if (!whole.clip)
		return {};
	Pose pose = whole.Now();
	if (!above.clip)
		return pose;
	// The chest keeps the turn it has in the whole clip, whatever the hips do below it.
	Pose upper = above.Now();
	// The chest's turn from the upper clip, hips included, is expressed against the hips of the
	// lower one. PlayAbove has made sure that there is a chest.
	const int chest = skeleton->Find("Chest"), hips = skeleton->Joints()[chest].parent;
	upper.turns[chest] = glm::inverse(pose.turns[hips]) * upper.turns[hips] * upper.turns[chest];
	// Stays 1 until the clip starts to leave, then falls to 0. Coming in is handled by the track's
	// own fade.
	const float weight = 1.0f - SmoothStep(0.0f, leaving, above.time - leaves);
	for (std::size_t i = 0; i < skeleton->Joints().size(); ++i)
		if (skeleton->Joints()[i].isAbove)
			pose.turns[i] = Lerp(pose.turns[i], upper.turns[i], weight);
	pose.pull = Lerp(pose.pull, upper.pull, weight);
	return pose;
}

}
