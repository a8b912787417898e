/*
 * Lets gameplay rules run without a scene: characters and a session that answer from preset fields
 * and note what was asked of them. A test sets the public fields, runs a rule while a FakeSession
 * is alive, then reads the recorded strings, sums and flags. Damage and recovery are recorded here
 * rather than applied.
 */
#pragma once

#include <string>
#include <vector>

#include "core/contracts/ICharacterSession.h"
#include "core/game/GameInstance.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/rules/CombatAmountType.h"
#include "engine/core/object/EnumNames.h"
#include "tests/support/TestCharacters.h"

namespace Talvaro
{

// A character without a scene that records the calls that rules make on it.
template <class Character> class FakeEntity : public Character
{
public:
	MovementState movementState = MovementState::None;
	SceneObject *transform = nullptr;
	// Entries keep the order of the calls, so a test can check sequence as well as amounts.
	std::vector<std::string> calls; // "HpRecovery 3", "damage 5", "validated"
	int rewardedExp = 0;

	// The test must set `transform` before a rule asks for it, since the default null would be
	// dereferenced here.
	SceneObject &MovementTransform() const override { return *transform; }
	MovementState GetMovementState() const override { return movementState; }
	void ReceivedDamage(IGameEntity *, CombatAmountType, int damage) override
	{
		calls.push_back("damage " + std::to_string(damage));
	}
	void RequestCombatAmount(CombatAmountType type, int amount) override
	{
		calls.push_back(std::string(NameOf(type)) + " " + std::to_string(amount));
	}
	// Adds up over calls: rewards of 10 and 5 exp leave 15. The other arguments are ignored.
	void RewardExp(const Reward &reward, float, RewardGivenType) override { rewardedExp += reward.exp; }
	void ValidateRecovery(IGameEntity *) override { calls.push_back("validated"); }
	Vector3 GetSummonPosition() const override { return One; }
	Quaternion GetSummonRotation() const override { return IdentityRotation; }
};

using FakePlayer = FakeEntity<TestPlayer>;

class FakeMonster : public FakeEntity<TestMonster>
{
public:
	SummonType summonType = SummonType::None;
	bool isUnsummoned = false;

	// Must equal the id that FakeSession::FindMonster accepts, or a lookup by id misses this
	// monster.
	ObjectId GetObjectId() const override { return 7; }
	SummonType GetSummonType() const override { return summonType; }
	void UnSummon() override { isUnsummoned = true; }
};

// Installs itself as the current peer's session for its lifetime.
class FakeSession : public ICharacterSession
{
public:
	FakeSession() { SetCurrent(this); }
	// Clears the current session instead of restoring an earlier one, so two lifetimes must not
	// overlap.
	~FakeSession() override { SetCurrent(nullptr); }

	GuildData *guild = nullptr;
	std::string onlineCharacterId;
	FakeMonster monster;
	std::vector<std::string> rewardNotifications; // "Sword 1"

	GuildData *TryGetGuild(std::int32_t) override { return guild; }
	bool IsCharacterOnline(std::string_view characterId) override { return characterId == onlineCharacterId; }
	// Hands out the same monster for every spawn, so state left by one summon is still there in
	// the next.
	IMonsterCharacterEntity *SpawnMonster(const Ref<IMonsterCharacterEntity> &, Vector3, const Quaternion &) override
	{
		return &monster;
	}
	IMonsterCharacterEntity *FindMonster(std::uint32_t objectId) override { return objectId == 7 ? &monster : nullptr; }
	void WarpCharacter(WarpPortalType, IPlayerCharacterEntity &, const std::string &, Vector3) override {}
	void SendNotifyRewardItem(ICharacterEntity &, std::int32_t dataId, std::int16_t amount) override
	{
		// The item must be registered in GameInstance, because its name is read straight through
		// the found pointer.
		rewardNotifications.push_back(GameInstance::Items().Find(dataId)->Name() + " " + std::to_string(amount));
	}
};

}
