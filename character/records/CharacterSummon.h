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

// A character's summoned monster or active pet.
class CharacterSummon
{
public:
	SummonType type = SummonType::None;
	std::int32_t dataId = 0;            // the summoning skill or the pet item
	float summonRemainsDuration = 0.0f; // seconds; for skills only
	std::uint32_t objectId = 0;         // network id of the spawned monster
	// The monster's last known state.
	std::int16_t level = 0;
	std::int32_t exp = 0;
	std::int32_t currentHp = 0;
	std::int32_t currentMp = 0;

	CharacterSummon() = default;
	// A copy is a snapshot of the monster's current state, with no reference to the entity.
	CharacterSummon(const CharacterSummon &other);
	CharacterSummon &operator=(const CharacterSummon &) = delete;

	static const Shared<CharacterSummon> &Empty(); // sentinel; must not be modified
	static Shared<CharacterSummon> Create(SummonType type, std::int32_t dataId);

	BaseSkill *GetSkill() const;
	IPetItem *GetPetItem() const;
	IMonsterCharacterEntity *GetPrefab() const; // the template

	// The spawned monster, or null.
	IMonsterCharacterEntity *CacheEntity() const;
	// The spawned monster's value, or else the last known one.
	std::int16_t Level() const;
	std::int32_t Exp() const;
	std::int32_t CurrentHp() const;
	std::int32_t CurrentMp() const;

	// Server: spawns the monster near its summoner. The longer overloads restore its experience, hp and mp.
	void Summon(ICharacterEntity &summoner, std::int16_t summonLevel, float duration);
	void Summon(ICharacterEntity &summoner, std::int16_t summonLevel, float duration, std::int32_t summonExp);
	void Summon(ICharacterEntity &summoner, std::int16_t summonLevel, float duration, std::int32_t summonExp,
				std::int32_t summonCurrentHp, std::int32_t summonCurrentMp);
	// Server: for a character that enters a game. The stored object id is from an earlier game and may now be another
	// monster's: ForgetEntity drops it, Resummon also spawns the monster again with its stored state.
	void ForgetEntity();
	void Resummon(ICharacterEntity &summoner);
	// Server: despawns the monster. A pet returns to the inventory as a temporarily locked item. The caller removes the
	// record.
	void UnSummon(ICharacterEntity &summoner);
	// Server: unsummons the character's oldest summon and removes its record. There must be one.
	static void DismissOldest(ICharacterEntity &summoner);

	void Update(float deltaTime);
	bool ShouldRemove() const;

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterSummon &other) const;

private:
	mutable Ref<IMonsterCharacterEntity> entity;
	bool isCopy = false; // a copy may be on another thread, so it never resolves the entity
};

}
