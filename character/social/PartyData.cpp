/*
 * Adds sharing flags and invite and kick rules to the base member list. The flags follow the base
 * data in the stream, so both directions must call the base first.
 */
#include "character/social/PartyData.h"

#include "character/records/ICharacterData.h"
#include "core/game/SocialSystemSetting.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

PartyData::PartyData(std::int32_t id, bool shareExp, bool shareItem, std::string leaderId)
	: SocialGroupData(id, std::move(leaderId)), shareExp(shareExp), shareItem(shareItem)
{
}

PartyData::PartyData(std::int32_t id, bool shareExp, bool shareItem, ICharacterData &leader)
	: PartyData(id, shareExp, shareItem, leader.Id())
{
	// Completes the entry that the base constructor created with only the leader's id.
	SocialGroupData::AddMember(CreateMemberData(leader));
}

int PartyData::MaxMember() const
{
	return SystemSetting().maxPartyMember;
}

bool PartyData::CanInvite(std::string_view characterId) const
{
	// The leader may always invite; others need both the setting and membership, so an outsider is
	// refused either way.
	return IsLeader(characterId) || (SystemSetting().partyMemberCanInvite && IsMember(characterId));
}

bool PartyData::CanKick(std::string_view characterId) const
{
	return IsLeader(characterId) || (SystemSetting().partyMemberCanKick && IsMember(characterId));
}

void PartyData::GetSortedMembers(std::vector<SocialCharacterData> &sortedMembers) const
{
	sortedMembers = SortedMembers();
}

void PartyData::Serialize(NetWriter &writer) const
{
	SocialGroupData::Serialize(writer);
	writer.Value(shareExp);
	writer.Value(shareItem);
}

void PartyData::Deserialize(NetReader &reader)
{
	// A fresh object is enough, since every field of a party is in the stream.
	PartyData read;
	read.SocialGroupData::Deserialize(reader);
	reader.Value(read.shareExp);
	reader.Value(read.shareItem);
	if (!reader.HasFailed())
		*this = std::move(read);
}

}
