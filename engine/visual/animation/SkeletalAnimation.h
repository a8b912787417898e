#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/visual/shapes/Shape.h"

namespace Talvaro
{

inline constexpr int MaxJoints = 24, MaxLimbs = 6;

using JointMask = std::uint32_t; // one bit per joint
inline constexpr JointMask AllJoints = ~JointMask{0};

// A joint as described in content.
struct JointData
{
	std::string name, parent; // parent: empty for the root
	Vector3 position = Zero;  // bind pose, in model space; the origin is between the feet
	bool rigid = false;       // not scaled by the body width
	std::string driver;       // for cloth joints: the leg joint that drives this one
	float side = 0.0f;        // 1: in front of the driver, -1: behind it
	bool modelAxes = false;   // rotates about the model's axes, not its parent's: for aiming; clips leave it alone

	static void Describe(ClassInfo<JointData> &c);
};

// A two-bone IK chain as described in content.
struct LimbData
{
	std::string name, upper, lower, end;
	float bend = 1.0f; // bend direction of the middle joint: 1 or -1
	std::string space; // the joint that IK targets are relative to; empty for the ground

	static void Describe(ClassInfo<LimbData> &c);
};

// The easing curve used when interpolating towards a key.
enum class Ease
{
	Smooth,
	Linear,
	CubicIn, // arrives at full speed
	QuadOut, // starts at full speed and comes to rest
};

// A keyframe: "time", "ease", "basePose" and the channels that changed since the previous key. A channel is a joint
// name (Euler angles), "<joint>.translation", a limb name (IK target), "RootOffset", or "RootMotion" (the
// displacement of the whole object since the clip's start).
struct KeyData
{
	float time = 0.0f;
	Ease ease = Ease::Smooth;
	std::string basePose;                    // named pose applied before the channels
	std::map<std::string, Vector4> channels; // w = 0 disables a limb's IK
};

// Parameters of a procedural walk cycle.
struct GaitData
{
	Vector3 speed = Zero;    // m/s at which the feet don't slide
	float dutyFactor = 0.0f; // fraction of the cycle that a foot is planted
	float stepHeight = 0.1f, roll = 0.0f;
	std::vector<float> phases{0.0f, 0.5f};

	static void Describe(ClassInfo<GaitData> &c);
};

// An animation clip as described in content.
struct ClipData
{
	float length = 0.0f;   // seconds; > 0 makes a loop, other clips hold their last key
	float hitTime = -1.0f; // seconds; the gameplay event, such as an impact or a shot
	bool mirror = false;   // the second half of the cycle mirrors the first
	std::string mirrorOf;  // the whole clip is the mirror image of another
	// Orientation warping: the clip is another one, turned about the up axis by `turn` degrees. The joints in that
	// clip's `counterTurn` turn back by the given fraction, so that the character keeps looking ahead.
	std::string basedOn;
	float turn = 0.0f;
	std::map<std::string, float> counterTurn;
	std::string slower;            // the gait or idle clip that takes over at lower speeds
	std::vector<std::string> mask; // joints, with their descendants; see AnimatorLayer::usesClipMask
	Vector3 speed = Zero;
	GaitData gait;
	std::vector<KeyData> keys;
	std::vector<std::string> props;                        // held during the clip
	std::map<std::string, std::vector<float>> propWindows; // start and end time of props that come and go

	static void Describe(ClassInfo<ClipData> &c);
};

// A skeleton's pose at one instant, in local (parent-relative) space.
struct Pose
{
	Vector3 rootOffset = Zero;                     // metres
	std::array<Vector3, MaxJoints> translations{}; // offsets from the bind pose, metres
	std::array<Quaternion, MaxJoints> rotations;

	Pose() { rotations.fill(IdentityRotation); }
	// The root offset counts as part of the first joint.
	void BlendTowards(const Pose &other, float fraction, JointMask mask = AllJoints);
};

// Per-character scale factors.
struct Proportions
{
	float width = 1.0f, head = 1.0f;
};

// A joint hierarchy with two-bone IK chains (limbs). Parents precede their children.
class Skeleton
{
public:
	struct Joint
	{
		std::string name;
		int parent = -1, driver = -1;
		float side = 0.0f;
		Vector3 position = Zero;
		bool isRigid = false, hasModelAxes = false, isHead = false;
	};
	struct Limb
	{
		std::string name;
		int upper = 0, lower = 0, end = 0;
		float bend = 1.0f;
		int space = -1;
	};
	struct JointTransform
	{
		Vector3 position = Zero;
		Quaternion rotation = IdentityRotation;
	};

