#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "character/social/GuildRoleData.h"
#include "core/game/GameMessage.h"
#include "core/rules/AmountMap.h"
#include "core/rules/Amounts.h"
#include "core/util/GraphCalculator.h"
#include "engine/core/content/Content.h"
#include "engine/core/content/ILoadListener.h"

namespace Talvaro
{

class GuildData;
class IPlayerCharacterData;

// Party and guild settings.
class SocialSystemSetting : public Asset, public ILoadListener
{
public:
	int maxPartyMember = 8;
	bool partyMemberCanInvite = false;
	bool partyMemberCanKick = false;
	int maxGuildMember = 50;
	int minGuildNameLength = 2;
	int maxGuildNameLength = 16;
	int minGuildRoleNameLength = 2;
	int maxGuildRoleNameLength = 16;
	int maxGuildMessageLength = 140;
	std::vector<GuildRoleData> guildMemberRoles = {
		// initial roles of a new guild
		{"Master", true, true, 0}, {"Member 1"}, {"Member 2"}, {"Member 3"}, {"Member 4"}, {"Member 5"},
	};
	std::uint8_t maxShareExpPercentage = 20; // upper limit per role
	std::vector<ItemAmount> createGuildRequireItems;
	int createGuildRequiredGold = 1000;
	std::vector<int> guildExpTree; // experience needed for each level-up, starting at level 1

	// With `guildCalculateExp`, the curve replaces `guildExpTree` when the asset is loaded.
	std::int16_t guildMaxLevel = 0;
	Int32GraphCalculator guildExpCalculator;
	bool guildCalculateExp = false;

	static void Describe(ClassInfo<SocialSystemSetting> &c);
	void OnLoaded(const Json &json, Loader &loader) override;

	const ItemAmounts &CacheCreateGuildRequireItems() const;
	bool CanCreateGuild(IPlayerCharacterData &character, GameMessage &gameMessage) const;
	// Call only after CanCreateGuild has succeeded.
	void DecreaseCreateGuildResource(IPlayerCharacterData &character) const;

	// 0 when there is no next level.
	int GetNextLevelExp(int level) const { return GetNextLevelExp(guildExpTree, level); }
	static int GetNextLevelExp(const std::vector<int> &expTree, int level);
	GuildData &IncreaseGuildExp(GuildData &guild, int exp) const;
	// Returns whether the guild leveled up. Each level grants one skill point.
	static bool CalculateIncreasedGuildExp(const std::vector<int> &expTree, std::int16_t level, std::int64_t exp,
										   std::int16_t skillPoint, std::int16_t &resultLevel, std::int32_t &resultExp,
										   std::int16_t &resultSkillPoint);

private:
	mutable std::optional<ItemAmounts> cacheCreateGuildRequireItems;
};

}
