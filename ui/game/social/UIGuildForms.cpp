/*
 * Three dialogs collect the input for founding a guild, editing a role and giving a member a role.
 * Each fills its widgets when shown; its click handler sends one request through PlayerSocial and
 * hides the dialog without waiting for the answer. The two role dialogs must be opened with the
 * Show overload that takes arguments, because it stores the role or member that the request will
 * name.
 */
#include "ui/game/social/UIGuildForms.h"

#include <limits>

#include "character/social/GuildData.h"
#include "core/game/SocialSystemSetting.h"
#include "core/util/Names.h"
#include "ui/character/stats/UIAmounts.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/framework/widgets/DropdownWrapper.h"
#include "ui/framework/widgets/InputFieldWrapper.h"
#include "ui/game/social/UIGuildRole.h"
#include "ui/game/social/UISocialGroup.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UIGuildCreate::Describe(ClassInfo<UIGuildCreate> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIGuildCreate::formatKeyRequireGold, &UIGuildCreate::formatKeyRequireGoldNotEnough,
			 &UIGuildCreate::inputFieldGuildName, &UIGuildCreate::textRequireGold, &UIGuildCreate::uiRequireItems>();
	c.Methods<&UIGuildCreate::OnClickCreate>();
}

void UIGuildCreate::OnClickCreate()
{
	// A missing input field, or a name that is empty after trimming, is still sent as an empty
	// name, and the refusal is left to the server.
	if (PlayerSocial *social = LocalPlayerSocial())
		social->RequestCreateGuild(inputFieldGuildName ? TrimName(inputFieldGuildName->GetText()) : std::string());
	Hide();
}

void UIGuildCreate::OnShowing()
{
	const SocialSystemSetting &setting = GuildData::SystemSetting();
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	// Without a player the gold counts as 0. The comparison is strict: 999 gold at a price of 1000
	// uses the "not enough" format, while exactly 1000 uses the normal one.
	const std::int32_t gold = player ? player->Gold() : 0, price = setting.createGuildRequiredGold;
	textRequireGold.Format(gold < price ? formatKeyRequireGoldNotEnough : formatKeyRequireGold, gold, price);
	if (!uiRequireItems)
		return;
	// Set before SetData, so that the amounts are drawn as a requirement from the start.
	uiRequireItems->showAsRequirement = true;
	uiRequireItems->SetData(setting.CacheCreateGuildRequireItems());
}

void UIGuildRoleSetting::Describe(ClassInfo<UIGuildRoleSetting> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIGuildRoleSetting::inputFieldRoleName, &UIGuildRoleSetting::toggleCanInvite,
			 &UIGuildRoleSetting::toggleCanKick, &UIGuildRoleSetting::inputFieldShareExpPercentage>();
	c.Methods<&UIGuildRoleSetting::OnClickSetting>();
}

void UIGuildRoleSetting::Show(std::uint8_t role, const GuildRoleData &roleData)
{
	Show();
	guildRole = role;
	// Kept in its stored form, because OnClickSetting compares the typed text with the translation
	// of this name to see whether it was edited.
	roleName = roleData.roleName;
	if (inputFieldRoleName)
	{
		inputFieldRoleName->SetContentType(ContentType::Standard);
		inputFieldRoleName->SetText(LocalizeRoleName(roleName));
	}
	if (toggleCanInvite)
		toggleCanInvite->SetOn(roleData.canInvite);
	if (toggleCanKick)
		toggleCanKick->SetOn(roleData.canKick);
	if (inputFieldShareExpPercentage)
	{
		inputFieldShareExpPercentage->SetContentType(ContentType::Integer);
		inputFieldShareExpPercentage->SetText(FormatNumber(roleData.shareExpPercentage));
	}
}

void UIGuildRoleSetting::OnClickSetting()
{
	// If the stored name "Member" is shown as "Mitglied", leaving the field alone sends "Member",
	// while typing "Chef" sends "Chef". Only an edited name is trimmed.
	const std::string typed = inputFieldRoleName ? inputFieldRoleName->GetText() : std::string();
	// An unedited translation is not stored, so that the other members still read the name in their own language.
	const std::string name = typed == LocalizeRoleName(roleName) ? roleName : TrimName(typed);
	if (name.empty())
		return UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_GUILD_ROLE_NAME_IS_EMPTY);
	int share = 0;
	// The share travels as a std::uint8_t, so the range is checked before the cast; 300 would
	// otherwise arrive as 44. A missing field gives the same error as text that is not a number.
	if (!inputFieldShareExpPercentage || !ParseNumber(inputFieldShareExpPercentage->GetText(), share) || share < 0 ||
		share > std::numeric_limits<std::uint8_t>::max())
		return UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_GUILD_ROLE_SHARE_EXP_NOT_NUMBER);
	// A right whose toggle is not assigned is sent as not granted.
	if (PlayerSocial *social = LocalPlayerSocial())
		social->RequestSetGuildRole(guildRole, name, toggleCanInvite && toggleCanInvite->IsOn(),
									toggleCanKick && toggleCanKick->IsOn(), static_cast<std::uint8_t>(share));
	Hide();
}

void UIGuildMemberRoleSetting::Describe(ClassInfo<UIGuildMemberRoleSetting> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIGuildMemberRoleSetting::formatKeyName, &UIGuildMemberRoleSetting::formatKeyLevel,
			 &UIGuildMemberRoleSetting::uiTextName, &UIGuildMemberRoleSetting::uiTextLevel,
			 &UIGuildMemberRoleSetting::dropdownRoles>();
	c.Methods<&UIGuildMemberRoleSetting::OnClickSetting>();
}

void UIGuildMemberRoleSetting::Show(const std::vector<GuildRoleData> &roles, const SocialCharacterData &member,
									std::uint8_t role)
{
	Show();
	characterId = member.id;
	uiTextName.Format(formatKeyName, DisplayNameOf(member));
	uiTextLevel.Format(formatKeyLevel, member.level);
	if (!dropdownRoles)
		return;
	// The position of an option is its role number, so role 0 needs a placeholder and the loop
	// starts at 1. With three roles the options are "None", role 1 and role 2, and picking the
	// last one gives Value() 2.
	std::vector<DropdownWrapper::OptionData> options = {{.text = Localize(UITextKeys::UI_LABEL_NONE)}};
	for (std::size_t i = 1; i < roles.size(); ++i)
		options.push_back({.text = EscapeTags(LocalizeRoleName(roles[i].roleName))});
	dropdownRoles->SetOptions(std::move(options));
	// The value is an index into the options, so these have to be in place first.
	dropdownRoles->SetValue(role);
}

void UIGuildMemberRoleSetting::OnClickSetting()
{
	// Without a dropdown the role falls back to LeaderRole, which the next check refuses. The same
	// check catches the "None" option, so no request can hand out the leader's role.
	const auto role = dropdownRoles ? static_cast<std::uint8_t>(dropdownRoles->Value()) : GuildData::LeaderRole;
	if (role == GuildData::LeaderRole)
		return UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_INVALID_GUILD_ROLE);
	if (PlayerSocial *social = LocalPlayerSocial())
		social->RequestSetGuildMemberRole(characterId, role);
	Hide();
}

}
