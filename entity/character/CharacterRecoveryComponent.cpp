#include "entity/character/CharacterRecoveryComponent.h"

#include <utility>

#include "core/rules/BaseGameplayRule.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "entity/character/BaseCharacterEntity.h"
#include "entity/character/TickPhases.h"

namespace Talvaro
{

void CharacterRecoveryComponent::Describe(ClassInfo<CharacterRecoveryComponent> &c)
{
	c.Base<Component>();
}

void CharacterRecoveryComponent::EntityOnSetup(NetworkSetup &)
{
	SetComponentEnabled(IsServer());
	clock = &App().clock;
	const BaseCharacterEntity &character = CacheEntity();
	interval = character.CurrentGameplayRule()->GetRecoveryUpdateDuration() *
			   App().Get<TickPhases<CharacterRecoveryComponent>>().Next();
}

void CharacterRecoveryComponent::EntityUpdate()
{
	BaseCharacterEntity &character = CacheEntity();
	if (!clock || character.IsDead())
	{
		updatingTime = 0.0f;
		return;
	}
	updatingTime += clock->DeltaTime();
	if (updatingTime >= interval)
		Tick(character, std::exchange(updatingTime, 0.0f));
}

void CharacterRecoveryComponent::Tick(BaseCharacterEntity &character, float elapsed)
{
	BaseGameplayRule &rule = *character.CurrentGameplayRule();
	interval = rule.GetRecoveryUpdateDuration();
	if (character.isTower)
		return;

	recoveryData.recoveryingHp += elapsed * rule.GetRecoveryHpPerSeconds(character);
	recoveryData.decreasingHp += elapsed * rule.GetDecreasingHpPerSeconds(character);
	recoveryData.recoveryingMp += elapsed * rule.GetRecoveryMpPerSeconds(character);
	recoveryData.decreasingMp += elapsed * rule.GetDecreasingMpPerSeconds(character);
	if (character.MaxPirodo() > 0) // most monsters have no fatigue, and would only send changes that are clamped away
		recoveryData.recoveryingPirodo += elapsed * rule.GetRecoveryPirodoPerSeconds(character);
	recoveryData.decreasingPirodo += elapsed * rule.GetDecreasingPirodoPerSeconds(character);
	recoveryData.decreasingFood += elapsed * rule.GetDecreasingFoodPerSeconds(character);
	recoveryData.decreasingWater += elapsed * rule.GetDecreasingWaterPerSeconds(character);
	recoveryData.Apply(character, &character);
	character.ValidateRecovery(nullptr);
}

}
