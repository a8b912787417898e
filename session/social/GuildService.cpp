/*
 * Keeps the server's guilds and a client's copy of its own guild, and describes changes to both
 * with UpdateGuildMessage. An operation asks its rule, which returns the guild or refuses; to
 * change the guild's own data it then passes a message to Commit, which applies it to the table,
 * informs the members' clients and calls OnGuildChanged. CreateGuild fills the table itself, and
 * joining and removal go through the base class's AddMember and RemoveMember. Guild pointers point
 * into the `guilds` map and hold until Terminate or Clear erases the entry.
 */
#include "session/social/GuildService.h"

#include "character/records/CharacterLookups.h"
#include "core/game/GameInstance.h"
#include "core/game/SocialSystemSetting.h"
#include "engine/core/text/Text.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/MsgTypes.h"
#include "session/manager/PlayerRegistry.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

namespace
{

using GuildUpdate = UpdateGuildMessage::UpdateType;

int Utf16Length(const std::string &text)
{
	return static_cast<int>(ToUtf16(text).size());
}

UpdateGuildMessage CreationOf(const GuildData &guild)
{
	return {.type = GuildUpdate::Create, .id = guild.id, .guildName = guild.guildName, .characterId = guild.leaderId};
}

UpdateGuildMessage ProgressOf(const GuildData &guild)
{
	return {.type = GuildUpdate::LevelExpSkillPoint,
			.id = guild.id,
			.level = guild.level,
			.exp = guild.exp,
			.skillPoint = guild.skillPoint};
}

UpdateGuildMessage RoleChange(const GuildData &guild, std::uint8_t index, const GuildRoleData &role)
{
	return {.type = GuildUpdate::SetGuildRole,
			.id = guild.id,
			.guildRole = index,
			.roleName = role.roleName,
			.canInvite = role.canInvite,
			.canKick = role.canKick,
			.shareExpPercentage = role.shareExpPercentage};
}

UpdateGuildMessage MemberRoleChange(const GuildData &guild, const std::string &characterId, std::uint8_t role)
{
	return {.type = GuildUpdate::SetGuildMemberRole, .id = guild.id, .characterId = characterId, .guildRole = role};
}

UpdateGuildMessage SkillLevelOf(const GuildData &guild, std::int32_t dataId)
{
	// Carries the level the guild now has, not an increment, so the guild must be raised before
	// this is called.
	return {.type = GuildUpdate::SetSkillLevel, .id = guild.id, .level = guild.GetSkillLevel(dataId), .dataId = dataId};
}

}

GuildService::GuildService(BaseGameNetworkManager &owner) : SocialGroupService(owner, MsgTypes::UpdateGuildMember) {}

GuildData *GuildService::TryGetGuild(std::int32_t id)
{
	const auto found = guilds.find(id);
	return id <= 0 || found == guilds.end() ? nullptr : &found->second;
}

void GuildService::Clear()
{
	guilds.clear();
	clientGuild.reset();
	// Numbering can restart because the table is emptied with it; otherwise a new guild would
	// overwrite an old one with the same id.
	nextGuildId = 1;
}

// --- Rules

GuildData *GuildService::JoinedGuild(const Player &player)
{
	GuildData *guild = TryGetGuild(player.GuildId());
	return guild ? guild : Refuse(player, GameMessage::NotJoinedGuild);
}

GuildData *GuildService::LedGuild(const Player &player)
{
	// A null from JoinedGuild is passed on as it is, because the player has already been told the
	// reason.
	GuildData *guild = JoinedGuild(player);
	return !guild || guild->IsLeader(player.Id()) ? guild : Refuse(player, GameMessage::NotGuildLeader);
}

bool GuildService::CanCreateGuild(Player &player, const std::string &guildName)
{
	const SocialSystemSetting &setting = GuildData::SystemSetting();
	GameMessage reason = GameMessage::None;
	// The chain stops at the first failure, so one reason is reported. The test for 0 refuses an
	// empty name even when the configured minimum is 0. setting.CanCreateGuild comes last and is
	// handed `reason` to fill in.
	if (const int length = Utf16Length(guildName); length == 0 || length < setting.minGuildNameLength)
		reason = GameMessage::TooShortGuildName;
	else if (length > setting.maxGuildNameLength)
		reason = GameMessage::TooLongGuildName;
	else if (!AcceptsName(guildName))
		reason = GameMessage::AmbiguousName;
	else if (player.GuildId() > 0)
		reason = GameMessage::JoinedAnotherGuild;
	else if (setting.CanCreateGuild(player, reason))
		return manager.IsServer();
	Refuse(player, reason);
	return false;
}

