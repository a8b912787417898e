#include "ui/character/stats/UICharacterAttribute.h"

#include <cmath>

#include "character/records/CharacterAttribute.h"
#include "core/rules/Attribute.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerProgression.h"

namespace Talvaro
{

void UICharacterAttribute::Describe(ClassInfo<UICharacterAttribute> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UICharacterAttribute::formatKeyTitle, &UICharacterAttribute::formatKeyDescription,
			 &UICharacterAttribute::formatKeyAmount, &UICharacterAttribute::uiTextTitle,
			 &UICharacterAttribute::uiTextDescription, &UICharacterAttribute::uiTextAmount,
			 &UICharacterAttribute::imageIcon, &UICharacterAttribute::onAbleToIncrease,
			 &UICharacterAttribute::onUnableToIncrease>();
	c.Methods<&UICharacterAttribute::OnClickAdd>();
}

Attribute *UICharacterAttribute::GetAttribute() const
{
	return GetCharacterAttribute() ? GetCharacterAttribute()->GetAttribute() : nullptr;
}

void UICharacterAttribute::OnClickAdd()
{
	if (BasePlayerCharacterEntity *player = OwningCharacter(); player && GetAttribute())
		player->Progression().RequestAddAttribute(GetAttribute()->DataId());
}

void UICharacterAttribute::UpdateData()
{
	const Attribute *attribute = GetAttribute();
	ShowGameData(attribute);
	if (auto *tooltip = Get<Tooltip>())
		tooltip->text = attribute ? attribute->Title() + '\n' + attribute->Description() : std::string();
	if (uiTextTitle)
		uiTextAmount.Format(formatKeyAmount, FormatNumber(std::floor(Amount()), 0)); // as in requirements
	else
		uiTextAmount.SetText(FormatNumber(static_cast<double>(Amount()) * 0.01, 1));
}

void UICharacterAttribute::UpdateUI()
{
	const Attribute *attribute = GetAttribute();
	GameMessage refusal = GameMessage::None;
	const bool canIncrease = attribute && IsOwningCharacter() &&
							 attribute->CanIncreaseAmount(OwningCharacter(), GetCharacterAttribute()->amount, refusal);
	canIncrease ? onAbleToIncrease() : onUnableToIncrease();
}

}
