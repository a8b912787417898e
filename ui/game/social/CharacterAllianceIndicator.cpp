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
	{
		for (SceneObject *marker :
			 {owningIndicator.Get(), allyIndicator.Get(), enemyIndicator.Get(), neutralIndicator.Get()})
			SetActive(marker, false);
		return;
	}
	const double now = App().clock.UnscaledTime();
	if (now - lastUpdateTime < updateRepeatRate)
		return;
	lastUpdateTime = now;

	const auto mark = [](SceneObject *marker, bool holds)
	{
		SetActive(marker, holds);
		return holds;
	};
	if (!mark(owningIndicator, character == player) && !mark(allyIndicator, character->IsAlly(*player)) &&
		!mark(enemyIndicator, character->IsEnemy(*player)))
		mark(neutralIndicator, character->IsNeutral(*player));
}

}
