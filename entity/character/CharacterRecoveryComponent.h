#pragma once

#include "character/stats/CharacterRecoveryData.h"
#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

class BaseCharacterEntity;

// Server: natural regeneration, fatigue, hunger and thirst, at the gameplay rule's rates and interval. Runs on game
// time. Towers and the dead are skipped.
class CharacterRecoveryComponent : public BaseGameEntityComponent<BaseCharacterEntity>
{
public:
	static void Describe(ClassInfo<CharacterRecoveryComponent> &c);

	void EntityUpdate() override;

private:
	float updatingTime = 0.0f; // seconds since the last tick
	CharacterRecoveryData recoveryData;
};

}
