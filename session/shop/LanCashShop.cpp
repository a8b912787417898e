/*
 * Answers shop requests from the cash held by the sender's character, which is looked up by
 * connection. Sell checks everything before it changes anything, so a refused purchase leaves the
 * character as it was.
 */
#include "session/shop/LanCashShop.h"

#include "core/game/GameInstance.h"
#include "core/items/CashShopItem.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/PlayerRegistry.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void LanCashShop::SendInfo(Request request)
{
	if (const BasePlayerCharacterEntity *player = manager.PlayerCharacters().TryGetPlayerCharacter(request.sender))
		RespondInfo(request, InfoError::None, player->UserCash());
	else
		RespondInfo(request, InfoError::UserNotFound);
}

void LanCashShop::Sell(Request request, std::int32_t dataId)
{
	BasePlayerCharacterEntity *player = manager.PlayerCharacters().TryGetPlayerCharacter(request.sender);
	const CashShopItem *bundle = GameInstance::CashShopItems().Find(dataId);
	const BuyError error = player ? CheckPurchase(*player, player->UserCash(), bundle) : BuyError::UserNotFound;
	if (error != BuyError::None)
		return RespondBuy(request, {error});

	// With no error, both player and bundle are non-null. A buyer with 500 cash and a price of 120
	// is told 380 below.
	player->SetUserCash(player->UserCash() - bundle->sellPrice);
	GiveRewards(*player, *bundle);
	RespondBuy(request, {BuyError::None, dataId, player->UserCash()});
}

}
