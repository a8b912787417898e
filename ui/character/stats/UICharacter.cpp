#include "ui/character/stats/UICharacter.h"

#include "character/records/CharacterLookups.h"
#include "entity/base/BaseGameEntity.h"
#include "ui/character/stats/UICharacterClass.h"

namespace Talvaro
{

void UICharacter::Describe(ClassInfo<UICharacter> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Field("formatKeyName", &UICharacter::formatKeyName);
	c.Field("formatKeyLevel", &UICharacter::formatKeyLevel);
	c.Field("uiTextName", &UICharacter::uiTextName);
	c.Field("uiTextLevel", &UICharacter::uiTextLevel);
	c.Field("uiCharacterClass", &UICharacter::uiCharacterClass);
}

void UICharacter::UpdateUI()
{
	ICharacterData *character = Data().Get();
	// A monster's title is translated; its name is not.
	const auto *entity = dynamic_cast<const BaseGameEntity *>(character);
	uiTextName.Format(formatKeyName, character ? EscapeTags(entity ? entity->Title() : character->CharacterName())
											   : LanguageManager::GetUnknowTitle());
	uiTextLevel.Format(formatKeyLevel, character ? character->Level() : 1);
	if (uiCharacterClass)
		uiCharacterClass->SetData(character ? GetDatabase(*character) : nullptr);
}

}
