/*
 * Replaces the names in a loaded controller with indices and pointers, and keeps one character's
 * clip replacements. OnLoaded runs a linker over each layer once the fields are read, which also
 * collects the clip names in order of first use. That order is shared: motions store indices into
 * it, and an override controller sizes its clip list by it, so it must be created after loading.
 */
#include "engine/visual/animation/AnimatorController.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/text/Text.h"

namespace Talvaro
{

// Loading keeps just the text. The parameter's index depends on the whole controller, so parsing
// waits for the linker.
template <> struct ValueTraits<AnimatorCondition> : Detail::PlainTraits<AnimatorCondition>
{
	static std::string Name() { return "a condition"; }
	static void Load(AnimatorCondition &value, const Json &json, Loader &loader)
	{
		ValueTraits<std::string>::Load(value.text, json, loader);
	}
	static std::string Print(const AnimatorCondition &value) { return value.text; }
};

namespace
{

// Resolves the names in a controller and reports those that lead nowhere.
struct ControllerLinker
{
	AnimatorController &controller;
	std::vector<std::string> &clipNames;
	const Json &json;
	Loader &loader;

	// Points at the place where the text stands, or at the whole document if it isn't found there.
	void Report(const std::string &text, const std::string &message) const
	{
		const Json *at = FindString(json, text);
		loader.ReportProblem(at ? *at : json, message);
	}

	// The index is the position in the sorted map: with "Speed" and "IsDead" declared, "IsDead" is
	// 0 and "Speed" is 1. An empty text marks an optional name and suppresses the report.
	int Parameter(const std::string &name, const std::string &text) const
	{
		const auto found = controller.parameters.find(name);
		if (found != controller.parameters.end())
			return static_cast<int>(std::distance(controller.parameters.begin(), found));
		if (!text.empty())
			Report(text, "no parameter \"" + name + '"');
		return -1;
	}

	// A repeated name gets its first index: "Idle", "Run", "Idle" give 0, 1, 0.
	int Clip(const std::string &name) const
	{
		const auto index = std::ranges::find(clipNames, name) - clipNames.begin();
		if (index == std::ssize(clipNames))
			clipNames.push_back(name);
		return static_cast<int>(index);
	}

	// The pointer leads into the layer's own map, so it lasts only as long as that entry.
	const AnimatorState *State(const AnimatorLayer &layer, const std::string &name) const
	{
		const auto found = layer.states.find(name);
		if (found != layer.states.end())
			return &found->second;
		Report(name, "the layer has no state \"" + name + '"');
		return nullptr;
	}

	// Returns whether it tests a trigger.
	bool Link(AnimatorCondition &condition) const
	{
		// "MoveType == 1" gives '=' and 1. A bare "IsDead" keeps the default '!' with 0, so it
		// holds while the parameter is not 0; "!IsDead" becomes '=' with 0.
		const auto words = Split(condition.text, ' ');
		std::string name(words.empty() ? "" : words[0]);
		double number = 0.0;
		if (words.size() == 3 && (words[1] == "==" || words[1] == "!=" || words[1] == "<" || words[1] == ">") &&
			ParseNumber(words[2], number))
			condition.comparison = words[1][0];
		else if (words.size() != 1)
			Report(condition.text, R"(expected a condition such as "IsDead", "!IsDead" or "MoveType == 1")");
		else if (name.starts_with('!'))
		{
			name.erase(0, 1);
			condition.comparison = '=';
		}
		condition.value = static_cast<float>(number);
		condition.parameter = Parameter(name, condition.text);
		// The index is tested first because operator[] would insert an unknown name and shift the
		// indices already handed out.
		return condition.parameter >= 0 && controller.parameters[name] == AnimatorParameterType::Trigger;
	}

	void Link(AnimatorLayer &layer) const
	{
		// Called for its report alone; the result is dropped.
		State(layer, layer.defaultState);
		for (auto &[name, state] : layer.states)
		{
			if (!state.clip.empty())
				state.motions.push_back({Clip(state.clip), {}});
			for (const auto &[clip, position] : state.blend)
				state.motions.push_back({Clip(clip), position});
			state.x = Parameter(state.blendX, state.blendX);
			state.y = Parameter(state.blendY, state.blendY);
			state.speed = Parameter(state.speedParameter, state.speedParameter);
		}
		for (AnimatorTransition &transition : layer.transitions)
		{
			// An unknown source adds a null instead of being skipped, so the list can't become
			// empty by mistake.
			for (const std::string &source : transition.from)
				transition.sources.push_back(State(layer, source));
			transition.target = State(layer, transition.to);
			// Unlike ||, |= links every condition even after a trigger was found.
			for (AnimatorCondition &condition : transition.when)
				transition.hasTrigger |= Link(condition);
		}
		for (auto &conditions : layer.wholeBodyWhen)
			for (AnimatorCondition &condition : conditions)
				Link(condition);
	}
};

}

// Equality is exact, which suits flags and whole numbers stored as floats.
bool AnimatorCondition::Holds(float actual) const
{
	return comparison == '='   ? actual == value
		   : comparison == '!' ? actual != value
		   : comparison == '<' ? actual < value
							   : actual > value;
}

void AnimatorState::Describe(ClassInfo<AnimatorState> &c)
{
	c.MainField<&AnimatorState::clip>();
	c.Fields<&AnimatorState::blend, &AnimatorState::blendX, &AnimatorState::blendY, &AnimatorState::speedParameter>();
}

void AnimatorTransition::Describe(ClassInfo<AnimatorTransition> &c)
{
	c.Fields<&AnimatorTransition::from, &AnimatorTransition::to, &AnimatorTransition::when, &AnimatorTransition::fade,
			 &AnimatorTransition::exitTime, &AnimatorTransition::delay>();
}

void AnimatorLayer::Describe(ClassInfo<AnimatorLayer> &c)
{
	c.Fields<&AnimatorLayer::states, &AnimatorLayer::defaultState, &AnimatorLayer::transitions, &AnimatorLayer::joints,
			 &AnimatorLayer::usesClipMask, &AnimatorLayer::wholeBodyWhen>();
}

void AnimatorController::Describe(ClassInfo<AnimatorController> &c)
{
	c.Base<Asset>();
	c.Fields<&AnimatorController::parameters, &AnimatorController::layers>();
}

void AnimatorController::OnLoaded(const Json &json, Loader &loader)
{
	// Linking appends to motions and sources, so it must run once per loaded controller.
	const ControllerLinker linker{*this, clipNames, json, loader};
	for (AnimatorLayer &layer : layers)
		linker.Link(layer);
}

// All clips start as null, meaning not replaced. The controller is held by reference and must
// outlive this object.
AnimatorOverrideController::AnimatorOverrideController(const AnimatorController &controller)
	: controller(controller), clips(controller.ClipNames().size())
{
}

void AnimatorOverrideController::SetClip(std::string_view name, const AnimationClip *clip)
{
	// An unknown name gives an index equal to the size and is ignored. Setting the clip that is
	// already there leaves the version alone, so users don't resolve their clips again for
	// nothing.
	const auto index = std::ranges::find(controller.ClipNames(), name) - controller.ClipNames().begin();
	if (index < std::ssize(clips) && std::exchange(clips[index], clip) != clip)
		++version;
}

const AnimationClip *AnimatorOverrideController::GetClip(std::string_view name) const
{
	const auto index = std::ranges::find(controller.ClipNames(), name) - controller.ClipNames().begin();
	return index < std::ssize(clips) ? clips[index] : nullptr;
}

}
