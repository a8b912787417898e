#pragma once

#include "ui/game/social/UISocialGroup.h"

namespace Talvaro
{

class InputFieldWrapper;
class SocialGroupData;

// Searches characters by name and adds one as a friend. It shows the last result that arrived while it was active.
class UIFindCharacters : public UISocialGroup
{
public:
	static void Describe(ClassInfo<UIFindCharacters> &c);

	Ref<InputFieldWrapper> inputCharacterName;

	void UpdateFoundCharactersUIs(const SocialGroupData &found);
	void OnClickFindCharacters();
	void OnClickAddFriend();

protected:
	void UpdateLists() override;
	void OnEnable() override;
	void OnDisable() override;
};

}
