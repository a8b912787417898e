#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/ui/widgets/Toggle.h"
#include "ui/framework/panels/UIBase.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class DropdownWrapper;
class InputFieldWrapper;
class UIItemAmounts;
struct GuildRoleData;
struct SocialCharacterData;

// Asks for the name of a new guild and shows its price. The server checks both.
class UIGuildCreate : public UIBase
{
public:
	static void Describe(ClassInfo<UIGuildCreate> &c);

	UILocaleKeySetting formatKeyRequireGold = UIFormatKeys::UI_FORMAT_REQUIRE_GOLD;
	UILocaleKeySetting formatKeyRequireGoldNotEnough = UIFormatKeys::UI_FORMAT_REQUIRE_GOLD_NOT_ENOUGH;
	Ref<InputFieldWrapper> inputFieldGuildName;
	TextRef textRequireGold;
	Ref<UIItemAmounts> uiRequireItems;

	void OnClickCreate();

protected:
	void OnShowing() override;
};

// Edits the name and rights of one role. It stays open after an error.
class UIGuildRoleSetting : public UIBase
{
public:
	static void Describe(ClassInfo<UIGuildRoleSetting> &c);

	Ref<InputFieldWrapper> inputFieldRoleName, inputFieldShareExpPercentage;
	Ref<Talvaro::Toggle> toggleCanInvite, toggleCanKick;

	using UIBase::Show;
	void Show(std::uint8_t role, const GuildRoleData &roleData);
	void OnClickSetting();

private:
	std::uint8_t guildRole = 0;
	std::string roleName; // as stored
};

// Picks a member's role. The leader's role is listed as "None" and can't be given.
class UIGuildMemberRoleSetting : public UIBase
{
public:
	static void Describe(ClassInfo<UIGuildMemberRoleSetting> &c);

	UILocaleKeySetting formatKeyName = UIFormatKeys::UI_FORMAT_SIMPLE, formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	TextRef uiTextName, uiTextLevel;
	Ref<DropdownWrapper> dropdownRoles;

	using UIBase::Show;
	void Show(const std::vector<GuildRoleData> &roles, const SocialCharacterData &member, std::uint8_t role);
	void OnClickSetting();

private:
	std::string characterId;
};

}
