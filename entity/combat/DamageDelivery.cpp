#include "entity/combat/DamageDelivery.h"

#include "core/rules/DamageInfo.h"

namespace Talvaro
{

SceneObject *GetDamageTransform(const DamageInfo &damageInfo, BaseCharacterEntity &attacker, bool isLeftHand)
{
	return {};
}

SceneObject *GetDamageEffectTransform(const DamageInfo &damageInfo, BaseCharacterEntity &attacker, bool isLeftHand)
{
	return {};
}

void LaunchDamageEntity(DamageInfo &damageInfo, BaseCharacterEntity &attacker, bool isLeftHand,
						const CharacterItem *weapon, const DamageAmounts &damageAmounts, BaseSkill *skill,
						std::int16_t skillLevel, Vector3 aimPosition, Vector3 stagger)
{
}

}
