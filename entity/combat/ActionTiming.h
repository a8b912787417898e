#pragma once

#include <vector>

#include "engine/core/async/Routine.h"
#include "entity/character/BaseCharacterEntity.h"
#include "model/base/BaseCharacterModel.h"

// What the attack, reload and skill routines take from a character's models.
namespace Talvaro
{

// The timing of one action's animation, in seconds at play speed 1.
struct ActionTiming
{
	int animationIndex = 0;
	std::vector<float> triggerDurations{0.0f}; // each counted from the previous trigger
	float totalDuration = 0.0f;

	// The trigger times from the start, with the animation stretched to last `period`. The first trigger that reaches
	// the end is the last. Without a total duration all are 0.
	std::vector<double> TriggerTimes(double period) const;
	float PlaySpeed(float period) const { return totalDuration > 0.0f ? totalDuration / period : 1.0f; }
};

// Action types without an animation keep the defaults. The random form draws one of the attack's variants.
ActionTiming GetAnimationData(BaseCharacterEntity &character, AnimActionType type, int dataId, int animationIndex);
ActionTiming GetRandomAnimationData(BaseCharacterEntity &character, AnimActionType type, int dataId);

// How many seconds before its time is up an action lets the player ask for the next one, so that no round trip passes
// between the two. On a guest's own peer, this is the time that the server took to answer the request for this action,
// up to a limit: call it when the action begins. On the server, it is that limit for guests. Everywhere else it is 0.
double RequestLead(const BaseCharacterEntity &character);

// Waits for a point in unscaled time. Waiting for deadlines keeps frame rounding from adding up over the triggers.
Milliseconds Until(const Application &app, double deadline);

// On a client: the active model, and the first-person model while it is active.
template <class F> void ForEachShownModel(BaseCharacterEntity &character, F &&visit)
{
	if (!character.IsClient())
		return;
	if (BaseCharacterModel *model = character.CharacterModel())
		visit(*model);
	if (BaseCharacterModel *model = character.FpsModel(); model && model->Self().IsActive())
		visit(*model);
}

}
