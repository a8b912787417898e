/*
 * Adds roles, permissions, skills and bonuses to the member list of the base class. Members live
 * in the base and their roles in a separate map keyed by character id, so adding, removing and
 * clearing members are overridden to touch both. A role number is an index into the role list; a
 * number without an entry falls back to built-in permissions. Setting a skill level rebuilds the
 * bonus totals, one of which raises the member limit. Reading fills a copy and replaces the object
 * only if the stream did not fail.
 */
#include "character/social/GuildData.h"

#include <algorithm>

#include "character/records/ICharacterData.h"
#include "core/game/GameInstance.h"
#include "core/game/SocialSystemSetting.h"
#include "core/skills/GuildSkill.h"
#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

namespace
{

// The smallest encoded role: 4 bytes for the length of an empty name, then one each for the two
// flags and the share, 7 in total.
constexpr std::size_t minRoleSize = 4 + 1 + 1 + 1;

}

GuildData::GuildData(std::int32_t id, std::string leaderId) : SocialGroupData(id, std::move(leaderId))
{
	// The parameter was moved into the base, so only the member still holds the id.
	memberRoles[this->leaderId] = LeaderRole;
}

GuildData::GuildData(std::int32_t id, std::string name, std::string leaderId, std::vector<GuildRoleData> guildRoles)
	: GuildData(id, std::move(leaderId))
{
	guildName = std::move(name);
	roles = std::move(guildRoles);
}

GuildData::GuildData(std::int32_t id, std::string guildName, std::string leaderId)
	: GuildData(id, std::move(guildName), std::move(leaderId), SystemSetting().guildMemberRoles)
{
}

GuildData::GuildData(std::int32_t id, std::string guildName, ICharacterData &leader)
	: GuildData(id, std::move(guildName), leader.Id())
{
	// The base constructor already listed the leader by id, so this fills in name, class and level
	// of that entry. The role was set by the delegated constructor.
	SocialGroupData::AddMember(CreateMemberData(leader));
}

void GuildData::AddMember(const SocialCharacterData &memberData)
{
	// Adding an existing member again through this overload resets a promoted role to the lowest
	// one.
	AddMember(memberData, IsLeader(memberData.id) ? LeaderRole : LowestMemberRole());
}

void GuildData::AddMember(const SocialCharacterData &memberData, std::uint8_t guildRole)
{
	SocialGroupData::AddMember(memberData);
	// Must follow the base call, because SetMemberRole ignores ids that are not in the member
	// list.
	SetMemberRole(memberData.id, guildRole);
}

void GuildData::UpdateMember(const SocialCharacterData &memberData, std::uint8_t guildRole)
{
	SocialGroupData::UpdateMember(memberData);
	SetMemberRole(memberData.id, guildRole);
}

bool GuildData::RemoveMember(std::string_view characterId)
{
	if (const auto role = memberRoles.find(characterId); role != memberRoles.end())
		memberRoles.erase(role);
	return SocialGroupData::RemoveMember(characterId);
}

void GuildData::ClearMembers()
{
	memberRoles.clear();
	SocialGroupData::ClearMembers();
}

void GuildData::SetLeader(std::string_view characterId)
{
	if (!IsMember(characterId))
		return;
	// Demote first, then promote: if the current leader is named again, the last write restores
	// the leader's role.
	memberRoles[leaderId] = LowestMemberRole();
	leaderId = characterId;
	memberRoles[leaderId] = LeaderRole;
}

std::uint8_t GuildData::LowestMemberRole() const
{
	// Five roles give 4. With no role or just one the result is 1, which has no entry but keeps
	// ordinary members off the leader's 0; GetRole then supplies the "Member" fallback.
	return roles.size() > 1 ? static_cast<std::uint8_t>(std::min<std::size_t>(roles.size() - 1, 255)) : 1;
}

void GuildData::SetMemberRole(std::string_view characterId, std::uint8_t guildRole)
{
	if (!IsMember(characterId))
		return;
	// With five roles, a request for 9 becomes 4, or 0 for the leader. The second check catches a
	// valid 0 requested for someone else.
	if (!IsRoleAvailable(guildRole))
		guildRole = IsLeader(characterId) ? LeaderRole : LowestMemberRole();
	if (guildRole == LeaderRole && !IsLeader(characterId))
		guildRole = LowestMemberRole();
	memberRoles[std::string(characterId)] = guildRole;
}

std::uint8_t GuildData::GetMemberRole(std::string_view characterId)
{
	const auto stored = memberRoles.find(characterId);
	if (stored == memberRoles.end())
		return IsLeader(characterId) ? LeaderRole : LowestMemberRole();
	// Deserialize stores roles unchecked, so a leader's role held by another member is corrected
	// in the map on access. This is why the getter is not const.
	if (stored->second == LeaderRole && !IsLeader(characterId))
		stored->second = LowestMemberRole();
	return stored->second;
}

bool GuildData::TryGetMemberRole(std::string_view characterId, std::uint8_t &role) const
{
	const auto stored = memberRoles.find(characterId);
	if (stored == memberRoles.end())
		return false;
	role = stored->second;
	return true;
}

GuildRoleData GuildData::GetRole(std::uint8_t guildRole) const
{
	if (IsRoleAvailable(guildRole))
		return roles[guildRole];
	return guildRole == LeaderRole ? GuildRoleData{"Master", true, true, 0} : GuildRoleData{"Member", false, false, 0};
}

void GuildData::SetRole(std::uint8_t guildRole, std::string roleName, bool canInvite, bool canKick,
						std::uint8_t shareExpPercentage)
{
	SetRole(guildRole, {std::move(roleName), canInvite, canKick, shareExpPercentage});
}

