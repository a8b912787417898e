/*
 * Keeps the members of a group in a vector in join order, together with the id of the leader.
 * Lookups by id go through one linear search, whose index the other methods use to change, copy or
 * erase an entry. The leader is stored only as an id, so the full record is looked up when asked
 * for. Reading collects everything in locals before it touches the group.
 */
#include "character/social/SocialGroupData.h"

#include <algorithm>

#include "core/contracts/ICharacterSession.h"
#include "core/game/GameInstance.h"
#include "core/game/SocialSystemSetting.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

namespace
{

// The key, two strings and six integers.
constexpr std::size_t minMemberSize = 4 + 4 + 4 + 4 + 2 + 4 * 4;

}

SocialGroupData::SocialGroupData(std::int32_t id, std::string leader) : id(id), leaderId(std::move(leader))
{
	// Uses the member, since the parameter has been moved from. Name, level, hp and mp stay at
	// their defaults until the leader is added or updated.
	members.push_back({.id = leaderId});
}

const SocialSystemSetting &SocialGroupData::SystemSetting()
{
	return *GameInstance::Singleton()->GetSocialSystemSetting();
}

int SocialGroupData::IndexOf(std::string_view characterId) const
{
	const auto found =
		std::find_if(members.begin(), members.end(),
					 [characterId](const SocialCharacterData &member) { return member.id == characterId; });
	return found == members.end() ? -1 : static_cast<int>(found - members.begin());
}

void SocialGroupData::AddMember(const SocialCharacterData &memberData)
{
	const int index = IndexOf(memberData.id);
	if (index < 0)
	{
		members.push_back(memberData);
		return;
	}
	// Copies selected fields only: data made for a join may have hp and mp of 0, which would
	// overwrite known values. UpdateMember replaces the whole entry instead.
	SocialCharacterData &member = members[static_cast<std::size_t>(index)];
	member.characterName = memberData.characterName;
	member.dataId = memberData.dataId;
	member.level = memberData.level;
}

void SocialGroupData::UpdateMember(const SocialCharacterData &memberData)
{
	if (const int index = IndexOf(memberData.id); index >= 0)
		members[static_cast<std::size_t>(index)] = memberData;
}

bool SocialGroupData::RemoveMember(std::string_view characterId)
{
	const int index = IndexOf(characterId);
	if (index >= 0)
		members.erase(members.begin() + index);
	return index >= 0;
}

void SocialGroupData::ClearMembers()
{
	members.clear();
}

std::vector<std::string> SocialGroupData::GetMemberIds() const
{
	std::vector<std::string> ids;
	for (const SocialCharacterData &member : members)
		ids.push_back(member.id);
	return ids;
}

bool SocialGroupData::TryGetMember(std::string_view characterId, SocialCharacterData &result) const
{
	const int index = IndexOf(characterId);
	if (index >= 0)
		result = members[static_cast<std::size_t>(index)];
	return index >= 0;
}

SocialCharacterData SocialGroupData::GetLeader() const
{
	SocialCharacterData leader;
	// If the leader is not in the list, the lookup changes nothing and a default record with an
	// empty id is returned.
	TryGetMember(leaderId, leader);
	return leader;
}

void SocialGroupData::SetLeader(std::string_view characterId)
{
	if (IsMember(characterId))
		leaderId = characterId;
}

std::vector<SocialCharacterData> SocialGroupData::SortedMembers() const
{
	std::vector<SocialCharacterData> sorted = members;
	ICharacterSession *session = ICharacterSession::Current();
	const auto rank = [&](const SocialCharacterData &member) {
		// Lower ranks come first. Without a session nobody counts as online, so all members but
		// the leader get 2.
		return IsLeader(member.id) ? 0 : session && session->IsCharacterOnline(member.id) ? 1 : 2;
	};
	// The stable sort keeps join order within a rank: offline A, online B, leader C, online D
	// become C, B, D, A.
	std::stable_sort(sorted.begin(), sorted.end(), [&](const auto &a, const auto &b) { return rank(a) < rank(b); });
	return sorted;
}

void SocialGroupData::Serialize(NetWriter &writer) const
{
	writer.Value(id);
	writer.Value(leaderId);
	writer.Value(static_cast<std::int32_t>(members.size()));
	for (const SocialCharacterData &member : members)
	{
		// The id goes out twice, as a key and again inside the record; Deserialize expects both.
		writer.Value(member.id);
		member.Serialize(writer);
	}
}

void SocialGroupData::Deserialize(NetReader &reader)
{
	const auto readId = reader.Read<std::int32_t>();
	const auto readLeader = reader.Read<std::string>();
	std::vector<SocialCharacterData> readMembers;
	for (int remaining = reader.ReadCount(minMemberSize); remaining > 0 && !reader.HasFailed(); --remaining)
	{
		const auto key = reader.Read<std::string>();
		SocialCharacterData &member = readMembers.emplace_back();
		member.Deserialize(reader);
		// The key wins over the id inside the record.
		member.id = key;
	}
	// Nothing has been assigned yet, so a failed read leaves the group as it was.
	if (reader.HasFailed())
		return;
	id = readId;
	leaderId = readLeader;
	members = std::move(readMembers);
}

}
