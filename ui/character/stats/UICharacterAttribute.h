#pragma once

#include "character/records/Shared.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/lists/UIGameDataEntry.h"

namespace Talvaro
{

class Attribute;
class CharacterAttribute;

struct UICharacterAttributeData
{
	Shared<CharacterAttribute> characterAttribute; // the points that the character has put into it
	float targetAmount = 0.0f;                     // the total to show
};

// One attribute of a character, which the local player can raise. Without a title label it shows a hundredth of the
// amount, as for the age. A Tooltip on its object gets title and description.
class UICharacterAttribute : public UIDataForCharacter<UICharacterAttributeData>, public GameDataView
{
public:
	static void Describe(ClassInfo<UICharacterAttribute> &c);

	UILocaleKeySetting formatKeyAmount = UIFormatKeys::UI_FORMAT_SIMPLE;
	TextRef uiTextAmount;
	Event<> onAbleToIncrease, onUnableToIncrease; // one of them is raised at every redraw

	const Shared<CharacterAttribute> &GetCharacterAttribute() const { return Data().characterAttribute; }
	float Amount() const { return Data().targetAmount; }
	Attribute *GetAttribute() const; // null without a record and for an unknown attribute

	void OnClickAdd();

protected:
	void UpdateData() override;
	void UpdateUI() override;
};

}
