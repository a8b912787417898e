#pragma once

#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class UICharacterClass;

// The summary of a character, a record or an entity: name, level and class.
class UICharacter : public UISelectionEntry<CharacterRef>
{
public:
	static void Describe(ClassInfo<UICharacter> &c);

	UILocaleKeySetting formatKeyName = UIFormatKeys::UI_FORMAT_SIMPLE, formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	TextRef uiTextName, uiTextLevel;
	Ref<UICharacterClass> uiCharacterClass;

protected:
	void UpdateData() override {}
	void UpdateUI() override;
};

class UICharacterSelectionManager : public UISelectionManagerOf<UICharacter>
{
};

}
