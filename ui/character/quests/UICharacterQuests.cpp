/*
 * Turns the quests of a stored character into list rows. Setting the character or flipping the
 * filter leads to UpdateList, which fills the rows. OnShowing then settles the detail view: hidden
 * for an empty list, otherwise on the row already selected or the first one.
 */
#include "ui/character/quests/UICharacterQuests.h"

#include "ui/framework/lists/SubView.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UICharacterQuests::Describe(ClassInfo<UICharacterQuests> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICharacterQuests::uiQuestDialog, &UICharacterQuests::uiCharacterQuestPrefab,
			 &UICharacterQuests::uiCharacterQuestContainer, &UICharacterQuests::hideCompleteQuest>();
	c.Methods<&UICharacterQuests::SetHideCompleteQuest>();
}

void UICharacterQuests::SetHideCompleteQuest(bool value)
{
	// The old value is compared with the new one, so setting the same value again doesn't rebuild
	// the list.
	if (std::exchange(hideCompleteQuest, value) != value)
		UpdateData(character);
}

void UICharacterQuests::UpdateData(CharacterRef value)
{
	character = std::move(value);
	if (IsVisible())
		UpdateList();
}

void UICharacterQuests::UpdateData(BasePlayerCharacterEntity &player)
{
	UpdateData(CharacterRef(&player));
}

void UICharacterQuests::OnShowing()
{
	UpdateList();
	if (quests.IsEmpty())
		HideSubView(uiQuestDialog);
	else if (!quests.Selected())
		quests.GetManager().Select(0);
}

void UICharacterQuests::UpdateList()
{
	// Any character that isn't a player, or none at all, empties the list.
	auto *player = dynamic_cast<IPlayerCharacterData *>(character.Get());
	if (!player)
		return quests.Clear();
	quests.Fill(player->Quests(), {.key = [](const Shared<CharacterQuest> &quest) { return quest->dataId; },
								   .filter = [&](const Shared<CharacterQuest> &quest)
								   { return quest->GetQuest() && !(hideCompleteQuest && quest->isComplete); },
								   .bind = [&](UICharacterQuest &entry, const Shared<CharacterQuest> &quest, int index)
								   { entry.Setup(quest, character, index); }});
}

}
