#include "world/monsters/MonsterRewards.h"

#include <algorithm>

#include "character/records/CharacterLookups.h"
#include "core/rules/BaseGameplayRule.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/PlayerRegistry.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// Pays the guild and returns the fraction of the experience that it took.
float PayGuildShare(BaseGameNetworkManager &session, BasePlayerCharacterEntity &player, int exp, float damageRate)
{
	GuildData *guild = player.GuildId() > 0 ? session.TryGetGuild(player.GuildId()) : nullptr;
	const float share = guild ? static_cast<float>(guild->ShareExpPercentage(player.Id())) * 0.01f : 0.0f;
	if (share > 0.0f)
		session.Guilds().IncreaseGuildExp(player, static_cast<int>(damageRate * (share * static_cast<float>(exp))));
	return share;
}

// A pet takes half, even one that is not in the world.
void RewardOwnExp(BasePlayerCharacterEntity &player, const Reward &reward, float multiplier)
{
	if (const int pet = IndexOfSummon(player, SummonType::Pet); pet >= 0)
	{
		multiplier *= 0.5f;
		if (IMonsterCharacterEntity *entity = player.Summons()[pet]->CacheEntity())
			entity->RewardExp(reward, multiplier, RewardGivenType::KillMonster);
	}
	player.RewardExp(reward, multiplier, RewardGivenType::KillMonster);
}

// Returns the player and the party members with whom they share items.
std::vector<ObjectId> RewardPlayer(BaseGameNetworkManager &session, BasePlayerCharacterEntity &player,
								   const Reward &reward, float damageRate)
{
	std::vector<ObjectId> sharers{player.GetObjectId()};
	const float keptShare = 1.0f - PayGuildShare(session, player, reward.exp, damageRate);
	const PartyData *party = player.PartyId() > 0 ? session.Parties().TryGetParty(player.PartyId()) : nullptr;
	if (party)
	{
		const auto memberCount = static_cast<float>(party->CountMember()); // offline members included
		for (const std::string &memberId : party->GetMemberIds())
		{
			BasePlayerCharacterEntity *member = session.PlayerCharacters().TryGetPlayerCharacterById(memberId);
			if (member && party->shareExp)
				member->RewardExp(reward, damageRate * (keptShare / memberCount), RewardGivenType::PartyShare);
			if (member && party->shareItem)
			{
				sharers.push_back(member->GetObjectId());
				member->RewardCurrencies(reward, damageRate * (1.0f / memberCount), RewardGivenType::PartyShare);
			}
		}
	}
	if (!party || !party->shareExp)
		RewardOwnExp(player, reward, damageRate * keptShare);
	if (!party || !party->shareItem)
		player.RewardCurrencies(reward, damageRate, RewardGivenType::KillMonster);
	return sharers;
}

}

void RecordDamage(std::vector<ReceivedDamageRecord> &records, BaseCharacterEntity &attacker, int damage, double time)
{
	std::erase_if(records, [](const ReceivedDamageRecord &record) { return !record.attacker; });
	auto found =
		std::ranges::find_if(records, [&](const ReceivedDamageRecord &record) { return record.attacker == &attacker; });
	if (found == records.end())
		found = records.insert(found, {.attacker = &attacker});
	found->lastReceivedDamageTime = time;
	found->totalReceivedDamage += damage;
}

std::vector<ObjectId> DistributeReward(const std::vector<ReceivedDamageRecord> &records, const Reward &reward,
									   int maxHp)
{
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	std::vector<ObjectId> looters;
	float bestRate = 0.0f;
	for (const ReceivedDamageRecord &record : records)
	{
		auto *player = dynamic_cast<BasePlayerCharacterEntity *>(record.attacker.Get());
		if (!session || !player || record.totalReceivedDamage <= 0) // misses alone earn nothing
			continue;
		const float rate =
			std::min(static_cast<float>(record.totalReceivedDamage) / static_cast<float>(std::max(maxHp, 1)), 1.0f);
		std::vector<ObjectId> sharers = RewardPlayer(*session, *player, reward, rate);
		if (rate > bestRate)
		{
			bestRate = rate;
			looters = std::move(sharers);
		}
	}
	return looters;
}
}
