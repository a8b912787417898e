/*
 * Declares the member entry that UIGuild fills through Setup and reads back through GuildRole()
 * when a member's role is to be changed.
 */
#pragma once

#include <cstdint>

#include "character/social/GuildRoleData.h"
#include "ui/game/social/UISocialCharacter.h"

namespace Talvaro
{

// A guild member with their role.
class UIGuildCharacter : public UISocialCharacter
{
public:
	static void Describe(ClassInfo<UIGuildCharacter> &c);

	UILocaleKeySetting formatKeyGuildRole = UIFormatKeys::UI_FORMAT_SIMPLE;
	TextRef uiGuildRole;

	std::uint8_t GuildRole() const { return guildRole; }
	void Setup(UISocialCharacterData value, std::uint8_t role, const GuildRoleData &roleData);
	void Mirror(const UISocialCharacter &other) override;

protected:
	void UpdateData() override;

private:
	// The name as stored, not translated; UpdateData localizes it when drawing.
	std::string roleName;
	std::uint8_t guildRole = 0;
};

}
