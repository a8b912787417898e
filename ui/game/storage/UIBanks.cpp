/*
 * Shows the gold of the player's or the guild's bank and lets the player move it. A click opens a
 * dialog for the amount, and the confirmed number goes to the derived class, which sends a request
 * through the local player's storage. No balance is changed here: the label is formatted again in
 * each late update, so it follows the client's own record.
 */
#include "ui/game/storage/UIBanks.h"

#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/GuildService.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"
#include "world/player/PlayerStorage.h"

namespace Talvaro
{

void UIBaseBank::Describe(ClassInfo<UIBaseBank> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIBaseBank::formatKeyAmount, &UIBaseBank::uiTextAmount>();
	c.Methods<&UIBaseBank::OnClickDeposit, &UIBaseBank::OnClickWithdraw>();
}

void UIBaseBank::OnClickDeposit()
{
	AskForAmount(UITextKeys::UI_BANK_DEPOSIT, UITextKeys::UI_BANK_DEPOSIT_DESCRIPTION, &UIBaseBank::OnDepositConfirm);
}

void UIBaseBank::OnClickWithdraw()
{
	AskForAmount(UITextKeys::UI_BANK_WITHDRAW, UITextKeys::UI_BANK_WITHDRAW_DESCRIPTION,
				 &UIBaseBank::OnWithdrawConfirm);
}

void UIBaseBank::OnLateUpdate()
{
	uiTextAmount.Format(formatKeyAmount, GetAmount());
}

void UIBaseBank::AskForAmount(TextKey title, TextKey description, void (UIBaseBank::*onConfirm)(std::int32_t))
{
	// The handler is a pointer to a member of the base class, but calling it still picks the
	// override, so one dialog serves both banks and both directions.
	UISceneGlobal::ShowInputDialog(
		*this, IntegerInput{.title = Localize(title),
							.description = Localize(description),
							.onConfirm = [this, onConfirm](int amount) { (this->*onConfirm)(amount); },
							.minAmount = 0});
}

void UIPlayerBank::OnDepositConfirm(std::int32_t amount)
{
	// The player is looked up again at this point, because the dialog may have been open for a
	// while. Without one the amount is dropped.
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		player->Storage().RequestDepositGold(amount);
}

void UIPlayerBank::OnWithdrawConfirm(std::int32_t amount)
{
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		player->Storage().RequestWithdrawGold(amount);
}

std::int32_t UIPlayerBank::GetAmount() const
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	return player ? player->UserGold() : 0;
}

void UIGuildBank::OnDepositConfirm(std::int32_t amount)
{
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		player->Storage().RequestDepositGuildGold(amount);
}

void UIGuildBank::OnWithdrawConfirm(std::int32_t amount)
{
	if (BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		player->Storage().RequestWithdrawGuildGold(amount);
}

std::int32_t UIGuildBank::GetAmount() const
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	// The label shows 0 while there is no session or the player has no guild, so both are tested
	// before the gold is read.
	return session && session->Guilds().clientGuild ? session->Guilds().clientGuild->gold : 0;
}

}
