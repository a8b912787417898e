/*
 * Describes a playable class's data, repairs its starting equipment and passes the equipped items
 * on for registration. Validate edits the equipment fields in place by nulling entries that break
 * the rules, and reports whether it or the base class changed something. The skill cache is filled
 * on first request and kept from then on.
 */
#include "core/actors/PlayerCharacter.h"

#include <set>

#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/items/ItemAs.h"
#include "core/items/WeaponItem.h"
#include "core/maps/BaseMapInfo.h"
#include "core/rules/GameDataHelpers.h"
#include "core/skills/BaseSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

// A WeaponItem without a type works, with the default type, but is a mistake as starting equipment.
bool HasWeaponType(const IWeaponItem *weapon)
{
	// A WeaponItem is judged by its raw field, because GetWeaponType would hide a missing type
	// behind the default. Other weapon implementations have only the getter to ask.
	const auto *item = dynamic_cast<const WeaponItem *>(weapon);
	return item ? item->weaponType != nullptr : weapon && weapon->GetWeaponType();
}

}

void StartHotkey::Describe(ClassInfo<StartHotkey> &c)
{
	c.Fields<&StartHotkey::hotkeyId, &StartHotkey::skill, &StartHotkey::item>();
}

void PlayerCharacter::Describe(ClassInfo<PlayerCharacter> &c)
{
	c.Base<BaseCharacter>();
	c.Fields<&PlayerCharacter::skillLevels, &PlayerCharacter::skills, &PlayerCharacter::rightHandEquipItem,
			 &PlayerCharacter::leftHandEquipItem, &PlayerCharacter::armorItems, &PlayerCharacter::startItems,
			 &PlayerCharacter::startHotkeys, &PlayerCharacter::startMap>();
}

bool PlayerCharacter::Validate()
{
	bool hasChanged = BaseCharacter::Validate();
	const auto clear = [&](BaseItem *&item, std::string_view reason)
	{
		LogWarning("[PlayerCharacter] {}: {}", Name(), reason);
		item = nullptr;
		hasChanged = true;
	};

	const auto *right = ItemAs<IWeaponItem>(rightHandEquipItem);
	if (rightHandEquipItem && !HasWeaponType(right))
		clear(rightHandEquipItem, "Right hand equipment is not weapon");

	// A shield is refused beside a two-hand weapon, while a left weapon needs a right one that is
	// OneHandCanDual.
	if (leftHandEquipItem)
	{
		const auto *left = ItemAs<IWeaponItem>(leftHandEquipItem);
		const auto *shield = ItemAs<IShieldItem>(leftHandEquipItem);
		if (!shield && !HasWeaponType(left))
			clear(leftHandEquipItem, "Left hand equipment is not weapon or shield");
		else if (shield && right && right->EquipType() == WeaponItemEquipType::TwoHand)
			clear(leftHandEquipItem, "Cannot set left hand equipment because it's equipping two hand weapon");
		else if (left && right && right->EquipType() != WeaponItemEquipType::OneHandCanDual)
			clear(leftHandEquipItem,
				  "Cannot set left hand equipment because it's equipping one hand weapon which cannot equip dual");
		// Also covers an empty right hand, which the checks above let through: a lone left OneHand
		// weapon is removed here.
		if (left && left->EquipType() != WeaponItemEquipType::OneHandCanDual)
			clear(leftHandEquipItem, "Left hand weapon cannot be OneHand or TwoHand");
	}

	// One armor item per equip position: the first in list order stays, and a later one for the
	// same position is nulled, as is an item that is no armor. Slots are nulled rather than
	// erased, so the list keeps its length.
	std::set<std::string> positions;
	for (BaseItem *&item : armorItems)
	{
		if (!item)
			continue;
		const auto *armor = ItemAs<IArmorItem>(item);
		if (armor && positions.insert(armor->EquipPosition()).second)
			continue;
		item = nullptr;
		hasChanged = true;
	}
	return hasChanged;
}

void PlayerCharacter::PrepareRelatesData()
{
	BaseCharacter::PrepareRelatesData();
	// Works on a copy, so that the hand items don't end up in `armorItems`. Empty slots remain in
	// it as nulls.
	std::vector<BaseItem *> items = armorItems;
	items.push_back(rightHandEquipItem);
	items.push_back(leftHandEquipItem);
	GameInstance::AddItems(items);
}

const SkillLevels &PlayerCharacter::CacheSkillLevels() const
{
	if (!cacheSkillLevels)
		GameDataHelpers::CombineSkills2(cacheSkillLevels.emplace(), skills, 1);
	return *cacheSkillLevels;
}

BaseMapInfo *PlayerCharacter::StartMap() const
{
	if (startMap)
		return startMap;
	// Null if no map is registered either, so callers must check.
	const auto &maps = GameInstance::MapInfos();
	return maps.IsEmpty() ? nullptr : maps.begin()->second;
}

}
