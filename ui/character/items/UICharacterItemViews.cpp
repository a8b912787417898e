#include "ui/character/items/UICharacterItem.h"

#include "character/stats/CharacterDataCache.h"
#include "character/stats/StatValues.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "core/items/EquipmentSet.h"
#include "core/items/ItemExtension.h"
#include "core/skills/BaseSkill.h"
#include "ui/character/buffs/UIBuff.h"
#include "ui/character/equipment/UIEquipmentBonus.h"
#include "ui/character/equipment/UIEquipmentItemRequirement.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/character/stats/UICharacterStats.h"
#include "ui/framework/lists/TemplateTitle.h"

namespace Talvaro
{

namespace
{

// Current and needed experience. A pet at the end of the table shows its last level as full.
std::pair<int, int> PetExperience(const CharacterItem &pet, int level)
{
	if (const int next = pet.GetNextLevelExp(); next > 0)
		return {pet.exp, next};
	const std::vector<int> &table = GameInstance::Singleton()->ExpTree();
	const int last = level > 2 && level - 2 < std::ssize(table) ? table[static_cast<std::size_t>(level - 2)] : 0;
	return {last, last};
}

}

void UICharacterItem::DescribeViews(ClassInfo<UICharacterItem> &c)
{
	c.Fields<&UICharacterItem::uiRequirement, &UICharacterItem::uiIncreaseStats, &UICharacterItem::uiIncreaseStatsRate,
			 &UICharacterItem::uiIncreaseAttributes, &UICharacterItem::uiIncreaseAttributesRate,
			 &UICharacterItem::uiIncreaseResistances, &UICharacterItem::uiIncreaseArmors,
			 &UICharacterItem::uiIncreaseDamages, &UICharacterItem::uiIncreaseSkillLevels,
			 &UICharacterItem::uiEquipmentSet, &UICharacterItem::uiEquipmentSockets, &UICharacterItem::uiArmorAmount,
			 &UICharacterItem::uiDamageAmount, &UICharacterItem::uiSkillBuff, &UICharacterItem::uiSkillDebuff>();
}

void UICharacterItem::UpdateRequirement() const
{
	if (!uiRequirement)
		return;
	const IEquipmentItem *equipment = GetEquipmentItem();
	ShowSubView(uiRequirement, equipment,
				equipment && (equipment->Requirement().level != 0 || equipment->Requirement().character ||
							  !equipment->RequireAttributeAmounts().IsEmpty()));
}

void UICharacterItem::UpdateBonusViews() const
{
	UpdateRequirement();
	const IEquipmentItem *equipment = GetEquipmentItem();
	StatValues bonus = equipment ? StatValues(*equipment, Level()) : StatValues();
	if (const ISocketEnhancerItem *enhancer = GetSocketEnhancerItem())
		bonus.Add(enhancer->SocketEnhanceEffect());
	using StatsMode = UICharacterStats::DisplayType;
	using AttributesMode = UIAttributeAmounts::DisplayType;
	ShowAmounts(uiIncreaseStats, bonus.increaseStats, StatsMode::Simple, true,
				bonus.increaseStats != CharacterStats::Empty);
	ShowAmounts(uiIncreaseStatsRate, bonus.increaseStatsRate, StatsMode::Rate, true,
				bonus.increaseStatsRate != CharacterStats::Empty);
	ShowAmounts(uiIncreaseAttributes, bonus.increaseAttributes, AttributesMode::Simple, true,
				!bonus.increaseAttributes.IsEmpty());
	ShowAmounts(uiIncreaseAttributesRate, bonus.increaseAttributesRate, AttributesMode::Rate, true,
				!bonus.increaseAttributesRate.IsEmpty());
	ShowAmounts(uiIncreaseResistances, bonus.increaseResistances, true, !bonus.increaseResistances.IsEmpty());
	ShowAmounts(uiIncreaseArmors, bonus.increaseArmors, true, !bonus.increaseArmors.IsEmpty());
	ShowAmounts(uiIncreaseDamages, bonus.increaseDamages, true, !bonus.increaseDamages.IsEmpty());
	ShowAmounts(uiIncreaseSkillLevels, bonus.increaseSkills, UISkillLevels::DisplayType::Simple, true,
				!bonus.increaseSkills.IsEmpty());

	if (uiEquipmentSet)
	{
		const EquipmentSet *set = equipment ? equipment->GetEquipmentSet() : nullptr;
		// Goods and rewards, which nobody owns yet, are shown to the local player.
		ICharacterData *wearer = Character() ? Character().Get() : LocalPlayerCharacter();
		const int count = set && wearer ? CharacterDataCacheManager::GetCaches(*wearer).EquipmentSets.Get(set) : 0;
		ShowSubView(uiEquipmentSet, {set, count}, set && !set->effects.empty());
	}
	const int maxSocket = equipment ? equipment->MaxSocket() : 0;
	ShowSubView(uiEquipmentSockets, {Record().sockets, maxSocket}, maxSocket > 0);

	// At the shown level, which for the next-level entry is not the record's.
	if (uiArmorAmount && GetDefendItem())
	{
		const auto [element, amount] =
			ItemExtension::GetArmorAmount(GetDefendItem(), Level(), Record().GetEquipmentStatsRate());
		ShowSubView(uiArmorAmount, {element, amount});
	}
	else
		HideSubView(uiArmorAmount);
	if (uiDamageAmount && GetWeaponItem())
	{
		const auto [element, amount] =
			ItemExtension::GetDamageAmount(GetWeaponItem(), Level(), Record().GetEquipmentStatsRate(), nullptr);
		ShowSubView(uiDamageAmount, {element, amount});
	}
	else
		HideSubView(uiDamageAmount);
}

void UICharacterItem::UpdateUseViews() const
{
	const IMonsterCharacterEntity *pet = GetPetItem() ? GetPetItem()->PetEntity().Get() : nullptr;
	uiTextExp.SetActive(pet != nullptr);
	uiTextPet.SetActive(pet != nullptr);
	if (pet)
	{
		const auto [current, next] = PetExperience(Record(), Level());
		uiTextExp.Format(formatKeyExp, current, next);
		uiTextPet.Format(formatKeyPet, TemplateTitle(*pet));
	}

	const IBuildingEntity *building = GetBuildingItem() ? GetBuildingItem()->BuildingEntity().Get() : nullptr;
	uiTextBuilding.SetActive(building != nullptr);
	if (building)
		uiTextBuilding.Format(formatKeyBuilding, building->Title());

	const IVehicleEntity *mount = GetMountItem() ? GetMountItem()->MountEntity().Get() : nullptr;
	uiTextMount.SetActive(mount != nullptr);
	if (mount)
		uiTextMount.Format(formatKeyMount, TemplateTitle(*mount));

	const BaseSkill *skill = GetSkillItem() ? GetSkillItem()->UsingSkill() : nullptr;
	const std::int16_t skillLevel = skill ? GetSkillItem()->UsingSkillLevel() : std::int16_t{0};
	uiTextSkill.SetActive(skill != nullptr);
	if (skill)
		uiTextSkill.Format(formatKeySkill, skill->Title(), std::to_string(skillLevel));
	const Buff *buff = skill && skill->IsBuff() ? &skill->GetBuff() : nullptr;
	const Buff *debuff = skill && skill->IsDebuff() ? &skill->GetDebuff() : nullptr;
	ShowSubView(uiSkillBuff, {buff, skillLevel}, buff != nullptr);
	ShowSubView(uiSkillDebuff, {debuff, skillLevel}, debuff != nullptr);
}

}
