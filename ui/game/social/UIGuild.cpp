/*
 * Draws the local player's guild and turns button clicks into forms, confirmations and requests.
 * UpdateUIs writes the texts, the gauge and the message, while UpdateGuildUIs fills the lists of
 * members, roles and skills. Both read the client's copy, which Guild() looks up again at each use
 * instead of keeping a pointer that an update could outdate. The click handlers check the player's
 * rights first and then go through a dialog or PlayerSocial; the guild itself is not modified
 * here.
 */
#include "ui/game/social/UIGuild.h"

#include "core/game/GameInstance.h"
#include "core/game/SocialSystemSetting.h"
#include "core/skills/GuildSkill.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/GuildService.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/widgets/InputFieldWrapper.h"
#include "ui/game/social/UIGuildCharacter.h"
#include "ui/game/social/UIGuildForms.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UIGuild::Describe(ClassInfo<UIGuild> &c)
{
	c.Base<UISocialGroup>();
	c.Fields<&UIGuild::formatKeyGuildName, &UIGuild::formatKeyLeaderName, &UIGuild::formatKeyLevel,
			 &UIGuild::formatKeySkillPoint, &UIGuild::formatKeyMessage, &UIGuild::uiRoleDialog, &UIGuild::uiRolePrefab,
			 &UIGuild::uiRoleContainer, &UIGuild::uiSkillDialog, &UIGuild::uiSkillPrefab, &UIGuild::uiSkillContainer,
			 &UIGuild::textGuildName, &UIGuild::textLeaderName, &UIGuild::textLevel, &UIGuild::uiGageExp,
			 &UIGuild::textSkillPoint, &UIGuild::textMessage, &UIGuild::messageRoot, &UIGuild::inputFieldMessage,
			 &UIGuild::uiGuildCreate, &UIGuild::uiGuildRoleSetting, &UIGuild::uiGuildMemberRoleSetting>();
	c.Methods<&UIGuild::OnClickCreateGuild, &UIGuild::OnClickChangeLeader, &UIGuild::OnClickSetRole,
			  &UIGuild::OnClickSetMemberRole, &UIGuild::OnClickSetGuildMessage, &UIGuild::OnClickKickFromGuild,
			  &UIGuild::OnClickLeaveGuild>();
}

GuildData *UIGuild::Guild()
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	return session ? session->Guilds().ClientGuild() : nullptr;
}

int UIGuild::GetSocialId() const
{
	// Without a local player the id is 0, the same as for a player whose GuildId() is 0.
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	return player ? player->GuildId() : 0;
}

int UIGuild::GetMaxMemberAmount() const
{
	return Guild() ? Guild()->MaxMember() : 0;
}

bool UIGuild::IsLeader(const std::string &characterId) const
{
	return Guild() && Guild()->IsLeader(characterId);
}

bool UIGuild::CanKick(const std::string &characterId) const
{
	return Guild() && Guild()->CanKick(characterId);
}

bool UIGuild::IsRoleAvailable(std::uint8_t guildRole)
{
	return Guild() && Guild()->IsRoleAvailable(guildRole);
}

void UIGuild::Hide()
{
	// The creation form is a panel of its own, so it is hidden explicitly along with this one.
	if (uiGuildCreate)
		uiGuildCreate->Hide();
	UISocialGroup::Hide();
}

void UIGuild::UpdateUIs()
{
	const GuildData *guild = Guild();
	// The guild's name is text that a player typed, so its tags are escaped before it goes into a
	// label.
	textGuildName.Format(formatKeyGuildName, guild ? EscapeTags(guild->guildName) : LanguageManager::GetUnknowTitle());
	textLeaderName.Format(formatKeyLeaderName, DisplayNameOf(guild ? guild->GetLeader() : SocialCharacterData()));
	textLevel.Format(formatKeyLevel, guild ? guild->level : 0);
	textSkillPoint.Format(formatKeySkillPoint, guild ? guild->skillPoint : 0);
	UpdateExp(guild);
	UpdateMessage(guild);
	UISocialGroup::UpdateUIs();
}

void UIGuild::UpdateGuildUIs(const GuildData *guild)
{
	// Null leaves all three lists untouched. The lambdas below use guild without a check and rely
	// on this return.
	if (!guild)
		return;
	std::vector<SocialCharacterData> members;
	std::vector<std::uint8_t> roles;
	// The two vectors run in parallel: roles[i] is the role of members[i]. That is why the
	// callback below can look up the role by the entry's index.
	guild->GetSortedMembers(members, roles);
	FillMembers(members,
				[&](UISocialCharacter &entry, const SocialCharacterData &member, int index)
				{
					const std::uint8_t role = roles[static_cast<std::size_t>(index)];
					// An entry made from another template than UIGuildCharacter still shows the
					// member, but without a role.
					if (auto *guildEntry = dynamic_cast<UIGuildCharacter *>(&entry))
						guildEntry->Setup({.socialCharacter = member}, role, guild->GetRole(role));
					else
						entry.SetData({.socialCharacter = member});
				});
	// Filled in the order of GetRoles(), so that an entry's position is its role number.
	// OnClickSetRole depends on this.
	roleList.Fill(guild->GetRoles());
	// The list holds the guild skills of the whole game, not just those the guild has, so the
	// level is looked up for each one.
	const auto bindSkill = [&](UIGuildSkill &entry, GuildSkill *skill, int) {
		entry.SetData({skill, guild->GetSkillLevel(skill->DataId())});
	};
	skillList.Fill(std::views::values(GameInstance::GuildSkills()), {.bind = bindSkill});
}

