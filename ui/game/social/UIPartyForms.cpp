/*
 * Asks the player what a party shares and sends the answer as a request, either to create a party
 * or to change its settings. Both forms read the same two toggles and close at once, without
 * waiting for a reply.
 */
#include "ui/game/social/UIPartyForms.h"

#include "ui/game/social/UISocialGroup.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UIPartyForm::Describe(ClassInfo<UIPartyForm> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIPartyForm::toggleShareExp, &UIPartyForm::toggleShareItem>();
}

void UIPartyForm::Show(bool shareExp, bool shareItem)
{
	Show();
	if (toggleShareExp)
		toggleShareExp->SetOn(shareExp);
	if (toggleShareItem)
		toggleShareItem->SetOn(shareItem);
}

void UIPartyCreate::Describe(ClassInfo<UIPartyCreate> &c)
{
	c.Base<UIPartyForm>();
	c.Methods<&UIPartyCreate::OnClickCreate>();
}

void UIPartyCreate::OnClickCreate()
{
	// Without a local player no request is sent, but the form still closes.
	if (PlayerSocial *social = LocalPlayerSocial())
		social->RequestCreateParty(SharesExp(), SharesItems());
	Hide();
}

void UIPartySetting::Describe(ClassInfo<UIPartySetting> &c)
{
	c.Base<UIPartyForm>();
	c.Methods<&UIPartySetting::OnClickSetting>();
}

void UIPartySetting::OnClickSetting()
{
	if (PlayerSocial *social = LocalPlayerSocial())
		social->RequestPartySetting(SharesExp(), SharesItems());
	Hide();
}

}
