/*
 * Keeps a map server's guilds in step with the database and the other map servers. OnGuildChanged
 * and OnMemberChanged choose how a change is stored and relayed; OnUpdateGuild applies a relayed
 * one and has the guild read again. ReadGroup, AddCopy, RemoveCopy and ReconcileSettings serve the
 * base replica when it compares a copy with the stored guild. Two things take another path: a
 * founding is a save operation that also takes the price, and experience is added in the database
 * before the copy shows it.
 */
#include "server/mmo/map/MapGuildService.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "character/inventory/Inventory.h"
#include "core/game/SocialSystemSetting.h"
#include "core/util/GenericUtils.h"
#include "core/util/Names.h"
#include "core/util/Saturate.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "server/mmo/map/MapSaver.h"
#include "server/mmo/map/SaveOperation.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

namespace
{

using GuildChange = UpdateGuildMessage::UpdateType;

UpdateGuildMessage ProgressMessage(std::int32_t id, std::int16_t level, std::int32_t exp, std::int16_t skillPoint)
{
	return {.type = GuildChange::LevelExpSkillPoint, .id = id, .level = level, .exp = exp, .skillPoint = skillPoint};
}

// Level and experience only grow, which orders the reports of different servers.
bool IsBehind(std::int16_t level, std::int32_t exp, const GuildData &guild)
{
	// The level decides, and the experience only between equal levels: level 3 with 900 is behind
	// level 4 with 10. Equal progress is not behind.
	return std::tie(level, exp) < std::tie(guild.level, guild.exp);
}

// For the changes that set one of the guild's or a member's values.
bool WriteGuildChange(BaseDatabase &database, const UpdateGuildMessage &change)
{
	// The message and the roles belong to the guild itself. The other kinds name a character who
	// may have left meanwhile, so their stored guild is checked first and a mismatch refuses the
	// write.
	if (change.type == GuildChange::SetGuildMessage)
		database.UpdateGuildMessage(change.id, change.guildMessage);
	else if (change.type == GuildChange::SetGuildRole)
		database.UpdateGuildRole(change.id, change.guildRole, change.roleName, change.canInvite, change.canKick,
								 change.shareExpPercentage);
	else if (database.ReadGroupOf(GroupKind::Guild, change.characterId) != change.id)
		return false;
	else if (change.type == GuildChange::SetGuildMemberRole)
		database.UpdateGuildMemberRole(change.characterId, change.guildRole);
	else
	{
		// Without the leadership, the leader's role reads back as the lowest one.
		database.UpdateGuildMemberRole(database.LockGroup(GroupKind::Guild, change.id).value_or(""),
									   GuildData::LeaderRole);
		// The former leader had to be looked up before this line replaces them.
		database.UpdateGuildLeader(change.id, change.characterId);
		database.UpdateGuildMemberRole(change.characterId, GuildData::LeaderRole);
	}
	return true;
}

}

// Takes the price of a guild and creates its row, in one save.
class MapGuildService::Founding final : public SaveOperation
{
public:
	Founding(MapGuildService &guilds, Player &player, std::string name)
		: SaveOperation(&player), service(guilds), founder(&player), founderId(player.Id()), guildName(std::move(name))
	{
	}

	bool Begin() override
	{
		// Checks again, as things may have changed since the founding was queued. It must be the
		// base version: the override refuses anyone in `founders`, where this player already is.
		if (!service.GuildService::CanCreateGuild(*founder, guildName))
			return false;
		// A copy of the bag from before the payment. What was taken is found by comparing the two,
		// since the call that takes the price doesn't report it.
		std::vector<Shared<CharacterItem>> bag;
		for (const Shared<CharacterItem> &item : founder->NonEquipItems())
			bag.push_back(IsEmptySlot(item) ? nullptr : item->Clone());
		const std::int32_t gold = founder->Gold();

		GuildData::SystemSetting().DecreaseCreateGuildResource(*founder);

		paidGold = gold - founder->Gold();
		for (const Shared<CharacterItem> &item : bag)
		{
			if (!item)
				continue;
			// A stack that is gone counts as 0 left. Of 10 items with 4 left, 6 were paid; of 10
			// with none left, all 10.
			const int index = IndexOfNonEquipItem(*founder, item->id);
			const int amountLeft = index < 0 ? 0 : founder->NonEquipItems()[index]->amount;
			if (amountLeft >= item->amount)
				continue;
			item->amount = static_cast<std::int16_t>(item->amount - amountLeft);
			// The rest of the stack still has the old id, so the paid part needs its own in case
			// it is given back.
			if (amountLeft > 0)
				item->id = GenericUtils::GetUniqueId();
			paidItems.push_back(item);
		}
		return true;
	}

