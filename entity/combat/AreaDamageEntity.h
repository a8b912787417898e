#pragma once

#include "core/contracts/EntityTemplates.h"
#include "engine/physics/collision/TriggerListener.h"
#include "entity/combat/AreaMembers.h"
#include "entity/combat/BaseDamageEntity.h"
#include "entity/combat/IDamageableEntity.h"

namespace Talvaro
{

// A trigger volume that damages everything inside it at an interval, except the attacker. The first pulse comes one
// interval after Setup.
class AreaDamageEntity : public BaseDamageEntity, public IAreaDamageEntity, public TriggerListener
{
public:
	static void Describe(ClassInfo<AreaDamageEntity> &c);

	using BaseDamageEntity::Setup;
	void Setup(ICharacterEntity &skillUser, const CharacterItem *usedWeapon, const DamageAmounts &amounts,
			   BaseSkill &usedSkill, std::int16_t level, float areaDuration, float interval) override;

	void OnUpdate() override;
	void OnTriggerEnter(const TriggerEvent &event) override;
	void OnTriggerExit(const TriggerEvent &event) override;
	LayerMask TriggerLayers() const override { return ~NonCombatLayers; }

protected:
	void OnPushBack() override;

private:
	float applyDuration = 0.0f;   // seconds between pulses
	double lastAppliedTime = 0.0; // unscaled
	AreaMembers<IDamageableEntity> receivingDamageEntities;
};

}
