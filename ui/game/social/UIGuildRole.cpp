/*
 * Draws one guild role with its name, its two rights and its share of experience. It also provides
 * the translation of role names that the member entries and the guild dialogs use.
 */
#include "ui/game/social/UIGuildRole.h"

#include "core/language/LanguageManager.h"

namespace Talvaro
{

namespace
{

// A granted right stands out from the label's own colour.
void ShowRight(const TextRef &label, bool isGranted, UITextKeys granted, UITextKeys denied)
{
	label.SetText(isGranted ? "<color=green>" + Localize(granted) + "</color>" : Localize(denied));
}

}

void UIGuildRole::Describe(ClassInfo<UIGuildRole> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIGuildRole::formatKeyRoleName, &UIGuildRole::formatKeyShareExpPercentage, &UIGuildRole::textRoleName,
			 &UIGuildRole::textCanInvite, &UIGuildRole::textCanKick, &UIGuildRole::textShareExpPercentage>();
}

void UIGuildRole::UpdateData()
{
	using enum UITextKeys;
	// Escaping comes last, after the lookup, because the key has to be built from the name exactly
	// as stored.
	textRoleName.Format(formatKeyRoleName, EscapeTags(LocalizeRoleName(Data().roleName)));
	ShowRight(textCanInvite, Data().canInvite, UI_GUILD_ROLE_CAN_INVITE, UI_GUILD_ROLE_CANNOT_INVITE);
	ShowRight(textCanKick, Data().canKick, UI_GUILD_ROLE_CAN_KICK, UI_GUILD_ROLE_CANNOT_KICK);
	textShareExpPercentage.Format(formatKeyShareExpPercentage, Data().shareExpPercentage);
}

std::string LocalizeRoleName(const std::string &roleName)
{
	// The second argument is the fallback for a name without a translation.
	return LanguageManager::GetText("UI_GUILD_ROLE_NAME_" + roleName, roleName);
}
}
