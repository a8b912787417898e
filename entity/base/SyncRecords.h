#pragma once

#include "character/inventory/CharacterItem.h"
#include "character/inventory/EquipWeapons.h"
#include "character/records/CharacterAttribute.h"
#include "character/records/CharacterBuff.h"
#include "character/records/CharacterHotkey.h"
#include "character/records/CharacterQuest.h"
#include "character/records/CharacterSkill.h"
#include "character/records/CharacterSkillUsage.h"
#include "character/records/CharacterSummon.h"
#include "character/records/PassengingVehicle.h"
#include "engine/net/replication/SyncField.h"
#include "engine/net/replication/SyncList.h"

// Synced fields and lists that replicate character records.
namespace Talvaro
{

using SyncFieldPassengingVehicle = SyncField<PassengingVehicle>;

// Every assignment counts as a change: the record may have been modified in place.
class SyncFieldEquipWeapons : public SyncField<Shared<EquipWeapons>>
{
public:
	using SyncField::operator=;
	SyncFieldEquipWeapons() : SyncField(std::make_shared<EquipWeapons>()) {}

protected:
	bool IsValueChanged(const Shared<EquipWeapons> &) const override { return true; }
};

using SyncListEquipWeapons = SyncList<Shared<EquipWeapons>>;
using SyncListCharacterAttribute = SyncList<Shared<CharacterAttribute>>;
using SyncListCharacterSkill = SyncList<Shared<CharacterSkill>>;
using SyncListCharacterItem = SyncList<Shared<CharacterItem>>;
using SyncListCharacterHotkey = SyncList<Shared<CharacterHotkey>>;
using SyncListCharacterQuest = SyncList<Shared<CharacterQuest>>;

// Lists of records with a running timer. Set and Dirty send only the timer (for summons also the object id), which
// updates the receiver's existing record. To replace a buff, skill usage or summon, remove it and insert the new one.

class SyncListCharacterSkillUsage : public SyncList<Shared<CharacterSkillUsage>>
{
public:
	using SyncList::operator=;

protected:
	void SerializeValueForSetOrDirty(int index, NetWriter &writer, const Shared<CharacterSkillUsage> &value) override;
	void DeserializeValueForSetOrDirty(int index, NetReader &reader, Shared<CharacterSkillUsage> &existing) override;
};

class SyncListCharacterBuff : public SyncList<Shared<CharacterBuff>>
{
public:
	using SyncList::operator=;

protected:
	void SerializeValueForSetOrDirty(int index, NetWriter &writer, const Shared<CharacterBuff> &value) override;
	void DeserializeValueForSetOrDirty(int index, NetReader &reader, Shared<CharacterBuff> &existing) override;
};

class SyncListCharacterSummon : public SyncList<Shared<CharacterSummon>>
{
public:
	using SyncList::operator=;

protected:
	void SerializeValueForSetOrDirty(int index, NetWriter &writer, const Shared<CharacterSummon> &value) override;
	void DeserializeValueForSetOrDirty(int index, NetReader &reader, Shared<CharacterSummon> &existing) override;
};

}
