#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "character/social/SocialCharacterData.h"

namespace Talvaro
{

class SocialSystemSetting;

// Base of parties and guilds: a list of members, one of whom is the leader.
class SocialGroupData
{
public:
	std::int32_t id = 0;
	std::string leaderId;

	SocialGroupData() = default;
	explicit SocialGroupData(std::int32_t id) : id(id) {}
	// Adds the leader as a member with only the id set.
	SocialGroupData(std::int32_t id, std::string leaderId);
	virtual ~SocialGroupData() = default;

	static const SocialSystemSetting &SystemSetting();
	static SocialCharacterData CreateMemberData(ICharacterData &character)
	{
		return SocialCharacterData::Create(character);
	}

	// For an existing member, updates name, class and level but keeps hp and mp.
	virtual void AddMember(const SocialCharacterData &memberData);
	void AddMember(ICharacterData &character) { AddMember(CreateMemberData(character)); }
	// Ignores non-members.
	virtual void UpdateMember(const SocialCharacterData &memberData);
	void UpdateMember(ICharacterData &character) { UpdateMember(CreateMemberData(character)); }
	virtual bool RemoveMember(std::string_view characterId);
	virtual void ClearMembers();

	bool IsMember(std::string_view characterId) const { return IndexOf(characterId) >= 0; }
	bool ContainsMemberId(std::string_view characterId) const { return IsMember(characterId); }
	int CountMember() const { return static_cast<int>(members.size()); }
	std::vector<std::string> GetMemberIds() const;
	const std::vector<SocialCharacterData> &GetMembers() const { return members; } // in join order
	bool TryGetMember(std::string_view characterId, SocialCharacterData &result) const;

	bool IsLeader(std::string_view characterId) const { return characterId == leaderId; }
	SocialCharacterData GetLeader() const;
	virtual void SetLeader(std::string_view characterId); // ignores non-members

	virtual void Serialize(NetWriter &writer) const;
	virtual void Deserialize(NetReader &reader);

protected:
	// The leader first, then online members, then offline members.
	std::vector<SocialCharacterData> SortedMembers() const;

private:
	int IndexOf(std::string_view characterId) const; // -1 if not found

	std::vector<SocialCharacterData> members;
};

}
