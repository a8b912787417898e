#pragma once

#include <cstdint>
#include <functional>

#include "engine/net/transport/Endpoint.h"
#include "session/shop/CashShopMessages.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class CashShopItem;
class IPlayerCharacterData;

// The shop that sells bundles of items and gold for in-game cash. This class has the client's side, the messages and
// the rules, and answers every request with NotAvailable. A server with a shop overrides SendInfo and Sell, which
// decide where the cash is kept.
class CashShop
{
public:
	using InfoError = ResponseCashShopInfoMessage::Error;
	using BuyError = ResponseCashShopBuyMessage::Error;
	using InfoCallback = std::function<void(AckResponseCode, const ResponseCashShopInfoMessage &)>;
	using BuyCallback = std::function<void(AckResponseCode, const ResponseCashShopBuyMessage &)>;

	explicit CashShop(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~CashShop() = default;

	// --- Client. The requests return their ack id, or 0 outside a session, where the callback is dropped.
	virtual std::uint32_t RequestCashShopInfo(InfoCallback callback);
	virtual std::uint32_t RequestCashShopBuy(std::int32_t dataId, BuyCallback callback);
	virtual void HandleResponseCashShopInfo(ConnectionId sender, NetReader &message);
	virtual void HandleResponseCashShopBuy(ConnectionId sender, NetReader &message);
	std::int64_t agreedCash = 0; // what the player has asked to pay in this session, here and for getting up

	// --- Server.
	virtual void HandleRequestCashShopInfo(ConnectionId sender, NetReader &message);
	virtual void HandleRequestCashShopBuy(ConnectionId sender, NetReader &message);

protected:
	// A request that awaits its response.
	struct Request
	{
		ConnectionId sender;
		std::uint32_t ackId;
	};
	// Each must respond once, now or later.
	virtual void SendInfo(Request request);
	virtual void Sell(Request request, std::int32_t dataId);
	void RespondInfo(Request request, InfoError error, std::int32_t cash = 0); // lists every bundle
	void RespondBuy(Request request, const ResponseCashShopBuyMessage &response);

	// Why a character whose account has this much cash can't buy the bundle, or None. The bundle may be null.
	static BuyError CheckPurchase(IPlayerCharacterData &character, std::int32_t cash, const CashShopItem *bundle);
	static void GiveRewards(IPlayerCharacterData &character, const CashShopItem &bundle);

	BaseGameNetworkManager &manager;

private:
	void CompleteRequest(ConnectionId sender, NetReader &message);
};

}
