/*
 * Switches on at most one of four markers, by how the character stands towards the local player.
 * The range is checked in each update, so markers vanish at once when the character is too far
 * away; the relation is evaluated only at the repeat rate.
 */
#include "ui/game/social/CharacterAllianceIndicator.h"

#include "engine/core/scene/Application.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void CharacterAllianceIndicator::Describe(ClassInfo<CharacterAllianceIndicator> &c)
{
	c.Base<Component>();
	c.Fields<&CharacterAllianceIndicator::owningIndicator, &CharacterAllianceIndicator::allyIndicator,
			 &CharacterAllianceIndicator::enemyIndicator, &CharacterAllianceIndicator::neutralIndicator,
			 &CharacterAllianceIndicator::updateWithinRange, &CharacterAllianceIndicator::updateRepeatRate,
			 &CharacterAllianceIndicator::characterEntity>();
}

void CharacterAllianceIndicator::OnCreate()
{
	if (!characterEntity)
		characterEntity = GetInParents<BaseCharacterEntity>();
}

void CharacterAllianceIndicator::OnUpdate()
{
	BaseCharacterEntity *player = LocalPlayerCharacter(), *character = characterEntity;
	if (!character || !player || Distance(character->Position(), player->Position()) > updateWithinRange)
		return ShowOnly(nullptr);
	const double now = App().clock.UnscaledTime();
	// Hiding doesn't reset the time. At a rate of 0.5, a character evaluated at 10.0 that leaves
	// and is back by 10.2 stays unmarked until 10.5.
	if (now - lastUpdateTime < updateRepeatRate)
		return;
	lastUpdateTime = now;
	ShowOnly(character == player           ? owningIndicator
			 : character->IsAlly(*player)  ? allyIndicator
			 : character->IsEnemy(*player) ? enemyIndicator
										   : neutralIndicator);
}

void CharacterAllianceIndicator::ShowOnly(const SceneObject *marker) const
{
	// Compares objects, not fields, so one object may serve as several markers.
	for (SceneObject *other :
		 {owningIndicator.Get(), allyIndicator.Get(), enemyIndicator.Get(), neutralIndicator.Get()})
		SetActive(other, other == marker);
}
}
