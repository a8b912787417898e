/*
 * Test doubles that let character, inventory and crafting rules run without a world or a network.
 * FakeEntity joins a real data record to an entity interface, so rules work on true stats and
 * items, while calls that would reach the world do nothing, give fixed answers or leave a trace in
 * a field that a test reads afterwards. FakePlayer and FakeMonster add what their own interfaces
 * ask for. FakeSession registers itself as the current session, hands out its one monster for
 * every spawn and notes the rewards announced through it.
 */
#pragma once

#include <string>
#include <vector>

#include "character/CharacterLookups.h"
#include "character/ICharacterSession.h"
#include "character/PlayerCharacterData.h"
#include "core/BaseGameplayRule.h"
#include "core/CombatAmountType.h"
#include "core/GameInstance.h"
#include "core/ICharacterEntity.h"
#include "core/MonsterCharacter.h"
#include "core/MovementState.h"
#include "engine/core/EnumNames.h"
#include "engine/core/SceneObject.h"

namespace Talvaro
{

// A character in the world as far as rules need one: a record with a place, which writes down what is done to it.
template <class Data, class Interface> class FakeEntity : public Data, public Interface
{
public:
	Talvaro::MovementState movementState = Talvaro::MovementState::None;
	// Not owned, and null until a test sets it. MovementTransform dereferences it, so code that
	// asks for a position needs it set first; GetDamageTransform just passes the pointer on.
	SceneObject *place = nullptr;
	// Filled in call order, so a test can check the sequence of effects as well as their amounts.
	std::vector<std::string> heard; // "HpRecovery 3", "damage 5", "validated"
	int rewardedExp = 0;

	BaseGameEntity *Entity() override { return nullptr; }
	SceneObject &MovementTransform() const override { return *place; }
	// The same for all fakes, and the one id that FakeSession::FindMonster answers to. Two fakes
	// can't be told apart by it.
	std::uint32_t ObjectId() const override { return 7; }
	bool IsServer() const override { return true; }
	// Follows the health in the data record: 1 is alive, 0 or less is dead. A test kills a
	// character by setting currentHp.
	bool IsDead() const override { return this->currentHp < 1; }
	bool CanUseItem() const override { return true; }
	bool CanUseSkill() const override { return true; }
	bool IsAlly(ICharacterEntity &) override { return false; }
	bool IsEnemy(ICharacterEntity &) override { return false; }
	Talvaro::MovementState MovementState() const override { return movementState; }
	Talvaro::ExtraMovementState ExtraMovementState() const override { return {}; }
	float StoppingDistance() const override { return 0.0f; }
	SceneObject *GetTargetEntity() const override { return nullptr; }
	std::vector<ICharacterEntity *> FindCharacters(float) override { return {}; }
	std::vector<IBuildingEntity *> FindBuildings(float) override { return {}; }
	float GetAttackDistance(bool) const override { return 0.0f; }
	float GetAttackFov(bool) const override { return 0.0f; }
	bool ValidateAmmo(const CharacterItem *, std::int16_t) const override { return true; }
	void ReduceAmmo(const CharacterItem *, bool, DamageAmounts &, std::int16_t) override {}
	void LaunchDamageEntity(const DamageInfo &, bool, const CharacterItem *, const DamageAmounts &, BaseSkill *,
							std::int16_t, Vector3, Vector3) override
	{
	}
	SceneObject *GetDamageTransform(const DamageInfo &, bool) const override { return place; }
	Vector3 AimPosition() const override { return Zero; }
	void ApplyBuff(int, BuffType, std::int16_t, IGameEntity *) override {}
	void Mount(const Ref<IVehicleEntity> &) override {}
	// Only notes the amount. The health stays as it is, so a hit can't kill a fake.
	void ReceivedDamage(IGameEntity *, CombatAmountType, int damage) override
	{
		heard.push_back("damage " + std::to_string(damage));
	}
	void RequestCombatAmount(CombatAmountType type, int amount) override
	{
		// The text holds the name of the enumerator, so renaming one changes what tests have to
		// expect.
		heard.push_back(std::string(NameOf(type)) + " " + std::to_string(amount));
	}
	// Adds up over calls and takes the plain exp of the reward; the float and the kind of reward
	// are ignored.
	void RewardExp(const Reward &reward, float, RewardGivenType) override { rewardedExp += reward.exp; }
	void ValidateRecovery(IGameEntity *) override { heard.push_back("validated"); }
	Vector3 GetSummonPosition() const override { return One; }
	Quaternion GetSummonRotation() const override { return NoRotation; }
};

class FakePlayer : public FakeEntity<PlayerCharacterData, IPlayerCharacterEntity>
{
public:
	const std::vector<PlayerCharacter *> &PlayerCharacters() const override
	{
		// Static because a reference is returned: a local vector would be gone before the caller
		// could read it.
		static const std::vector<PlayerCharacter *> none;
		return none;
	}
	void SendGameMessage(GameMessage) override {}
	void StartFishing(const CharacterItem *, bool, Vector3) override {}
	void ReturnToLife() override {}
};

class FakeMonster : public Object, public FakeEntity<CharacterData, IMonsterCharacterEntity>
{
public:
	Talvaro::SummonType summonType = Talvaro::SummonType::None;
	bool isGone = false;

	Talvaro::MonsterCharacter *MonsterCharacter() const override
	{
		// Looked up on each call, so the answer follows a changed dataId and needs a loaded game.
		return GameInstance::MonsterCharacters().Find(dataId);
	}
	Talvaro::SummonType SummonType() const override { return summonType; }
	bool IsSummoned() const override { return summonType != Talvaro::SummonType::None; }
	ICharacterEntity *Summoner() const override { return nullptr; }
	bool IsInWoori() const override { return false; }
	void Summon(ICharacterEntity &, Talvaro::SummonType type, std::int16_t summonLevel) override
	{
		summonType = type;
		SetLevel(summonLevel);
		// A fixed health whatever the level, so that a summoned monster counts as alive.
		SetCurrentHp(50);
	}
	// Only raises a flag; the object stays valid for the test to look at.
	void UnSummon() override { isGone = true; }
};

// The session of the current peer for as long as this lives.
class FakeSession : public ICharacterSession
{
public:
	// Only one session may live at a time: the destructor clears the registration without checking
	// whose it is.
	FakeSession() { SetCurrent(this); }
	~FakeSession() override { SetCurrent(nullptr); }

	GuildData *guild = nullptr;
	std::string online;
	FakeMonster monster;
	std::vector<std::string> notices; // "Sword 1"

	GuildData *TryGetGuild(std::int32_t) override { return guild; }
	bool IsCharacterOnline(std::string_view characterId) override { return characterId == online; }
	IMonsterCharacterEntity *SpawnMonster(const Ref<IMonsterCharacterEntity> &, Vector3, const Quaternion &) override
	{
		// The prototype and the place are ignored. A second spawn returns the same object with the
		// state the first one left, and the pointer is valid only as long as the session.
		return &monster;
	}
	IMonsterCharacterEntity *FindMonster(std::uint32_t objectId) override { return objectId == 7 ? &monster : nullptr; }
	void SendNotifyRewardItem(ICharacterEntity &, std::int32_t dataId, std::int16_t amount) override
	{
		// The result of Find is used unchecked, so the item has to be part of the loaded game.
		notices.push_back(GameInstance::Items().Find(dataId)->Name() + " " + std::to_string(amount));
	}
};

}
