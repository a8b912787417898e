/*
 * Spawns, tracks and dismisses the monsters and pets that a character has summoned. A record holds
 * the monster's network id and last known state, while CacheEntity finds the live monster from
 * that id. Level, Exp, CurrentHp and CurrentMp prefer the live monster, and Update stores their
 * results in the fields, which are what gets serialized, compared and used by Resummon. A summon
 * therefore has to be updated for its stored state to follow the monster.
 */
#include "character/records/CharacterSummon.h"

#include "character/inventory/CharacterItem.h"
#include "character/inventory/Inventory.h"
#include "character/records/RecordSerialization.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/contracts/ICharacterSession.h"
#include "core/game/GameInstance.h"
#include "core/items/ItemAs.h"
#include "core/skills/BaseSkill.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<CharacterSummon> Record> void Fields(Stream &stream, Record &record)
{
	// The type goes first because the branches below depend on it when reading too. A reader
	// leaves the fields that are skipped for its type unchanged.
	stream.Value(record.type);
	if (record.type == SummonType::None)
		return;
	stream.Value(record.dataId);
	if (record.type == SummonType::Skill)
		stream.Value(record.summonRemainsDuration);
	stream.Packed(record.objectId);
	stream.Packed(record.level);
	stream.Packed(record.exp);
	stream.Packed(record.currentHp);
	stream.Packed(record.currentMp);
}

}

// Takes the values through the getters, so the copy has the live monster's state even if the
// stored fields lag behind. It keeps the object id, but isCopy stops CacheEntity from looking it
// up.
CharacterSummon::CharacterSummon(const CharacterSummon &other)
	: type(other.type), dataId(other.dataId), summonRemainsDuration(other.summonRemainsDuration),
	  objectId(other.objectId), level(other.Level()), exp(other.Exp()), currentHp(other.CurrentHp()),
	  currentMp(other.CurrentMp()), isCopy(true)
{
}

const Shared<CharacterSummon> &CharacterSummon::Empty()
{
	static const auto empty = std::make_shared<CharacterSummon>();
	return empty;
}

Shared<CharacterSummon> CharacterSummon::Create(SummonType type, std::int32_t dataId)
{
	auto created = std::make_shared<CharacterSummon>();
	created->type = type;
	created->dataId = dataId;
	return created;
}

BaseSkill *CharacterSummon::GetSkill() const
{
	return type == SummonType::Skill ? GameInstance::Skills().Find(dataId) : nullptr;
}

IPetItem *CharacterSummon::GetPetItem() const
{
	return type == SummonType::Pet ? ItemAs<IPetItem>(GameInstance::Items().Find(dataId)) : nullptr;
}

// GetSkill and GetPetItem check the type, so at most one of them finds something; a record of type
// None has no template.
IMonsterCharacterEntity *CharacterSummon::GetPrefab() const
{
	if (const BaseSkill *skill = GetSkill())
		return skill->GetSummon().monsterEntity;
	if (const IPetItem *pet = GetPetItem())
		return pet->PetEntity();
	return nullptr;
}

IMonsterCharacterEntity *CharacterSummon::CacheEntity() const
{
	// The lookup runs until it finds a monster, which is then kept. This is how a record that
	// arrived over the network, with only an id, gets to its monster. An id of 0 means there is
	// none to look for.
	if (!entity && objectId != 0 && !isCopy)
		if (ICharacterSession *session = ICharacterSession::Current())
			entity = session->FindMonster(objectId);
	return entity;
}

std::int16_t CharacterSummon::Level() const
{
	const IMonsterCharacterEntity *monster = CacheEntity();
	return monster ? monster->Level() : level;
}

std::int32_t CharacterSummon::Exp() const
{
	const IMonsterCharacterEntity *monster = CacheEntity();
	return monster ? monster->Exp() : exp;
}

std::int32_t CharacterSummon::CurrentHp() const
{
	const IMonsterCharacterEntity *monster = CacheEntity();
	return monster ? monster->CurrentHp() : currentHp;
}

std::int32_t CharacterSummon::CurrentMp() const
{
	const IMonsterCharacterEntity *monster = CacheEntity();
	return monster ? monster->CurrentMp() : currentMp;
}

void CharacterSummon::Summon(ICharacterEntity &summoner, std::int16_t summonLevel, float duration)
{
	ForgetEntity(); // if the spawn fails, the callers must not find another monster under the old id
	IMonsterCharacterEntity *prefab = GetPrefab();
	ICharacterSession *session = ICharacterSession::Current();
	if (!prefab || !session)
		return;
	IMonsterCharacterEntity *created =
		session->SpawnMonster(prefab, summoner.GetSummonPosition(), summoner.GetSummonRotation());
	// On failure the object id stays 0 and the duration keeps its old value.
	if (!created)
		return;
	entity = created;
	created->Summon(summoner, type, summonLevel);
	objectId = created->GetObjectId();
	summonRemainsDuration = duration;
}

