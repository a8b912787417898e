#include "ui/game/hud/UIPlayerActivateMenu.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/GuildService.h"
#include "session/social/PartyService.h"
#include "ui/character/stats/UICharacter.h"
#include "world/dealing/PlayerDealing.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/social/PlayerSocial.h"

namespace Talvaro
{

void UIPlayerActivateMenu::Describe(ClassInfo<UIPlayerActivateMenu> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIPlayerActivateMenu::uiCharacter, &UIPlayerActivateMenu::partyInviteObjects,
			 &UIPlayerActivateMenu::guildInviteObjects, &UIPlayerActivateMenu::newPartyObjects>();
	c.Methods<&UIPlayerActivateMenu::OnClickSendDealingRequest, &UIPlayerActivateMenu::OnClickSendPartyInvitation,
			  &UIPlayerActivateMenu::OnClickInviteToNewParty, &UIPlayerActivateMenu::OnClickSendGuildInvitation>();
}

void UIPlayerActivateMenu::OnClickSendDealingRequest()
{
	if (BasePlayerCharacterEntity *sender = CloseAndGetSender())
		sender->Dealing().RequestSendDealingRequest(Data()->GetObjectId());
}

void UIPlayerActivateMenu::OnClickSendPartyInvitation()
{
	if (BasePlayerCharacterEntity *sender = CloseAndGetSender())
		sender->Social().RequestSendPartyInvitation(Data()->GetObjectId());
}

void UIPlayerActivateMenu::OnClickInviteToNewParty()
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (!player || !inviting.IsDone())
		return;
	player->Social().RequestCreateParty(false, false);
	inviting = InviteOnceInParty();
}

void UIPlayerActivateMenu::OnClickSendGuildInvitation()
{
	if (BasePlayerCharacterEntity *sender = CloseAndGetSender())
		sender->Social().RequestSendGuildInvitation(Data()->GetObjectId());
}

void UIPlayerActivateMenu::UpdateData()
{
	if (uiCharacter)
		uiCharacter->SetData(Data().Get());
}

void UIPlayerActivateMenu::UpdateUI()
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	const auto canInvite = [&](auto &group)
	{ return player && group && group->CanInvite(player->Id()) && Data() && !group->IsMember(Data()->Id()); };
	SetActive(partyInviteObjects, session && canInvite(session->Parties().clientParty));
	SetActive(newPartyObjects, session && !session->Parties().clientParty);
	SetActive(guildInviteObjects, session && canInvite(session->Guilds().clientGuild));
}

void UIPlayerActivateMenu::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	if (!Data() && IsVisible())
		Hide();
}

// Null if either player is gone.
BasePlayerCharacterEntity *UIPlayerActivateMenu::CloseAndGetSender()
{
	Hide();
	return Data() ? LocalPlayerCharacter() : nullptr;
}

// An online server answers only after it has stored the new party, and may refuse it.
Routine UIPlayerActivateMenu::InviteOnceInParty()
{
	const double deadline = App().clock.UnscaledTime() + 5.0;
	while (!BaseGameNetworkManager::Singleton()->Parties().clientParty)
	{
		if (App().clock.UnscaledTime() > deadline)
			co_return;
		co_await NextFrame{};
	}
	OnClickSendPartyInvitation();
}
}
