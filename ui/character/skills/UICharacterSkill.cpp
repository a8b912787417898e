#include "ui/character/skills/UICharacterSkill.h"

#include "character/records/CharacterLookups.h"
#include "character/records/CharacterSkill.h"
#include "character/records/CharacterSkillUsage.h"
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
	c.Field("formatKeyTitle", &UICharacterSkill::formatKeyTitle);
	c.Field("formatKeyDescription", &UICharacterSkill::formatKeyDescription);
	c.Field("formatKeyLevel", &UICharacterSkill::formatKeyLevel);
	c.Field("formatKeyAvailableWeapons", &UICharacterSkill::formatKeyAvailableWeapons);
	c.Field("formatKeyAvailableBuildings", &UICharacterSkill::formatKeyAvailableBuildings);
	c.Field("formatKeyConsumeMp", &UICharacterSkill::formatKeyConsumeMp);
	c.Field("formatKeyCoolDownDuration", &UICharacterSkill::formatKeyCoolDownDuration);
	c.Field("formatKeyCoolDownRemainsDuration", &UICharacterSkill::formatKeyCoolDownRemainsDuration);
	c.Field("formatKeySummon", &UICharacterSkill::formatKeySummon);
	c.Field("formatKeyMount", &UICharacterSkill::formatKeyMount);
	c.Field("formatKeySkillType", &UICharacterSkill::formatKeySkillType);
	c.Field("uiTextTitle", &UICharacterSkill::uiTextTitle);
	c.Field("uiTextDescription", &UICharacterSkill::uiTextDescription);
	c.Field("uiTextLevel", &UICharacterSkill::uiTextLevel);
	c.Field("uiTextSkillType", &UICharacterSkill::uiTextSkillType);
	c.Field("uiTextAvailableWeapons", &UICharacterSkill::uiTextAvailableWeapons);
	c.Field("uiTextAvailableBuildings", &UICharacterSkill::uiTextAvailableBuildings);
	c.Field("uiTextConsumeMp", &UICharacterSkill::uiTextConsumeMp);
	c.Field("uiTextCoolDownDuration", &UICharacterSkill::uiTextCoolDownDuration);
	c.Field("uiTextCoolDownRemainsDuration", &UICharacterSkill::uiTextCoolDownRemainsDuration);
	c.Field("uiTextSummon", &UICharacterSkill::uiTextSummon);
	c.Field("uiTextMount", &UICharacterSkill::uiTextMount);
	c.Field("imageIcon", &UICharacterSkill::imageIcon);
	c.Field("imageCoolDownGage", &UICharacterSkill::imageCoolDownGage);
	c.Field("availableWeaponsRoot", &UICharacterSkill::availableWeaponsRoot);
	c.Field("availableBuildingsRoot", &UICharacterSkill::availableBuildingsRoot);
	c.Field("usableSkillRoots", &UICharacterSkill::usableSkillRoots);
	c.Field("uiRequirement", &UICharacterSkill::uiRequirement);
	c.Field("uiCraftItem", &UICharacterSkill::uiCraftItem);
	c.Field("uiDamageAmount", &UICharacterSkill::uiDamageAmount);
	c.Field("uiDamageInflictions", &UICharacterSkill::uiDamageInflictions);
	c.Field("uiAdditionalDamageAmounts", &UICharacterSkill::uiAdditionalDamageAmounts);
	c.Field("uiSkillBuff", &UICharacterSkill::uiSkillBuff);
	c.Field("uiSkillDebuff", &UICharacterSkill::uiSkillDebuff);
	c.Field("clones", &UICharacterSkill::clones);
	c.Field("uiNextLevelSkill", &UICharacterSkill::uiNextLevelSkill);
	c.Event("onSetLevelZeroData", &UICharacterSkill::onSetLevelZeroData);
	c.Event("onSetNonLevelZeroData", &UICharacterSkill::onSetNonLevelZeroData);
	c.Event("onAbleToLevelUp", &UICharacterSkill::onAbleToLevelUp);
	c.Event("onUnableToLevelUp", &UICharacterSkill::onUnableToLevelUp);
	c.Event("onAbleToSkillUse", &UICharacterSkill::onAbleToSkillUse);
	c.Event("onUnableTooSkillUse", &UICharacterSkill::onUnableTooSkillUse);
	c.Method("OnClickAdd", &UICharacterSkill::OnClickAdd);
	c.Method("OnClickSkillUse", &UICharacterSkill::OnClickSkillUse);
}

