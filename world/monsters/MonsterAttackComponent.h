#pragma once

#include "entity/combat/CharacterAttackComponent.h"

namespace Talvaro
{

class MonsterCharacter;

// A monster's attack. It has no weapon: reach, field of view and move speed come from its MonsterCharacter asset.
class MonsterAttackComponent : public CharacterAttackComponent
{
public:
	static void Describe(ClassInfo<MonsterAttackComponent> &c);

	AttackingData GetAttackingData(bool isLeftHand) const override;
	float GetAttackDistance(bool isLeftHand) const override;
	float GetAttackFov(bool isLeftHand) const override;
	float GetMoveSpeedRateWhileAttackOrUseSkill(AnimActionType type, const BaseSkill *skill) const override;

private:
	const MonsterCharacter *Database() const;
};

}
