#include "entity/character/CharacterRecoveryComponent.h"

#include <utility>

#include "core/rules/BaseGameplayRule.h"
#include "engine/core/object/Describe.h"
#include "entity/character/BaseCharacterEntity.h"

namespace Talvaro
{

void CharacterRecoveryComponent::Describe(ClassInfo<CharacterRecoveryComponent> &c)
{
	c.Base<Component>();
}

void CharacterRecoveryComponent::EntityUpdate()
{
	BaseCharacterEntity &character = CacheEntity();
	if (!character.IsServer() || character.isTower || character.IsDead())
		return;
	BaseGameplayRule &rule = *character.CurrentGameplayRule();
	updatingTime += DeltaTime();
	if (updatingTime < rule.GetRecoveryUpdateDuration())
		return;

	const float elapsed = std::exchange(updatingTime, 0.0f);
	recoveryData.recoveryingHp += elapsed * rule.GetRecoveryHpPerSeconds(character);
	recoveryData.decreasingHp += elapsed * rule.GetDecreasingHpPerSeconds(character);
	recoveryData.recoveryingMp += elapsed * rule.GetRecoveryMpPerSeconds(character);
	recoveryData.decreasingMp += elapsed * rule.GetDecreasingMpPerSeconds(character);
	recoveryData.recoveryingPirodo += elapsed * rule.GetRecoveryPirodoPerSeconds(character);
	recoveryData.decreasingPirodo += elapsed * rule.GetDecreasingPirodoPerSeconds(character);
	recoveryData.decreasingFood += elapsed * rule.GetDecreasingFoodPerSeconds(character);
	recoveryData.decreasingWater += elapsed * rule.GetDecreasingWaterPerSeconds(character);
	recoveryData.Apply(character, &character);
	character.ValidateRecovery(nullptr);
}

}
