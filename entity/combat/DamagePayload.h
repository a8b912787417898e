#pragma once

#include <cstdint>

#include "core/rules/AmountMap.h"
#include "engine/physics/collision/Layers.h"

namespace Talvaro
{

class CharacterItem;
class IDamageableEntity;
class IGameEntity;

// Effects, trigger volumes and water: nothing on these layers takes a hit.
inline constexpr LayerMask NonCombatLayers =
	MaskOf(Layers::TransparentEffects) | MaskOf(Layers::IgnoreRaycasts) | MaskOf(Layers::Water);

// What an attack does to each of its targets, however it reaches them. A view: it owns nothing.
struct DamagePayload
{
	IGameEntity *attacker; // null once it is gone
	const CharacterItem *weapon;
	const DamageAmounts &damageAmounts;
	BaseSkill *skill;
	std::int16_t skillLevel;

	// The target is alive and accepts damage from the attacker.
	bool CanHit(IDamageableEntity &target) const;
	// Selects the hit effects on a client and applies the damage on the server. Test CanHit first.
	void ApplyTo(IDamageableEntity &target) const;
	// Whether shots pass through the object because it belongs to the attacker or to the vehicle that it rides.
	bool IsPartOfAttacker(const SceneObject &object) const;
};

}
