#pragma once

#include "ui/framework/nameplates/UIDamageableEntity.h"

namespace Talvaro
{

class BaseCharacterEntity;
class UICharacter;

// The nameplate of a player or monster: also level, mana and the skill being cast. A character that a buff hides has a
// plate only for its owner.
class UICharacterEntity : public UIDamageableEntity
{
public:
	static void Describe(ClassInfo<UICharacterEntity> &c);

	UILocaleKeySetting formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	UILocaleKeySetting formatKeySkillCastDuration = UIFormatKeys::UI_FORMAT_SIMPLE;
	TextRef uiTextLevel;
	UIGageValue uiGageMp;
	Ref<SceneObject> uiSkillCastContainer; // active while a skill is being cast
	TextRef uiTextSkillCast;               // the remaining seconds
	Ref<Image> imageSkillCastGage;
	Ref<UICharacter> uiCharacter;
	// For a monster, which may be the local player's own or penned: one mark is active, and the title takes its colour.
	Ref<SceneObject> enemyMark, friendMark;
	Ref<Text> tintedTitle;

protected:
	bool ValidateToUpdateUI() override;
	void UpdateValues() override;
	void UpdateData() override;
	void UpdateUI() override;

private:
	Ref<BaseCharacterEntity> character;
	std::optional<int> shownLevel;
};

}
