/*
 * Declares the list of a character's buffs, which keeps the character so that it can hand it to
 * each entry.
 */
#pragma once

#include "ui/character/buffs/UICharacterBuff.h"
#include "ui/framework/lists/UISelectionList.h"

namespace Talvaro
{

// The running buffs of a character, with details of the selected one.
class UICharacterBuffs : public UIBase
{
public:
	static void Describe(ClassInfo<UICharacterBuffs> &c);

	Ref<UICharacterBuff> uiCharacterBuffPrefab, uiBuffDialog;
	Ref<SceneObject> uiCharacterBuffContainer;

	const CharacterRef &Character() const { return character; }
	UISelectionList<UICharacterBuff> &Entries() { return buffs; }
	void UpdateData(CharacterRef value);

private:
	CharacterRef character;
	// Stands after the prefab, container and dialog because members are initialised in order of
	// declaration and this one is built from them.
	UISelectionList<UICharacterBuff> buffs{*this, uiCharacterBuffPrefab, uiCharacterBuffContainer, uiBuffDialog};
};

}
