#include "server/mmo/map/MapPartyService.h"

#include "server/database/jobs/DatabaseJobs.h"
#include "server/mmo/chat/ChatNetworkManager.h"
#include "server/mmo/map/MapNetworkManager.h"
#include "session/manager/PlayerRegistry.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro::MMO
{

namespace
{

using PartyChange = UpdatePartyMessage::UpdateType;

bool WritePartyChange(BaseDatabase &database, const UpdatePartyMessage &change)
{
	if (change.type == PartyChange::Setting)
		database.UpdateParty(change.id, change.shareExp, change.shareItem);
	else if (database.ReadGroupOf(GroupKind::Party, change.characterId) == change.id)
		database.UpdatePartyLeader(change.id, change.characterId);
	else
		return false;
	return true;
}

}

MapPartyService::MapPartyService(MapNetworkManager &owner)
	: PartyService(owner), GroupReplica(owner, *this, GroupKind::Party)
{
}

bool MapPartyService::CanCreateParty(Player &player)
{
	if (!founders.contains(player.Id()))
		return PartyService::CanCreateParty(player);
	Refuse(player, GameMessage::JoinedAnotherParty);
	return false;
}

PartyData *MapPartyService::CanAddPartyMember(Player &inviter, Player &accepter)
{
	if (founders.contains(accepter.Id()))
		return Refuse(accepter, GameMessage::JoinedAnotherParty);
	return PartyService::CanAddPartyMember(inviter, accepter);
}

void MapPartyService::CreateParty(Player &player, bool shareExp, bool shareItem)
{
	if (CanCreateParty(player))
		CreatePartyRoutine(player.Id(), shareExp, shareItem);
}

void MapPartyService::OnUpdateParty(const UpdatePartyMessage &change)
{
	ApplyChange(change);
	RefreshIfLoaded(change.id);
}

void MapPartyService::RefreshAll()
{
	for (const auto &[id, party] : parties)
		RefreshIfLoaded(id);
}

Routine MapPartyService::CreatePartyRoutine(std::string leaderId, bool shareExp, bool shareItem)
{
	founders.insert(leaderId);
	const auto id = std::make_shared<std::int32_t>(0);
	const Task<bool> transaction = Transact(
		[=](BaseDatabase &database)
		{
			if (database.ReadGroupOf(GroupKind::Party, leaderId) > 0)
				return false;
			*id = database.CreateParty(shareExp, shareItem, leaderId);
			return *id > 0;
		});
	const bool isStored = co_await transaction;
	founders.erase(leaderId);

	// A leader who has left meanwhile finds the party where they enter next.
	Player *leader = map.PlayerCharacters().TryGetPlayerCharacterById(leaderId);
	if (leader && !isStored)
		Refuse(*leader, GameMessage::ServiceNotAvailable);
	else if (leader && !PartyService::CreateParty(*leader, shareExp, shareItem, *id))
		Load(*id, leaderId);
}

void MapPartyService::Relay(const UpdatePartyMessage &change)
{
	map.ChatLink().SendToServer(MMOMessageTypes::UpdateParty, change);
}

void MapPartyService::EndEmptyParty(std::int32_t id)
{
	PartyService::EndEmptyParty(id);
	// After the write that moves its member. If that is refused, so is this, and the member gets the party back.
	const auto write = [id](BaseDatabase &database)
	{
		if (database.CountGroupMembers(GroupKind::Party, id) > 0)
			return false;
		database.DeleteParty(id);
		return true;
	};
	Store(id, write, [this, id] { Relay({.type = PartyChange::Terminate, .id = id}); });
}

void MapPartyService::OnPartyChanged(const PartyData &party, const UpdatePartyMessage &change)
{
	const auto relay = [this, change] { Relay(change); };
	if (change.type == PartyChange::Create)
		relay();
	else if (change.type == PartyChange::Terminate)
		StoreTermination(party, relay);
	else
		Store(
			change.id, [change](BaseDatabase &database) { return WritePartyChange(database, change); }, relay);
}

void MapPartyService::OnMemberChanged(const SocialGroupData &group, const UpdateSocialMemberMessage &change)
{
	if (group.IsLeader(change.data.id)) // the founder, who was stored with the party
		RelayMemberChange(change);
	else
		StoreMemberChange(change, static_cast<const PartyData &>(group).MaxMember());
}

Task<GroupReplica::ReadResult> MapPartyService::ReadGroup(std::int32_t id)
{
	const ReadPartyJob job(map.Database(), id);
	Shared<PartyData> party = co_await job;
	co_return ReadResult{job.IsError(), std::move(party)};
}

void MapPartyService::AddCopy(const SocialGroupData &stored)
{
	parties[stored.id] = static_cast<const PartyData &>(stored);
}

void MapPartyService::RemoveCopy(std::int32_t id)
{
	ApplyChange({.type = PartyChange::Terminate, .id = id});
}

void MapPartyService::ReconcileSettings(SocialGroupData &storedGroup)
{
	const auto &stored = static_cast<const PartyData &>(storedGroup);
	const PartyData &copy = parties.at(stored.id);
	if (copy.leaderId != stored.leaderId)
		ApplyChange({.type = PartyChange::ChangeLeader, .id = stored.id, .characterId = stored.leaderId});
	if (copy.shareExp != stored.shareExp || copy.shareItem != stored.shareItem)
		ApplyChange({PartyChange::Setting, stored.id, stored.shareExp, stored.shareItem});
}

}
