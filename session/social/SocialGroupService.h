#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "core/game/GameMessage.h"
#include "engine/net/wire/WireTypes.h"
#include "session/social/SocialMessages.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;

// What the party and guild services share: members joining and leaving, and messages to a group's members.
//
// Every operation has three steps. Its rule (Can...) decides, and tells the player why it refuses. The change is
// written as a message and applied (Apply...), which updates the table, the members' entities and their clients.
// Then a hook (On...Changed) reports it. A server of a cluster stores and relays changes in the hooks, and applies
// those that other servers relay to it.
class SocialGroupService
{
public:
	using Player = BasePlayerCharacterEntity;

	virtual ~SocialGroupService() = default;

	// --- Server.
	// Ignored if the group is not in the table.
	void ApplyMemberChange(const UpdateSocialMemberMessage &change);
	// Sets the group fields of a member's entity and sends their client the whole group. For a new member, and for one
	// who enters this server. Ignored if the group is not in the table.
	virtual void AttachMember(Player &member, std::int32_t groupId) = 0;

	// --- Server: member messages. "ToClients" reaches the members on this server, except the one concerned.
	void SendAddMemberToClient(ConnectionId connection, std::int32_t id, const SocialCharacterData &member);
	void SendAddMembersToClient(ConnectionId connection, const SocialGroupData &group);
	void SendAddMemberToClients(const SocialGroupData &group, const SocialCharacterData &member);
	void SendRemoveMemberToClient(ConnectionId connection, std::int32_t id, const std::string &characterId);
	void SendRemoveMemberToClients(const SocialGroupData &group, const std::string &characterId);
	void SendUpdateMemberToClient(ConnectionId connection, std::int32_t id, bool isOnline,
								  const SocialCharacterData &member);
	// Sends every member's summary and online state to each recipient. The messages are serialized once.
	void SendUpdateMembersToClients(const SocialGroupData &group, std::span<const ConnectionId> recipients);

protected:
	SocialGroupService(BaseGameNetworkManager &owner, std::uint16_t memberMessage)
		: manager(owner), memberMessageId(memberMessage)
	{
	}

	// An operation of this server has added or removed a member. The founder counts as added.
	virtual void OnMemberChanged(const SocialGroupData &group, const UpdateSocialMemberMessage &change) {}

	virtual SocialGroupData *TryGetGroup(std::int32_t id) = 0;
	// Clears the group fields of a member's entity and ends their client's copy.
	virtual void DetachMember(Player &member, std::int32_t groupId) = 0;

	void AddMember(SocialGroupData &group, Player &player);
	void RemoveMember(SocialGroupData &group, const std::string &characterId);
	void ReportFounder(const SocialGroupData &group);

	// Client: applies a member message to the client's copy and notes who is online.
	void ApplyMemberChangeAtClient(SocialGroupData *group, const UpdateSocialMemberMessage &change) const;

	// For rules: tells the player why, and returns null.
	std::nullptr_t Refuse(const Player &player, GameMessage reason) const;
	// The player to invite, or null after a refusal: there is none, or one of the two is busy with a trade.
	Player *FindInvitee(const Player &inviter, ObjectId objectId) const;

	std::vector<Player *> LocalMembers(const SocialGroupData &group) const; // those on this server
	std::vector<ConnectionId> Connections(const SocialGroupData &group, const std::string &exceptId = {}) const;

	BaseGameNetworkManager &manager;

private:
	const std::uint16_t memberMessageId;
};

}
