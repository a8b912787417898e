/*
 * Turns the player's yes or no to a party or guild invitation into the matching request on their
 * PlayerSocial. The guild prompt also shows the name of the inviting guild.
 */
#include "ui/game/social/UIInvitations.h"

#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UIPartyInvitation::SendAnswer(BasePlayerCharacterEntity &localPlayer, bool isAccepted)
{
	// The request carries no argument: it names neither the party nor the inviter.
	PlayerSocial &social = localPlayer.Social();
	isAccepted ? social.RequestAcceptPartyInvitation() : social.RequestDeclinePartyInvitation();
}

void UIGuildInvitation::Describe(ClassInfo<UIGuildInvitation> &c)
{
	c.Base<UIPlayerPrompt>();
	c.Fields<&UIGuildInvitation::formatKeyGuildName, &UIGuildInvitation::uiTextGuildName>();
}

void UIGuildInvitation::SendAnswer(BasePlayerCharacterEntity &localPlayer, bool isAccepted)
{
	PlayerSocial &social = localPlayer.Social();
	isAccepted ? social.RequestAcceptGuildInvitation() : social.RequestDeclineGuildInvitation();
}

// Not in UpdateData: the name of a guild that was just founded may arrive after the invitation.
void UIGuildInvitation::UpdateUI()
{
	// Without data the name is empty; otherwise its tags are escaped, as guild names are typed by
	// players.
	uiTextGuildName.Format(formatKeyGuildName, Data() ? EscapeTags(Data()->TitleB()) : std::string());
}

}