GuildData *GuildService::CanChangeGuildLeader(Player &player, const std::string &characterId)
{
	GuildData *guild = LedGuild(player);
	return !guild || guild->IsMember(characterId) ? guild : Refuse(player, GameMessage::CharacterNotJoinedGuild);
}

GuildData *GuildService::CanSetGuildMessage(Player &player, const std::string &guildMessage)
{
	GuildData *guild = LedGuild(player);
	if (guild && Utf16Length(guildMessage) > GuildData::SystemSetting().maxGuildMessageLength)
		return Refuse(player, GameMessage::TooLongGuildMessage);
	return guild;
}

GuildData *GuildService::CanSetGuildRole(Player &player, std::uint8_t guildRole, const std::string &roleName)
{
	GuildData *guild = LedGuild(player);
	if (!guild)
		return nullptr;
	if (!guild->IsRoleAvailable(guildRole))
		return Refuse(player, GameMessage::GuildRoleNotAvailable);
	// An unchanged name skips the checks below, so a role's rights can still be edited when its
	// name would not meet the present limits.
	if (guild->GetRole(guildRole).roleName == roleName)
		return guild; // only its rights change
	const SocialSystemSetting &setting = GuildData::SystemSetting();
	const int length = Utf16Length(roleName);
	if (length == 0 || length < setting.minGuildRoleNameLength)
		return Refuse(player, GameMessage::TooShortGuildRoleName);
	if (length > setting.maxGuildRoleNameLength)
		return Refuse(player, GameMessage::TooLongGuildRoleName);
	if (!AcceptsName(roleName))
		return Refuse(player, GameMessage::AmbiguousName);
	return guild;
}

GuildData *GuildService::CanSetGuildMemberRole(Player &player)
{
	// Looks at the player alone; SetGuildMemberRole tests the membership itself and does nothing
	// for a stranger.
	return LedGuild(player);
}

BasePlayerCharacterEntity *GuildService::CanSendGuildInvitation(Player &inviter, ObjectId objectId)
{
	GuildData *guild = JoinedGuild(inviter);
	if (!guild)
		return nullptr;
	if (!guild->CanInvite(inviter.Id()))
		return Refuse(inviter, GameMessage::CannotSendGuildInvitation);
	// A null from FindInvitee is returned without another message. A target who has a guild is
	// refused, even if it is the inviter's own.
	Player *target = FindInvitee(inviter, objectId);
	return !target || target->GuildId() <= 0 ? target : Refuse(inviter, GameMessage::CharacterJoinedAnotherGuild);
}

GuildData *GuildService::CanAddGuildMember(Player &inviter, Player &accepter)
{
	if (accepter.GuildId() > 0)
		return Refuse(accepter, GameMessage::JoinedAnotherGuild);
	// Looked up afresh, since the inviter may have left the guild after inviting. The count must
	// be below the limit before joining: 19 of 20 passes, 20 of 20 does not.
	GuildData *guild = TryGetGuild(inviter.GuildId());
	if (!guild)
		return Refuse(accepter, GameMessage::CharacterNotJoinedGuild);
	if (guild->CountMember() >= guild->MaxMember())
		return Refuse(accepter, GameMessage::GuildMemberReachedLimit);
	return guild;
}

