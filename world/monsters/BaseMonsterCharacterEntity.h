#pragma once

#include <string>
#include <vector>

#include "core/language/Language.h"
#include "engine/core/content/ILoadListener.h"
#include "entity/character/BaseCharacterEntity.h"
#include "world/monsters/MonsterRewards.h"
#include "world/spawning/Corpse.h"

namespace Talvaro
{

class MonsterSpawnArea;
class WaveSpawnArea;
class WeaponType;

// A factor for the damage that players deal with one weapon type. Types without an entry deal nothing if there is any.
struct WeaponEffectiveness
{
	WeaponType *weaponType = nullptr;
	float damageEffectiveness = 0.0f;
	static void Describe(ClassInfo<WeaponEffectiveness> &c);
};

// A monster, summon or pet, described by a MonsterCharacter asset and driven on the server by a
// MonsterActivityComponent. It turns on whoever attacks it. When a wild one dies it rewards those who damaged it,
// leaves its drops and respawns later.
//
// On the server, a monster that no client observes sleeps once it is at rest: it is disabled and gets no updates until
// it is observed, hurt or buffed.
class BaseMonsterCharacterEntity : public BaseCharacterEntity, public IMonsterCharacterEntity, public ILoadListener
{
public:
	static void Describe(ClassInfo<BaseMonsterCharacterEntity> &c);

	static constexpr float PennedDestroyDelay = 3.0f; // seconds

	// Template values.
	MonsterCharacter *monsterCharacter = nullptr;
	std::string characterTitle; // empty: the asset's title
	std::vector<LanguageData> characterTitles;
	float destroyDelay = 2.0f;        // seconds from death to despawn, even with loot left
	float destroyRespawnDelay = 5.0f; // further seconds to the respawn
	// If there are any, players deal no damage with other weapon types.
	std::vector<WeaponEffectiveness> weaponEffectivenesses;

	SyncField<bool> isInWoori; // kept in a pen; synced, so that clients don't take it for an enemy
	bool isWandering = false;  // server: set by the AI, which slows the monster down to a walk

	// Every peer: the loot bag is empty and the corpse is about to disappear.
	Event<> onMonsterDestroy;

	std::string Title() const override;
	void SetTitle(const std::string &) override {}
	std::string CharacterTitle() const;
	std::int32_t DataId() const override;
	void SetDataId(std::int32_t) override {}
	MonsterCharacter *GetMonsterCharacter() const final { return monsterCharacter; }
	bool IsInWoori() const final { return isInWoori; }
	bool IsFish() const;
	bool IsWaveMonster() const; // it dies at daybreak
	float GetMoveSpeed() const override;
	using BaseCharacterEntity::GetMoveSpeed;

	SummonType GetSummonType() const final { return summonType; }
	bool IsSummoned() const final { return GetSummonType() != SummonType::None; }
	BaseCharacterEntity *Summoner() const final;

	// --- Server.
	Vector3 SpawnPosition() const { return spawnPosition; } // where it respawns, and the centre of its wandering
	// The area will replace the monster when it dies. Without one, only a monster that is part of the scene respawns.
	void SetSpawnArea(MonsterSpawnArea &area, Vector3 position);
	void SetSpawnArea2(WaveSpawnArea &area, Vector3 position); // a wave's monsters are not replaced
	MonsterSpawnArea *SpawnArea() const;
	WaveSpawnArea *WaveArea() const;
	std::string waveTargetId; // the character for whom its night wave came, whose buildings alone it hurts
	bool IsAsleep() const { return !IsEnabled(); }
	void InitStats();
	// Ignored while the monster has a living target, and for targets that it can't damage.
	void SetAttackTarget(IDamageableEntity *target);
	void Summon(ICharacterEntity &newSummoner, SummonType type, std::int16_t summonLevel) final;
	void UnSummon() final;
	void NotifyEnemySpottedToAllies(BaseCharacterEntity *enemy) override;
	void NotifyEnemySpotted(BaseCharacterEntity *ally, BaseCharacterEntity *enemy) override;
	// What lives in a pen can be hurt only by those who may open it.
	bool CanReceiveDamageFrom(IGameEntity *attacker) override;
	// Also costs the attacker mp, food and water, and tires them, in proportion to the damage.
	void ReceivedDamage(IGameEntity *attacker, CombatAmountType type, int damage) override;
	void Killed(IGameEntity *lastAttacker) override;
	void Respawn() override; // revives the corpse at its spawn position, in place of a replacement
	void DestroyAndRespawn();

	void OnLoaded(const Json &json, Loader &loader) override;

protected:
	void InitialRequiredComponents() override;
	void EntityAwake() override;
	void EntityUpdate() override;
	void SetupNetElements(NetworkSetup &net) override;
	void SetupNetwork(NetworkSetup &net) override;
	void OnObserved() override;
	bool CarriesItems() const override { return false; }
	float GetDamageEffectiveness(BaseCharacterEntity *attacker, const CharacterItem *weapon) override;
	void OnAttacked(BaseCharacterEntity &attacker) override;

private:
	void SetSpawnPosition(Vector3 position);
	void UpdateOnServer();
	void VanishAtDaybreak();
	bool IsAtRest();
	void WakeUp();
	void CreateMarkers();
	void StayNearSummoner();
	void DropLoot(const std::vector<ObjectId> &looters);
	void OnRandomDropItem(BaseItem &item, std::int16_t amount, const std::vector<ObjectId> &looters);
	void ReportDeathToPen();
	void NetFuncOnMonsterDestroy();

	SyncField<ObjectId> summonerObjectId;
	SyncField<SummonType> summonType;
	mutable Ref<BaseCharacterEntity> summoner; // cached
	bool hasMarkers = false;                   // clients

	// Server.
	std::vector<ReceivedDamageRecord> receivedDamageRecords; // in the order of the first hit
	Ref<MonsterSpawnArea> spawnArea;
	Ref<WaveSpawnArea> waveSpawnArea;
	Vector3 spawnPosition = Zero;
	bool isDeathHandled = false;
	Corpse corpse;
	float unobservedTime = 0.0f; // seconds since it was observed, woken or found restless
};

// The monster of a 3D game.
class MonsterCharacterEntity : public BaseMonsterCharacterEntity
{
public:
	static void Describe(ClassInfo<MonsterCharacterEntity> &c);
};

// The monster of a 2D game.
class MonsterCharacterEntity2D : public BaseMonsterCharacterEntity
{
public:
	static void Describe(ClassInfo<MonsterCharacterEntity2D> &c);
};
}
