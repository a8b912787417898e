#include "server/mmo/map/GroupReplica.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <vector>

#include "character/social/SocialGroupData.h"
#include "engine/core/text/Log.h"
#include "server/database/jobs/DatabaseJobs.h"
#include "server/database/sql/DatabaseError.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "session/manager/PlayerRegistry.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

namespace
{

using MemberChange = UpdateSocialMemberMessage::UpdateType;

constexpr double groupReadRetryDelay = 1.0; // seconds

void WriteMembership(BaseDatabase &database, GroupKind kind, const std::string &characterId, std::int32_t id,
					 std::uint8_t guildRole = 0)
{
	if (kind == GroupKind::Party)
		database.UpdateCharacterParty(characterId, id);
	else
		database.UpdateCharacterGuild(characterId, id, guildRole);
}

}

// Group commit: all writes that arrive before its job starts share one transaction, so that a flood of requests cannot
// queue up in front of the saves.
class GroupReplica::WriteBatch
{
public:
	// Returns the write's index, or nothing if the job has started.
	std::optional<std::size_t> TryAdd(const Write &write)
	{
		const std::lock_guard lock(mutex);
		if (isClosed)
			return std::nullopt;
		entries.push_back({write});
		return entries.size() - 1;
	}

	// On a worker thread, inside the transaction.
	bool Run(BaseDatabase &database)
	{
		{
			const std::lock_guard lock(mutex);
			isClosed = true;
		}
		for (Entry &entry : entries)
			entry.isApplied = RunInSavepoint(database, entry.write);
		return true;
	}

	bool IsApplied(std::size_t index) const { return entries[index].isApplied; }

private:
	struct Entry
	{
		Write write;
		bool isApplied = false;
	};

	static bool RunInSavepoint(BaseDatabase &database, const Write &write)
	{
		try
		{
			return database.Transact([&] { return write(database); });
		}
		catch (const DatabaseError &error)
		{
			if (error.AbortsTransaction())
				throw;
			LogError("[GroupReplica] A change of a group cannot be stored and is undone: {}", error.what());
			return false;
		}
	}

	std::mutex mutex;
	bool isClosed = false;
	std::vector<Entry> entries;
};

Task<bool> GroupReplica::Load(std::int32_t id, std::string characterId)
{
	if (id <= 0)
		co_return true;
	// Also if it is loaded: the copy may have missed relays while the chat link was down.
	Refresh(id);
	const int failures = refreshes.contains(id) ? refreshes[id].failures : 0;
	while (refreshes.contains(id))
	{
		if (const SocialGroupData *copy = FindCopy(id); copy && copy->IsMember(characterId))
			break;
		if (refreshes[id].failures > failures)
			co_return false;
		co_await NextFrame{};
	}
	co_return true;
}

void GroupReplica::RefreshIfLoaded(std::int32_t id)
{
	if (FindCopy(id) || refreshes.contains(id))
		Refresh(id);
}

void GroupReplica::OnChatLinkOpened()
{
	RefreshAll();
	for (const std::int32_t id : std::exchange(changedIds, {}))
		RelayMemberChange({.type = MemberChange::Update, .id = id}); // of nobody
}

void GroupReplica::OnUpdateMember(const UpdateSocialMemberMessage &change)
{
	// A late relay must not pull a player out of the group that they have joined since.
	const BasePlayerCharacterEntity *player = map.PlayerCharacters().TryGetPlayerCharacterById(change.data.id);
	const bool isInAnotherGroup = player && GroupIdOf(*player) > 0 && GroupIdOf(*player) != change.id;
	if (change.type != MemberChange::Add || !isInAnotherGroup)
		service.ApplyMemberChange(change);
	RefreshIfLoaded(change.id);
}

void GroupReplica::Reset()
{
	founders.clear();
	refreshes.clear();
	writeCounts.clear();
	changedIds.clear();
	lastBatch = nullptr;
	lastBatchResult = {};
}

const Component &GroupReplica::RoutineOwner() const
{
	return map;
}

// --- Writing

Task<bool> GroupReplica::Transact(Write write)
{
	// A job that failed before it began, without a database, leaves its batch open.
	std::optional<std::size_t> index = lastBatchResult.IsDone() ? std::nullopt : lastBatch->TryAdd(write);
	if (!index)
	{
		lastBatch = std::make_shared<WriteBatch>();
		index = lastBatch->TryAdd(write);
		lastBatchResult = RunBatch(lastBatch, lastBatchResult);
	}
	const std::shared_ptr<WriteBatch> batch = lastBatch;
	const Task<bool> result = lastBatchResult;
	const bool hasLanded = co_await result;
	co_return hasLanded && batch->IsApplied(*index);
}

Task<bool> GroupReplica::RunBatch(std::shared_ptr<WriteBatch> batch, Task<bool> previous)
{
	// Queued at once: the save of a character who leaves, and a stopping server, wait for it.
	const TransactionJob job(map.Database(), [batch](BaseDatabase &database) { return batch->Run(database); });
	job.Start();
	if (!previous.IsDone()) // keeps the relays in order
		co_await previous;
	co_return co_await job;
}

