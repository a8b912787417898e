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

// A character without a scene that writes down what rules do to it.
template <class Character> class FakeEntity : public Character
{
public:
	MovementState movementState = MovementState::None;
	SceneObject *place = nullptr;
	std::vector<std::string> heard; // "HpRecovery 3", "damage 5", "validated"
	int rewardedExp = 0;

	SceneObject &MovementTransform() const override { return *place; }
	MovementState GetMovementState() const override { return movementState; }
	void ReceivedDamage(IGameEntity *, CombatAmountType, int damage) override
	{
		heard.push_back("damage " + std::to_string(damage));
	}
	void RequestCombatAmount(CombatAmountType type, int amount) override
	{
		heard.push_back(std::string(NameOf(type)) + " " + std::to_string(amount));
	}
	void RewardExp(const Reward &reward, float, RewardGivenType) override { rewardedExp += reward.exp; }
	void ValidateRecovery(IGameEntity *) override { heard.push_back("validated"); }
	Vector3 GetSummonPosition() const override { return One; }
	Quaternion GetSummonRotation() const override { return NoRotation; }
};

using FakePlayer = FakeEntity<TestPlayer>;

class FakeMonster : public FakeEntity<TestMonster>
{
public:
	SummonType summonType = SummonType::None;
	bool isGone = false;

	ObjectId GetObjectId() const override { return 7; }
	SummonType GetSummonType() const override { return summonType; }
	void UnSummon() override { isGone = true; }
};

// The session of the current peer for as long as this lives.
class FakeSession : public ICharacterSession
{
public:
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
		return &monster;
	}
	IMonsterCharacterEntity *FindMonster(std::uint32_t objectId) override { return objectId == 7 ? &monster : nullptr; }
	void SendNotifyRewardItem(ICharacterEntity &, std::int32_t dataId, std::int16_t amount) override
	{
		notices.push_back(GameInstance::Items().Find(dataId)->Name() + " " + std::to_string(amount));
	}
};

}
