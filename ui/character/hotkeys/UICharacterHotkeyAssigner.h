#pragma once

#include "ui/character/items/UICharacterItem.h"
#include "ui/character/skills/UICharacterSkill.h"
#include "ui/framework/lists/UISelectionList.h"

namespace Talvaro
{

class UICharacterHotkey;

// Offers the local player's skills and bag items that a hotkey slot accepts. Choosing one assigns it and closes the
// window.
class UICharacterHotkeyAssigner : public UIBase
{
public:
	static void Describe(ClassInfo<UICharacterHotkeyAssigner> &c);

	Ref<UICharacterSkill> uiCharacterSkillPrefab;
	Ref<UICharacterItem> uiCharacterItemPrefab;
	Ref<SceneObject> uiCharacterSkillContainer, uiCharacterItemContainer; // their own children are kept

	void Setup(UICharacterHotkey *slot);
	UICharacterHotkey *Slot() const;
	void Show() override; // stays hidden without a local player
	void OnClickUnAssign();

protected:
	void OnShowing() override;

private:
	void OnSelectCharacterSkill(UICharacterSkill &ui);
	void OnSelectCharacterItem(UICharacterItem &ui);

	Ref<UICharacterHotkey> uiCharacterHotkey;
	UISelectionList<UICharacterSkill> skills{*this, uiCharacterSkillPrefab, uiCharacterSkillContainer};
	UISelectionList<UICharacterItem> items{*this, uiCharacterItemPrefab, uiCharacterItemContainer};
};

}
