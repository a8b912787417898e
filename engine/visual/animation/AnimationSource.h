#pragma once

#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"
#include "engine/visual/animation/ClipBlender.h"

namespace Talvaro
{

// A component that supplies the pose of the SkinnedRenderer on its object. Without graphics it is never advanced.
class AnimationSource : public Component
{
public:
	static void Describe(ClassInfo<AnimationSource> &c);

	// Raised after each evaluation. Listeners may change the pose before it reaches the skin and the sockets.
	Event<Pose &> onInverseKinematics;

	// `groundSpeed` is in model units per second.
	virtual void Advance(float seconds, float groundSpeed) = 0;
	// Overwrites or blends over `pose`. Returns the blender on top, whose clip decides the timed props, or null.
	virtual const ClipBlender *Evaluate(Pose &pose) = 0;
};

}
