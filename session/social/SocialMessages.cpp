#include "session/social/SocialMessages.h"

#include "character/records/RecordSerialization.h"
#include "character/social/GuildData.h"
#include "character/social/PartyData.h"

namespace Talvaro
{

namespace
{

template <class Stream, class... Values> void StreamValues(Stream &stream, Values &...values)
{
	(stream.Value(values), ...);
}

template <class Stream, MaybeConst<UpdateSocialMemberMessage> Message> void Fields(Stream &stream, Message &m)
{
	using enum UpdateSocialMemberMessage::UpdateType;
	StreamValues(stream, m.type, m.id);
	if (m.type == Clear)
		return;
	stream.Value(m.data.id);
	if (m.type == Remove)
		return;
	StreamValues(stream, m.data.characterName, m.data.dataId, m.data.level, m.isOnline);
	if (m.isOnline)
		StreamValues(stream, m.data.currentHp, m.data.maxHp, m.data.currentMp, m.data.maxMp);
}

template <class Stream, MaybeConst<UpdatePartyMessage> Message> void Fields(Stream &stream, Message &m)
{
	using enum UpdatePartyMessage::UpdateType;
	StreamValues(stream, m.type, m.id);
	if (m.type == Create || m.type == Setting)
		StreamValues(stream, m.shareExp, m.shareItem);
	if (m.type == Create || m.type == ChangeLeader)
		stream.Value(m.characterId);
}

template <class Stream, MaybeConst<UpdateGuildMessage> Message> void Fields(Stream &stream, Message &m)
{
	using enum UpdateGuildMessage::UpdateType;
	StreamValues(stream, m.type, m.id);
	switch (m.type)
	{
	case Create:
		return StreamValues(stream, m.guildName, m.characterId);
	case ChangeLeader:
		return StreamValues(stream, m.characterId);
	case SetGuildMessage:
		return StreamValues(stream, m.guildMessage);
	case SetGuildRole:
		return StreamValues(stream, m.guildRole, m.roleName, m.canInvite, m.canKick, m.shareExpPercentage);
	case SetGuildMemberRole:
		return StreamValues(stream, m.characterId, m.guildRole);
	case SetSkillLevel:
		return StreamValues(stream, m.dataId, m.level);
	case LevelExpSkillPoint:
		return StreamValues(stream, m.level, m.exp, m.skillPoint);
	case SetGold:
		return StreamValues(stream, m.gold);
	case Terminate:
	case UpdateStorage:
		return;
	}
}

}

void UpdateSocialMemberMessage::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void UpdateSocialMemberMessage::Deserialize(NetReader &reader)
{
	Fields(reader, *this);
}

bool UpdateSocialGroupMember(SocialGroupData *group, const UpdateSocialMemberMessage &message)
{
	using enum UpdateSocialMemberMessage::UpdateType;
	if (!group || group->id != message.id)
		return false;
	if (message.type == Add)
		group->AddMember(message.data);
	else if (message.type == Update)
		group->UpdateMember(message.data);
	else if (message.type == Remove)
		group->RemoveMember(message.data.id);
	else if (message.type == Clear)
		group->ClearMembers();
	return true;
}

void UpdatePartyMessage::ApplyTo(PartyData &party) const
{
	if (type == UpdateType::ChangeLeader)
		party.SetLeader(characterId);
	else if (type == UpdateType::Setting)
		party.Setting(shareExp, shareItem);
}

void UpdatePartyMessage::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void UpdatePartyMessage::Deserialize(NetReader &reader)
{
	Fields(reader, *this);
}

void UpdateGuildMessage::ApplyTo(GuildData &guild) const
{
	switch (type)
	{
	case UpdateType::ChangeLeader:
		guild.SetLeader(characterId);
		break;
	case UpdateType::SetGuildMessage:
		guild.guildMessage = guildMessage;
		break;
	case UpdateType::SetGuildRole:
		guild.SetRole(guildRole, roleName, canInvite, canKick, shareExpPercentage);
		break;
	case UpdateType::SetGuildMemberRole:
		guild.SetMemberRole(characterId, guildRole);
		break;
	case UpdateType::SetSkillLevel:
		guild.SetSkillLevel(dataId, level);
		break;
	case UpdateType::LevelExpSkillPoint:
		guild.level = level;
		guild.exp = exp;
		guild.skillPoint = skillPoint;
		break;
	case UpdateType::SetGold:
		guild.gold = gold;
		break;
	case UpdateType::Create:
	case UpdateType::Terminate:
	case UpdateType::UpdateStorage:
		break;
	}
}

void UpdateGuildMessage::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void UpdateGuildMessage::Deserialize(NetReader &reader)
{
	Fields(reader, *this);
}

}
