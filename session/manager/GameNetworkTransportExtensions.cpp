#include "session/manager/GameNetworkTransportExtensions.h"

#include "session/social/SocialMessages.h"

namespace Talvaro::GameNetworkTransportExtensions
{

void SendAddSocialMember(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
						 const std::string &characterId, const std::string &characterName, std::int32_t dataId,
						 std::int16_t level)
{
	Send(manager, connection, messageId,
		 UpdateSocialMemberMessage{.type = UpdateSocialMemberMessage::UpdateType::Add,
								   .id = id,
								   .data = {characterId, characterName, dataId, level}});
}

void SendUpdateSocialMember(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
							bool isOnline, const SocialCharacterData &data)
{
	Send(manager, connection, messageId,
		 UpdateSocialMemberMessage{
			 .type = UpdateSocialMemberMessage::UpdateType::Update, .id = id, .isOnline = isOnline, .data = data});
}

void SendRemoveSocialMember(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
							const std::string &characterId)
{
	Send(manager, connection, messageId,
		 UpdateSocialMemberMessage{
			 .type = UpdateSocialMemberMessage::UpdateType::Remove, .id = id, .data = {.id = characterId}});
}

void SendClearSocialMember(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id)
{
	Send(manager, connection, messageId,
		 UpdateSocialMemberMessage{.type = UpdateSocialMemberMessage::UpdateType::Clear, .id = id});
}

void SendSocialMembers(NetworkManager &manager, Recipient connection, std::uint16_t messageId,
					   std::vector<SocialCharacterData> members)
{
	Send(manager, connection, messageId, UpdateSocialMembersMessage{.members = std::move(members)});
}

void SendCreateParty(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					 bool shareExp, bool shareItem, const std::string &characterId)
{
	Send(manager, connection, messageId,
		 UpdatePartyMessage{.type = UpdatePartyMessage::UpdateType::Create,
							.id = id,
							.shareExp = shareExp,
							.shareItem = shareItem,
							.characterId = characterId});
}

void SendChangePartyLeader(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
						   const std::string &characterId)
{
	Send(
		manager, connection, messageId,
		UpdatePartyMessage{.type = UpdatePartyMessage::UpdateType::ChangeLeader, .id = id, .characterId = characterId});
}

void SendPartySetting(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					  bool shareExp, bool shareItem)
{
	Send(manager, connection, messageId,
		 UpdatePartyMessage{
			 .type = UpdatePartyMessage::UpdateType::Setting, .id = id, .shareExp = shareExp, .shareItem = shareItem});
}

void SendPartyTerminate(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id)
{
	Send(manager, connection, messageId,
		 UpdatePartyMessage{.type = UpdatePartyMessage::UpdateType::Terminate, .id = id});
}

void SendCreateGuild(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					 const std::string &guildName, const std::string &characterId)
{
	Send(manager, connection, messageId,
		 UpdateGuildMessage{.type = UpdateGuildMessage::UpdateType::Create,
							.id = id,
							.guildName = guildName,
							.characterId = characterId});
}

void SendChangeGuildLeader(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
						   const std::string &characterId)
{
	Send(
		manager, connection, messageId,
		UpdateGuildMessage{.type = UpdateGuildMessage::UpdateType::ChangeLeader, .id = id, .characterId = characterId});
}

void SendSetGuildMessage(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
						 const std::string &guildMessage)
{
	Send(manager, connection, messageId,
		 UpdateGuildMessage{
			 .type = UpdateGuildMessage::UpdateType::SetGuildMessage, .id = id, .guildMessage = guildMessage});
}

void SendSetGuildRole(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					  std::uint8_t guildRole, const std::string &roleName, bool canInvite, bool canKick,
					  std::uint8_t shareExpPercentage)
{
	Send(manager, connection, messageId,
		 UpdateGuildMessage{.type = UpdateGuildMessage::UpdateType::SetGuildRole,
							.id = id,
							.guildRole = guildRole,
							.roleName = roleName,
							.canInvite = canInvite,
							.canKick = canKick,
							.shareExpPercentage = shareExpPercentage});
}

void SendSetGuildMemberRole(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
							const std::string &characterId, std::uint8_t guildRole)
{
	Send(manager, connection, messageId,
		 UpdateGuildMessage{.type = UpdateGuildMessage::UpdateType::SetGuildMemberRole,
							.id = id,
							.characterId = characterId,
							.guildRole = guildRole});
}

void SendGuildTerminate(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id)
{
	Send(manager, connection, messageId,
		 UpdateGuildMessage{.type = UpdateGuildMessage::UpdateType::Terminate, .id = id});
}

void SendGuildLevelExpSkillPoint(NetworkManager &manager, Recipient connection, std::uint16_t messageId,
								 std::int32_t id, std::int16_t level, std::int32_t exp, std::int16_t skillPoint)
{
	Send(manager, connection, messageId,
		 UpdateGuildMessage{.type = UpdateGuildMessage::UpdateType::LevelExpSkillPoint,
							.id = id,
							.level = level,
							.exp = exp,
							.skillPoint = skillPoint});
}

void SendSetGuildSkillLevel(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
							std::int32_t dataId, std::int16_t level)
{
	Send(manager, connection, messageId,
		 UpdateGuildMessage{
			 .type = UpdateGuildMessage::UpdateType::SetSkillLevel, .id = id, .level = level, .dataId = dataId});
}

void SendSetGuildGold(NetworkManager &manager, Recipient connection, std::uint16_t messageId, std::int32_t id,
					  std::int32_t gold)
{
	Send(manager, connection, messageId,
		 UpdateGuildMessage{.type = UpdateGuildMessage::UpdateType::SetGold, .id = id, .gold = gold});
}

}
