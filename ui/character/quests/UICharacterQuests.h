#pragma once

#include "ui/character/quests/UICharacterQuest.h"

namespace Talvaro
{

// The quests that a player has taken: the quest window, and with `hideCompleteQuest` the HUD's tracker.
class UICharacterQuests : public UIBase
{
public:
	static void Describe(ClassInfo<UICharacterQuests> &c);

	Ref<UICharacterQuest> uiQuestDialog; // the detail view
	Ref<UICharacterQuest> uiCharacterQuestPrefab;
	Ref<SceneObject> uiCharacterQuestContainer;

	bool HideCompleteQuest() const { return hideCompleteQuest; }
	void SetHideCompleteQuest(bool value);

	// A hidden list only stores the character, and is filled when it is shown.
	void UpdateData(CharacterRef value);
	void UpdateData(BasePlayerCharacterEntity &player);

protected:
	void OnShowing() override; // selects the first quest

private:
	void UpdateList();

	bool hideCompleteQuest = false;
	CharacterRef character;
	UISelectionList<UICharacterQuest> quests{*this, uiCharacterQuestPrefab, uiCharacterQuestContainer, uiQuestDialog};
};

}
