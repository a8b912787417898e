/*
 * Runs a layered state machine and turns it into a pose. Advance resolves clips when the
 * controller has changed, damps the parameters, lets each layer take a transition and moves its
 * weight and blender on; Evaluate then blends the layers over the pose in order. Parameters and
 * layers are built by SetController, which GetController calls on first use. A layer whose state
 * has no clip to play is empty: it fades out with its last mix and adds no root motion.
 */
#include "engine/visual/animation/Animator.h"

#include <algorithm>
#include <cmath>

#include <glm/geometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/animation/AnimationSystem.h"
#include "engine/visual/animation/SkinnedRenderer.h"

namespace Talvaro
{

namespace
{

constexpr float replacementFade = 0.2f, restartFade = 0.08f, wholeBodyFade = 0.15f; // seconds

// Gradient band interpolation: each motion's weight falls linearly to 0 towards every other motion.
std::vector<WeightedClip> MixMotions(const AnimatorState &state, const std::vector<const AnimationClip *> &clips,
									 Vector2 position)
{
	std::vector<WeightedClip> mix;
	float total = 0.0f;
	for (const AnimatorState::Motion &motion : state.motions)
	{
		constexpr float negligible = 0.01f;
		float weight = clips[motion.clip] ? 1.0f : 0.0f;
		// With motions at 0, 2 and 6 on one axis and the position at 3, the motion at 2 gets 1 -
		// 1/4 = 0.75, the one at 6 gets 0.25, and the one at 0 falls below zero and is dropped.
		// Motions at the same place are skipped, which also avoids a division by zero.
		for (auto other = state.motions.begin(); other != state.motions.end() && weight > negligible; ++other)
			if (const Vector2 edge = other->position - motion.position; clips[other->clip] && edge != Vector2(0.0f))
				weight = std::min(weight, 1.0f - glm::dot(position - motion.position, edge) / glm::dot(edge, edge));
		if (weight <= negligible)
			continue;
		mix.push_back({clips[motion.clip], weight});
		total += weight;
	}
	// Makes the weights add up to 1. If no motion was kept, total is 0 but the loop has nothing to
	// divide.
	for (WeightedClip &entry : mix)
		entry.weight /= total;
	return mix;
}

float StepWeight(float weight, bool isOn, float seconds, float fade)
{
	// A fade of 0 allows a step of 1, the whole range, so the weight jumps to its target.
	return MoveTowards(weight, isOn ? 1.0f : 0.0f, fade > 0.0f ? seconds / fade : 1.0f);
}

}

void Animator::Describe(ClassInfo<Animator> &c)
{
	c.Base<AnimationSource>();
	c.MainField<&Animator::controller>();
	c.Fields<&Animator::applyRootMotion>();
}

const std::shared_ptr<AnimatorOverrideController> &Animator::GetController()
{
	if (!overrides && controller)
		SetController(std::make_shared<AnimatorOverrideController>(*controller));
	return overrides;
}

void Animator::SetController(std::shared_ptr<AnimatorOverrideController> value)
{
	if (!value || overrides == value)
		return;
	overrides = std::move(value);
	// Parameters that both controllers know keep their values, so swapping a controller doesn't
	// reset what the game has set.
	const std::vector<Parameter> previous = std::exchange(parameters, {});
	for (const auto &[name, type] : overrides->Controller().parameters)
	{
		const Parameter fresh{AnimatorParameter(name), type == AnimatorParameterType::Trigger};
		const auto known = std::ranges::find(previous, fresh.id, &Parameter::id);
		parameters.push_back(known == previous.end() ? fresh : *known);
	}
	layers.resize(overrides->Controller().layers.size());
	for (std::size_t i = 0; i < layers.size(); ++i)
	{
		Layer &layer = layers[i];
		// Points into the controller held by `overrides`, so layers must be set up again whenever
		// that is replaced.
		layer.data = &overrides->Controller().layers[i];
		const auto initial = layer.data->states.find(layer.data->defaultState);
		layer.state = initial == layer.data->states.end() ? nullptr : &initial->second;
		layer.pending = nullptr;
		// The first layer keeps its weight, so that the new state can fade in from the old pose.
		// Upper layers start from nothing.
		if (i > 0)
			layer.weight = 0.0f;
	}
	// Makes the next ResolveClips count as a start, which builds the masks and enters the default
	// states.
	clipsVersion = 0;
}

void Animator::SetFloat(AnimatorParameterId id, float value, float dampTime)
{
	Parameter *parameter = FindParameter(id);
	if (!parameter)
		return;
	parameter->target = value;
	parameter->dampTime = dampTime;
	if (dampTime <= 0.0f || clipsVersion == 0) // never advanced, as on a server: nothing would move it
		parameter->value = value;
}

float Animator::GetFloat(AnimatorParameterId id)
{
	const Parameter *parameter = FindParameter(id);
	return parameter ? parameter->value : 0.0f;
}

void Animator::RestartLayer(int index)
{
	if (index < 0 || index >= LayerCount() || layers[index].isEmpty)
		return;
	layers[index].blender.SetTime(0.0f);
	layers[index].blender.FadeFromLastPose(restartFade);
}

std::string_view Animator::CurrentState(int index) const
{
	if (index >= 0 && index < std::ssize(layers))
		for (const auto &[name, state] : layers[index].data->states)
			if (&state == layers[index].state)
				return name;
	return {};
}

const AnimationClip *Animator::CurrentClip(int index) const
{
	return index >= 0 && index < std::ssize(layers) && !layers[index].isEmpty ? layers[index].blender.MainClip()
																			  : nullptr;
}

float Animator::CurrentTime(int index) const
{
	return CurrentClip(index) ? layers[index].blender.Time() : 0.0f;
}

void Animator::Advance(float seconds, float groundSpeed)
{
	if (!GetController())
		return;
	if (clipsVersion != overrides->Version())
	{
		if (!Rig())
			return;
		ResolveClips(*Rig());
	}
	// Covers about 86% of a fixed distance within dampTime, as 1 - exp(-2) is 0.86, and snaps to
	// the target once closer than 0.005. SetFloat without damping has already made both values
	// equal, so it doesn't lead to a division by zero here.
	for (Parameter &parameter : parameters)
		if (parameter.value != parameter.target)
			parameter.value =
				std::abs(parameter.target - parameter.value) < 0.005f
					? parameter.target
					: Lerp(parameter.value, parameter.target, 1.0f - std::exp(-2.0f * seconds / parameter.dampTime));

	Vector3 rootMotion = Zero;
	for (Layer &layer : layers)
	{
		// May replace layer.state, so the state is checked and read after this call.
		TakeTransition(layer, seconds);
		if (!layer.state)
			continue;
		if (layer.blendPosition != Vector2(ValueAt(layer.state->x, 0.0f), ValueAt(layer.state->y, 0.0f)))
			UpdateMix(layer);
		// Fully faded out: there is nothing left to blend or move.
		if (layer.isEmpty && layer.weight == 0.0f)
			continue;
		if (!layer.isEmpty) // while it fades out, the condition that asked for the whole body is already gone
		{
			const bool isWholeBody =
				std::ranges::any_of(layer.data->wholeBodyWhen, [this](const auto &list) { return AllHold(list); });
			// A layer that isn't visible yet takes the right value at once instead of spreading
			// over the body while it appears.
			layer.wholeBodyWeight =
				StepWeight(layer.wholeBodyWeight, isWholeBody, seconds, layer.weight > 0.0f ? wholeBodyFade : 0.0f);
		}
		layer.weight = StepWeight(layer.weight, !layer.isEmpty, seconds, layer.fade);
		const Vector3 step = layer.blender.Advance(seconds, ValueAt(layer.state->speed, 1.0f), groundSpeed);
		if (!layer.isEmpty)
			rootMotion += step;
	}
	// Cleared after the loop so that every layer has seen the trigger during this step.
	for (Parameter &parameter : parameters)
		if (parameter.isTrigger)
			parameter.value = parameter.target = 0.0f;
	if (applyRootMotion && rootMotion != Zero)
		onRootMotion(Rotation() * (rootMotion * Self().Scale()));
}

const ClipBlender *Animator::Evaluate(Pose &pose)
{
	const ClipBlender *top = nullptr;
	for (Layer &layer : layers)
		if (layer.weight > 0.0f && layer.blender.MainClip())
		{
			BlendLayer(layer, pose);
			// A layer that is fading out still shows in the pose, but it no longer decides the
			// clip that is reported.
			if (!layer.isEmpty)
				top = &layer.blender;
		}
	return top;
}

void Animator::OnLoaded(const Json &json, Loader &loader)
{
	const CharacterRig *rig = Rig();
	if (!controller || !rig)
		return;
	// Names that begin with two underscores may be missing from the rig without a report.
	for (const std::string &name : controller->ClipNames())
		if (!name.starts_with("__") && !rig->FindClip(name))
			loader.ReportProblem(json, controller->Name() + " plays the clip \"" + name + "\", which the rig lacks");
	for (const AnimatorLayer &layer : controller->layers)
		for (const std::string &joint : layer.joints)
			if (rig->GetSkeleton().FindJoint(joint) < 0)
				loader.ReportProblem(json,
									 controller->Name() + " moves the joint \"" + joint + "\", which the rig lacks");
}

void Animator::OnCreate()
{
	if (!applyRootMotion)
		return;
	const AnimationSystem &system = App().Get<AnimationSystem>();
	// Root motion has to move the object even where no poses are computed. The check of
	// computesPoses keeps this from advancing the animator a second time in a frame in which the
	// system poses it.
	App().AddFrameCallback(
		FramePhase::Animation,
		[this, &system]
		{
			if (IsRunning() && !system.computesPoses)
				Advance(DeltaTime(), 0.0f);
		},
		this);
}

const CharacterRig *Animator::Rig() const
{
	const auto *renderer = Get<SkinnedRenderer>();
	return renderer ? renderer->rig : nullptr;
}

Animator::Parameter *Animator::FindParameter(AnimatorParameterId id)
{
	// Fills the parameter list on first use; without it a value set before the first Advance would
	// be lost.
	GetController();
	for (Parameter &parameter : parameters)
		if (parameter.id == id)
			return &parameter;
	return nullptr;
}

bool Animator::AllHold(const std::vector<AnimatorCondition> &conditions) const
{
	// An empty list holds, so a transition without conditions can be taken at any time its other
	// limits allow.
	for (const AnimatorCondition &condition : conditions)
		if (!condition.Holds(ValueAt(condition.parameter, 0.0f)))
			return false;
	return true;
}

void Animator::ResolveClips(const CharacterRig &rig)
{
	const bool isStarting = std::exchange(clipsVersion, overrides->Version()) == 0;
	const std::vector<const AnimationClip *> previous = std::exchange(clips, overrides->Clips());
	// Where the controller gives no clip of its own, the rig's clip of the same name is used. This
	// must come before Enter and UpdateMix, which read `clips`.
	for (std::size_t i = 0; i < clips.size(); ++i)
		if (!clips[i])
			clips[i] = rig.FindClip(overrides->Controller().ClipNames()[i]);
	for (Layer &layer : layers)
	{
		if (isStarting)
		{
			layer.roots = rig.GetSkeleton().MaskOf(layer.data->joints);
			layer.mask = layer.data->joints.empty() ? AllJoints : rig.GetSkeleton().WithDescendants(layer.roots);
			Enter(layer, layer.state, layer.weight > 0.0f ? replacementFade : 0.0f);
		}
		else if (layer.state && std::ranges::any_of(layer.state->motions, [&](const auto &motion)
													{ return previous[motion.clip] != clips[motion.clip]; }))
		{
			// The state and its time stay as they are. Layers that don't use a changed clip aren't
			// disturbed.
			UpdateMix(layer);
			layer.blender.FadeFromLastPose(layer.blender.Time() == 0.0f ? restartFade : replacementFade);
		}
	}
}

void Animator::TakeTransition(Layer &layer, float seconds)
{
	// Forgotten unless the same transition is chosen again below, so a delay counts uninterrupted
	// time.
	const AnimatorTransition *previous = std::exchange(layer.pending, nullptr);
	// Order is priority: the first transition that applies ends the search, even if it is still
	// waiting for its delay. An empty layer ignores exitTime, as it plays no clip to wait for.
	for (const AnimatorTransition &transition : layer.data->transitions)
	{
		if (!transition.target || !AllHold(transition.when) ||
			(!transition.sources.empty() &&
			 std::ranges::find(transition.sources, layer.state) == transition.sources.end()) ||
			(transition.exitTime > 0.0f && !layer.isEmpty && layer.blender.NormalizedTime() < transition.exitTime))
			continue;
		// Already there, so the state goes on and later transitions aren't tried. With a trigger
		// it is entered again from its start.
		if (transition.target == layer.state && !transition.hasTrigger)
			return;
		// The first frame counts as 0: with a delay of 0.1 and frames of 0.05 seconds, the state
		// is entered in the third frame. Without a delay it is entered at once.
		layer.pendingTime = previous == &transition ? layer.pendingTime + seconds : 0.0f;
		if (layer.pendingTime < transition.delay)
			layer.pending = &transition;
		else
			Enter(layer, transition.target, transition.fade);
		return;
	}
}

void Animator::Enter(Layer &layer, const AnimatorState *state, float fade)
{
	layer.state = state;
	layer.fade = fade;
	// Stays true if there is no state or no clip, and the layer then fades out over `fade`.
	layer.isEmpty = true;
	if (!state)
		return;
	UpdateMix(layer);
	if (layer.isEmpty)
		return;
	layer.blender.SetTime(0.0f);
	layer.blender.FadeFromLastPose(layer.weight > 0.0f ? fade : 0.0f); // from nothing, the layer's weight fades in
}

void Animator::UpdateMix(Layer &layer)
{
	layer.blendPosition = {ValueAt(layer.state->x, 0.0f), ValueAt(layer.state->y, 0.0f)};
	const std::vector<WeightedClip> mix = MixMotions(*layer.state, clips, layer.blendPosition);
	layer.isEmpty = mix.empty();
	// An empty mix isn't passed on, because the blender needs its old one while the layer fades
	// out.
	if (!layer.isEmpty)
		layer.blender.SetMix(mix);
}

void Animator::BlendLayer(Layer &layer, Pose &pose) const
{
	const AnimationClip &clip = *layer.blender.MainClip();
	const JointMask mask = layer.data->usesClipMask ? clip.mask : layer.mask;
	if (mask == 0)
		return;
	const Pose &layerPose = layer.blender.Evaluate();
	// Eases the linear weight at both ends: 0.25 becomes about 0.16.
	const float weight = SmoothStep(0.0f, 1.0f, layer.weight);
	if (mask == AllJoints)
		return pose.BlendTowards(layerPose, weight);

	const Skeleton &skeleton = clip.GetSkeleton();
	// Joints outside the mask follow this layer as far as it has taken over the whole body; at a
	// wholeBodyWeight of 0 they keep the pose of the layers below.
	pose.BlendTowards(layerPose, weight * SmoothStep(0.0f, 1.0f, layer.wholeBodyWeight), ~mask);
	pose.BlendTowards(layerPose, weight, mask & ~layer.roots);
	// The roots of the mask take the layer's rotation in model space, so the layers below don't
	// tilt the part that this layer moves. This runs after the blends above because it reads the
	// parent from the blended pose.
	for (int joint = 0; joint < std::ssize(skeleton.Joints()); ++joint)
		if (layer.roots >> joint & 1u)
		{
			const int parent = skeleton.Joints()[joint].parent;
			const Quaternion parentRotation =
				parent < 0 ? IdentityRotation : skeleton.ModelTransform(pose, parent).rotation;
			// Converts back to the parent's space: if the parent is turned by 30 degrees and the
			// layer wants 50 about the same axis, the joint gets 20 at full weight.
			pose.rotations[joint] =
				Lerp(pose.rotations[joint],
					 glm::conjugate(parentRotation) * skeleton.ModelTransform(layerPose, joint).rotation, weight);
		}
}

}