void CharacterSummon::Summon(ICharacterEntity &summoner, std::int16_t summonLevel, float duration,
							 std::int32_t summonExp)
{
	Summon(summoner, summonLevel, duration);
	// Null after a failed spawn, because ForgetEntity cleared both the entity and the id, so the
	// restored state is simply not applied.
	if (IMonsterCharacterEntity *monster = CacheEntity())
		monster->SetExp(summonExp);
}

void CharacterSummon::Summon(ICharacterEntity &summoner, std::int16_t summonLevel, float duration,
							 std::int32_t summonExp, std::int32_t summonCurrentHp, std::int32_t summonCurrentMp)
{
	Summon(summoner, summonLevel, duration, summonExp);
	if (IMonsterCharacterEntity *monster = CacheEntity())
	{
		monster->SetCurrentHp(summonCurrentHp);
		monster->SetCurrentMp(summonCurrentMp);
	}
}

void CharacterSummon::ForgetEntity()
{
	entity = nullptr;
	objectId = 0;
}

void CharacterSummon::Resummon(ICharacterEntity &summoner)
{
	// Uses the stored fields rather than the getters, which could resolve the outdated object id
	// to a different monster.
	Summon(summoner, level, summonRemainsDuration, exp, currentHp, currentMp);
}

void CharacterSummon::UnSummon(ICharacterEntity &summoner)
{
	IMonsterCharacterEntity *monster = CacheEntity();
	if (type == SummonType::Pet)
	{
		const GameInstance &game = *GameInstance::Singleton();
		// The item gets its level and experience before the monster is unsummoned below. Without a
		// live monster the stored values are used, along with the lock duration for an ordinary
		// unsummon.
		const auto item = CharacterItem::Create(dataId, Level(), 1);
		item->exp = Exp();
		item->Lock(monster && monster->CurrentHp() <= 0 ? game.petDeadLockDuration : game.petUnSummonLockDuration);
		AddOrSetNonEquipItems(summoner, item);
	}
	if (monster)
		monster->UnSummon();
}

void CharacterSummon::DismissOldest(ICharacterEntity &summoner)
{
	// Copies the pointer rather than referring to the list's element, so that the record outlives
	// its removal.
	const Shared<CharacterSummon> oldest = summoner.Summons()[0];
	summoner.Summons().RemoveAt(0);
	oldest->UnSummon(summoner);
}

void CharacterSummon::Update(float deltaTime)
{
	if (type == SummonType::Skill)
		summonRemainsDuration -= deltaTime;
	// With no live monster, each getter returns the field itself and the last known state is kept.
	level = Level();
	exp = Exp();
	currentHp = CurrentHp();
	currentMp = CurrentMp();
}

bool CharacterSummon::ShouldRemove() const
{
	const IMonsterCharacterEntity *monster = CacheEntity();
	// A skill's summon with 0.5 seconds left is due after an Update of 0.5. A pet has no time
	// limit, and without a live monster it is not due either.
	return (monster && monster->CurrentHp() <= 0) || (type == SummonType::Skill && summonRemainsDuration <= 0.0f);
}

void CharacterSummon::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void CharacterSummon::Deserialize(NetReader &reader)
{
	// Reading into a copy leaves this record untouched if the stream fails. The fields are then
	// assigned one by one, which also keeps this record's own isCopy.
	CharacterSummon read(*this);
	Fields(reader, read);
	if (reader.HasFailed())
		return;
	// The kept entity belongs to the old id; clearing it makes CacheEntity look up the new one.
	if (objectId != read.objectId)
		entity = nullptr;
	type = read.type;
	dataId = read.dataId;
	summonRemainsDuration = read.summonRemainsDuration;
	objectId = read.objectId;
	level = read.level;
	exp = read.exp;
	currentHp = read.currentHp;
	currentMp = read.currentMp;
}

bool CharacterSummon::operator==(const CharacterSummon &other) const
{
	// Compares stored fields only. If 100 hp are stored and the monster has 80, a fresh copy holds
	// 80 and differs from its source until Update stores the 80.
	return type == other.type && dataId == other.dataId && summonRemainsDuration == other.summonRemainsDuration &&
		   objectId == other.objectId && level == other.level && exp == other.exp && currentHp == other.currentHp &&
		   currentMp == other.currentMp;
}

}
