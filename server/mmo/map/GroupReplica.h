#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "engine/core/async/Routine.h"
#include "server/database/sql/BaseDatabase.h"
#include "session/social/SocialGroupService.h"

namespace Talvaro::MMO
{

class MapNetworkManager;

// Keeps a map server's copies of parties or guilds consistent with the database, which has the last word.
//
// A change is applied to the copy at once, then stored, then relayed to the other map servers. Another server may have
// changed the same group meanwhile, so the write checks the rows and may refuse, and relays may arrive in another order
// than their writes landed. After every write and every relay the group is therefore read again, and the differences
// are applied like any other change.
class GroupReplica
{
public:
	using Write = std::function<bool(BaseDatabase &)>; // on a worker thread, maybe repeatedly; false refuses

	virtual ~GroupReplica() = default;

	// Reads the group of a character who enters. Finishes when the table has the group with this member, or a read has
	// shown that there is no such group or member. Yields false if a read failed.
	Task<bool> Load(std::int32_t id, std::string characterId);
	// Reads groups again whose changes may not have been relayed. Those that are not loaded are ignored.
	void RefreshIfLoaded(std::int32_t id);
	// Relays were lost in both directions while the link was down: reads all groups again, and has the other map
	// servers read those that have changed here.
	void OnChatLinkOpened();

	// A member change from another map server.
	void OnUpdateMember(const UpdateSocialMemberMessage &change);

	bool IsSettled() const { return refreshes.empty() && writeCounts.empty() && founders.empty(); }
	// The server has stopped, and its routines with it.
	void Reset();

	const Component &RoutineOwner() const;

protected:
	struct ReadResult
	{
		bool isError = false;
		Shared<SocialGroupData> group; // null: no such row
	};

	GroupReplica(MapNetworkManager &owner, SocialGroupService &groups, GroupKind groupKind)
		: map(owner), service(groups), kind(groupKind)
	{
	}

	virtual SocialGroupData *FindCopy(std::int32_t id) = 0;
	virtual void RefreshAll() = 0;
	virtual Task<ReadResult> ReadGroup(std::int32_t id) = 0;
	virtual void AddCopy(const SocialGroupData &stored) = 0;
	virtual void RemoveCopy(std::int32_t id) = 0; // and tells its members
	// Applies the differences in everything but the list of members, which already has all the stored ones.
	virtual void ReconcileSettings(SocialGroupData &stored) = 0;

	// Runs `write` atomically, after all earlier ones and before any later save. Yields whether it landed.
	Task<bool> Transact(Write write);
	// Stores a change that the copy already has. `write` runs with the group's row locked, and `relay` if it landed.
	// Otherwise the members are told, and those who have left by this change.
	Routine Store(std::int32_t id, Write write, std::function<void()> relay, std::vector<std::string> leaverIds = {});
	void StoreMemberChange(const UpdateSocialMemberMessage &change, int maxMembers, std::uint8_t guildRole = 0);
	// Stores the end of a group, unless its leadership has passed to somebody else.
	void StoreTermination(const SocialGroupData &group, std::function<void()> relay);
	void RelayMemberChange(const UpdateSocialMemberMessage &change);
	// Discards a read under way, which may be older than a change of the copy.
	void InvalidateRead(std::int32_t id);

	MapNetworkManager &map;
	std::set<std::string> founders;    // ids of the characters whose new group is being stored
	std::set<std::int32_t> changedIds; // the groups that have changed here since the chat link last opened

private:
	class WriteBatch;
	struct RefreshState
	{
		bool isStale = false; // the group has changed since the read began
		int failures = 0;
	};

	void Refresh(std::int32_t id);
	Routine RefreshRoutine(std::int32_t id);
	void Reconcile(std::int32_t id, SocialGroupData *stored);
	Task<bool> RunBatch(std::shared_ptr<WriteBatch> batch, Task<bool> previous);
	std::int32_t GroupIdOf(const BasePlayerCharacterEntity &player) const;

	SocialGroupService &service;
	const GroupKind kind;
	std::map<std::int32_t, RefreshState> refreshes; // the groups being read, by id
	std::map<std::int32_t, int> writeCounts;        // writes under way, by group id
	std::shared_ptr<WriteBatch> lastBatch;
	Task<bool> lastBatchResult;
};

}
