#pragma once

#include "character/stats/CharacterRecoveryData.h"
#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

class BaseCharacterEntity;
class Clock;

// Server: natural regeneration, fatigue, hunger and thirst, at the gameplay rule's rates and interval. Runs on game
// time. Towers and the dead are skipped.
class CharacterRecoveryComponent : public BaseGameEntityComponent<BaseCharacterEntity>
{
public:
	static void Describe(ClassInfo<CharacterRecoveryComponent> &c);

	void EntityOnSetup(NetworkSetup &net) override;
	void EntityUpdate() override;

private:
	void Tick(BaseCharacterEntity &character, float elapsed);

	const Clock *clock = nullptr; // null until the character is spawned
	float updatingTime = 0.0f;    // seconds since the last tick
	float interval = 0.0f;        // until the next
	CharacterRecoveryData recoveryData;
};

}
