#include "ui/character/items/UIBagTotals.h"

#include "character/stats/CharacterDataCache.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UIBagTotals::Describe(ClassInfo<UIBagTotals> &c)
{
	c.Base<Component>();
	c.Fields<&UIBagTotals::uiGageWeight, &UIBagTotals::uiTextGold>();
}

void UIBagTotals::OnUpdate()
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (!player)
		return;
	const CharacterDataCache &cache = CharacterDataCacheManager::GetCaches(*player);
	uiGageWeight.Update(cache.TotalItemWeight, cache.LimitItemWeight);
	if (std::exchange(shownGold, player->Gold()) != player->Gold())
		uiTextGold.SetText(FormatNumber(player->Gold()));
}

}
