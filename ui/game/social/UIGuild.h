#pragma once

#include <optional>

#include "ui/game/social/UIGuildRole.h"
#include "ui/game/social/UIGuildSkill.h"
#include "ui/game/social/UISocialGroup.h"

namespace Talvaro
{

class GuildData;
class InputFieldWrapper;
class UIGuildCreate;
class UIGuildMemberRoleSetting;
class UIGuildRoleSetting;

// The local player's guild: its level and message, and the lists of members, roles and skills. The member template
// should be a UIGuildCharacter. It only sends requests, and changes when the server's answer arrives.
class UIGuild : public UISocialGroup
{
public:
	static void Describe(ClassInfo<UIGuild> &c);
	static GuildData *Guild(); // the client's copy, or null

	UILocaleKeySetting formatKeyGuildName = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyLeaderName = UIFormatKeys::UI_FORMAT_SOCIAL_LEADER;
	UILocaleKeySetting formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	UILocaleKeySetting formatKeySkillPoint = UIFormatKeys::UI_FORMAT_SKILL_POINTS;
	UILocaleKeySetting formatKeyMessage = UIFormatKeys::UI_FORMAT_SOCIAL_LEADER;
	Ref<UIGuildRole> uiRoleDialog, uiRolePrefab;
	Ref<SceneObject> uiRoleContainer;
	Ref<UIGuildSkill> uiSkillDialog, uiSkillPrefab;
	Ref<SceneObject> uiSkillContainer;
	TextRef textGuildName, textLeaderName, textLevel, textSkillPoint, textMessage;
	Ref<SceneObject> messageRoot; // active while there is a message
	UIGageValue uiGageExp;
	Ref<InputFieldWrapper> inputFieldMessage; // overwritten only when the guild's message changes
	Ref<UIGuildCreate> uiGuildCreate;
	Ref<UIGuildRoleSetting> uiGuildRoleSetting;
	Ref<UIGuildMemberRoleSetting> uiGuildMemberRoleSetting;

	int GetSocialId() const override;
	int GetMaxMemberAmount() const override;
	bool IsLeader(const std::string &characterId) const override;
	bool CanKick(const std::string &characterId) const override;
	static bool IsRoleAvailable(std::uint8_t guildRole);
	void Hide() override;
	void UpdateUIs() override;
	void UpdateGuildUIs(const GuildData *guild);

	UISelectionList<UIGuildRole> &RoleList() { return roleList; }
	UISelectionList<UIGuildSkill> &SkillList() { return skillList; }

	// For buttons.
	void OnClickCreateGuild();
	void OnClickChangeLeader();
	void OnClickSetRole();
	void OnClickSetMemberRole();
	void OnClickSetGuildMessage();
	void OnClickKickFromGuild();
	void OnClickLeaveGuild();

protected:
	void UpdateLists() override { UpdateGuildUIs(Guild()); }
	void OnShowing() override;

private:
	void UpdateExp(const GuildData *guild);
	void UpdateMessage(const GuildData *guild);

	UISelectionList<UIGuildRole> roleList{*this, uiRolePrefab, uiRoleContainer, uiRoleDialog};
	UISelectionList<UIGuildSkill> skillList{*this, uiSkillPrefab, uiSkillContainer, uiSkillDialog};
	std::optional<std::string> guildMessage; // as last shown
};

}
