#pragma once

#include <map>

#include "character/social/GuildRoleData.h"
#include "character/social/SocialGroupData.h"

namespace Talvaro
{

class GuildData : public SocialGroupData
{
public:
	static constexpr std::uint8_t LeaderRole = 0; // reserved for the leader

	std::string guildName; // not serialized
	std::int16_t level = 1;
	std::int32_t exp = 0;
	std::int16_t skillPoint = 0;
	std::string guildMessage;
	std::int32_t gold = 0;

	// Bonuses from guild skills, recomputed when a skill level changes.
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
	// Uses the default roles of the social setting.
	GuildData(std::int32_t id, std::string guildName, std::string leaderId);
	// The leader's hp and mp are 0 until the first member update.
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
	void SetLeader(std::string_view characterId) override; // demotes the old leader to the lowest role

	std::uint8_t LowestMemberRole() const;
	// An invalid role, or the leader's role for another member, is replaced by the lowest role.
	void SetMemberRole(std::string_view characterId, std::uint8_t guildRole);
	std::uint8_t GetMemberRole(std::string_view characterId);
	bool TryGetMemberRole(std::string_view characterId, std::uint8_t &role) const; // without validation

	bool IsRoleAvailable(std::uint8_t guildRole) const { return guildRole < roles.size(); }
	const std::vector<GuildRoleData> &GetRoles() const { return roles; }
	GuildRoleData GetRole(std::uint8_t guildRole) const; // a default role if the index is invalid
	// The experience share is clamped to the maximum of the social setting.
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
	// Spends a skill point. The caller checks that one is available and that the skill is below its maximum level.
	void AddSkillLevel(std::int32_t dataId);
	void SetSkillLevel(std::int32_t dataId, std::int16_t level);

	void GetSortedMembers(std::vector<SocialCharacterData> &sortedMembers,
						  std::vector<std::uint8_t> &sortedMemberRoles) const;

	void Serialize(NetWriter &writer) const override;
	void Deserialize(NetReader &reader) override;

private:
	void MakeCaches();

	std::vector<GuildRoleData> roles; // indexed by role
	std::map<std::string, std::uint8_t, std::less<>> memberRoles;
	std::map<std::int32_t, std::int16_t> skillLevels; // by data id
};

}
