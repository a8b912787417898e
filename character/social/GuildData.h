#pragma once

#include <map>

#include "character/social/GuildRoleData.h"
#include "character/social/SocialGroupData.h"

namespace Talvaro
{

class GuildData : public SocialGroupData
{
public:
	static constexpr std::uint8_t LeaderRole = 0; // the leader's, and nobody else's

	std::string guildName; // doesn't travel with the rest
	std::int16_t level = 1;
	std::int32_t exp = 0;
	std::int16_t skillPoint = 0;
	std::string guildMessage;
	std::int32_t gold = 0;

	// From the guild's skills; worked out where these change.
	int IncreaseMaxMember = 0;
	float IncreaseExpGainPercentage = 0.0f;
	float IncreaseGoldGainPercentage = 0.0f;
	float IncreaseShareExpGainPercentage = 0.0f;
	float IncreaseShareGoldGainPercentage = 0.0f;
	float DecreaseExpLostPercentage = 0.0f;

	GuildData() = default;
	explicit GuildData(std::int32_t id) : SocialGroupData(id) {}
	GuildData(std::int32_t id, std::string leaderId);
	GuildData(std::int32_t id, std::string guildName, std::string leaderId, std::vector<GuildRoleData> roles);
	// With the roles of the social setting.
	GuildData(std::int32_t id, std::string guildName, std::string leaderId);
	// The leader's hp and mp are 0 until its first update.
	GuildData(std::int32_t id, std::string guildName, ICharacterData &leader);

	using SocialGroupData::AddMember;
	using SocialGroupData::UpdateMember;
	void AddMember(const SocialCharacterData &memberData) override; // with the lowest role
	void AddMember(const SocialCharacterData &memberData, std::uint8_t guildRole);
	void AddMember(ICharacterData &character, std::uint8_t guildRole)
	{
		AddMember(CreateMemberData(character), guildRole);
	}
	void UpdateMember(const SocialCharacterData &memberData, std::uint8_t guildRole);
	bool RemoveMember(std::string_view characterId) override;
	void ClearMembers() override;
	void SetLeader(std::string_view characterId) override; // the old one gets the lowest role

	std::uint8_t LowestMemberRole() const;
	// A role that doesn't exist, or is the leader's, becomes the lowest.
	void SetMemberRole(std::string_view characterId, std::uint8_t guildRole);
	std::uint8_t GetMemberRole(std::string_view characterId);
	bool TryGetMemberRole(std::string_view characterId, std::uint8_t &role) const; // as it is stored

	bool IsRoleAvailable(std::uint8_t guildRole) const { return guildRole < roles.size(); }
	const std::vector<GuildRoleData> &GetRoles() const { return roles; }
	GuildRoleData GetRole(std::uint8_t guildRole) const; // a built-in one when there is no such role
	// The share is limited by the social setting.
	void SetRole(std::uint8_t guildRole, std::string roleName, bool canInvite, bool canKick,
				 std::uint8_t shareExpPercentage);
	void SetRole(std::uint8_t guildRole, GuildRoleData role);
	bool CanInvite(std::string_view characterId) { return GetRole(GetMemberRole(characterId)).canInvite; }
	bool CanKick(std::string_view characterId) { return GetRole(GetMemberRole(characterId)).canKick; }
	std::uint8_t ShareExpPercentage(std::string_view characterId)
	{
		return GetRole(GetMemberRole(characterId)).shareExpPercentage;
	}

	int MaxMember() const;
	int GetNextLevelExp() const;

	const std::map<std::int32_t, std::int16_t> &GetSkillLevels() const { return skillLevels; }
	std::int16_t GetSkillLevel(std::int32_t dataId) const;
	bool IsSkillReachedMaxLevel(std::int32_t dataId) const;
	// For a skill point; whether there is one, and whether the skill can rise, is the caller's to check.
	void AddSkillLevel(std::int32_t dataId);
	void SetSkillLevel(std::int32_t dataId, std::int16_t level);

	void GetSortedMembers(std::vector<SocialCharacterData> &sortedMembers,
						  std::vector<std::uint8_t> &sortedMemberRoles) const;

	void Serialize(NetWriter &writer) const override;
	void Deserialize(NetReader &reader) override;

private:
	void MakeCaches();

	std::vector<GuildRoleData> roles; // by number
	std::map<std::string, std::uint8_t, std::less<>> memberRoles;
	std::map<std::int32_t, std::int16_t> skillLevels; // by data id
};

}
