/*
 * Draws the local player's party and turns button clicks into forms, confirmations and requests.
 * Party() looks up the client's copy at each use; UpdateUIs shows its sharing flags and
 * UpdatePartyUIs its members. The overrides for id, size and rights answer from that copy or from
 * the player's character, and fall back to 0 or false when there is none.
 */
#include "ui/game/social/UIParty.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/PartyService.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "ui/game/social/UIPartyForms.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UIParty::Describe(ClassInfo<UIParty> &c)
{
	c.Base<UISocialGroup>();
	c.Fields<&UIParty::toggleShareExp, &UIParty::toggleShareItem, &UIParty::uiPartyCreate, &UIParty::uiPartySetting>();
	c.Methods<&UIParty::OnClickCreateParty, &UIParty::OnClickChangeLeader, &UIParty::OnClickSettingParty,
			  &UIParty::OnClickKickFromParty, &UIParty::OnClickLeaveParty>();
}

PartyData *UIParty::Party()
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	return session ? session->Parties().ClientParty() : nullptr;
}

int UIParty::GetSocialId() const
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	return player ? player->PartyId() : 0;
}

int UIParty::GetMaxMemberAmount() const
{
	return Party() ? Party()->MaxMember() : 0;
}

bool UIParty::IsLeader(const std::string &characterId) const
{
	return Party() && Party()->IsLeader(characterId);
}

bool UIParty::CanKick(const std::string &characterId) const
{
	return Party() && Party()->CanKick(characterId);
}

void UIParty::Hide()
{
	// Both forms are panels of their own, so they are hidden explicitly along with this one.
	if (uiPartyCreate)
		uiPartyCreate->Hide();
	if (uiPartySetting)
		uiPartySetting->Hide();
	UISocialGroup::Hide();
}

void UIParty::UpdateUIs()
{
	const auto showFlag = [](Talvaro::Toggle *toggle, bool isOn)
	{
		if (!toggle)
			return;
		// These toggles only display the flags. The leader changes them in the form that
		// OnClickSettingParty opens.
		toggle->SetInteractable(false);
		toggle->SetOn(isOn);
	};
	const PartyData *party = Party();
	// Without a party both flags are shown as off.
	showFlag(toggleShareExp, party && party->shareExp);
	showFlag(toggleShareItem, party && party->shareItem);
	UISocialGroup::UpdateUIs();
}

void UIParty::UpdatePartyUIs(const PartyData *party)
{
	// Null leaves the member entries as they are.
	if (!party)
		return;
	std::vector<SocialCharacterData> members;
	party->GetSortedMembers(members);
	FillMembers(members);
}

void UIParty::OnClickCreateParty()
{
	// A new party starts with both sharing options off in the form.
	if (!IsInGroup() && uiPartyCreate)
		uiPartyCreate->Show(false, false);
}

void UIParty::OnClickChangeLeader()
{
	if (OwningCharacterIsLeader())
		ConfirmForSelectedMember(UITextKeys::UI_PARTY_CHANGE_LEADER, UITextKeys::UI_PARTY_CHANGE_LEADER_DESCRIPTION,
								 &PlayerSocial::RequestChangePartyLeader);
}

void UIParty::OnClickSettingParty()
{
	// The form opens with the party's current flags, so confirming it unchanged keeps them.
	if (OwningCharacterIsLeader() && uiPartySetting)
		uiPartySetting->Show(Party()->shareExp, Party()->shareItem);
}

void UIParty::OnClickKickFromParty()
{
	if (OwningCharacterCanKick())
		ConfirmForSelectedMember(UITextKeys::UI_PARTY_KICK_MEMBER, UITextKeys::UI_PARTY_KICK_MEMBER_DESCRIPTION,
								 &PlayerSocial::RequestKickFromParty);
}

void UIParty::OnClickLeaveParty()
{
	// Leaving concerns the player alone, so no selected member is needed, and leader and members
	// get the same text.
	Confirm(UITextKeys::UI_PARTY_LEAVE, UITextKeys::UI_PARTY_LEAVE_DESCRIPTION, &PlayerSocial::RequestLeaveParty);
}

void UIParty::OnShowing()
{
	UISocialGroup::OnShowing();
	// Subscribes first and then fills the list once from the copy the client already has, without
	// waiting for the next update.
	Listen(BaseGameNetworkManager::Singleton(), &BaseGameNetworkManager::onClientUpdateParty,
		   &UIParty::InvalidateLists);
	UpdateLists();
}

}
