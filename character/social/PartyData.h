/*
 * Declares a group whose members share experience and items according to two flags. Limits and
 * member permissions come from the social setting at each call, not from the party.
 */
#pragma once

#include "character/social/SocialGroupData.h"

namespace Talvaro
{

class PartyData : public SocialGroupData
{
public:
	bool shareExp = false;
	bool shareItem = false;

	using SocialGroupData::SocialGroupData;
	PartyData(std::int32_t id, bool shareExp, bool shareItem, std::string leaderId);
	// The leader's hp and mp are 0 until the first member update.
	PartyData(std::int32_t id, bool shareExp, bool shareItem, ICharacterData &leader);

	// Replaces both flags together, so pass the current value for one that should stay.
	void Setting(bool share, bool shareItems) { shareExp = share, shareItem = shareItems; }
	int MaxMember() const;
	bool CanInvite(std::string_view characterId) const;
	bool CanKick(std::string_view characterId) const;
	void GetSortedMembers(std::vector<SocialCharacterData> &sortedMembers) const;

	void Serialize(NetWriter &writer) const override;
	void Deserialize(NetReader &reader) override;
};

}
