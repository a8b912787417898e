#pragma once

#include <optional>

#include "engine/core/scene/Component.h"
#include "model/base/BaseCharacterModel.h"

namespace Talvaro
{

class PoolDescriptor;

// The look of a harvestable, on a child of its entity. It shudders under each hit; when it breaks it topples or
// collapses, and leaves its remains. Clients only.
class HarvestableModel : public Component, public IHittableModel
{
public:
	static void Describe(ClassInfo<HarvestableModel> &c);

	// Template values.
	Ref<SceneObject> remains; // shown once it is broken, a stump for example; not below this object
	Ref<PoolDescriptor> hitEffect, breakEffect;
	float effectHeight = 1.0f; // metres
	float shakeAngle = 2.0f;   // degrees
	float fallTime = 0.0f;     // seconds to topple over; 0 collapses it where it stands

	void PlayHitAnimation() override;
	// The first call shows the state at once; later changes are animated.
	void SetBroken(bool value);

protected:
	void OnCreate() override;
	void OnUpdate() override;

private:
	void Animate(PoolDescriptor *effect);
	bool PoseShake();
	bool PoseBreak();

	std::optional<bool> isBroken;
	float elapsed = 1e9f; // since the last hit or the break
	Vector3 restScale = One;
};

}
