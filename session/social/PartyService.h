#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "character/social/PartyData.h"
#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class BasePlayerCharacterEntity;

// The parties on this server, and a client's copy of its own.
// TODO: the rules, the operations and the messages to clients are not implemented yet.
class PartyService
{
public:
	using Player = BasePlayerCharacterEntity;

	explicit PartyService(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~PartyService() = default;

	std::map<std::int32_t, PartyData> parties; // server, by id
	std::optional<PartyData> clientParty;      // client

	PartyData *TryGetParty(std::int32_t id)
	{
		const auto found = parties.find(id);
		return found == parties.end() ? nullptr : &found->second;
	}
	virtual void Clear()
	{
		parties.clear();
		clientParty.reset();
	}

	// Server: the rules. Those that concern an existing party return it, or null if they refuse.
	virtual bool CanCreateParty(Player &player) { return false; }
	virtual PartyData *CanChangePartyLeader(Player &player, const std::string &characterId) { return nullptr; }
	virtual PartyData *CanPartySetting(Player &player) { return nullptr; }
	virtual Player *CanSendPartyInvitation(Player &inviter, ObjectId objectId) { return nullptr; } // the invitee
	virtual PartyData *CanAddPartyMember(Player &inviter, Player &accepter) { return nullptr; }
	virtual PartyData *CanKickFromParty(Player &player, const std::string &characterId) { return nullptr; }
	virtual PartyData *CanLeaveParty(Player &player) { return nullptr; }

	// Server: the operations.
	virtual void CreateParty(Player &player, bool shareExp, bool shareItem) {}
	virtual void ChangePartyLeader(Player &player, const std::string &characterId) {}
	virtual void PartySetting(Player &player, bool shareExp, bool shareItem) {}
	virtual void AddPartyMember(Player &inviter, Player &accepter) {}
	virtual void KickFromParty(Player &player, const std::string &characterId) {}
	virtual void LeaveParty(Player &player) {}
	void SendUpdatePartyMembersToClient(ConnectionId connection, const PartyData &party) {}

	virtual void HandleUpdatePartyMemberAtClient(ConnectionId sender, NetReader &message) {}
	virtual void HandleUpdatePartyAtClient(ConnectionId sender, NetReader &message) {}

protected:
	BaseGameNetworkManager &manager;
};

}
