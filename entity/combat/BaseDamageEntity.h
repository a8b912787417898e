#pragma once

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
	// Does nothing unless CanHit.
	virtual void ApplyDamageTo(IDamageableEntity &target);

protected:
	DamagePayload Payload() const;
	// Once the attacker is gone its allies are unknown, so only the opposite side is hit: wild monsters, or for a wild
	// monster's attack everything else.
	bool CanHit(IDamageableEntity &target) const;

private:
	std::optional<CharacterItem> weapon;
	DamageAmounts damageAmounts;
	bool isFromWildMonster = false;
};

}
