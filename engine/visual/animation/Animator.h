#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "engine/visual/animation/AnimationSource.h"
#include "engine/visual/animation/AnimatorController.h"

namespace Talvaro
{

class CharacterRig;

// Runs an AnimatorController on the SkinnedRenderer of its object. Parameters and states survive deactivation, and
// parameters of the same name survive a change of controller. Without graphics it only stores the parameters, unless it
// applies root motion.
class Animator : public AnimationSource, public ILoadListener
{
public:
	static void Describe(ClassInfo<Animator> &c);

	AnimatorController *controller = nullptr; // used until SetController is called
	bool applyRootMotion = false;
	Event<Vector3> onRootMotion; // the clips' displacement in this frame, in world space

	const std::shared_ptr<AnimatorOverrideController> &GetController();
	// The layers start in their default states and fade in from the last pose.
	void SetController(std::shared_ptr<AnimatorOverrideController> value);

	// Parameters that the controller does not declare are ignored and read as 0.
	void SetBool(AnimatorParameterId id, bool value) { SetFloat(id, value ? 1.0f : 0.0f); }
	void SetInteger(AnimatorParameterId id, int value) { SetFloat(id, static_cast<float>(value)); }
	// With a damping time, the parameter approaches the value exponentially over the following updates.
	void SetFloat(AnimatorParameterId id, float value, float dampTime = 0.0f);
	void SetTrigger(AnimatorParameterId id) { SetFloat(id, 1.0f); }
	bool GetBool(AnimatorParameterId id) { return GetFloat(id) != 0.0f; }
	int GetInteger(AnimatorParameterId id) { return static_cast<int>(GetFloat(id)); }
	float GetFloat(AnimatorParameterId id);

	int LayerCount() { return GetController() ? static_cast<int>(layers.size()) : 0; }
	// An index out of range is ignored, or gives an empty result.
	void RestartLayer(int index);
	std::string_view CurrentState(int index) const;
	const AnimationClip *CurrentClip(int index) const; // null in an empty state
	float CurrentTime(int index) const;                // seconds into the current clip

	void Advance(float seconds, float groundSpeed) override;
	const ClipBlender *Evaluate(Pose &pose) override;
	void OnLoaded(const Json &json, Loader &loader) override;

protected:
	void OnCreate() override;

private:
	struct Parameter
	{
		AnimatorParameterId id;
		bool isTrigger;
		float value = 0.0f, target = 0.0f, dampTime = 0.0f;
	};
	struct Layer
	{
		const AnimatorLayer *data = nullptr;
		const AnimatorState *state = nullptr;
		ClipBlender blender;
		bool isEmpty = true; // the state has no clips; the blender keeps the previous ones while the layer fades out
		float weight = 0.0f, wholeBodyWeight = 0.0f, fade = 0.0f;
		Vector2 blendPosition{};
		const AnimatorTransition *pending = nullptr; // waiting out its delay
		float pendingTime = 0.0f;
		JointMask roots = 0, mask = 0;
	};

	const CharacterRig *Rig() const;
	Parameter *FindParameter(AnimatorParameterId id);
	float ValueAt(int index, float fallback) const { return index >= 0 ? parameters[index].value : fallback; }
	bool AllHold(const std::vector<AnimatorCondition> &conditions) const;
	void ResolveClips(const CharacterRig &rig);
	void TakeTransition(Layer &layer, float seconds);
	void Enter(Layer &layer, const AnimatorState *state, float fade);
	void UpdateMix(Layer &layer);
	void BlendLayer(Layer &layer, Pose &pose) const;

	std::shared_ptr<AnimatorOverrideController> overrides;
	std::vector<Parameter> parameters; // in the controller's order
	std::vector<Layer> layers;
	std::vector<const AnimationClip *> clips; // the overrides, completed from the rig
	unsigned clipsVersion = 0;                // 0: the layers have not started
};

}