	bool Write(BaseDatabase &database) override
	{
		// Locked before the lookup, so that two foundings can't both find the same name free.
		database.LockGuildNames();
		isNameTaken = database.FindGuildName(guildName) > 0;
		if (isNameTaken || database.ReadGroupOf(GroupKind::Guild, founderId) > 0)
			return false;
		guildId = database.CreateGuild(guildName, founderId);
		database.UpdateCharacterGuild(founderId, guildId, GuildData::LeaderRole);
		return guildId > 0;
	}

	// Adds back what Begin took instead of restoring the old state, so gold and items gained since
	// then are kept.
	void Refund(Player &player) override
	{
		// Added in 64 bits and capped: 2,147,483,000 plus 1,000 gives 2,147,483,647 instead of
		// overflowing.
		player.SetGold(static_cast<std::int32_t>(
			std::min<std::int64_t>(std::int64_t{player.Gold()} + paidGold, std::numeric_limits<std::int32_t>::max())));
		for (const Shared<CharacterItem> &item : paidItems)
			IncreaseItems(player, item);
	}

	void Finish(SaveResult result) override
	{
		// Comes before the early return, so that each outcome frees the character. Otherwise they
		// could not found or join a guild here, and IsSettled would stay false.
		service.founders.erase(founderId);
		if (!founder || result == SaveResult::Cancelled)
			return;
		if (result == SaveResult::Applied)
			service.OnGuildFounded(*founder, guildId, guildName);
		else
			service.Refuse(*founder, result == SaveResult::Refused && isNameTaken ? GameMessage::ExistedGuildName
																				  : GameMessage::ServiceNotAvailable);
	}

private:
	MapGuildService &service;
	// Null once the player is gone, which is why Write and Finish use the id instead.
	const Ref<Player> founder;
	const std::string founderId, guildName;
	std::int32_t paidGold = 0;
	std::vector<Shared<CharacterItem>> paidItems;

	// Set by Write.
	bool isNameTaken = false;
	std::int32_t guildId = 0;
};

MapGuildService::MapGuildService(MapNetworkManager &owner)
	: GuildService(owner), GroupReplica(owner, *this, GroupKind::Guild)
{
}

bool MapGuildService::CanCreateGuild(Player &player, const std::string &guildName)
{
	if (!founders.contains(player.Id()))
		return GuildService::CanCreateGuild(player, guildName);
	Refuse(player, GameMessage::JoinedAnotherGuild);
	return false;
}

GuildData *MapGuildService::CanAddGuildMember(Player &inviter, Player &accepter)
{
	// Someone whose founding is being stored has no guild yet, but would end up in two if they
	// accepted.
	if (founders.contains(accepter.Id()))
		return Refuse(accepter, GameMessage::JoinedAnotherGuild);
	return GuildService::CanAddGuildMember(inviter, accepter);
}

void MapGuildService::CreateGuild(Player &player, const std::string &guildName)
{
	if (!CanCreateGuild(player, guildName))
		return;
	// Marked before the save is queued; Founding::Finish takes the mark away.
	founders.insert(player.Id());
	map.Saves().Add(std::make_shared<Founding>(*this, player, guildName));
}

void MapGuildService::IncreaseGuildExp(Player &player, std::int32_t exp)
{
	// The copy stays as it is until the database has returned the new totals.
	if (const GuildData *guild = CanIncreaseGuildExp(player, exp))
		IncreaseGuildExpRoutine(guild->id, exp);
}

void MapGuildService::OnUpdateGuild(const UpdateGuildMessage &change)
{
	if (change.type == GuildChange::LevelExpSkillPoint)
	{
		ApplyProgress(change);
		return;
	}
	ApplyChange(change);
	RefreshIfLoaded(change.id);
}

void MapGuildService::RefreshAll()
{
	for (const auto &[id, guild] : guilds)
		RefreshIfLoaded(id);
}

