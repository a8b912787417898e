/*
 * Looks up the current quest offer anew on each UpdateUI and shows its quest, NPC and map, so
 * nothing is stored between updates.
 */
#include "ui/character/quests/UIQuestHint.h"

#include "core/actors/Quest.h"
#include "core/maps/BaseMapInfo.h"
#include "core/maps/NpcDatabase.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/npcs/QuestGivers.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UIQuestHint::Describe(ClassInfo<UIQuestHint> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIQuestHint::formatKeyHint, &UIQuestHint::uiTextTitle, &UIQuestHint::uiTextHint,
			 &UIQuestHint::hintRoot>();
}

void UIQuestHint::UpdateUI()
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	const std::optional<QuestOffer> offer = player ? FindQuestOffer(*player) : std::nullopt;
	// Switched before the early return, so that the hint also disappears without a local player.
	// The texts keep their last values.
	SetActive(hintRoot, offer.has_value());
	if (!offer)
		return;
	uiTextTitle.SetText(offer->quest->Title());
	// An offer may come without a map, and the unknown title then takes its place.
	uiTextHint.Format(formatKeyHint, LanguageManager::GetText(offer->npc->title, offer->npc->title),
					  offer->map ? offer->map->Title() : LanguageManager::GetUnknowTitle());
}

}