	using ModelPose = std::array<JointTransform, MaxJoints>;

	// Joints and limbs that name an unknown joint are dropped or become roots; CharacterRig reports them.
	Skeleton(const std::vector<JointData> &joints, const std::vector<LimbData> &limbs);

	int FindJoint(std::string_view name) const; // -1 if not found
	JointMask MaskOf(const std::vector<std::string> &names) const;
	JointMask WithDescendants(JointMask mask) const;
	const std::vector<Joint> &Joints() const { return joints; }
	const std::vector<Limb> &Limbs() const { return limbs; }

	JointTransform ModelTransform(const Pose &pose, int joint) const;
	// Analytic two-bone IK (law of cosines). Targets out of reach are clamped to the limb's length.
	void SolveTwoBoneIk(const Limb &limb, Vector3 target, float weight, Pose &pose) const;
	// Every joint in model space, with the proportions and the driven joints applied.
	void ComputeModelPose(const Pose &pose, const Proportions &proportions, ModelPose &result) const;
	// Fills the matrix palette: one matrix per joint, from bind pose to posed model space.
	void ComputeSkinningMatrices(const ModelPose &pose, const Proportions &proportions,
								 std::vector<Matrix4> &palette) const;

private:
	std::vector<Joint> joints;
	std::vector<Limb> limbs;
};

// A keyframed animation. Foot IK keeps the feet planted unless a key disables it; a gait adds procedural steps.
class AnimationClip
{
public:
	std::string name;
	float length = 0.0f;
	float hitTime = -1.0f;
	Vector3 speed = Zero;
	bool isLoop = false;
	std::vector<std::string> props;
	JointMask mask = 0;
	std::shared_ptr<const AnimationClip> slower;

	AnimationClip(const std::string &name, const ClipData &data, const std::map<std::string, KeyData> &poses,
				  const Skeleton &skeleton);

	AnimationClip Mirrored(const std::string &newName) const;
	AnimationClip Turned(const std::string &newName, float degrees) const;
	const Skeleton &GetSkeleton() const { return *skeleton; }
	float GroundSpeed() const { return groundSpeed; }

	// Solves the keys, the gait and the limbs. Times outside the clip are clamped.
	Pose Sample(float seconds) const;
	// The fast path for playback: interpolates frames that are baked on first use.
	void BlendInto(Pose &pose, float seconds, float weight) const;

	bool HasRootMotion() const { return hasRootMotion; }
	Vector3 RootDisplacement(float seconds, bool loops) const; // since the start, in model space

	bool HasTimedProps() const { return !propWindows.empty(); }
	// The props visible at the given time.
	std::vector<std::string> PropsAt(float seconds) const;
	std::vector<std::string> TimedPropsAt(float seconds) const; // only those that come and go

private:
	struct Key
	{
		float time = 0.0f;
		Ease ease = Ease::Smooth;
		Vector3 rootOffset = Zero, rootMotion = Zero;
		std::array<Vector3, MaxJoints> translations{};
		std::array<Vector3, MaxJoints> rotations{}; // Euler angles, degrees
		std::array<Vector4, MaxLimbs> ikTargets{};  // w is the IK weight
	};

	const Skeleton *skeleton;
	std::vector<Key> keys;
	GaitData gait;
	std::map<std::string, std::vector<float>> propWindows;
	std::map<std::string, float> counterTurn;
	float turn = 0.0f, groundSpeed = 0.0f;
	bool hasRootMotion = false;
	mutable std::vector<Pose> frames;

	void ApplyKey(const KeyData &data, const std::map<std::string, KeyData> &poses, Key &key, int depth = 0) const;
	Key Mirrored(const Key &key) const;
	Key Interpolate(float seconds) const;
	void ApplyGait(float seconds, Key &key) const;
	Pose SolvePose(const Key &key) const;
};

}
