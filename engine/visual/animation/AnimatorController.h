#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/content/ILoadListener.h"

namespace Talvaro
{

class AnimationClip;

enum class AnimatorParameterType
{
	Bool,
	Integer,
	Float,
	Trigger, // true for one update
};

// The hash of a parameter's name (FNV-1a).
enum class AnimatorParameterId : std::uint32_t
{
};
constexpr AnimatorParameterId AnimatorParameter(std::string_view name)
{
	std::uint32_t hash = 2166136261u;
	for (const char letter : name)
		hash = (hash ^ static_cast<unsigned char>(letter)) * 16777619u;
	return AnimatorParameterId{hash};
}

// A test of a parameter. In content: "IsDead", "!IsDead" or "MoveType == 1", with ==, !=, < or >.
struct AnimatorCondition
{
	std::string text;

	// Resolved on load.
	int parameter = -1;
	char comparison = '!'; // the operator's first character
	float value = 0.0f;

	bool Holds(float actual) const;
};

// Plays a clip or a blend of clips. A state with neither is empty: its layer fades out.
struct AnimatorState
{
	std::string clip;                     // a clip of the rig, or a placeholder that an override fills
	std::map<std::string, Vector2> blend; // clips by their position in the plane of two parameters
	std::string blendX, blendY;
	std::string speedParameter; // multiplies the play rate

	// Resolved on load.
	struct Motion
	{
		int clip; // index into AnimatorController::ClipNames
		Vector2 position;
	};
	std::vector<Motion> motions;
	int x = -1, y = -1, speed = -1;

	static void Describe(ClassInfo<AnimatorState> &c);
};

// Each update takes the first transition that applies. One that leads to the current state keeps it there, and restarts
// it only if it tests a trigger.
struct AnimatorTransition
{
	std::vector<std::string> from; // empty: any state
	std::string to;
	std::vector<AnimatorCondition> when; // all must hold
	float fade = 0.15f;                  // seconds
	float exitTime = 0.0f;               // fraction of the current clip that must have played
	float delay = 0.0f;                  // seconds for which it must apply without a break

	// Resolved on load.
	std::vector<const AnimatorState *> sources;
	const AnimatorState *target = nullptr;
	bool hasTrigger = false;

	static void Describe(ClassInfo<AnimatorTransition> &c);
};

// One state machine. Later layers override earlier ones.
struct AnimatorLayer
{
	std::map<std::string, AnimatorState> states;
	std::string defaultState;
	std::vector<AnimatorTransition> transitions;
	// The joints that it moves, with their descendants; empty: all. The named ones keep the model-space rotation of the
	// layer's clip, so that a blow goes forward wherever the hips point.
	std::vector<std::string> joints;
	bool usesClipMask = false; // moves the joints of the clip's mask instead, in local space
	// While all conditions of one of these lists hold, it moves the other joints as well.
	std::vector<std::vector<AnimatorCondition>> wholeBodyWhen;

	static void Describe(ClassInfo<AnimatorLayer> &c);
};

// The parameters and layered state machines that an Animator runs. It names clips and joints, so it fits any rig.
class AnimatorController : public Asset, public ILoadListener
{
public:
	static void Describe(ClassInfo<AnimatorController> &c);

	std::map<std::string, AnimatorParameterType> parameters;
	std::vector<AnimatorLayer> layers;

	// Every clip name that the states use, once.
	const std::vector<std::string> &ClipNames() const { return clipNames; }

	void OnLoaded(const Json &json, Loader &loader) override;

private:
	std::vector<std::string> clipNames;
};

// A controller with some of its clips replaced by name. Each character has its own.
class AnimatorOverrideController
{
public:
	explicit AnimatorOverrideController(const AnimatorController &controller);

	const AnimatorController &Controller() const { return controller; }
	// Null restores the rig's clip of that name, if any. Names that the controller does not use are ignored.
	void SetClip(std::string_view name, const AnimationClip *clip);
	const AnimationClip *GetClip(std::string_view name) const;
	const std::vector<const AnimationClip *> &Clips() const { return clips; } // in the order of ClipNames
	unsigned Version() const { return version; }                              // incremented by every change

private:
	const AnimatorController &controller;
	std::vector<const AnimationClip *> clips;
	unsigned version = 1;
};

}
