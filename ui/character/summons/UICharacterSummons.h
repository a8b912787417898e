#pragma once

#include "ui/character/summons/UICharacterSummon.h"
#include "ui/framework/lists/UISelectionList.h"

namespace Talvaro
{

// The summons window: a character's pets, then one entry for the monsters of each summoning skill.
class UICharacterSummons : public UIBase
{
public:
	static void Describe(ClassInfo<UICharacterSummons> &c);

	Ref<UICharacterSummon> uiCharacterSummonPrefab, uiSummonDialog;
	Ref<SceneObject> uiCharacterSummonContainer;
	Ref<SceneObject> listEmptyObject; // active while nothing is summoned

	const CharacterRef &Character() const { return character; }
	UISelectionList<UICharacterSummon> &Entries() { return summons; }
	void UpdateData(CharacterRef value);

private:
	CharacterRef character;
	UISelectionList<UICharacterSummon> summons{*this, uiCharacterSummonPrefab, uiCharacterSummonContainer,
											   uiSummonDialog};
};

}