void GuildData::SetRole(std::uint8_t guildRole, GuildRoleData role)
{
	if (!IsRoleAvailable(guildRole))
		return;
	role.shareExpPercentage = std::min(role.shareExpPercentage, SystemSetting().maxShareExpPercentage);
	roles[guildRole] = std::move(role);
}

int GuildData::MaxMember() const
{
	return SystemSetting().maxGuildMember + IncreaseMaxMember;
}

int GuildData::GetNextLevelExp() const
{
	return SystemSetting().GetNextLevelExp(level);
}

std::int16_t GuildData::GetSkillLevel(std::int32_t dataId) const
{
	const auto stored = skillLevels.find(dataId);
	// A stored level counts as 0 when the skill is not in the game data.
	return stored != skillLevels.end() && GameInstance::GuildSkills().Contains(dataId) ? stored->second : 0;
}

bool GuildData::IsSkillReachedMaxLevel(std::int32_t dataId) const
{
	const GuildSkill *skill = GameInstance::GuildSkills().Find(dataId);
	const auto stored = skillLevels.find(dataId);
	// False also for an unknown or never learned skill, so it does not prove that the level can be
	// raised.
	return skill && stored != skillLevels.end() && stored->second >= skill->maxLevel;
}

void GuildData::AddSkillLevel(std::int32_t dataId)
{
	// Checked before the point is spent, so an unknown id costs nothing.
	if (!GameInstance::GuildSkills().Contains(dataId))
		return;
	--skillPoint;
	SetSkillLevel(dataId, static_cast<std::int16_t>(GetSkillLevel(dataId) + 1));
}

void GuildData::SetSkillLevel(std::int32_t dataId, std::int16_t value)
{
	if (!GameInstance::GuildSkills().Contains(dataId))
		return;
	skillLevels[dataId] = value;
	MakeCaches();
}

void GuildData::MakeCaches()
{
	// Start from zero and sum all skills again; adding to the old totals would count a skill's
	// earlier level as well.
	IncreaseMaxMember = 0;
	IncreaseExpGainPercentage = 0.0f;
	IncreaseGoldGainPercentage = 0.0f;
	IncreaseShareExpGainPercentage = 0.0f;
	IncreaseShareGoldGainPercentage = 0.0f;
	DecreaseExpLostPercentage = 0.0f;
	for (const auto &[dataId, skillLevel] : skillLevels)
	{
		const GuildSkill *skill = GameInstance::GuildSkills().Find(dataId);
		if (!skill || skillLevel <= 0)
			continue;
		IncreaseMaxMember += skill->GetIncreaseMaxMember(skillLevel);
		IncreaseExpGainPercentage += skill->GetIncreaseExpGainPercentage(skillLevel);
		IncreaseGoldGainPercentage += skill->GetIncreaseGoldGainPercentage(skillLevel);
		IncreaseShareExpGainPercentage += skill->GetIncreaseShareExpGainPercentage(skillLevel);
		IncreaseShareGoldGainPercentage += skill->GetIncreaseShareGoldGainPercentage(skillLevel);
		DecreaseExpLostPercentage += skill->GetDecreaseExpLostPercentage(skillLevel);
	}
}

void GuildData::GetSortedMembers(std::vector<SocialCharacterData> &sortedMembers,
								 std::vector<std::uint8_t> &sortedMemberRoles) const
{
	sortedMembers = SortedMembers();
	sortedMemberRoles.clear();
	for (const SocialCharacterData &member : sortedMembers)
	{
		// TryGetMemberRole leaves its output untouched when nothing is stored, so the default is
		// set first. The leader is reported as 0 whatever the map holds.
		std::uint8_t role = IsLeader(member.id) ? LeaderRole : LowestMemberRole();
		if (!IsLeader(member.id))
			TryGetMemberRole(member.id, role);
		sortedMemberRoles.push_back(role);
	}
}

void GuildData::Serialize(NetWriter &writer) const
{
	SocialGroupData::Serialize(writer);
	writer.Value(level);
	writer.Value(exp);
	writer.Value(skillPoint);
	writer.Value(guildMessage);
	writer.Value(gold);
	writer.Value(static_cast<std::int32_t>(roles.size()));
	for (const GuildRoleData &role : roles)
		role.Serialize(writer);
	writer.Value(static_cast<std::int32_t>(memberRoles.size()));
	for (const auto &[characterId, role] : memberRoles)
	{
		writer.Value(characterId);
		writer.Value(role);
	}
	writer.Value(skillLevels);
}

void GuildData::Deserialize(NetReader &reader)
{
	// Starts as a copy because guildName is not in the stream and would otherwise be lost on
	// commit.
	GuildData read = *this;
	read.SocialGroupData::Deserialize(reader);
	reader.Value(read.level);
	reader.Value(read.exp);
	reader.Value(read.skillPoint);
	reader.Value(read.guildMessage);
	reader.Value(read.gold);
	read.roles.clear();
	for (int remaining = reader.ReadCount(minRoleSize); remaining > 0 && !reader.HasFailed(); --remaining)
	{
		GuildRoleData &role = read.roles.emplace_back();
		role.Deserialize(reader);
		// The same limit as in SetRole, applied here because the roles are filled directly.
		role.shareExpPercentage = std::min(role.shareExpPercentage, SystemSetting().maxShareExpPercentage);
	}
	read.memberRoles.clear();
	for (int remaining = reader.ReadCount(4 + 1); remaining > 0 && !reader.HasFailed(); --remaining)
	{
		// Read in its own statement: an assignment evaluates its right side first, so reading the
		// id inside the brackets would take the role byte before it.
		auto characterId = reader.Read<std::string>();
		read.memberRoles[std::move(characterId)] = reader.Read<std::uint8_t>();
	}
	reader.Value(read.skillLevels);
	if (!reader.HasFailed())
		*this = std::move(read);
}

}
