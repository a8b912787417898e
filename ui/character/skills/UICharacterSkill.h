#pragma once

#include <vector>

#include "character/records/Shared.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/lists/UIGameDataEntry.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/UICountdown.h"

namespace Talvaro
{

class BaseSkill;
class CharacterSkill;
class UIBuff;
class UICraftItem;
class UIDamageElementAmount;
class UIDamageElementAmounts;
class UIDamageElementInflictions;
class UISkillRequirement;

struct UICharacterSkillData
{
	Shared<CharacterSkill> characterSkill;
	std::int16_t targetLevel = 0; // the level whose figures are shown

	BaseSkill *GetSkill() const; // null without a record and for an unknown skill
};

// One skill of a character: a row of the skill list, its detail view, or the content of a hotkey slot.
class UICharacterSkill : public UIDataForCharacter<UICharacterSkillData>, public GameDataView
{
public:
	static void Describe(ClassInfo<UICharacterSkill> &c);

	// From this level on, the windows offer a skill for use and for hotkeys, and a hotkey aims it.
	static constexpr std::int16_t MinUsableLevel = 2;

	UILocaleKeySetting formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	UILocaleKeySetting formatKeyAvailableWeapons = UIFormatKeys::UI_FORMAT_AVAILABLE_WEAPONS;
	UILocaleKeySetting formatKeyAvailableBuildings = UIFormatKeys::UI_FORMAT_AVAILABLE_BUILDINGS;
	UILocaleKeySetting formatKeyConsumeMp = UIFormatKeys::UI_FORMAT_CONSUME_MP;
	UILocaleKeySetting formatKeyCoolDownDuration = UIFormatKeys::UI_FORMAT_SKILL_COOLDOWN_DURATION;
	UILocaleKeySetting formatKeyCoolDownRemainsDuration = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeySummon = UIFormatKeys::UI_FORMAT_SKILL_SUMMON;
	UILocaleKeySetting formatKeyMount = UIFormatKeys::UI_FORMAT_SKILL_MOUNT;
	UILocaleKeySetting formatKeySkillType = UIFormatKeys::UI_FORMAT_SKILL_TYPE;
	TextRef uiTextLevel, uiTextSkillType, uiTextAvailableWeapons, uiTextAvailableBuildings, uiTextConsumeMp,
		uiTextCoolDownDuration, uiTextCoolDownRemainsDuration, uiTextSummon, uiTextMount;
	Ref<Image> imageCoolDownGage;
	// Parents for what only some skills have: active if it needs a weapon; needs a building; is not passive.
	Ref<SceneObject> availableWeaponsRoot, availableBuildingsRoot;
	std::vector<Ref<SceneObject>> usableSkillRoots;

	Ref<UISkillRequirement> uiRequirement;
	Ref<UICraftItem> uiCraftItem;
	Ref<UIDamageElementAmount> uiDamageAmount;
	Ref<UIDamageElementInflictions> uiDamageInflictions;
	Ref<UIDamageElementAmounts> uiAdditionalDamageAmounts;
	Ref<UIBuff> uiSkillBuff, uiSkillDebuff;
	std::vector<Ref<UICharacterSkill>> clones; // get the same data
	Ref<UICharacterSkill> uiNextLevelSkill;    // hidden at the highest level

	Event<> onSetLevelZeroData, onSetNonLevelZeroData;
	// One of each pair is raised at every redraw.
	Event<> onAbleToLevelUp, onUnableToLevelUp;
	Event<> onAbleToSkillUse, onUnableTooSkillUse;

	const Shared<CharacterSkill> &GetCharacterSkill() const { return Data().characterSkill; }
	BaseSkill *Skill() const { return skill; }
	std::int16_t Level() const { return Data().targetLevel; }
	// What the character has to learn for that level, without what its class and equipment give.
	std::int16_t LearnedLevel() const;
	float CoolDownRemainsDuration() const { return countdown.Remaining(); }

	// Sets the entry up with a new record of the skill at that level.
	void ShowSkill(const BaseSkill &value, std::int16_t level, const CharacterRef &owner);

	void OnClickAdd();
	void OnClickSkillUse();

protected:
	void UpdateData() override;
	void UpdateUI() override;
	void OnEnable() override;
	void OnUpdate() override;

private:
	void UpdateLabels();
	void UpdateSubViews();
	void UpdateCoolDown(float deltaTime);

	BaseSkill *skill = nullptr;
	UICountdown countdown;
	float coolDownDuration = 0.0f;
};

class UICharacterSkillSelectionManager : public UISelectionManagerOf<UICharacterSkill>
{
};

}
