#pragma once

#include <cstdint>
#include <optional>

#include "core/rules/AmountMap.h"
#include "engine/core/math/Maths.h"

// Turns one trigger of an attack or skill into hits, by melee sweep, missile, raycast or custom delivery. It runs on
// every peer that plays the attack: clients select hit effects, and only the server applies damage.
namespace Talvaro
{

class BaseCharacterEntity;
class CharacterItem;
class SceneObject;
struct DamageInfo;

// Where the damage starts, and where its visuals start (the muzzle of the weapon's model). Null for an unknown type.
SceneObject *GetDamageTransform(const DamageInfo &damageInfo, BaseCharacterEntity &attacker, bool isLeftHand);
SceneObject *GetDamageEffectTransform(const DamageInfo &damageInfo, BaseCharacterEntity &attacker, bool isLeftHand);

struct DamagePose
{
	Vector3 position = Zero;
	Vector3 direction = Forward; // not normalised
	Quaternion rotation = IdentityRotation;
};
// The pose of the damage or of its visuals, looking at the aim. `stagger` offsets the aim sideways (x) and up (y). In
// 2D it follows the attacker's facing and ignores both.
std::optional<DamagePose> GetDamagePositionAndRotation(const DamageInfo &damageInfo, BaseCharacterEntity &attacker,
													   bool isLeftHand, bool forEffect, Vector3 aimPosition,
													   Vector3 stagger);

// A raycast decrements `damageInfo.pierceThroughEntities` for each entity it pierces, so pass a copy.
void LaunchDamageEntity(DamageInfo &damageInfo, BaseCharacterEntity &attacker, bool isLeftHand,
						const CharacterItem *weapon, const DamageAmounts &damageAmounts, BaseSkill *skill,
						std::int16_t skillLevel, Vector3 aimPosition, Vector3 stagger);

}
