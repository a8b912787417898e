#pragma once

#include "engine/core/async/Routine.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// How a building rises and falls. On the building's own object, bound to its events.
class BuildingEffects : public Component
{
public:
	static void Describe(ClassInfo<BuildingEffects> &c);

	Ref<SceneObject> buildEffect, collapseEffect; // templates, shown at the building for a few seconds
	float height = 1.0f;                          // metres that it sinks

	void PlayBuild();
	// The building stops blocking at once, and sinks into the ground until it is despawned.
	void Collapse();

private:
	void Play(const SceneObject *effect) const;
	Routine Sink();
};

}
