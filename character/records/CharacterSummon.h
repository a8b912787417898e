#pragma once

#include <cstdint>

#include "character/records/Shared.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

class BaseSkill;
class ICharacterEntity;
class IMonsterCharacterEntity;
class IPetItem;
class NetReader;
class NetWriter;

enum class SummonType : std::uint8_t
{
	None = 0,
	Skill = 1,
	Pet = 2,
};

// A monster that a character has summoned, or a pet that is out.
class CharacterSummon
{
public:
	SummonType type = SummonType::None;
	std::int32_t dataId = 0;            // of the summoning skill, or of the pet item
	float summonRemainsDuration = 0.0f; // seconds; for skills only
	std::uint32_t objectId = 0;         // of the living monster
	// Its last known state.
	std::int16_t level = 0;
	std::int32_t exp = 0;
	std::int32_t currentHp = 0;
	std::int32_t currentMp = 0;

	CharacterSummon() = default;
	// A copy keeps what the monster is now and no link to it.
	CharacterSummon(const CharacterSummon &other);
	CharacterSummon &operator=(const CharacterSummon &) = delete;

	static const Shared<CharacterSummon> &Empty(); // never written to
	static Shared<CharacterSummon> Create(SummonType type, std::int32_t dataId);

	BaseSkill *GetSkill() const;
	IPetItem *GetPetItem() const;
	IMonsterCharacterEntity *GetPrefab() const; // the template

	// The living monster, or none.
	IMonsterCharacterEntity *CacheEntity() const;
	// Of the living monster, or the last known.
	std::int16_t Level() const;
	std::int32_t Exp() const;
	std::int32_t CurrentHp() const;
	std::int32_t CurrentMp() const;

	// Server: spawns the monster near its summoner, with what it had learned and suffered when it was out before.
	void Summon(ICharacterEntity &summoner, std::int16_t summonLevel, float duration);
	void Summon(ICharacterEntity &summoner, std::int16_t summonLevel, float duration, std::int32_t summonExp);
	void Summon(ICharacterEntity &summoner, std::int16_t summonLevel, float duration, std::int32_t summonExp,
				std::int32_t summonCurrentHp, std::int32_t summonCurrentMp);
	// Server: sends the monster away. A pet returns to the bag as an item that stays locked for a while. The caller
	// removes the record.
	void UnSummon(ICharacterEntity &summoner);

	void Update(float deltaTime);
	bool ShouldRemove() const;

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterSummon &other) const;

private:
	mutable Ref<IMonsterCharacterEntity> entity;
	bool isCopy = false; // may be on another thread: doesn't look for the monster
};

}
