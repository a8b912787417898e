/*
 * Registers the social interface's classes by name, in three groups: characters and friends,
 * parties, and guilds. It has to run before content that names one of them is loaded.
 */
#include "ui/game/social/RegisterSocial.h"

#include "ui/game/social/CharacterAllianceIndicator.h"
#include "ui/game/social/UIFindCharacters.h"
#include "ui/game/social/UIFriend.h"
#include "ui/game/social/UIGuild.h"
#include "ui/game/social/UIGuildCharacter.h"
#include "ui/game/social/UIGuildForms.h"
#include "ui/game/social/UIInvitations.h"
#include "ui/game/social/UIParty.h"
#include "ui/game/social/UIPartyForms.h"

namespace Talvaro
{

void RegisterSocialUi()
{
	// A further class that content files should name needs an entry in one of these lists.
	RegisterClasses<CharacterAllianceIndicator, UIFindCharacters, UIFriend, UISocialCharacter,
					UISocialCharacterSelectionManager>();
	RegisterClasses<UIParty, UIPartyCreate, UIPartyInvitation, UIPartySetting>();
	RegisterClasses<UIGuild, UIGuildCharacter, UIGuildCreate, UIGuildInvitation, UIGuildMemberRoleSetting, UIGuildRole,
					UIGuildRoleSelectionManager, UIGuildRoleSetting, UIGuildSkill, UIGuildSkillSelectionManager>();
}

}