void UIGuild::OnClickCreateGuild()
{
	if (!IsInGroup() && uiGuildCreate)
		uiGuildCreate->Show();
}

void UIGuild::OnClickChangeLeader()
{
	if (OwningCharacterIsLeader())
		ConfirmForSelectedMember(UITextKeys::UI_GUILD_CHANGE_LEADER, UITextKeys::UI_GUILD_CHANGE_LEADER_DESCRIPTION,
								 &PlayerSocial::RequestChangeGuildLeader);
}

void UIGuild::OnClickSetRole()
{
	// The position in the list serves as the role number: with the third entry selected, index is
	// 2 and role 2 is edited. A negative index means that no listed role is selected.
	const int index = roleList.GetManager().IndexOf(roleList.Selected());
	if (!OwningCharacterIsLeader() || index < 0 || !uiGuildRoleSetting)
		return;
	const auto role = static_cast<std::uint8_t>(index);
	uiGuildRoleSetting->Show(role, Guild()->GetRole(role));
}

void UIGuild::OnClickSetMemberRole()
{
	// The cast gives null both when nothing is selected and when the entry is not a
	// UIGuildCharacter; in either case the click does nothing.
	const auto *selected = dynamic_cast<const UIGuildCharacter *>(MemberList().Selected());
	if (OwningCharacterIsLeader() && selected && uiGuildMemberRoleSetting)
		uiGuildMemberRoleSetting->Show(Guild()->GetRoles(), selected->Member(), selected->GuildRole());
}

void UIGuild::OnClickSetGuildMessage()
{
	if (OwningCharacterIsLeader() && inputFieldMessage)
		LocalPlayerSocial()->RequestSetGuildMessage(inputFieldMessage->GetText());
}

void UIGuild::OnClickKickFromGuild()
{
	if (OwningCharacterCanKick())
		ConfirmForSelectedMember(UITextKeys::UI_GUILD_KICK_MEMBER, UITextKeys::UI_GUILD_KICK_MEMBER_DESCRIPTION,
								 &PlayerSocial::RequestKickFromGuild);
}

void UIGuild::OnClickLeaveGuild()
{
	// With its leader goes the guild.
	const bool isLeader = OwningCharacterIsLeader();
	// The description is chosen by the rank at the time of the click, and the callback remembers
	// that rank.
	const TextKey description =
		isLeader ? TextKey("UI_GUILD_END_DESCRIPTION") : TextKey(UITextKeys::UI_GUILD_LEAVE_DESCRIPTION);
	// If the player was a plain member when the dialog opened but leads the guild on confirming,
	// the text they agreed to was the wrong one. The method then runs again and asks with the text
	// for ending the guild; this time isLeader is true, so confirming sends the request.
	UISceneGlobal::ShowConfirmDialog(*this, Localize(UITextKeys::UI_GUILD_LEAVE), Localize(description),
									 [this, isLeader]
									 {
										 if (!isLeader && OwningCharacterIsLeader()) // they have become it meanwhile
											 OnClickLeaveGuild();
										 else if (PlayerSocial *social = LocalPlayerSocial())
											 social->RequestLeaveGuild();
									 });
}

void UIGuild::OnShowing()
{
	UISocialGroup::OnShowing();
	// Subscribing comes first, then one direct fill from the copy the client already has, since
	// the next update may be a long time coming.
	Listen(BaseGameNetworkManager::Singleton(), &BaseGameNetworkManager::onClientUpdateGuild,
		   &UIGuild::InvalidateLists);
	UpdateLists();
}

// At the highest level the gauge is full, with the amount of the last level-up.
void UIGuild::UpdateExp(const GuildData *guild)
{
	// A next amount of 0 covers both a missing guild and a guild with no further level.
	if (const int next = guild ? guild->GetNextLevelExp() : 0; next > 0)
		return uiGageExp.Update(guild->exp, next);
	// For a guild whose highest level is 10 this is GetNextLevelExp(9), drawn as that amount out
	// of itself. Without a guild, or below level 3, the gauge gets 0 of 0.
	const int last = guild && guild->level >= 3 ? GuildData::SystemSetting().GetNextLevelExp(guild->level - 1) : 0;
	uiGageExp.Update(last, last);
}

void UIGuild::UpdateMessage(const GuildData *guild)
{
	const std::string message = guild ? guild->guildMessage : std::string();
	// An unchanged message returns here, so a redraw does not wipe out what the player is typing
	// in the input field. Before the first call the optional is empty and equals no string, so
	// even an empty message passes once and sets messageRoot inactive.
	if (std::exchange(guildMessage, message) == message)
		return;
	textMessage.Format(formatKeyMessage, EscapeTags(message));
	if (messageRoot)
		messageRoot->SetActive(!message.empty());
	if (inputFieldMessage)
		inputFieldMessage->SetText(message);
}

}
