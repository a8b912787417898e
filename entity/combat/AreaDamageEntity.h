#pragma once

#include "core/contracts/EntityTemplates.h"
#include "entity/combat/AreaEntity.h"
#include "entity/combat/BaseDamageEntity.h"
#include "entity/combat/IDamageableEntity.h"

namespace Talvaro
{

// An area that damages everything inside it except the attacker. The first pulse comes one interval after Setup.
class AreaDamageEntity : public AreaEntity<BaseDamageEntity, IDamageableEntity>, public IAreaDamageEntity
{
public:
	static void Describe(ClassInfo<AreaDamageEntity> &c);

	using BaseDamageEntity::Setup;
	void Setup(ICharacterEntity &skillUser, const CharacterItem *usedWeapon, const DamageAmounts &amounts,
			   BaseSkill &usedSkill, std::int16_t level, float areaDuration, float interval) override;

protected:
	void ApplyTo(IDamageableEntity &target) override { ApplyDamageTo(target); }
	bool CanEnter(IDamageableEntity &target, const SceneObject &object) const override;
};

}
