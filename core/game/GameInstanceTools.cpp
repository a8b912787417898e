/*
 * On load, replaces the experience table of the GameInstance on the same object with one computed
 * from a curve.
 */
#include "core/game/GameInstanceTools.h"

#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void GameInstanceTools::Describe(ClassInfo<GameInstanceTools> &c)
{
	c.Base<Component>();
	c.Fields<&GameInstanceTools::maxLevel, &GameInstanceTools::expCalculator, &GameInstanceTools::calculateExp>();
}

GameInstance *GameInstanceTools::CacheGameInstance() const
{
	return Get<GameInstance>();
}

void GameInstanceTools::OnLoaded(const Json &json, Loader &loader)
{
	// With the flag off, the values already in `expTree` stay untouched and a missing GameInstance
	// goes unreported.
	if (!calculateExp)
		return;
	if (GameInstance *game = CacheGameInstance())
		game->SetExpTree(expCalculator.MakeExpTree(maxLevel));
	else
		loader.ReportProblem(json, "no GameInstance on this object: no experience table is generated");
}

}
