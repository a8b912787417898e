#pragma once

#include <vector>

#include "character/stats/CharacterRecoveryData.h"
#include "entity/base/BaseGameEntityComponent.h"

namespace Talvaro
{

class BaseCharacterEntity;
class CharacterBuff;
class Clock;

// Server: counts down summons, cooldowns, item locks and buffs, and applies the buffs' effects over time. Runs on real
// time, and not while the character is dead.
class CharacterSkillAndBuffComponent : public BaseGameEntityComponent<BaseCharacterEntity>
{
public:
	static void Describe(ClassInfo<CharacterSkillAndBuffComponent> &c);

	static constexpr float SkillBuffUpdateDuration = 0.5f; // seconds between ticks

	// The whole effect of a buff without duration.
	static void ApplyInstantBuff(BaseCharacterEntity &character, const CharacterBuff &buff);

	void EntityOnSetup(NetworkSetup &net) override;
	void EntityUpdate() override;

private:
	// Fractional amounts are kept per applier, so that damage is credited to whoever caused it.
	struct ApplierRecovery
	{
		Ref<IGameEntity> applier;
		CharacterRecoveryData data;
	};

	void Tick(float elapsed);
	void UpdateSummons(float elapsed);
	void UpdateSkillUsages(float elapsed);
	void UpdateItemLocks(float elapsed);
	void UpdateBuffs(float elapsed);
	void ApplyOverTime(const CharacterBuff &buff, float elapsed);
	CharacterRecoveryData &RecoveryDataOf(IGameEntity *applier);

	const Clock *clock = nullptr; // null until the character is spawned
	float updatingTime = 0.0f;    // seconds since the last tick
	float interval = 0.0f;        // until the next
	CharacterRecoveryData nonApplierRecoveryBuff;
	std::vector<ApplierRecovery> recoveryBuffs;
};

}
