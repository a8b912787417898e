#pragma once

#include "entity/combat/CharacterSkillComponent.h"

namespace Talvaro
{

// A monster's skills. They use no weapon and never the left hand.
class MonsterSkillComponent : public CharacterSkillComponent
{
public:
	static void Describe(ClassInfo<MonsterSkillComponent> &c);

	AttackingData GetUsingSkillData(BaseSkill *skill, bool isLeftHand) const override;
};

}
