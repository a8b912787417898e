#pragma once

#include "ui/character/items/UICharacterItem.h"

namespace Talvaro
{

// Base of the panels that show a character's items. While the panel is out of sight, also as part of a hidden window,
// it only remembers the character, and nothing is selected.
class UIItemPanel : public UIBase
{
public:
	static void Describe(ClassInfo<UIItemPanel> &c);

	Ref<UICharacterItem> uiItemDialog; // shows the selected item; one of its own for each panel

	const CharacterRef &Character() const { return character; }
	void UpdateData(CharacterRef value);
	void UpdateData(BasePlayerCharacterEntity &player);

	void Show() override;

protected:
	virtual void Refill() = 0;
	virtual void Deselect() = 0;

	void OnEnable() override;
	void OnDisable() override;

private:
	void RefillIfShown();

	CharacterRef character;
	bool isDirty = true;
};

}
