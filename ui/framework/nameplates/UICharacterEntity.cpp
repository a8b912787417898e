/*
 * Adds level, mana, casting progress and enemy or friend marks to the damageable plate. UpdateData
 * casts the entity to a character once, and the other methods use that reference. Values are
 * rewritten every frame while the canvas is enabled, whereas the marks and the nested character
 * view are refreshed only in UpdateUI.
 */
#include "ui/framework/nameplates/UICharacterEntity.h"

#include "character/stats/CharacterDataCache.h"
#include "engine/ui/text/Text.h"
#include "entity/character/BaseCharacterEntity.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "ui/character/stats/UICharacter.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UICharacterEntity::Describe(ClassInfo<UICharacterEntity> &c)
{
	c.Base<UIDamageableEntity>();
	c.Fields<&UICharacterEntity::formatKeyLevel, &UICharacterEntity::formatKeySkillCastDuration,
			 &UICharacterEntity::uiTextLevel, &UICharacterEntity::uiGageMp, &UICharacterEntity::uiSkillCastContainer,
			 &UICharacterEntity::uiTextSkillCast, &UICharacterEntity::imageSkillCastGage,
			 &UICharacterEntity::uiCharacter, &UICharacterEntity::tintedTitle, &UICharacterEntity::enemyMark,
			 &UICharacterEntity::friendMark>();
}

bool UICharacterEntity::ValidateToUpdateUI()
{
	// The null test must come before the dereferences. The owner's client passes without a look at
	// the cached hide flag.
	return UIDamageableEntity::ValidateToUpdateUI() && character &&
		   (character->IsOwnerClient() || !CharacterDataCacheManager::GetCaches(*character).IsHide);
}

void UICharacterEntity::UpdateValues()
{
	UIDamageableEntity::UpdateValues();
	// The exchange stores the new level and returns the old one: going from 5 to 6 formats once,
	// and the next frame compares 6 with 6. After a reset the first level is always written.
	if (const int level = character ? character->Level() : 1; std::exchange(shownLevel, level) != level)
		uiTextLevel.Format(formatKeyLevel, level);
	if (uiGageMp.IsSet())
		uiGageMp.Update(character ? character->CurrentMp() : 0,
						character ? CharacterDataCacheManager::GetCaches(*character).MaxMp : 0);

	const float countDown = character ? character->SkillComponent().CastingSkillCountDown() : 0.0f;
	const float duration = character ? character->SkillComponent().CastingSkillDuration() : 0.0f;
	SetActive(uiSkillCastContainer, countDown > 0.0f && duration > 0.0f);
	if (uiTextSkillCast)
		uiTextSkillCast.Format(formatKeySkillCastDuration, FormatNumber(countDown, 2));
	if (imageSkillCastGage)
		imageSkillCastGage->SetFill(duration > 0.0f ? 1.0f - countDown / duration : 0.0f);
}

void UICharacterEntity::UpdateData()
{
	UIDamageableEntity::UpdateData();
	character = dynamic_cast<BaseCharacterEntity *>(Data().Get());
	shownLevel.reset();
	if (character)
		uiTextLevel.SetActive(IsLevelShown(*character));
}

void UICharacterEntity::UpdateUI()
{
	UIDamageableEntity::UpdateUI();
	// Past this point the character and the local player are known to exist, which the
	// dereferences below rely on.
	if (!ValidateToUpdateUI())
		return;
	if (uiCharacter)
		uiCharacter->SetData(character.Get());
	// Reads the canvas state that the base call has just set. Without an enemyMark, neither the
	// friend mark nor the title colour is touched.
	if (enemyMark && CacheCanvas().IsEnabled())
	{
		const bool isEnemy = LocalPlayerCharacter()->IsEnemy(*character);
		SetActive(enemyMark, isEnemy);
		SetActive(friendMark, !isEnemy);
		if (tintedTitle)
			tintedTitle->SetColorRole(isEnemy ? ColorRole::Bad : ColorRole::Guild);
	}
}

}