// Stores nothing: Founding::Write has already created the row and the leader's membership, so only
// the copy and the relays are left to do.
void MapGuildService::OnGuildFounded(Player &founder, std::int32_t id, const std::string &guildName)
{
	const GuildData &guild = guilds[id] = GuildData(id, guildName, founder);
	founder.SetSharedGuildExp(0);
	AttachMember(founder, id);
	Relay({.type = GuildChange::Create, .id = id, .guildName = guildName, .characterId = guild.leaderId});
	RelayMemberChange({.type = UpdateSocialMemberMessage::UpdateType::Add, .id = id, .data = guild.GetLeader()});
}

Routine MapGuildService::IncreaseGuildExpRoutine(std::int32_t id, std::int32_t exp)
{
	// Takes along what earlier failures left behind, and clears it so that a second routine can't
	// send it too. If 50 failed and 30 come now, 80 are sent.
	exp = SaturatingAdd(exp, std::exchange(unstoredExp[id], 0));
	const IncreaseGuildExpJob job(map.Database(), id, exp, GuildData::SystemSetting().guildExpTree);
	const GuildExpChange result = co_await job;
	// Adds instead of assigning, because another routine may have put back its own amount during
	// the wait.
	if (job.IsError())
		unstoredExp[id] = SaturatingAdd(unstoredExp[id], exp);
	if (!result.isFound)
		co_return;
	changedIds.insert(id);
	const auto change = ProgressMessage(id, result.resultLevel, result.resultExp, result.resultSkillPoint);
	ApplyProgress(change);
	Relay(change);
}

// Experience arrives with every kill, so the guild is read again only if its skill points differ.
void MapGuildService::ApplyProgress(const UpdateGuildMessage &change)
{
	const GuildData *guild = TryGetGuild(change.id);
	if (!guild || guild->skillPoint != change.skillPoint)
		RefreshIfLoaded(change.id);
	// Late reports of lower progress are dropped. Equal progress is let through, because spending
	// a skill point changes nothing but the points.
	if (guild && !IsBehind(change.level, change.exp, *guild))
		ApplyChange(change);
}

void MapGuildService::StoreSkillLevel(const GuildData &guild, const UpdateGuildMessage &change)
{
	// The point is taken from the stored ones: the guild may have gained a level on another server.
	const auto stored = std::make_shared<StoredGuild>();
	// Each run replaces all of `stored`, so a repeated write starts afresh. The relay shares the
	// object and sends what the last run left in it.
	const auto write = [change, stored](BaseDatabase &database)
	{
		*stored = *database.ReadStoredGuild(change.id);
		const auto skill = std::ranges::find(stored->skillLevels, change.dataId, [](auto &row) { return row.first; });
		const int storedLevel = skill == stored->skillLevels.end() ? 0 : skill->second;
		// The new level must be the one after the stored level: 3 is accepted on 2, but refused if
		// another server has stored 3 already. A skill without a row counts as level 0.
		if (stored->skillPoint <= 0 || storedLevel + 1 != change.level)
			return false;
		// The decrement also changes `stored`, so the relay reports the points that remain.
		database.UpdateGuildSkillLevel(change.id, change.dataId, change.level, --stored->skillPoint);
		return true;
	};
	Store(guild.id, write,
		  [this, change, stored]
		  {
			  Relay(change);
			  Relay({.type = GuildChange::SetGold, .id = change.id, .gold = stored->gold});
			  Relay(ProgressMessage(change.id, stored->level, stored->exp, stored->skillPoint));
		  });
}

void MapGuildService::Relay(const UpdateGuildMessage &change)
{
	map.ChatLink().SendToServer(MMOMessageTypes::UpdateGuild, change);
}

bool MapGuildService::AcceptsName(const std::string &name) const
{
	return IsPlainName(name);
}

void MapGuildService::OnGuildChanged(const GuildData &guild, const UpdateGuildMessage &change)
{
	// Both lambdas copy the change, since they may run after the caller's message is gone.
	const auto relay = [this, change] { Relay(change); };
	const auto write = [change](BaseDatabase &database) { return WriteGuildChange(database, change); };
	switch (change.type)
	{
	case GuildChange::ChangeLeader:
	case GuildChange::SetGuildMessage:
	case GuildChange::SetGuildRole:
	case GuildChange::SetGuildMemberRole:
		Store(change.id, write, relay);
		break;
	case GuildChange::SetSkillLevel:
		StoreSkillLevel(guild, change);
		break;
	case GuildChange::Terminate:
		StoreTermination(guild, relay);
		break;
	case GuildChange::SetGold:
		// Gold is neither stored nor relayed here. A read under way may still carry the old
		// amount, and would set the copy back.
		InvalidateRead(change.id);
		break;
	case GuildChange::Create:             // stored and relayed by the founding
	case GuildChange::LevelExpSkillPoint: // stored and relayed with the skill level
	case GuildChange::UpdateStorage:
		break;
	}
}

