#pragma once

#include <limits>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class BaseCharacterEntity;

// Shows a marker for how a character stands towards the local player: the first that holds, in the order of the fields.
class CharacterAllianceIndicator : public Component
{
public:
	static void Describe(ClassInfo<CharacterAllianceIndicator> &c);

	Ref<SceneObject> owningIndicator, allyIndicator, enemyIndicator, neutralIndicator;
	float updateWithinRange = 30.0f;          // metres; beyond it all markers are off
	float updateRepeatRate = 0.5f;            // seconds of real time
	Ref<BaseCharacterEntity> characterEntity; // null: the nearest among its parents

protected:
	void OnCreate() override;
	void OnUpdate() override;

private:
	void ShowOnly(const SceneObject *marker) const; // null: none

	double lastUpdateTime = -std::numeric_limits<double>::infinity();
};

}
