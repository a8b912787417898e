/*
 * Holds a character's fields and record lists and exposes them through the ICharacterData
 * accessors. The lists report their changes to the character that owns them: the inventory marks
 * the inventory dirty, skill usages report nothing, and the other lists mark the stat caches. The
 * setters for data id, entity id, level and weapon set mark those caches too, so writing these
 * four fields directly bypasses the invalidation.
 */
#pragma once

#include "character/inventory/CharacterItem.h"
#include "character/inventory/EquipWeapons.h"
#include "character/records/CharacterAttribute.h"
#include "character/records/CharacterBuff.h"
#include "character/records/CharacterSkill.h"
#include "character/records/CharacterSkillUsage.h"
#include "character/records/CharacterSummon.h"
#include "character/records/ICharacterData.h"

namespace Talvaro
{

// A character as plain data, for save files, database rows and network messages. Fields may be read directly. Changes
// that affect stats must go through the setters and lists, which invalidate the stat cache.
class CharacterData : public virtual ICharacterData
{
public:
	std::string id;
	std::int32_t dataId = 0;
	std::int32_t entityId = 0;
	std::string characterName;
	std::int16_t level = 0;
	std::int32_t exp = 0;
	std::int32_t currentHp = 0;
	std::int32_t currentMp = 0;
	std::int32_t currentPirodo = 0;
	std::int32_t currentFood = 0;
	std::int32_t currentWater = 0;
	std::uint8_t equipWeaponSet = 0;

private:
	// A record list bound to the character that contains it, which turns change notifications into
	// cache invalidation.
	template <class T> class ObservedRecords : public Records<T>
	{
	public:
		explicit ObservedRecords(CharacterData &owner) : owner(owner) {}
		// A copied list would go on notifying the character it was copied from. Deleting this also
		// means that a CharacterData can't be copy-constructed.
		ObservedRecords(const ObservedRecords &) = delete;
		using Records<T>::operator=;
		// The reference member rules out an implicit assignment, so it is written out here to keep
		// the lists assignable.
		ObservedRecords &operator=(const ObservedRecords &other)
		{
			this->Assign(other.Items()); // keeps its own owner
			return *this;
		}

	protected:
		void Changed(ListOperation, int) override { owner.MarkToMakeCaches(); }
		CharacterData &owner;
	};
	// This override replaces the base handler rather than extending it, so an inventory change
	// doesn't call MarkToMakeCaches.
	class InventoryRecords final : public ObservedRecords<CharacterItem>
	{
		using ObservedRecords<CharacterItem>::ObservedRecords;
		void Changed(ListOperation, int) override { owner.MarkInventoryDirty(); }
	};

public:
	// The list constructor only stores the reference, so passing *this before the later members
	// are constructed does no harm.
	ObservedRecords<EquipWeapons> selectableEquipWeapons{*this};
	ObservedRecords<CharacterAttribute> attributes{*this};
	ObservedRecords<CharacterSkill> skills{*this};
	Records<CharacterSkillUsage> skillUsages;
	ObservedRecords<CharacterBuff> buffs{*this};
	ObservedRecords<CharacterItem> equipItems{*this};
	InventoryRecords nonEquipItems{*this};
	ObservedRecords<CharacterSummon> summons{*this};

	const std::string &Id() const override { return id; }
	void SetId(std::string value) override { id = std::move(value); }
	std::int32_t DataId() const override { return dataId; }
	void SetDataId(std::int32_t value) override;
	std::int32_t EntityId() const override { return entityId; }
	void SetEntityId(std::int32_t value) override;
	const std::string &CharacterName() const override { return characterName; }
	void SetCharacterName(std::string value) override { characterName = std::move(value); }
	std::int16_t Level() const override { return level; }
	void SetLevel(std::int16_t value) override;
	std::int32_t Exp() const override { return exp; }
	// Experience and the current amounts below are stored as given, without a range check or cache
	// invalidation.
	void SetExp(std::int32_t value) override { exp = value; }
	std::int32_t CurrentHp() const override { return currentHp; }
	void SetCurrentHp(std::int32_t value) override { currentHp = value; }
	std::int32_t CurrentMp() const override { return currentMp; }
	void SetCurrentMp(std::int32_t value) override { currentMp = value; }
	std::int32_t CurrentPirodo() const override { return currentPirodo; }
	void SetCurrentPirodo(std::int32_t value) override { currentPirodo = value; }
	std::int32_t CurrentFood() const override { return currentFood; }
	void SetCurrentFood(std::int32_t value) override { currentFood = value; }
	std::int32_t CurrentWater() const override { return currentWater; }
	void SetCurrentWater(std::int32_t value) override { currentWater = value; }
	std::uint8_t EquipWeaponSet() const override { return equipWeaponSet; }
	void SetEquipWeaponSet(std::uint8_t value) override;

	// Callers get the base list type, but Changed is virtual, so edits made through these
	// references still reach the owner.
	Records<EquipWeapons> &SelectableWeaponSets() override { return selectableEquipWeapons; }
	Records<CharacterAttribute> &Attributes() override { return attributes; }
	Records<CharacterSkill> &Skills() override { return skills; }
	Records<CharacterSkillUsage> &SkillUsages() override { return skillUsages; }
	Records<CharacterBuff> &Buffs() override { return buffs; }
	Records<CharacterItem> &EquipItems() override { return equipItems; }
	Records<CharacterItem> &NonEquipItems() override { return nonEquipItems; }
	Records<CharacterSummon> &Summons() override { return summons; }

private:
	// The nested list classes can call these private methods because a nested class has access to
	// its enclosing class.
	void MarkToMakeCaches();
	void MarkInventoryDirty();
};

}
