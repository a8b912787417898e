#include "ui/game/social/UIInvitations.h"

#include "character/social/PartyData.h"
#include "ui/game/social/UIParty.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UIPartyInvitation::SendAnswer(BasePlayerCharacterEntity &localPlayer, bool isAccepted)
{
	PlayerSocial &social = localPlayer.Social();
	if (!isAccepted)
	{
		social.RequestDeclinePartyInvitation();
		return;
	}
	// Two players who invite each other to a new party at the same moment each have one of their own.
	if (const PartyData *own = UIParty::Party(); own && own->CountMember() == 1)
		social.RequestLeaveParty();
	social.RequestAcceptPartyInvitation();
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
	uiTextGuildName.Format(formatKeyGuildName, Data() ? EscapeTags(Data()->TitleB()) : std::string());
}

}