// The order decides which message is sent: a leader who names themself gets CannotKickGuildLeader,
// so CannotKickYourSelfFromGuild goes to other members. Membership is tested before roles are
// compared. Given the right to kick, a member with role 1 can remove somebody with role 2, but
// nobody with role 1 or 0.
GuildData *GuildService::CanKickFromGuild(Player &player, const std::string &characterId)
{
	GuildData *guild = JoinedGuild(player);
	if (!guild)
		return nullptr;
	if (guild->IsLeader(characterId))
		return Refuse(player, GameMessage::CannotKickGuildLeader);
	if (!guild->CanKick(player.Id()))
		return Refuse(player, GameMessage::CannotKickGuildMember);
	if (characterId == player.Id())
		return Refuse(player, GameMessage::CannotKickYourSelfFromGuild);
	if (!guild->IsMember(characterId))
		return Refuse(player, GameMessage::CharacterNotJoinedGuild);
	// A smaller index is a higher rank. The leader outranks everybody, whatever their own role.
	if (!guild->IsLeader(player.Id()) && guild->GetMemberRole(characterId) <= guild->GetMemberRole(player.Id()))
		return Refuse(player, GameMessage::CannotKickHigherGuildMember);
	return guild;
}

GuildData *GuildService::CanLeaveGuild(Player &player)
{
	return JoinedGuild(player);
}

GuildData *GuildService::CanIncreaseGuildExp(Player &player, std::int32_t exp)
{
	return exp > 0 ? TryGetGuild(player.GuildId()) : nullptr;
}

GuildData *GuildService::CanAddGuildSkill(Player &player, std::int32_t dataId)
{
	// An unknown skill or a missing guild is refused silently, so of LedGuild's messages only
	// NotGuildLeader can appear here.
	if (!GameInstance::GuildSkills().Contains(dataId) || !TryGetGuild(player.GuildId()))
		return nullptr;
	GuildData *guild = LedGuild(player);
	if (!guild)
		return nullptr;
	if (guild->IsSkillReachedMaxLevel(dataId))
		return Refuse(player, GameMessage::GuildSkillReachedMaxLevel);
	if (guild->skillPoint <= 0)
		return Refuse(player, GameMessage::NoGuildSkillPoint);
	return guild;
}

GuildData *GuildService::CanUseGuildSkill(Player &player, std::int32_t dataId)
{
	GuildData *guild = TryGetGuild(player.GuildId());
	// A negative index means that there is no usage record for the skill, thus no cooldown.
	const bool isCoolingDown = IndexOfSkillUsage(player, dataId, SkillUsageType::GuildSkill) >= 0;
	return guild && guild->GetSkillLevel(dataId) > 0 && !isCoolingDown ? guild : nullptr;
}

// --- Operations

void GuildService::CreateGuild(Player &player, const std::string &guildName)
{
	// The number is used up even when the rule refuses: after one refused attempt in a new
	// session, the first guild gets id 2.
	CreateGuild(player, guildName, nextGuildId++);
}

GuildData *GuildService::CreateGuild(Player &player, const std::string &guildName, std::int32_t guildId)
{
	if (!CanCreateGuild(player, guildName))
		return nullptr;
	GuildData::SystemSetting().DecreaseCreateGuildResource(player);
	GuildData &guild = guilds[guildId] = GuildData(guildId, guildName, player);
	player.SetSharedGuildExp(0);
	AttachWithRoster(player, guild);
	// Called directly and not through Commit, because ApplyChange ignores Create; the guild is
	// already in the table and its founder attached.
	OnGuildChanged(guild, CreationOf(guild));
	ReportFounder(guild);
	return &guild;
}

void GuildService::ChangeGuildLeader(Player &player, const std::string &characterId)
{
	if (const GuildData *guild = CanChangeGuildLeader(player, characterId))
		Commit(*guild, {.type = GuildUpdate::ChangeLeader, .id = guild->id, .characterId = characterId});
}

void GuildService::SetGuildMessage(Player &player, const std::string &guildMessage)
{
	if (const GuildData *guild = CanSetGuildMessage(player, guildMessage))
		Commit(*guild, {.type = GuildUpdate::SetGuildMessage, .id = guild->id, .guildMessage = guildMessage});
}

void GuildService::SetGuildRole(Player &player, std::uint8_t guildRole, const std::string &roleName, bool canInvite,
								bool canKick, std::uint8_t shareExpPercentage)
{
	if (const GuildData *guild = CanSetGuildRole(player, guildRole, roleName))
		Commit(*guild, RoleChange(*guild, guildRole, {roleName, canInvite, canKick, shareExpPercentage}));
}

