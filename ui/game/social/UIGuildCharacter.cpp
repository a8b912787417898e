/*
 * Adds the guild role to a member's entry. The role and its name are kept beside the base class's
 * data, so Setup and Mirror store them first and then hand over to the base class.
 */
#include "ui/game/social/UIGuildCharacter.h"

#include "ui/game/social/UIGuildRole.h"

namespace Talvaro
{

void UIGuildCharacter::Describe(ClassInfo<UIGuildCharacter> &c)
{
	c.Base<UISocialCharacter>();
	c.Fields<&UIGuildCharacter::formatKeyGuildRole, &UIGuildCharacter::uiGuildRole>();
}

void UIGuildCharacter::Setup(UISocialCharacterData value, std::uint8_t role, const GuildRoleData &roleData)
{
	// Stored before SetData, so that a redraw it causes finds the new role.
	guildRole = role;
	roleName = roleData.roleName;
	SetData(std::move(value));
}

void UIGuildCharacter::Mirror(const UISocialCharacter &other)
{
	if (const auto *member = dynamic_cast<const UIGuildCharacter *>(&other))
	{
		guildRole = member->guildRole;
		roleName = member->roleName;
	}
	UISocialCharacter::Mirror(other);
}

void UIGuildCharacter::UpdateData()
{
	UISocialCharacter::UpdateData();
	uiGuildRole.Format(formatKeyGuildRole, EscapeTags(LocalizeRoleName(roleName)));
}

}