void MapGuildService::OnMemberChanged(const SocialGroupData &group, const UpdateSocialMemberMessage &change)
{
	const auto &guild = static_cast<const GuildData &>(group);
	StoreMemberChange(change, guild.MaxMember(), guild.LowestMemberRole());
}

Task<GroupReplica::ReadResult> MapGuildService::ReadGroup(std::int32_t id)
{
	// A failed read and a missing row must stay apart: a null guild means that there is none only
	// if isError is false.
	const ReadGuildJob job(map.Database(), id, GuildData::SystemSetting().guildMemberRoles);
	Shared<GuildData> guild = co_await job;
	co_return ReadResult{job.IsError(), std::move(guild)};
}

void MapGuildService::AddCopy(const SocialGroupData &stored)
{
	guilds[stored.id] = static_cast<const GuildData &>(stored);
}

void MapGuildService::RemoveCopy(std::int32_t id)
{
	ApplyChange({.type = GuildChange::Terminate, .id = id});
}

void MapGuildService::ReconcileSettings(SocialGroupData &storedGroup)
{
	auto &stored = static_cast<GuildData &>(storedGroup);
	const std::int32_t id = stored.id;
	// Needs a loaded guild, as at() throws otherwise. This is the live copy, so each comparison
	// sees what the changes before it have done.
	GuildData &copy = guilds.at(id);
	if (copy.leaderId != stored.leaderId)
		ApplyChange({.type = GuildChange::ChangeLeader, .id = id, .characterId = stored.leaderId});
	if (copy.guildMessage != stored.guildMessage)
		ApplyChange({.type = GuildChange::SetGuildMessage, .id = id, .guildMessage = stored.guildMessage});
	if (copy.gold != stored.gold)
		ApplyChange({.type = GuildChange::SetGold, .id = id, .gold = stored.gold});

	for (std::uint8_t index = 0; const GuildRoleData &role : stored.GetRoles())
	{
		if (copy.GetRole(index) != role)
			ApplyChange({.type = GuildChange::SetGuildRole,
						 .id = id,
						 .guildRole = index,
						 .roleName = role.roleName,
						 .canInvite = role.canInvite,
						 .canKick = role.canKick,
						 .shareExpPercentage = role.shareExpPercentage});
		// A role's number is its position in the list, so equal roles are counted too.
		++index;
	}
	for (const SocialCharacterData &member : stored.GetMembers())
		if (const std::uint8_t role = stored.GetMemberRole(member.id); copy.GetMemberRole(member.id) != role)
			ApplyChange(
				{.type = GuildChange::SetGuildMemberRole, .id = id, .characterId = member.id, .guildRole = role});

	// Adds the skills that only the copy has, at level 0, so that they are reset. Stored {7: 2}
	// and a copy of {7: 1, 9: 1} give {7: 2, 9: 0}, which sets both.
	std::map<std::int32_t, std::int16_t> skills = stored.GetSkillLevels();
	for (const auto &[dataId, level] : copy.GetSkillLevels())
		skills.try_emplace(dataId, 0);
	for (const auto &[dataId, level] : skills)
		if (copy.GetSkillLevel(dataId) != level)
			ApplyChange({.type = GuildChange::SetSkillLevel, .id = id, .level = level, .dataId = dataId});

	// The copy may have had a newer report than this read, so the higher progress wins. Skill
	// points can also fall, so they come from the stored guild: level 4 with 1 point stored and
	// level 5 with 2 in the copy give level 5 with 1.
	const GuildData &newer = IsBehind(stored.level, stored.exp, copy) ? copy : stored;
	if (copy.level != newer.level || copy.exp != newer.exp || copy.skillPoint != stored.skillPoint)
		ApplyChange(ProgressMessage(id, newer.level, newer.exp, stored.skillPoint));
}

}
