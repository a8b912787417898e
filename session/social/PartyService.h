#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "character/social/PartyData.h"
#include "session/social/SocialGroupService.h"

namespace Talvaro
{

// The parties on this server, and a client's copy of its own. A party lasts until its leader leaves it; members who go
// offline stay in it.
class PartyService : public SocialGroupService
{
public:
	explicit PartyService(BaseGameNetworkManager &owner);

	std::map<std::int32_t, PartyData> parties; // server, by id
	std::optional<PartyData> clientParty;      // client; changes raise the manager's onClientUpdateParty

	PartyData *TryGetParty(std::int32_t id);
	PartyData *ClientParty() { return clientParty ? &*clientParty : nullptr; }
	void Clear();

	// --- Server: the rules. Those that concern an existing party return it, or null if they refuse.
	virtual bool CanCreateParty(Player &player);
	virtual PartyData *CanChangePartyLeader(Player &player, const std::string &characterId);
	virtual PartyData *CanPartySetting(Player &player);
	virtual Player *CanSendPartyInvitation(Player &inviter, ObjectId objectId); // returns the invitee
	virtual PartyData *CanAddPartyMember(Player &inviter, Player &accepter);    // refusals go to the accepter
	virtual PartyData *CanKickFromParty(Player &player, const std::string &characterId);
	virtual PartyData *CanLeaveParty(Player &player);

	// --- Server: the operations. Each asks its rule first.
	// Numbers parties from 1 in each session. A server with another source of ids overrides it.
	virtual void CreateParty(Player &player, bool shareExp, bool shareItem);
	PartyData *CreateParty(Player &player, bool shareExp, bool shareItem, std::int32_t partyId); // null if refused
	virtual void ChangePartyLeader(Player &player, const std::string &characterId);
	virtual void PartySetting(Player &player, bool shareExp, bool shareItem);
	virtual void AddPartyMember(Player &inviter, Player &accepter);
	virtual void KickFromParty(Player &player, const std::string &characterId);
	virtual void LeaveParty(Player &player);

	// --- Server: changes without a rule.
	// Create, and changes of a party that is not in the table, are ignored.
	void ApplyChange(const UpdatePartyMessage &change);
	void AttachMember(Player &member, std::int32_t groupId) override;

	// --- Server: messages that update a client's copy. "ToClients" reaches the members on this server.
	void SendCreatePartyToClient(ConnectionId connection, const PartyData &party);
	void SendChangePartyLeaderToClient(ConnectionId connection, std::int32_t id, const std::string &characterId);
	void SendChangePartyLeaderToClients(const PartyData &party);
	void SendPartySettingToClient(ConnectionId connection, std::int32_t id, bool shareExp, bool shareItem);
	void SendPartySettingToClients(const PartyData &party);
	void SendPartyTerminateToClient(ConnectionId connection, std::int32_t id);

	void SendAddPartyMemberToClient(ConnectionId connection, std::int32_t id, const SocialCharacterData &member);
	void SendAddPartyMembersToClient(ConnectionId connection, const PartyData &party);
	void SendAddPartyMemberToClients(const PartyData &party, const SocialCharacterData &member);
	void SendUpdatePartyMemberToClient(ConnectionId connection, std::int32_t id, bool isOnline,
									   const SocialCharacterData &member);
	void SendUpdatePartyMembersToClient(ConnectionId connection, const PartyData &party);
	void SendRemovePartyMemberToClient(ConnectionId connection, std::int32_t id, const std::string &characterId);
	void SendRemovePartyMemberToClients(const PartyData &party, const std::string &characterId);

	// --- Client.
	virtual void HandleUpdatePartyMemberAtClient(ConnectionId sender, NetReader &message);
	virtual void HandleUpdatePartyAtClient(ConnectionId sender, NetReader &message);

protected:
	// An operation of this server has changed the party. For Terminate, `party` still has its last members.
	virtual void OnPartyChanged(const PartyData &party, const UpdatePartyMessage &change) {}

	// Ends a party whose only member has joined another one.
	virtual void EndEmptyParty(std::int32_t id);

	void Commit(const PartyData &party, const UpdatePartyMessage &change); // applies it and calls the hook

private:
	SocialGroupData *TryGetGroup(std::int32_t id) override { return TryGetParty(id); }
	void DetachMember(Player &member, std::int32_t groupId) override;
	// Whether the player has no other member in their party, if any, and isn't the inviter.
	bool CanJoin(const Player &player, const Player &inviter);
	PartyData *JoinedParty(const Player &player); // refuses if there is none
	PartyData *LedParty(const Player &player);    // also refuses other members

	std::int32_t nextPartyId = 1;
};

}