void GuildService::SetGuildMemberRole(Player &player, const std::string &characterId, std::uint8_t guildRole)
{
	if (const GuildData *guild = CanSetGuildMemberRole(player); guild && guild->IsMember(characterId))
		Commit(*guild, MemberRoleChange(*guild, characterId, guildRole));
}

void GuildService::AddGuildMember(Player &inviter, Player &accepter)
{
	if (GuildData *guild = CanAddGuildMember(inviter, accepter))
	{
		// Set before AddMember so that a value from an earlier guild does not carry over into this
		// one.
		accepter.SetSharedGuildExp(0);
		AddMember(*guild, accepter);
	}
}

void GuildService::KickFromGuild(Player &player, const std::string &characterId)
{
	if (GuildData *guild = CanKickFromGuild(player, characterId))
		RemoveMember(*guild, characterId);
}

void GuildService::LeaveGuild(Player &player)
{
	// When the leader leaves, the guild ends for everybody. Commit erases the map entry before it
	// calls OnGuildChanged, so a reference into the map would dangle there. Other members are just
	// removed.
	GuildData *guild = CanLeaveGuild(player);
	if (guild && guild->IsLeader(player.Id()))
		Commit(GuildData(*guild), {.type = GuildUpdate::Terminate, .id = guild->id}); // a copy outlives the table entry
	else if (guild)
		RemoveMember(*guild, player.Id());
}

void GuildService::IncreaseGuildExp(Player &player, std::int32_t exp)
{
	if (GuildData *guild = CanIncreaseGuildExp(player, exp))
		Commit(*guild, ProgressOf(GuildData::SystemSetting().IncreaseGuildExp(*guild, exp)));
}

void GuildService::AddGuildSkill(Player &player, std::int32_t dataId)
{
	GuildData *guild = CanAddGuildSkill(player, dataId);
	if (!guild)
		return;
	// Raised first, because SkillLevelOf reads the new level from the guild. The second Commit is
	// needed as the SetSkillLevel message carries no skill points.
	guild->AddSkillLevel(dataId);
	Commit(*guild, SkillLevelOf(*guild, dataId));
	Commit(*guild, ProgressOf(*guild));
}

// --- Changes

void GuildService::SetGuildGold(const GuildData &guild, std::int32_t gold)
{
	Commit(guild, {.type = GuildUpdate::SetGold, .id = guild.id, .gold = gold});
}

void GuildService::Commit(const GuildData &guild, const UpdateGuildMessage &change)
{
	// Applied first, so that the hook sees the guild in its new state. ApplyChange on its own does
	// not call the hook.
	ApplyChange(change);
	OnGuildChanged(guild, change);
}

void GuildService::ApplyChange(const UpdateGuildMessage &change)
{
	GuildData *guild = TryGetGuild(change.id);
	if (!guild || change.type == GuildUpdate::Create || change.type == GuildUpdate::UpdateStorage)
		return;
	if (change.type == GuildUpdate::Terminate)
	{
		// LocalMembers needs the guild, so the members are detached before the entry is erased;
		// `guild` dangles afterwards, hence the return.
		for (Player *member : LocalMembers(*guild))
			DetachMember(*member, change.id);
		guilds.erase(change.id);
		return;
	}
	// Must come before the roles are refreshed and the clients informed, since both read new
	// values from the guild.
	change.ApplyTo(*guild);
	// These changes can alter what GetMemberRole returns, and players hold their own copy of the
	// role, so it is set again for all members on this server.
	if (change.type == GuildUpdate::ChangeLeader || change.type == GuildUpdate::SetGuildRole ||
		change.type == GuildUpdate::SetGuildMemberRole)
		for (Player *member : LocalMembers(*guild))
			member->SetGuildRole(guild->GetMemberRole(member->Id()));
	SendChangeToClients(*guild, change);
}

