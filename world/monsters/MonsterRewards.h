#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/object/Object.h"
#include "engine/net/wire/WireTypes.h"

// Server: who has damaged a monster, and what each of them gets when it dies.
namespace Talvaro
{

class BaseCharacterEntity;
struct Reward;

struct ReceivedDamageRecord
{
	Ref<BaseCharacterEntity> attacker;
	double lastReceivedDamageTime = 0.0; // unscaled
	std::int64_t totalReceivedDamage = 0;
};

void RecordDamage(std::vector<ReceivedDamageRecord> &records, BaseCharacterEntity &attacker, int damage, double time);

// Each player gets the part of the reward that their damage is of `maxHp`, less their guild's share, and shared with
// their party or pet. Returns those who have the first right to the drops: the player who dealt the most damage, and
// their party if it shares items.
std::vector<ObjectId> DistributeReward(const std::vector<ReceivedDamageRecord> &records, const Reward &reward,
									   int maxHp);
}