void UICharacterSkill::ShowSkill(const BaseSkill &value, std::int16_t level, const CharacterRef &owner)
{
	Setup({CharacterSkill::Create(value, level), level}, owner, owner ? IndexOfSkill(*owner, value.DataId()) : -1);
}

void UICharacterSkill::OnClickAdd()
{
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
	if (std::exchange(skill, Data().GetSkill()) != Data().GetSkill())
		countdown.Restart();
	coolDownDuration = skill ? skill->GetCoolDownDuration(Level()) : 0.0f;

	Level() < 1 ? onSetLevelZeroData() : onSetNonLevelZeroData();
	UpdateLabels();
	UpdateSubViews();
	UpdateCoolDown(0.0f);

	for (UICharacterSkill *clone : clones)
		if (clone && clone != this)
			clone->SetData(Data());
	if (!uiNextLevelSkill || !skill || Level() >= skill->maxLevel)
		return HideSubView(uiNextLevelSkill);
	uiNextLevelSkill->Setup({GetCharacterSkill(), static_cast<std::int16_t>(Level() + 1)}, Character(), IndexOfData());
	if (!uiNextLevelSkill->IsVisible())
		uiNextLevelSkill->Show();
}

void UICharacterSkill::UpdateLabels()
{
	const std::int16_t level = Level();
	ShowGameData(skill);
	if (auto *tooltip = Get<Tooltip>())
		tooltip->text = skill ? skill->Title() + '\n' + skill->Description() : std::string();
	uiTextLevel.Format(formatKeyLevel, level);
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

	if (skill && level >= 1)
		uiTextConsumeMp.Format(formatKeyConsumeMp, skill->GetConsumeMp(level));
	else if (uiTextConsumeMp)
		uiTextConsumeMp.Format(formatKeyConsumeMp, LanguageManager::GetUnknowDescription());
	if (uiTextCoolDownDuration)
		uiTextCoolDownDuration.Format(formatKeyCoolDownDuration, FormatNumber(coolDownDuration, 0));

	const bool isActive = skill && skill->IsActive();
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
	const std::int16_t level = Level();
	if (uiRequirement)
		ShowSubView(uiRequirement, Data(),
					skill && (skill->GetRequireCharacterLevel(level) != 0 ||
							  !skill->CacheRequireAttributeAmounts().IsEmpty() ||
							  !skill->CacheRequireSkillLevels().IsEmpty()));

	if (uiCraftItem && skill && skill->IsCraftItem())
	{
		uiCraftItem->Setup(CrafterType::Character, nullptr, skill->GetItemCraft());
		if (!uiCraftItem->IsVisible())
			uiCraftItem->Show();
	}
	else
		HideSubView(uiCraftItem);

	// Damage depends on the user's weapon and attributes.
	ICharacterData *user = skill && skill->IsAttack() ? Character().Get() : nullptr;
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

	ShowSubView(uiSkillBuff, {skill ? &skill->GetBuff() : nullptr, level}, skill && skill->IsBuff());
	ShowSubView(uiSkillDebuff, {skill ? &skill->GetDebuff() : nullptr, level}, skill && skill->IsDebuff());
}

void UICharacterSkill::UpdateUI()
{
	const bool isOwn = skill && IsOwningCharacter();
	if (!onAbleToLevelUp.IsEmpty() || !onUnableToLevelUp.IsEmpty())
	{
		GameMessage refusal = GameMessage::None;
		isOwn && skill->CanLevelUp(OwningCharacter(), GetCharacterSkill()->level, refusal) ? onAbleToLevelUp()
																						   : onUnableToLevelUp();
	}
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
	if (ICharacterData *user = skill && !countdown.IsRunning() ? Character().Get() : nullptr)
		if (const int index = IndexOfSkillUsage(*user, GetCharacterSkill()->dataId, SkillUsageType::Skill); index >= 0)
			replicated = user->SkillUsages()[index]->coolDownRemainsDuration;
	countdown.Advance(replicated, deltaTime);
	countdown.Show(uiTextCoolDownRemainsDuration, formatKeyCoolDownRemainsDuration);
	if (imageCoolDownGage)
		imageCoolDownGage->SetFill(countdown.FractionOf(coolDownDuration));
}

}
