#include "entity/combat/AreaDamageEntity.h"

#include "core/contracts/ICharacterEntity.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void AreaDamageEntity::Describe(ClassInfo<AreaDamageEntity> &c)
{
	c.Base<BaseDamageEntity>();
}

void AreaDamageEntity::Setup(ICharacterEntity &skillUser, const CharacterItem *usedWeapon, const DamageAmounts &amounts,
							 BaseSkill &usedSkill, std::int16_t level, float areaDuration, float interval)
{
	Setup({&skillUser, usedWeapon, amounts, &usedSkill, level});
	applyDuration = interval;
	lastAppliedTime = App().clock.UnscaledTime();
	PushBack(areaDuration);
}

void AreaDamageEntity::OnUpdate()
{
	const double now = App().clock.UnscaledTime();
	if (now - lastAppliedTime < applyDuration)
		return;
	lastAppliedTime = now;
	receivingDamageEntities.ForEachEntity([this](IDamageableEntity &target) { ApplyDamageTo(target); });
}

void AreaDamageEntity::OnTriggerEnter(const TriggerEvent &event)
{
	auto *target = event.object ? event.object->Get<IDamageableEntity>() : nullptr;
	if (target && !target->HasHitBoxes() && !Payload().IsPartOfAttacker(*event.object))
		receivingDamageEntities.Add(event.other, *target);
}

void AreaDamageEntity::OnTriggerExit(const TriggerEvent &event)
{
	receivingDamageEntities.Remove(event.other);
}

void AreaDamageEntity::OnPushBack()
{
	receivingDamageEntities.Clear();
	BaseDamageEntity::OnPushBack();
}

}
