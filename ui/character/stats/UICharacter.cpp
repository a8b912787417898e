#include "ui/character/stats/UICharacter.h"

#include "character/records/CharacterLookups.h"
#include "character/stats/CharacterDataCache.h"
#include "core/game/GameInstance.h"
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
	const auto *entity = dynamic_cast<const BaseGameEntity *>(Data().Entity());
	uiTextName.Format(formatKeyName, character ? EscapeTags(entity ? entity->Title() : character->CharacterName())
											   : LanguageManager::GetUnknowTitle());
	uiTextLevel.Format(formatKeyLevel, character ? character->Level() : 1);
	if (uiCharacterClass)
		uiCharacterClass->SetData(character ? GetDatabase(*character) : nullptr);
	if (!uiGageExp.IsSet())
		return;
	// At the highest level the gauge is full, with the amount of the last level-up.
	const int next = character ? GetNextLevelExp(*character) : 0;
	const std::vector<int> &table = GameInstance::Singleton()->ExpTree();
	const int last = character && character->Level() >= 3 && character->Level() - 2 < std::ssize(table)
						 ? table[static_cast<std::size_t>(character->Level() - 2)]
						 : 0;
	uiGageExp.Update(next >= 1 ? character->Exp() : last, next >= 1 ? next : last);
}

void UICharacter::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	if (!uiGageHp.IsSet() && !uiGageMp.IsSet() && !uiGagePirodo.IsSet() && !uiGageFood.IsSet() && !uiGageWater.IsSet())
		return;
	ICharacterData *character = Data().Get();
	if (!character)
	{
		for (UIGageValue *gauge : {&uiGageHp, &uiGageMp, &uiGagePirodo, &uiGageFood, &uiGageWater})
			gauge->Update(0, 0);
		return;
	}
	const CharacterDataCache &stats = CharacterDataCacheManager::GetCaches(*character);
	uiGageHp.Update(character->CurrentHp(), stats.MaxHp);
	uiGageMp.Update(character->CurrentMp(), stats.MaxMp);
	uiGagePirodo.Update(character->CurrentPirodo(), stats.MaxPirodo);
	uiGageFood.Update(character->CurrentFood(), stats.MaxFood);
	uiGageWater.Update(character->CurrentWater(), stats.MaxWater);
}
}
