#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/visual/shapes/Shape.h"

namespace Talvaro
{

inline constexpr int MaxJoints = 20, MaxLimbs = 6;

// A joint as content tells it.
struct JointData
{
	std::string name, on; // the joint that it hangs on
	Vector3 at = Zero;    // in the rest pose; between the feet is 0
	bool stiff = false;   // keeps its size on broad people
	std::string follows;  // cloth follows a leg,
	float side = 0.0f;    // before it, 1, or behind it, -1

	static void Describe(ClassInfo<JointData> &c);
};

struct LimbData
{
	std::string name, upper, lower, end;
	float bend = 1.0f; // which way the middle joint bends: 1 or -1
	std::string on;    // the joint from which its aim is measured; none for the ground

	static void Describe(ClassInfo<LimbData> &c);
};

// How time runs towards a key.
enum class Ease
{
	Soft,
	Even,
	Blow,   // arrives at full speed
	Settle, // starts fast, comes to rest
};

// One pose of a clip: "at", "ease", "like" and what has changed since the key before, by the names of joints and limbs.
struct KeyData
{
	float at = 0.0f;
	Ease ease = Ease::Soft;
	std::string like;                     // a pose to start from
	std::map<std::string, Vector4> moves; // last number 0: a limb that is let go
};

struct GaitData
{
	Vector3 speed = Zero; // metres a second at which the feet don't slide
	float ground = 0.0f;  // part of the time that a foot is down
	float raise = 0.1f, roll = 0.0f;
	std::vector<float> phases{0.0f, 0.5f};

	static void Describe(ClassInfo<GaitData> &c);
};

struct ClipData
{
	float length = 0.0f; // of a loop, seconds; other clips end with their last key, which is held
	float hit = -1.0f;   // when the blow lands, the arrow leaves, the cup is empty
	bool mirror = false; // the second half is the first one's mirror image
	std::string mirrorOf;
	Vector3 speed = Zero;
	GaitData gait;
	std::vector<KeyData> keys;
	std::vector<std::string> holds;                  // in the hands
	std::map<std::string, std::vector<float>> shown; // things that are there for a part of the time only

	static void Describe(ClassInfo<ClipData> &c);
};

// A body at one moment: how each joint is turned against the one it hangs on.
struct Pose
{
	Vector3 lift = Zero; // of the whole body, in metres
	Vector3 pull = Zero; // of the bowstring
	std::array<Quaternion, MaxJoints> turns;

	Pose() { turns.fill(NoRotation); }
	static Pose Mix(const Pose &a, const Pose &b, float fraction);
};

// What makes one body broader than another.
struct Build
{
	float width = 1.0f, head = 1.0f;
};

// The joints of a kind of figure. Hands and feet can be told where to go; the limb then bends by itself.
class Skeleton
{
public:
	struct Joint
	{
		std::string name;
		int parent = -1, follows = -1;
		float side = 0.0f;
		Vector3 at = Zero;
		bool isStiff = false;
		bool isAbove = false; // chest and all that hangs on it
	};
	struct Limb
	{
		std::string name;
		int upper = 0, lower = 0, end = 0;
		float bend = 1.0f;
		int on = -1;
	};
	struct Spot
	{
		Vector3 at = Zero;
		Quaternion turn = NoRotation;
	};

	Skeleton(const std::vector<JointData> &joints, const std::vector<LimbData> &limbs);

	int Find(std::string_view name) const; // -1 for none
	const std::vector<Joint> &Joints() const { return joints; }
	const std::vector<Limb> &Limbs() const { return limbs; }

	Spot Where(const Pose &pose, int joint) const;
	// Bends a limb so that its end comes to a point, as far as its length allows.
	void Reach(const Limb &limb, Vector3 target, float weight, Pose &pose) const;
	// Where the corners of the rest pose go, a matrix for each joint.
	void Place(const Pose &pose, const Build &build, std::vector<Matrix4> &places) const;

private:
	std::vector<Joint> joints;
	std::vector<Limb> limbs;
};

// Key poses in time. Feet stand on the ground unless a key lets them go; a gait makes them step.
class Clip
{
public:
	std::string name;
	float length = 0.0f;
	float hit = -1.0f;
	Vector3 speed = Zero;
	bool isLoop = false;
	std::vector<std::string> holds;

	Clip(const std::string &name, const ClipData &data, const std::map<std::string, KeyData> &poses,
		 const Skeleton &skeleton);

	Clip Mirrored(const std::string &newName) const;
	Pose At(float seconds) const;
	bool HoldsChange() const { return !shown.empty(); }
	// What is in the hands at a moment. An arrow is there from the quiver to the shot.
	std::vector<std::string> HoldsAt(float seconds) const;

private:
	struct Key
	{
		float at = 0.0f;
		Ease ease = Ease::Soft;
		Vector3 lift = Zero, pull = Zero;
		std::array<Vector3, MaxJoints> turns{}; // degrees
		std::array<Vector4, MaxLimbs> reach{};  // last number: 0 for a limb that moves freely, 1 for one that reaches
	};

	const Skeleton *skeleton;
	std::vector<Key> keys;
	GaitData gait;
	std::map<std::string, std::vector<float>> shown;

	void Read(const KeyData &data, const std::map<std::string, KeyData> &poses, Key &key) const;
	Key Mirrored(const Key &key) const;
	Key Between(float seconds) const;
	void Walk(float seconds, Key &key) const;
	Pose Solve(const Key &key) const;
};

// Plays clips on one body: one for all of it, and one for chest, head and arms above legs that go on walking. Animals
// without a chest play both with the whole body.
class Performer
{
public:
	explicit Performer(const Skeleton &skeleton) : skeleton(&skeleton) {}

	void Play(const Clip &clip, float fade = 0.2f, float from = 0.0f);
	void PlayAbove(const Clip &clip, float fade = 0.15f); // leaves by itself at the end, a loop when it is stopped
	void StopAbove();
	void Advance(float seconds);
	Pose Now() const;

	const Clip *Whole() const { return whole.clip; }
	const Clip *Above() const { return above.clip; }
	float Time() const { return whole.time; }
	float TimeAbove() const { return above.time; }

private:
	struct Track
	{
		const Clip *clip = nullptr;
		float time = 0.0f, start = 0.0f, fade = 0.0f;
		Pose before; // what it takes over from

		Pose Now() const;
	};

	static constexpr float leaving = 0.25f; // seconds until the arms are the legs' own again
	const Skeleton *skeleton;
	Track whole, above;
	float leaves = 0.0f;
};

}
