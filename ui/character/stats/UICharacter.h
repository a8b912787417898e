#pragma once

#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/UIGageValue.h"

namespace Talvaro
{

class UICharacterClass;

// The summary of a character, a record or an entity: name, level, class and gauges.
class UICharacter : public UISelectionEntry<CharacterRef>
{
public:
	static void Describe(ClassInfo<UICharacter> &c);

	UILocaleKeySetting formatKeyName = UIFormatKeys::UI_FORMAT_SIMPLE, formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	TextRef uiTextName, uiTextLevel;
	UIGageValue uiGageExp, uiGageHp, uiGageMp, uiGagePirodo, uiGageFood, uiGageWater;
	Ref<UICharacterClass> uiCharacterClass;

protected:
	void UpdateData() override {}
	void UpdateUI() override;
	void OnUpdate() override; // the gauges, except experience
};

class UICharacterSelectionManager : public UISelectionManagerOf<UICharacter>
{
};

}
