/*
 * Lists the bundles that the server offers, shows the player's cash and sends purchases. Showing
 * the window requests the list, and the answer fills both the balance and the entries. An entry
 * calls Buy with its bundle's id; a success or a timeout ends in a new request for the list, so
 * the server's figures replace the shown ones. Requests are sent, and answers handled, only while
 * the client is connected.
 */
#include "ui/game/shop/UICashShop.h"

#include <vector>

#include "core/game/GameInstance.h"
#include "engine/core/text/Log.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/shop/CashShop.h"
#include "ui/framework/dialogs/UISceneGlobal.h"

namespace Talvaro
{

namespace
{

// Null without a connection. Open requests time out when it ends, and the player is told about that elsewhere.
CashShop *ConnectedShop()
{
	const BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	return session && session->Client() && session->Client()->IsConnected() ? &session->Shop() : nullptr;
}

// Wraps a handler so that an answer is dropped if the window is gone or the connection has ended
// by then. The window is held as a Ref, not a bare pointer, because it may be destroyed while the
// request is open. A timeout during a live connection still reaches the handler.
template <class Response>
std::function<void(AckResponseCode, const Response &)>
WhileConnected(Ref<UICashShop> window, void (UICashShop::*handler)(AckResponseCode, const Response &))
{
	return [window, handler](AckResponseCode code, const Response &response)
	{
		if (window && ConnectedShop())
			(window.Get()->*handler)(code, response);
	};
}

TextKey DescribeBuyError(ResponseCashShopBuyMessage::Error error)
{
	using enum ResponseCashShopBuyMessage::Error;
	switch (error)
	{
	case UserNotFound:
		return UITextKeys::UI_ERROR_USER_NOT_FOUND;
	case ItemNotFound:
		return UITextKeys::UI_ERROR_ITEM_NOT_FOUND;
	case NotEnoughCash:
		return UITextKeys::UI_ERROR_NOT_ENOUGH_CASH;
	case CannotCarryAllRewards:
		return UITextKeys::UI_ERROR_CANNOT_CARRY_ALL_REWARDS;
	// Covers a refusal that has no text of its own here, so the player still gets a message.
	default:
		return GameMessage::ServiceNotAvailable;
	}
}

}

void UICashShop::Describe(ClassInfo<UICashShop> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICashShop::formatKeyCash, &UICashShop::uiCashShopItemDialog, &UICashShop::uiCashShopItemPrefab,
			 &UICashShop::uiCashShopItemContainer, &UICashShop::uiTextCash>();
	c.Methods<&UICashShop::RefreshCashShopInfo>();
}

// Without a connection nothing is sent, and the window keeps what it showed before.
void UICashShop::RefreshCashShopInfo()
{
	if (CashShop *shop = ConnectedShop())
		shop->RequestCashShopInfo(WhileConnected(this, &UICashShop::ResponseCashShopInfo));
}

void UICashShop::Buy(std::int32_t dataId)
{
	LogDevelopment("%%%% dataId = {}", dataId);
	if (CashShop *shop = ConnectedShop())
		shop->RequestCashShopBuy(dataId, WhileConnected(this, &UICashShop::ResponseCashShopBuy));
}

void UICashShop::ResponseCashShopInfo(AckResponseCode code, const ResponseCashShopInfoMessage &message)
{
	if (code == AckResponseCode::Timeout)
		return UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_CONNECTION_TIMEOUT);
	if (code == AckResponseCode::Error)
		return UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_CANNOT_GET_CASH_SHOP_INFO);

	uiTextCash.Format(formatKeyCash, message.cash);
	std::vector<CashShopItem *> offered;
	// Keeps the server's order and skips ids that this client's data doesn't know, so the entries
	// get no null bundle. With ids 7, 8, 9 and no data for 8, the list shows 7 and 9.
	for (const std::int32_t dataId : message.cashShopItemIds)
		if (CashShopItem *bundle = GameInstance::CashShopItems().Find(dataId))
			offered.push_back(bundle);
	// The detail view needs the window too: without it, its buy buttons would do nothing.
	if (uiCashShopItemDialog)
		uiCashShopItemDialog->uiCashShop = this;
	bundles.Fill(offered, {.bind = [this](UICashShopItem &entry, CashShopItem *bundle, int)
						   {
							   entry.uiCashShop = this;
							   entry.SetData(bundle);
						   }});
}

void UICashShop::ResponseCashShopBuy(AckResponseCode code, const ResponseCashShopBuyMessage &message)
{
	LogDevelopment("%%%% castedMessage = bundle {}, cash {}", message.dataId, message.cash);
	LogDevelopment("%%%% castedMessage = {}", static_cast<int>(code));
	// A refusal ends here without a refresh; only a success or a timeout goes on to ask for the
	// list and balance again.
	if (code == AckResponseCode::Error)
	{
		LogDevelopment("%%%% castedMessage.errore = {}", static_cast<int>(message.error));
		return UISceneGlobal::ShowErrorDialog(DescribeBuyError(message.error));
	}
	if (code == AckResponseCode::Timeout)
		UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_CONNECTION_TIMEOUT);
	else
		UISceneGlobal::ShowMessageDialog(*this, {.title = Localize(UITextKeys::UI_LABEL_SUCCESS),
												 .description = Localize(UITextKeys::UI_SUCCESS_CASH_SHOP_BUY)});
	// After a timeout only the balance tells whether the bundle was bought.
	RefreshCashShopInfo();
}

}
