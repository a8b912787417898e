#include "core/game/SocialSystemSetting.h"

#include <algorithm>
#include <limits>

#include "character/inventory/Inventory.h"
#include "character/records/IPlayerCharacterData.h"
#include "character/social/GuildData.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/rules/BaseGameplayRule.h"
#include "core/rules/GameDataHelpers.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SocialSystemSetting::Describe(ClassInfo<SocialSystemSetting> &c)
{
	c.Base<Asset>();
	c.Fields<&SocialSystemSetting::maxPartyMember, &SocialSystemSetting::partyMemberCanInvite,
			 &SocialSystemSetting::partyMemberCanKick, &SocialSystemSetting::maxGuildMember,
			 &SocialSystemSetting::minGuildNameLength, &SocialSystemSetting::maxGuildNameLength,
			 &SocialSystemSetting::minGuildRoleNameLength, &SocialSystemSetting::maxGuildRoleNameLength,
			 &SocialSystemSetting::maxGuildMessageLength, &SocialSystemSetting::guildMemberRoles,
			 &SocialSystemSetting::maxShareExpPercentage, &SocialSystemSetting::createGuildRequireItems,
			 &SocialSystemSetting::createGuildRequiredGold, &SocialSystemSetting::guildExpTree,
			 &SocialSystemSetting::guildMaxLevel, &SocialSystemSetting::guildExpCalculator,
			 &SocialSystemSetting::guildCalculateExp>();
}

void SocialSystemSetting::OnLoaded(const Json &, Loader &)
{
	if (guildCalculateExp)
		guildExpTree = guildExpCalculator.MakeExpTree(guildMaxLevel);
}

const ItemAmounts &SocialSystemSetting::CacheCreateGuildRequireItems() const
{
	if (!cacheCreateGuildRequireItems)
		GameDataHelpers::CombineItems(cacheCreateGuildRequireItems.emplace(), createGuildRequireItems);
	return *cacheCreateGuildRequireItems;
}

bool SocialSystemSetting::CanCreateGuild(IPlayerCharacterData &character, GameMessage &gameMessage) const
{
	gameMessage = GameMessage::None;
	if (!GameInstance::Singleton()->GameplayRule()->CurrenciesEnoughToCreateGuild(character, *this))
		gameMessage = GameMessage::NotEnoughGold;
	else if (!HasItems(character, createGuildRequireItems))
		gameMessage = GameMessage::NotEnoughItems;
	return gameMessage == GameMessage::None;
}

void SocialSystemSetting::DecreaseCreateGuildResource(IPlayerCharacterData &character) const
{
	TakeItems(character, createGuildRequireItems);
	GameInstance::Singleton()->GameplayRule()->DecreaseCurrenciesWhenCreateGuild(character, *this);
}

int SocialSystemSetting::GetNextLevelExp(const std::vector<int> &expTree, int level)
{
	return level >= 1 && level <= static_cast<int>(expTree.size()) ? expTree[static_cast<std::size_t>(level) - 1] : 0;
}

GuildData &SocialSystemSetting::IncreaseGuildExp(GuildData &guild, int exp) const
{
	CalculateIncreasedGuildExp(guildExpTree, guild.level, std::int64_t{guild.exp} + exp, guild.skillPoint, guild.level,
							   guild.exp, guild.skillPoint);
	return guild;
}

bool SocialSystemSetting::CalculateIncreasedGuildExp(const std::vector<int> &expTree, std::int16_t level,
													 std::int64_t exp, std::int16_t skillPoint,
													 std::int16_t &resultLevel, std::int32_t &resultExp,
													 std::int16_t &resultSkillPoint)
{
	const std::int16_t oldLevel = level;
	for (int next = GetNextLevelExp(expTree, level); next > 0 && exp >= next; next = GetNextLevelExp(expTree, level))
	{
		exp -= next;
		++level;
		if (skillPoint < std::numeric_limits<std::int16_t>::max())
			++skillPoint;
	}
	resultLevel = level;
	resultExp = static_cast<std::int32_t>(std::min<std::int64_t>(exp, std::numeric_limits<std::int32_t>::max()));
	resultSkillPoint = skillPoint;
	return level != oldLevel;
}

}
