#pragma once

#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "entity/combat/AreaEntity.h"
#include "entity/combat/BaseBuffEntity.h"

namespace Talvaro
{

// An area that buffs the characters inside it, at once and then at each interval. Only a character's own collider
// counts, not its hit boxes.
class AreaBuffEntity : public AreaEntity<BaseBuffEntity, ICharacterEntity>, public IAreaBuffEntity
{
public:
	static void Describe(ClassInfo<AreaBuffEntity> &c);

	using BaseBuffEntity::Setup;
	void Setup(ICharacterEntity &applier, BaseSkill &usedSkill, std::int16_t level, float areaDuration,
			   float interval) override;

protected:
	void ApplyTo(ICharacterEntity &target) override { ApplyBuffTo(target); }
};

}
