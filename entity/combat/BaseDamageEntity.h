#pragma once

#include <cstdint>
#include <optional>

#include "character/inventory/CharacterItem.h"
#include "entity/combat/BasePooledEntity.h"
#include "entity/combat/DamagePayload.h"

namespace Talvaro
{

// A pooled object that carries one attack's damage to what it touches. It may outlive the attacker.
class BaseDamageEntity : public BasePooledEntity
{
public:
	static void Describe(ClassInfo<BaseDamageEntity> &c);

	// Copies the weapon and the amounts.
	virtual void Setup(const DamagePayload &payload);
	// Does nothing if the target is dead or accepts no damage from the attacker.
	virtual void ApplyDamageTo(IDamageableEntity &target);

protected:
	DamagePayload Payload() const;

private:
	Ref<IGameEntity> attacker;
	std::optional<CharacterItem> weapon;
	DamageAmounts damageAmounts;
	BaseSkill *skill = nullptr;
	std::int16_t skillLevel = 0;
};

}