Routine GroupReplica::Store(std::int32_t id, Write write, std::function<void()> relay,
							std::vector<std::string> leaverIds)
{
	++writeCounts[id];
	changedIds.insert(id);
	InvalidateRead(id);
	const Task<bool> transaction = Transact([kind = kind, id, write = std::move(write)](BaseDatabase &database)
											{ return database.LockGroup(kind, id) && write(database); });
	// Relayed only now: a server that reads the group in between would otherwise never learn of the change.
	if (co_await transaction)
		relay();
	else
		for (BasePlayerCharacterEntity *player : map.PlayerCharacters().GetPlayerCharacters())
			if (GroupIdOf(*player) == id || std::ranges::count(leaverIds, player->Id()) > 0)
				player->SendGameMessage(GameMessage::ServiceNotAvailable);
	if (--writeCounts[id] > 0)
		co_return;
	writeCounts.erase(id);
	Refresh(id);
}

void GroupReplica::StoreMemberChange(const UpdateSocialMemberMessage &change, int maxMembers, std::uint8_t guildRole)
{
	const auto write = [kind = kind, change, maxMembers, guildRole](BaseDatabase &database)
	{
		const std::int32_t storedId = database.ReadGroupOf(kind, change.data.id);
		if (change.type == MemberChange::Add)
		{
			// Whoever is alone in a party can join another one.
			const bool canJoin =
				storedId == 0 || (kind == GroupKind::Party && database.CountGroupMembers(kind, storedId) == 1);
			if (storedId != change.id && (!canJoin || database.CountGroupMembers(kind, change.id) >= maxMembers))
				return false;
			WriteMembership(database, kind, change.data.id, change.id, guildRole);
		}
		else if (database.LockGroup(kind, change.id) == change.data.id)
			return false; // made leader meanwhile
		else if (storedId == change.id)
			WriteMembership(database, kind, change.data.id, 0);
		return true;
	};
	Store(change.id, write, [this, change] { RelayMemberChange(change); }, {change.data.id});
}

void GroupReplica::StoreTermination(const SocialGroupData &group, std::function<void()> relay)
{
	const std::int32_t id = group.id;
	const std::vector<std::string> memberIds = group.GetMemberIds();
	const auto write = [kind = kind, id, memberIds, leaderId = group.leaderId](BaseDatabase &database)
	{
		if (database.LockGroup(kind, id) != leaderId)
			return false;
		for (const std::string &memberId : memberIds)
			if (database.ReadGroupOf(kind, memberId) == id)
				WriteMembership(database, kind, memberId, 0);
		if (kind == GroupKind::Party)
			database.DeleteParty(id);
		else
			database.DeleteGuild(id);
		return true;
	};
	Store(
		id, write,
		[this, id, memberIds, relay = std::move(relay)]
		{
			for (const std::string &memberId : memberIds)
				RelayMemberChange({.type = MemberChange::Remove, .id = id, .data = {.id = memberId}});
			relay();
		},
		memberIds);
}

void GroupReplica::RelayMemberChange(const UpdateSocialMemberMessage &change)
{
	map.ChatLink().SendToServer(
		kind == GroupKind::Party ? MMOMessageTypes::UpdatePartyMember : MMOMessageTypes::UpdateGuildMember, change);
}

// --- Reading

void GroupReplica::InvalidateRead(std::int32_t id)
{
	if (const auto refresh = refreshes.find(id); refresh != refreshes.end())
		refresh->second.isStale = true;
}

void GroupReplica::Refresh(std::int32_t id)
{
	if (refreshes.try_emplace(id).second)
		RefreshRoutine(id);
	else
		InvalidateRead(id);
}

Routine GroupReplica::RefreshRoutine(std::int32_t id)
{
	while (true)
	{
		// One read serves all changes of a frame.
		do
			co_await NextFrame{};
		while (writeCounts.contains(id));
		refreshes[id].isStale = false;
		const bool wasLoaded = FindCopy(id) != nullptr;
		const ReadResult read = co_await ReadGroup(id);
		if (read.isError)
		{
			++refreshes[id].failures;
			co_await RealSeconds{groupReadRetryDelay};
			continue;
		}
		const bool isStale = refreshes[id].isStale;
		// A stale read still serves as the first copy, so that a busy group does not keep its members waiting.
		if (!isStale || (!wasLoaded && !FindCopy(id)))
			Reconcile(id, read.group.get());
		if (!isStale)
			break;
	}
	refreshes.erase(id);
}

void GroupReplica::Reconcile(std::int32_t id, SocialGroupData *stored)
{
	if (!stored)
	{
		RemoveCopy(id);
		return;
	}
	if (!FindCopy(id))
		AddCopy(*stored);
	const SocialGroupData &copy = *FindCopy(id);
	for (const SocialCharacterData &member : stored->GetMembers())
	{
		BasePlayerCharacterEntity *player = map.PlayerCharacters().TryGetPlayerCharacterById(member.id);
		if (!copy.IsMember(member.id))
			service.ApplyMemberChange({.type = MemberChange::Add, .id = id, .data = member});
		else if (player && GroupIdOf(*player) != id)
			service.AttachMember(*player, id);
	}
	ReconcileSettings(*stored);
	for (const std::string &memberId : copy.GetMemberIds())
		if (!stored->IsMember(memberId))
			service.ApplyMemberChange({.type = MemberChange::Remove, .id = id, .data = {.id = memberId}});
}

std::int32_t GroupReplica::GroupIdOf(const BasePlayerCharacterEntity &player) const
{
	return kind == GroupKind::Party ? player.PartyId() : player.GuildId();
}

}
