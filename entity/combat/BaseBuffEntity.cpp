/*
 * Remembers who launched a buff and with which skill, and decides on each touch whether the target
 * receives it.
 */
#include "entity/combat/BaseBuffEntity.h"

#include "character/records/CharacterBuff.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void BaseBuffEntity::Describe(ClassInfo<BaseBuffEntity> &c)
{
	c.Base<BasePooledEntity>();
	c.Fields<&BaseBuffEntity::applyBuffToEveryone>();
}

void BaseBuffEntity::Setup(ICharacterEntity &applier, BaseSkill &usedSkill, std::int16_t level)
{
	buffApplier = &applier;
	SetLauncher(&applier, &usedSkill, level);
}

void BaseBuffEntity::ApplyBuffTo(ICharacterEntity &target)
{
	// Null once the applier is gone; allies can then no longer be determined, so only
	// applyBuffToEveryone still gives the buff.
	ICharacterEntity *applier = buffApplier;
	if (skill && (applyBuffToEveryone || (applier && target.IsAlly(*applier))))
		target.ApplyBuff(skill->DataId(), BuffType::SkillBuff, skillLevel, applier);
}

}
