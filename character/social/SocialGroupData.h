#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "character/social/SocialCharacterData.h"

namespace Talvaro
{

class SocialSystemSetting;

// A group of characters with a leader, who is one of them: a party or a guild.
class SocialGroupData
{
public:
	std::int32_t id = 0;
	std::string leaderId;

	SocialGroupData() = default;
	explicit SocialGroupData(std::int32_t id) : id(id) {}
	// The leader becomes a member of whom nothing but the id is known.
	SocialGroupData(std::int32_t id, std::string leaderId);
	virtual ~SocialGroupData() = default;

	static const SocialSystemSetting &SystemSetting();
	static SocialCharacterData CreateMemberData(ICharacterData &character)
	{
		return SocialCharacterData::Create(character);
	}

	// Who is a member already takes the new name, class and level and keeps hp and mp.
	virtual void AddMember(const SocialCharacterData &memberData);
	void AddMember(ICharacterData &character) { AddMember(CreateMemberData(character)); }
	// Members only.
	virtual void UpdateMember(const SocialCharacterData &memberData);
	void UpdateMember(ICharacterData &character) { UpdateMember(CreateMemberData(character)); }
	virtual bool RemoveMember(std::string_view characterId);
	virtual void ClearMembers();

	bool IsMember(std::string_view characterId) const { return IndexOf(characterId) >= 0; }
	bool ContainsMemberId(std::string_view characterId) const { return IsMember(characterId); }
	int CountMember() const { return static_cast<int>(members.size()); }
	std::vector<std::string> GetMemberIds() const;
	const std::vector<SocialCharacterData> &GetMembers() const { return members; } // in the order of joining
	bool TryGetMember(std::string_view characterId, SocialCharacterData &result) const;

	bool IsLeader(std::string_view characterId) const { return characterId == leaderId; }
	SocialCharacterData GetLeader() const;
	virtual void SetLeader(std::string_view characterId); // only a member can become one

	virtual void Serialize(NetWriter &writer) const;
	virtual void Deserialize(NetReader &reader);

protected:
	// The leader, then those who are online, then the others.
	std::vector<SocialCharacterData> SortedMembers() const;

private:
	int IndexOf(std::string_view characterId) const; // -1 for none

	std::vector<SocialCharacterData> members;
};

}