void GuildService::SendChangeToClients(const GuildData &guild, const UpdateGuildMessage &change)
{
	// Create reaches clients through AttachWithRoster and Terminate through DetachMember, so they
	// need nothing here. With no default label, compilers can warn when a new type is not handled.
	switch (change.type)
	{
	case GuildUpdate::ChangeLeader:
		return SendChangeGuildLeaderToClients(guild);
	case GuildUpdate::SetGuildMessage:
		return SendSetGuildMessageToClients(guild);
	case GuildUpdate::SetGuildRole:
		return SendSetGuildRoleToClients(guild, change.guildRole, change.roleName, change.canInvite, change.canKick,
										 change.shareExpPercentage);
	case GuildUpdate::SetGuildMemberRole:
		return SendSetGuildMemberRoleToClients(guild, change.characterId, change.guildRole);
	case GuildUpdate::SetSkillLevel:
		return SendSetGuildSkillLevelToClients(guild, change.dataId);
	case GuildUpdate::LevelExpSkillPoint:
		return SendGuildLevelExpSkillPointToClients(guild);
	case GuildUpdate::SetGold:
		return SendSetGuildGoldToClients(guild);
	case GuildUpdate::Create:
	case GuildUpdate::Terminate:
	case GuildUpdate::UpdateStorage:
		return;
	}
}

void GuildService::AttachWithRoster(Player &member, GuildData &guild)
{
	member.SetGuildId(guild.id);
	member.Social().SetGuildName(guild.guildName);
	member.SetGuildRole(guild.GetMemberRole(member.Id()));
	// Has to precede the other messages: HandleUpdateGuildAtClient drops changes whose id is not
	// that of its present copy, and Create is what sets that id.
	SendCreateGuildToClient(member.GetConnectionId(), guild);
	SendAddGuildMembersToClient(member.GetConnectionId(), guild);
}

void GuildService::AttachMember(Player &member, std::int32_t groupId)
{
	GuildData *guild = TryGetGuild(groupId);
	if (!guild)
		return;
	// CreateGuild sends just this roster; a member attached to an existing guild also needs its
	// message, roles, skills, gold and progress, which may have changed since it was founded.
	AttachWithRoster(member, *guild);
	const ConnectionId connection = member.GetConnectionId();
	SendSetGuildMessageToClient(connection, groupId, guild->guildMessage);
	SendSetGuildRolesToClient(connection, *guild);
	SendSetGuildMemberRolesToClient(connection, *guild);
	SendSetGuildSkillLevelsToClient(connection, *guild);
	SendSetGuildGoldToClient(connection, *guild);
	SendGuildLevelExpSkillPointToClient(connection, groupId, guild->level, guild->exp, guild->skillPoint);
}

void GuildService::DetachMember(Player &member, std::int32_t groupId)
{
	// Suppose a player left guild 3 for guild 5 when a removal from 3 arrives. The ids differ, so
	// guild 5 stays, and the client, whose copy has id 5, ignores the Terminate for 3.
	if (member.GuildId() == groupId) // a relayed removal may be older than the player's present guild
		member.Social().ClearGuild();
	SendGuildTerminateToClient(member.GetConnectionId(), groupId);
}

// --- Client

void GuildService::HandleUpdateGuildMemberAtClient(ConnectionId, NetReader &message)
{
	const auto change = message.Read<UpdateSocialMemberMessage>();
	if (message.HasFailed())
		return;
	ApplyMemberChangeAtClient(ClientGuild(), change);
	manager.onClientUpdateGuild(ClientGuild());
}

void GuildService::HandleUpdateGuildAtClient(ConnectionId, NetReader &message)
{
	const auto change = message.Read<UpdateGuildMessage>();
	if (message.HasFailed())
		return;
	if (change.type == GuildUpdate::Create)
		clientGuild.emplace(change.id, change.guildName, change.characterId);
	else if (clientGuild && clientGuild->id == change.id)
	{
		change.ApplyTo(*clientGuild);
		if (change.type == GuildUpdate::Terminate)
			clientGuild.reset();
		// Runs after the copy has been changed or dropped, so that anything rebuilt from
		// clientGuild uses the new state.
		if (Player *own = manager.PlayerCharacters().owningCharacter;
			own && (change.type == GuildUpdate::SetSkillLevel || change.type == GuildUpdate::Terminate))
			own->ForceMakeCaches();
	}
	// Raised even if the change was ignored, and with null after Terminate.
	manager.onClientUpdateGuild(ClientGuild());
}

}
