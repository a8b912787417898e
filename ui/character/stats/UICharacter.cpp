#include "ui/character/stats/UICharacter.h"

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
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
	c.Field("uiGageExp", &UICharacter::uiGageExp);
	c.Field("uiGageHp", &UICharacter::uiGageHp);
	c.Field("uiGageMp", &UICharacter::uiGageMp);
	c.Field("uiGagePirodo", &UICharacter::uiGagePirodo);
	c.Field("uiGageFood", &UICharacter::uiGageFood);
	c.Field("uiGageWater", &UICharacter::uiGageWater);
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
	if (!character)
		return;
	const CharacterDataCache &stats = CharacterDataCacheManager::GetCaches(*character);
	uiGageExp.Update(character->Exp(), GetNextLevelExp(*character));
	uiGageHp.Update(character->CurrentHp(), stats.MaxHp);
	uiGageMp.Update(character->CurrentMp(), stats.MaxMp);
	uiGagePirodo.Update(character->CurrentPirodo(), stats.MaxPirodo);
	uiGageFood.Update(character->CurrentFood(), stats.MaxFood);
	uiGageWater.Update(character->CurrentWater(), stats.MaxWater);
}

}
