/*
 * Builds compound operations out of the single ones that a backend supplies. Work on an account
 * follows one pattern: take its ownership lock without waiting, read or change the data, and give
 * the lock back on failure. TakeAccount keeps the lock when it succeeds, whereas
 * DeleteUnownedCharacter returns it in either case. LoadGuild turns a stored guild record into the
 * guild object used in play.
 */
#include "server/database/sql/BaseDatabase.h"

#include "character/inventory/StorageId.h"
#include "character/social/GuildData.h"
#include "engine/core/object/Describe.h"
#include "server/database/tables/StoredGuild.h"

namespace Talvaro::MMO
{

void BaseDatabase::Describe(ClassInfo<BaseDatabase> &c)
{
	c.Base<Component>();
}

bool BaseDatabase::CommitSaveAndUnlock(const SaveWork &work, const std::vector<std::string> &lockNames)
{
	// If the work rolls back or the save throws, the locks stay held, so no other server can take
	// over data that is not yet saved.
	if (!CommitSave(work))
		return false;
	for (const std::string &name : lockNames)
		Unlock(name);
	return true;
}

TakenAccount BaseDatabase::TakeAccount(const std::string &userId, const std::string &accessToken,
									   const std::string &characterId)
{
	TakenAccount account{.isTokenValid = ValidateAccessToken(userId, accessToken)};
	const std::string lock = AccountLock(userId);
	// The token is checked first, so a wrong one never locks the account. A valid token with
	// isLocked false means that the lock is already held, perhaps by this server.
	if (!account.isTokenValid || !TryLock(lock))
		return account;
	try
	{
		// Read only under the lock, or a save by the previous holder could still change the
		// values. A null character is no error: the account stays locked.
		account.character = ReadCharacter(userId, characterId);
		account.instanceId = ReadCharacterInstance(characterId);
		account.gold = GetGold(userId);
		account.cash = GetCash(userId);
		account.userLevel = GetUserLevel(userId);
		account.storage = ReadStorageItems(StorageType::Player, userId);
	}
	catch (...)
	{
		Unlock(lock);
		throw;
	}
	account.isLocked = true;
	return account;
}

std::optional<CharacterGroups> BaseDatabase::DeleteUnownedCharacter(const std::string &userId, const std::string &id)
{
	const std::string lock = AccountLock(userId);
	if (!TryLock(lock))
		return std::nullopt;
	CharacterGroups groups;
	const auto leaveAndDelete = [&]
	{
		// Read before the deletion, since ReadGroupOf gives 0 once the character's row is gone. A
		// rerun after a deadlock overwrites both ids.
		groups = {ReadGroupOf(GroupKind::Party, id), ReadGroupOf(GroupKind::Guild, id)};
		// As in play, a group ends when its leader leaves.
		if (LockGroup(GroupKind::Party, groups.partyId) == id)
			DeleteParty(groups.partyId);
		if (LockGroup(GroupKind::Guild, groups.guildId) == id)
			DeleteGuild(groups.guildId);
		DeleteCharacter(userId, id);
		return true;
	};
	try
	{
		Transact(leaveAndDelete);
	}
	catch (...)
	{
		Unlock(lock);
		throw;
	}
	// Only after the transaction, so whoever takes the account next no longer finds the character.
	Unlock(lock);
	return groups;
}

Shared<GuildData> BaseDatabase::ReadGuild(std::int32_t id, const std::vector<GuildRoleData> &defaultGuildRoles)
{
	return LoadGuild(ReadStoredGuild(id), defaultGuildRoles);
}

Shared<GuildData> LoadGuild(const Shared<StoredGuild> &stored, const std::vector<GuildRoleData> &defaultGuildRoles)
{
	if (!stored)
		return nullptr;
	auto guild = std::make_shared<GuildData>(stored->id, stored->guildName, stored->leaderId, defaultGuildRoles);
	guild->level = stored->level;
	guild->exp = stored->exp;
	guild->skillPoint = stored->skillPoint;
	guild->guildMessage = stored->guildMessage;
	guild->gold = stored->gold;
	// Roles without a stored entry stay as the constructor made them from the defaults.
	for (const auto &[number, role] : stored->roles)
		guild->SetRole(number, role.roleName, role.canInvite, role.canKick, role.shareExpPercentage);
	for (const auto &[member, role] : stored->members)
		guild->AddMember(member, role);
	for (const auto &[dataId, level] : stored->skillLevels)
		guild->SetSkillLevel(dataId, level);
	return guild;
}

}
