#pragma once

#include "character/social/GuildRoleData.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// A guild role: its name and rights.
class UIGuildRole : public UISelectionEntry<GuildRoleData>
{
public:
	static void Describe(ClassInfo<UIGuildRole> &c);

	UILocaleKeySetting formatKeyRoleName = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyShareExpPercentage = UIFormatKeys::UI_FORMAT_SHARE_EXP_PERCENTAGE;
	TextRef textRoleName, textCanInvite, textCanKick, textShareExpPercentage;

protected:
	void UpdateData() override;
};

// Role names are stored with the guild. Those of a new guild have a translation, "UI_GUILD_ROLE_NAME_" plus the name;
// any other is returned as it is. Tags are not escaped.
std::string LocalizeRoleName(const std::string &roleName);

class UIGuildRoleSelectionManager : public UISelectionManagerOf<UIGuildRole>
{
};

}
