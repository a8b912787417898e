#pragma once

#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "engine/physics/collision/TriggerListener.h"
#include "entity/combat/AreaMembers.h"
#include "entity/combat/BaseBuffEntity.h"
#include "entity/combat/DamagePayload.h"

namespace Talvaro
{

// A trigger volume that buffs the characters inside it at an interval. Only a character's own collider counts, not its
// hit boxes.
class AreaBuffEntity : public BaseBuffEntity, public IAreaBuffEntity, public TriggerListener
{
public:
	static void Describe(ClassInfo<AreaBuffEntity> &c);

	using BaseBuffEntity::Setup;
	void Setup(ICharacterEntity &applier, BaseSkill &usedSkill, std::int16_t level, float areaDuration,
			   float interval) override;

	void OnStart() override;
	void OnUpdate() override;
	void OnTriggerEnter(const TriggerEvent &event) override;
	void OnTriggerExit(const TriggerEvent &event) override;
	LayerMask TriggerLayers() const override { return ~NonCombatLayers; }

protected:
	void OnPushBack() override;

private:
	float applyDuration = 0.0f;   // seconds between pulses
	double lastAppliedTime = 0.0; // unscaled; kept across uses, so a reused instance pulses in its first frame
	AreaMembers<ICharacterEntity> receivingBuffCharacters;
};

}
