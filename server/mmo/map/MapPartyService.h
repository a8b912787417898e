#pragma once

#include "server/mmo/map/GroupReplica.h"
#include "session/social/PartyService.h"

namespace Talvaro::MMO
{

// A map server's parties: stored in the database and shared with the other map servers.
class MapPartyService final : public PartyService, public GroupReplica
{
public:
	explicit MapPartyService(MapNetworkManager &owner);

	// These also refuse a player whose own new party is still being stored.
	bool CanCreateParty(Player &player) override;
	PartyData *CanAddPartyMember(Player &inviter, Player &accepter) override;

	void CreateParty(Player &player, bool shareExp, bool shareItem) override;

	// A change from another map server.
	void OnUpdateParty(const UpdatePartyMessage &change);

private:
	Routine CreatePartyRoutine(std::string leaderId, bool shareExp, bool shareItem);
	void Relay(const UpdatePartyMessage &change);

	void EndEmptyParty(std::int32_t id) override;
	void OnPartyChanged(const PartyData &party, const UpdatePartyMessage &change) override;
	void OnMemberChanged(const SocialGroupData &group, const UpdateSocialMemberMessage &change) override;

	SocialGroupData *FindCopy(std::int32_t id) override { return TryGetParty(id); }
	void RefreshAll() override;
	Task<ReadResult> ReadGroup(std::int32_t id) override;
	void AddCopy(const SocialGroupData &stored) override;
	void RemoveCopy(std::int32_t id) override;
	void ReconcileSettings(SocialGroupData &stored) override;
};

}
