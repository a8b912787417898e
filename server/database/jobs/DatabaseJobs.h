/*
 * Binds each BaseDatabase operation to a job type by giving DatabaseJob the member function, a
 * name and the traits that decide its ordering. The number in a trait such as OfCharacter<1> is
 * the zero-based place of that id among the operation's arguments, as with userId, id and flags in
 * ReadCharacterJob. Most entries are plain aliases, so the arguments of such a job follow the
 * signature of its BaseDatabase method, and changing that signature means checking the numbers
 * here. Two are classes because they adapt something on the way: ReadCharacterJob changes an
 * argument, and ReadGuildJob converts the result.
 */
#pragma once

#include <vector>

#include "character/social/GuildData.h"
#include "character/social/PartyData.h"
#include "server/database/jobs/DatabaseJob.h"
#include "server/database/tables/StoredGuild.h"

// One job type per database operation; see DatabaseJob.h for usage.
namespace Talvaro::MMO
{

// --- Several operations as one transaction; see BaseDatabase::CommitSave. The result says whether it landed. Reads of
// characters, groups and buildings that start later wait for it.
using TransactionJob = DatabaseJob<&BaseDatabase::CommitSave, "TransactionJob", OneSaveAtATime>;
using SaveJob = DatabaseJob<&BaseDatabase::CommitSaveAndUnlock, "SaveJob", OneSaveAtATime>;

// --- Ownership. A lock is returned only after all writes that were started before.
using TryLockJob = DatabaseJob<&BaseDatabase::TryLock, "TryLockJob", OfLock<0>, Detached>;
using UnlockJob = DatabaseJob<&BaseDatabase::Unlock, "UnlockJob", OfLock<0>, AfterEarlierWrites>;
using TakeAccountJob = DatabaseJob<&BaseDatabase::TakeAccount, "TakeAccountJob", OfAccount<0>, OfAccountLock, Detached>;

// --- Accounts.
using ValidateUserLoginJob =
	DatabaseJob<&BaseDatabase::ValidateUserLogin, "ValidateUserLoginJob", Detached, ShowsConnection>;
using ValidateAccessTokenJob = DatabaseJob<&BaseDatabase::ValidateAccessToken, "ValidateAccessTokenJob", OfAccount<0>>;
using GetUserLevelJob = DatabaseJob<&BaseDatabase::GetUserLevel, "GetUserLevelJob", OfAccount<0>>;
using GetGoldJob = DatabaseJob<&BaseDatabase::GetGold, "GetGoldJob", OfAccount<0>>;
using IncreaseGoldJob = DatabaseJob<&BaseDatabase::IncreaseGold, "IncreaseGoldJob", OfAccount<0>>;
using DecreaseGoldJob = DatabaseJob<&BaseDatabase::DecreaseGold, "DecreaseGoldJob", OfAccount<0>>;
using GetCashJob = DatabaseJob<&BaseDatabase::GetCash, "GetCashJob", OfAccount<0>>;
using IncreaseCashJob = DatabaseJob<&BaseDatabase::IncreaseCash, "IncreaseCashJob", OfAccount<0>>;
using DecreaseCashJob = DatabaseJob<&BaseDatabase::DecreaseCash, "DecreaseCashJob", OfAccount<0>>;
using UpdateAccessTokenJob = DatabaseJob<&BaseDatabase::UpdateAccessToken, "UpdateAccessTokenJob", OfAccount<0>>;
using CreateUserLoginJob = DatabaseJob<&BaseDatabase::CreateUserLogin, "CreateUserLoginJob", OfUsername<0>, Detached>;
using FindUsernameJob = DatabaseJob<&BaseDatabase::FindUsername, "FindUsernameJob", OfUsername<0>, ShowsConnection>;

// --- Characters.
using CreateCharacterJob =
	DatabaseJob<&BaseDatabase::CreateCharacter, "CreateCharacterJob", OfAccount<0>, OfCharacter<1>>;
// Always loads the summons, regardless of the flags.
class ReadCharacterJob : public DatabaseJob<&BaseDatabase::ReadCharacter, "ReadCharacterJob", OfCharacter<1>,
											AfterEarlierWrites, ShowsConnection>
{
public:
	// The base is constructed before this body runs, so the flag has to be set inside the base's
	// argument list. The comma expression sets withSummons first and then yields the whole flags
	// value. Given {}, the operation gets withSummons as true and everything else at its default;
	// other flags that the caller chose pass through unchanged. The parameter is a copy, so the
	// caller's own flags are not modified.
	ReadCharacterJob(BaseDatabase &database, const std::string &userId, const std::string &id,
					 CharacterReadFlags flags = {}, OnFinished onFinished = {})
		: DatabaseJob(database, userId, id, (flags.withSummons = true, flags), std::move(onFinished))
	{
	}
};
using ReadCharactersJob =
	DatabaseJob<&BaseDatabase::ReadCharacters, "ReadCharactersJob", OfAccount<0>, AfterEarlierWrites, ShowsConnection>;
using UpdateCharacterJob = DatabaseJob<&BaseDatabase::UpdateCharacter, "UpdateCharacterJob", OfCharacter<0>>;
using DeleteCharactersJob =
	DatabaseJob<&BaseDatabase::DeleteCharacter, "DeleteCharactersJob", OfAccount<0>, OfCharacter<1>>;
using DeleteUnownedCharacterJob =
	DatabaseJob<&BaseDatabase::DeleteUnownedCharacter, "DeleteUnownedCharacterJob", OfAccount<0>, OfCharacter<1>>;
using FindCharacterNameJob =
	DatabaseJob<&BaseDatabase::FindCharacterName, "FindCharacterNameJob", AfterEarlierWrites, ShowsConnection>;
using FindCharactersJob =
	DatabaseJob<&BaseDatabase::FindCharacters, "FindCharactersJob", OneSearchAtATime, AfterEarlierWrites>;

// --- Friends.
using CreateFriendJob = DatabaseJob<&BaseDatabase::CreateFriend, "CreateFriendJob", OfCharacter<0>>;
using DeleteFriendJob = DatabaseJob<&BaseDatabase::DeleteFriend, "DeleteFriendJob", OfCharacter<0>>;
using ReadFriendsJob = DatabaseJob<&BaseDatabase::ReadFriends, "ReadFriendsJob", OfCharacter<0>, AfterEarlierWrites>;

// --- Buildings.
using CreateBuildingJob = DatabaseJob<&BaseDatabase::CreateBuilding, "CreateBuildingJob", OfBuilding<1>>;
using ReadBuildingsJob = DatabaseJob<&BaseDatabase::ReadBuildings, "ReadBuildingsJob", AfterEarlierWrites>;
using ReadUnownedBuildingsJob =
	DatabaseJob<&BaseDatabase::ReadUnownedBuildings, "ReadUnownedBuildingsJob", AfterEarlierWrites>;
using UpdateBuildingJob = DatabaseJob<&BaseDatabase::UpdateBuilding, "UpdateBuildingJob", OfBuilding<1>>;
using DeleteBuildingJob = DatabaseJob<&BaseDatabase::DeleteBuilding, "DeleteBuildingJob", OfBuilding<1>>;

// --- Parties.
using CreatePartyJob = DatabaseJob<&BaseDatabase::CreateParty, "CreatePartyJob", OfCharacter<2>>;
using ReadPartyJob = DatabaseJob<&BaseDatabase::ReadParty, "ReadPartyJob", OfParty<0>, AfterEarlierWrites>;
using UpdatePartyLeaderJob = DatabaseJob<&BaseDatabase::UpdatePartyLeader, "UpdatePartyLeaderJob", OfParty<0>>;
using UpdatePartyJob = DatabaseJob<&BaseDatabase::UpdateParty, "UpdatePartyJob", OfParty<0>>;
using DeletePartyJob = DatabaseJob<&BaseDatabase::DeleteParty, "DeletePartyJob", OfParty<0>>;
using SetCharacterPartyJob =
	DatabaseJob<&BaseDatabase::UpdateCharacterParty, "SetCharacterPartyJob", OfCharacter<0>, OfParty<1>>;

// --- Guilds.
using CreateGuildJob = DatabaseJob<&BaseDatabase::CreateGuild, "CreateGuildJob", OfCharacter<1>>;
// Reads the guild in its stored form and hands it out as GuildData. LoadGuild does the conversion
// in two separate places, in the completion callback and in Result(), so a change to one path
// usually needs the same change in the other. Nothing caches the converted guild: a caller that
// uses both the callback and Result() runs LoadGuild twice.
class ReadGuildJob : public DatabaseJob<&BaseDatabase::ReadStoredGuild, "ReadGuildJob", OfGuild<0>, AfterEarlierWrites>
{
public:
	// The order of initialization matters here. The base and the lambda passed to it come first,
	// and only then is the parameter moved into the member. The lambda must therefore copy the
	// roles: with three default roles it takes its own three, and the member then takes over the
	// original three. Moving them into the lambda would leave the member empty and Result()
	// without defaults. The lambda holds no pointer to this object, so it doesn't depend on the
	// handle's lifetime.
	ReadGuildJob(BaseDatabase &database, std::int32_t id, std::vector<GuildRoleData> defaultGuildRoles,
				 std::function<void(const Shared<GuildData> &)> onFinished = {})
		: DatabaseJob(database, id,
					  [defaultGuildRoles, onFinished = std::move(onFinished)](const Shared<StoredGuild> &stored)
					  {
						  // The wrapper is passed to the base even when the caller gave no
						  // callback. The check belongs here because calling an empty
						  // std::function throws, and it also saves a conversion that nobody would
						  // receive.
						  if (onFinished)
							  onFinished(LoadGuild(stored, defaultGuildRoles));
					  }),
		  defaultGuildRoles(std::move(defaultGuildRoles))
	{
	}
	// Hides the base's Result() rather than overriding it, since the return types differ. The
	// qualified call fetches the stored guild; without the qualification the method would call
	// itself. As with other jobs, the value is valid only once the work has finished. Each call
	// converts again, so keep the returned guild instead of calling this repeatedly.
	Shared<GuildData> Result() const { return LoadGuild(DatabaseJob::Result(), defaultGuildRoles); }
	// Passes the job as a ReadGuildJob, so that the awaited value can come from the Result()
	// above. Seen through a reference to the base, the hidden method would not be found and the
	// stored form would come out instead.
	auto Await(Talvaro::Detail::RoutineState &waiting) const { return AwaitAs(*this, waiting); }

private:
	// Read by Result() on each call, so it must stay filled for as long as the handle is in use.
	// The callback works on its own copy.
	std::vector<GuildRoleData> defaultGuildRoles;
};
using IncreaseGuildExpJob = DatabaseJob<&BaseDatabase::IncreaseGuildExp, "IncreaseGuildExpJob", OfGuild<0>>;
using UpdateGuildLeaderJob = DatabaseJob<&BaseDatabase::UpdateGuildLeader, "UpdateGuildLeaderJob", OfGuild<0>>;
using UpdateGuildMessageJob = DatabaseJob<&BaseDatabase::UpdateGuildMessage, "UpdateGuildMessageJob", OfGuild<0>>;
using UpdateGuildRoleJob = DatabaseJob<&BaseDatabase::UpdateGuildRole, "UpdateGuildRoleJob", OfGuild<0>>;
using UpdateGuildMemberRoleJob =
	DatabaseJob<&BaseDatabase::UpdateGuildMemberRole, "UpdateGuildMemberRoleJob", OfCharacter<0>>;
using UpdateGuildSkillLevelJob =
	DatabaseJob<&BaseDatabase::UpdateGuildSkillLevel, "UpdateGuildSkillLevelJob", OfGuild<0>>;
using DeleteGuildJob = DatabaseJob<&BaseDatabase::DeleteGuild, "DeleteGuildJob", OfGuild<0>, OfGuildStorage>;
using FindGuildNameJob = DatabaseJob<&BaseDatabase::FindGuildName, "FindGuildNameJob", AfterEarlierWrites>;
using SetCharacterGuildJob =
	DatabaseJob<&BaseDatabase::UpdateCharacterGuild, "SetCharacterGuildJob", OfCharacter<0>, OfGuild<1>>;
using GetGuildGoldJob = DatabaseJob<&BaseDatabase::GetGuildGold, "GetGuildGoldJob", OfGuild<0>>;
using IncreaseGuildGoldJob = DatabaseJob<&BaseDatabase::IncreaseGuildGold, "IncreaseGuildGoldJob", OfGuild<0>>;
using DecreaseGuildGoldJob = DatabaseJob<&BaseDatabase::DecreaseGuildGold, "DecreaseGuildGoldJob", OfGuild<0>>;

// --- Storages.
using ReadStorageItemsJob = DatabaseJob<&BaseDatabase::ReadStorageItems, "ReadStorageItemsJob", OfStorage>;
using UpdateStorageItemsJob = DatabaseJob<&BaseDatabase::UpdateStorageItems, "UpdateStorageItemsJob", OfStorage>;

}
