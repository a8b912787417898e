#pragma once

#include <limits>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class NpcEntity;

// The mark over an NPC who has a quest for the local player. A quest under way wins over a new one, and has another
// look once it is done.
class NpcQuestIndicator : public Component
{
public:
	static void Describe(ClassInfo<NpcQuestIndicator> &c);

	Ref<SceneObject> haveInProgressQuestIndicator, haveNewQuestIndicator;
	Ref<SceneObject> doneLook, undoneLook; // of a quest in progress: can it be handed in?
	float updateWithinRange = 30.0f;       // metres; farther away both marks are hidden
	float updateRepeatRate = 0.5f;         // seconds of real time
	Ref<NpcEntity> npcEntity;              // default: the one among its parents

	// Whether a mark is drawn at this screen point.
	bool IsShownAt(Vector2 screenPoint) const;

protected:
	void OnCreate() override;
	void OnUpdate() override;

private:
	void ShowMarks(bool isInProgress, bool isNew) const;

	double lastUpdateTime = -std::numeric_limits<double>::infinity();
};

}
