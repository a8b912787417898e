/*
 * Shows one skill at a given level for a character, and sends the owning player's requests to
 * learn or use it. UpdateData first stores the skill and its cooldown duration, which the later
 * steps read, then redraws the labels and sub-views and passes the data on to the clones and the
 * next-level preview. UpdateUI raises the events for being able to level up or use the skill.
 * OnUpdate moves the cooldown display on, through a countdown that restarts with another skill or
 * when the view is enabled.
 */
#include "ui/character/skills/UICharacterSkill.h"

#include "character/records/CharacterLookups.h"
#include "character/records/CharacterSkill.h"
#include "character/records/CharacterSkillUsage.h"
#include "character/stats/CharacterDataCache.h"
#include "core/contracts/EntityTemplates.h"
#include "core/skills/BaseSkill.h"
#include "entity/combat/CharacterSkillComponent.h"
#include "ui/character/buffs/UIBuff.h"
#include "ui/character/crafting/UICraftItem.h"
#include "ui/character/skills/UISkillRequirement.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/framework/lists/TemplateTitle.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerProgression.h"

namespace Talvaro
{

BaseSkill *UICharacterSkillData::GetSkill() const
{
	return characterSkill ? characterSkill->GetSkill() : nullptr;
}

void UICharacterSkill::Describe(ClassInfo<UICharacterSkill> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UICharacterSkill::formatKeyTitle, &UICharacterSkill::formatKeyDescription,
			 &UICharacterSkill::formatKeyLevel, &UICharacterSkill::formatKeyAvailableWeapons,
			 &UICharacterSkill::formatKeyAvailableBuildings, &UICharacterSkill::formatKeyConsumeMp,
			 &UICharacterSkill::formatKeyCoolDownDuration, &UICharacterSkill::formatKeyCoolDownRemainsDuration,
			 &UICharacterSkill::formatKeySummon, &UICharacterSkill::formatKeyMount,
			 &UICharacterSkill::formatKeySkillType, &UICharacterSkill::uiTextTitle,
			 &UICharacterSkill::uiTextDescription, &UICharacterSkill::uiTextLevel, &UICharacterSkill::uiTextSkillType,
			 &UICharacterSkill::uiTextAvailableWeapons, &UICharacterSkill::uiTextAvailableBuildings,
			 &UICharacterSkill::uiTextConsumeMp, &UICharacterSkill::uiTextCoolDownDuration,
			 &UICharacterSkill::uiTextCoolDownRemainsDuration, &UICharacterSkill::uiTextSummon,
			 &UICharacterSkill::uiTextMount, &UICharacterSkill::imageIcon, &UICharacterSkill::imageCoolDownGage,
			 &UICharacterSkill::availableWeaponsRoot, &UICharacterSkill::availableBuildingsRoot,
			 &UICharacterSkill::usableSkillRoots, &UICharacterSkill::uiRequirement, &UICharacterSkill::uiCraftItem,
			 &UICharacterSkill::uiDamageAmount, &UICharacterSkill::uiDamageInflictions,
			 &UICharacterSkill::uiAdditionalDamageAmounts, &UICharacterSkill::uiSkillBuff,
			 &UICharacterSkill::uiSkillDebuff, &UICharacterSkill::clones, &UICharacterSkill::uiNextLevelSkill,
			 &UICharacterSkill::onSetLevelZeroData, &UICharacterSkill::onSetNonLevelZeroData,
			 &UICharacterSkill::onAbleToLevelUp, &UICharacterSkill::onUnableToLevelUp,
			 &UICharacterSkill::onAbleToSkillUse, &UICharacterSkill::onUnableTooSkillUse>();
	c.Methods<&UICharacterSkill::OnClickAdd, &UICharacterSkill::OnClickSkillUse>();
}

// Takes the levels that the character was given, rather than learned, off the level shown. With a
// cached total of 5 and 3 learned, 2 are given: a view of level 5 yields 3, and a preview of level
// 6 yields 4.
std::int16_t UICharacterSkill::LearnedLevel() const
{
	ICharacterData *user = skill ? Character().Get() : nullptr;
	const int given = user ? CharacterDataCacheManager::GetCaches(*user).Skills.Get(skill) -
								 GetLearnedSkillLevel(*user, skill->DataId())
						   : 0;
	// A negative difference counts as nothing given, and the result doesn't drop below 0 when more
	// levels are given than shown.
	return static_cast<std::int16_t>(std::max(Level() - std::max(given, 0), 0));
}

void UICharacterSkill::ShowSkill(const BaseSkill &value, std::int16_t level, const CharacterRef &owner)
{
	// Works from the skill alone, so the owner needn't have it. Without an owner the index is -1.
	Setup({CharacterSkill::Create(value, level), level}, owner, owner ? IndexOfSkill(*owner, value.DataId()) : -1);
}

void UICharacterSkill::OnClickAdd()
{
	// Without an owning player character or a skill, the press does nothing.
	if (BasePlayerCharacterEntity *player = OwningCharacter(); player && skill)
		player->Progression().RequestAddSkill(skill->DataId());
}

void UICharacterSkill::OnClickSkillUse()
{
	if (BasePlayerCharacterEntity *player = OwningCharacter(); player && skill)
		player->SkillComponent().RequestUseSkill(skill->DataId(), false);
}

void UICharacterSkill::UpdateData()
{
	// The old skill is compared with the new one, so a mere change of level leaves the countdown
	// running.
	if (std::exchange(skill, Data().GetSkill()) != Data().GetSkill())
		countdown.Restart();
	// Must come before UpdateLabels, which prints it, and UpdateCoolDown, which divides the gauge
	// by it.
	coolDownDuration = skill ? skill->GetCoolDownDuration(Level()) : 0.0f;

	Level() < 1 ? onSetLevelZeroData() : onSetNonLevelZeroData();
	UpdateLabels();
	UpdateSubViews();
	// A time step of zero shows the cooldown of the new data at once, without moving it on.
	UpdateCoolDown(0.0f);

	// A view listed among its own clones is skipped, as it would otherwise set its own data from
	// within its own update.
	for (UICharacterSkill *clone : clones)
		if (clone && clone != this)
			clone->SetData(Data());
	// Whether there is a next level depends on the learned level, not the shown one. At level 5
	// with 2 levels given, 3 is tested, while the preview shows 6.
	if (!uiNextLevelSkill || !skill || !Character() || !skill->HasNextLevel(*Character(), LearnedLevel()))
		return HideSubView(uiNextLevelSkill);
	uiNextLevelSkill->Setup({GetCharacterSkill(), static_cast<std::int16_t>(Level() + 1)}, Character(), IndexOfData());
	ShowSubView(uiNextLevelSkill);
}

void UICharacterSkill::UpdateLabels()
{
	const std::int16_t level = Level();
	ShowGameData(skill);
	// Emptied without a skill, so that the text of the previous one doesn't stay.
	if (auto *tooltip = Get<Tooltip>())
		tooltip->text = skill ? skill->Title() + '\n' + skill->Description() : std::string();
	uiTextLevel.Format(formatKeyLevel, level);
	// The widget is tested first, to save looking up a title that nothing would show.
	if (uiTextSkillType)
		uiTextSkillType.Format(formatKeySkillType, skill ? skill->TypeTitle() : LanguageManager::GetUnknowTitle());

	uiTextAvailableWeapons.SetActive(skill != nullptr);
	uiTextAvailableBuildings.SetActive(skill != nullptr);
	if (skill && uiTextAvailableWeapons)
		uiTextAvailableWeapons.Format(formatKeyAvailableWeapons, skill->AvailableWeaponsText());
	if (skill && uiTextAvailableBuildings)
		uiTextAvailableBuildings.Format(formatKeyAvailableBuildings, skill->AvailableBuildingsText());
	SetActive(availableWeaponsRoot, skill && !skill->availableWeapons.empty());
	SetActive(availableBuildingsRoot, skill && !skill->availableBuildings.empty());
	SetActive(usableSkillRoots, skill && !skill->IsPassive());

	// Below level 1 there is no cost to look up, so the unknown text stands in.
	if (skill && level >= 1)
		uiTextConsumeMp.Format(formatKeyConsumeMp, skill->GetConsumeMp(level));
	else if (uiTextConsumeMp)
		uiTextConsumeMp.Format(formatKeyConsumeMp, LanguageManager::GetUnknowDescription());
	if (uiTextCoolDownDuration)
		uiTextCoolDownDuration.Format(formatKeyCoolDownDuration, FormatNumber(coolDownDuration, 0));

	const bool isActive = skill && skill->IsActive();
	// Stays null unless there is a widget, an active skill and a monster to summon, so that one
	// pointer decides both the visibility and the formatting.
	const SkillSummon *summon =
		uiTextSummon && isActive && skill->GetSummon().monsterEntity ? &skill->GetSummon() : nullptr;
	uiTextSummon.SetActive(summon != nullptr);
	if (summon)
		uiTextSummon.Format(
			formatKeySummon, TemplateTitle(*summon->monsterEntity), std::to_string(summon->level.GetAmount(level)),
			std::to_string(summon->amountEachTime.GetAmount(level)), std::to_string(summon->maxStack.GetAmount(level)),
			fmt::format("{}", summon->duration.GetAmount(level)));
	const IVehicleEntity *mount = uiTextMount && isActive ? skill->GetMount().mountEntity.Get() : nullptr;
	uiTextMount.SetActive(mount != nullptr);
	if (mount)
		uiTextMount.Format(formatKeyMount, TemplateTitle(*mount));
}

void UICharacterSkill::UpdateSubViews()
{
	const std::int16_t level = Level(), learned = LearnedLevel();
	// Requirements are those for the learned level, since given levels don't bring the next one
	// closer. A skill that requires no character level, attributes or other skills hides the view.
	if (uiRequirement)
		ShowSubView(uiRequirement, {GetCharacterSkill(), learned},
					skill && (skill->GetRequireCharacterLevel(learned) != 0 ||
							  !skill->CacheRequireAttributeAmounts().IsEmpty() ||
							  !skill->CacheRequireSkillLevels().IsEmpty()));

	if (uiCraftItem && skill && skill->IsCraftItem())
	{
		uiCraftItem->Setup(CrafterType::Character, nullptr, skill->GetItemCraft());
		ShowSubView(uiCraftItem);
	}
	else
		HideSubView(uiCraftItem);

	// Damage depends on the user's weapon and attributes.
	ICharacterData *user = skill && skill->IsAttack() ? Character().Get() : nullptr;
	// The user is null for a skill that doesn't attack as well as for a missing character, and
	// either case hides all three damage views.
	if (uiDamageAmount && user)
	{
		const auto [element, amount] = skill->GetBaseAttackDamageAmount(*user, level, false);
		ShowSubView(uiDamageAmount, {element, amount});
	}
	else
		HideSubView(uiDamageAmount);
	const ElementAmounts inflictions =
		uiDamageInflictions && user ? skill->GetAttackWeaponDamageInflictions(*user, level) : ElementAmounts();
	ShowSubView(uiDamageInflictions, inflictions, !inflictions.IsEmpty());
	const DamageAmounts additional =
		uiAdditionalDamageAmounts && user ? skill->GetAttackAdditionalDamageAmounts(*user, level) : DamageAmounts();
	ShowAmounts(uiAdditionalDamageAmounts, additional, false, !additional.IsEmpty());

	const std::int16_t buffLevel = skill && skill->IsPassive() ? learned : level; // passive buffs ignore given levels
	// A passive skill that is only given, not learned, has a buff level of 0 here and shows no
	// buff, even though its shown level is higher.
	ShowSubView(uiSkillBuff, {skill ? &skill->GetBuff() : nullptr, buffLevel},
				skill && skill->IsBuff() && buffLevel >= 1);
	ShowSubView(uiSkillDebuff, {skill ? &skill->GetDebuff() : nullptr, level}, skill && skill->IsDebuff());
}

void UICharacterSkill::UpdateUI()
{
	const bool isOwn = skill && IsOwningCharacter();
	// Skips the level-up check when neither event has a listener.
	if (!onAbleToLevelUp.IsEmpty() || !onUnableToLevelUp.IsEmpty())
	{
		GameMessage refusal = GameMessage::None;
		// Being the owner's skill comes first in the condition, because it guards the character
		// and the skill dereferenced after it. The learned level is tested, so given levels don't
		// use up the skill's maximum.
		const bool canLevelUp =
			isOwn &&
			skill->CanLevelUp(OwningCharacter(), GetLearnedSkillLevel(*OwningCharacter(), skill->DataId()), refusal);
		canLevelUp ? onAbleToLevelUp() : onUnableToLevelUp();
	}
	// Tests the level in the record, not the one shown. The next-level preview shares the record,
	// so for a record of level 3 it may show 4 but is still judged by 3.
	const bool isUsable = isOwn && GetCharacterSkill()->level >= MinUsableLevel;
	isUsable ? onAbleToSkillUse() : onUnableTooSkillUse();
}

void UICharacterSkill::OnEnable()
{
	countdown.Restart(); // it stood still meanwhile
	UIDataForCharacter::OnEnable();
}

void UICharacterSkill::OnUpdate()
{
	UIDataForCharacter::OnUpdate();
	UpdateCoolDown(DeltaTime());
}

void UICharacterSkill::UpdateCoolDown(float deltaTime)
{
	float replicated = 0.0f;
	// Without a usage record for this skill nothing is cooling down, and the value stays 0.
	if (ICharacterData *user = skill ? Character().Get() : nullptr)
		if (const int index = IndexOfSkillUsage(*user, GetCharacterSkill()->dataId, SkillUsageType::Skill); index >= 0)
			replicated = user->SkillUsages()[index]->coolDownRemainsDuration;
	countdown.Advance(replicated, deltaTime);
	countdown.Show(uiTextCoolDownRemainsDuration, formatKeyCoolDownRemainsDuration);
	// The gauge shows the remaining time as a share of the full duration at the shown level.
	if (imageCoolDownGage)
		imageCoolDownGage->SetFill(countdown.FractionOf(coolDownDuration));
}

}
