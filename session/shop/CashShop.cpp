/*
 * Carries cash shop requests to the server and the answers back to their callbacks. AskServer
 * registers the callback and sends; on the server a handler reads the ack header and body and
 * passes them to SendInfo or Sell, whose response returns under the same ack id to
 * CompleteRequest. A subclass that sells runs CheckPurchase before GiveRewards, since the second
 * checks nothing.
 */
#include "session/shop/CashShop.h"

#include <utility>

#include "character/inventory/Inventory.h"
#include "character/records/IPlayerCharacterData.h"
#include "core/game/GameInstance.h"
#include "core/items/CashShopItem.h"
#include "core/util/Saturate.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/manager/MsgTypes.h"

namespace Talvaro
{

namespace
{

// An empty body, so that a request made of its header alone can go through AskServer like the
// others.
struct NoFields
{
	void Serialize(NetWriter &) const {}
	void Deserialize(NetReader &) {}
};

template <class Response, class Message>
std::uint32_t AskServer(ClientEndpoint *client, std::uint16_t messageId, const Message &message,
						std::function<void(AckResponseCode, const Response &)> callback)
{
	return client ? client->Request<Response>(messageId, message, std::move(callback)) : 0;
}

template <class Response>
void RespondTo(Endpoint *server, ConnectionId client, std::uint16_t messageId, std::uint32_t ackId,
			   const Response &response)
{
	// The ack code follows from the error in the body, so the two can't disagree.
	if (server)
		server->Respond(client, messageId, ackId,
						response.error == Response::Error::None ? AckResponseCode::Success : AckResponseCode::Error,
						response);
}

}

std::uint32_t CashShop::RequestCashShopInfo(InfoCallback callback)
{
	return AskServer(manager.Client(), MsgTypes::CashShopInfo, NoFields{}, std::move(callback));
}

std::uint32_t CashShop::RequestCashShopBuy(std::int32_t dataId, BuyCallback callback)
{
	// The price counts as agreed on asking, whatever the server answers. An unknown id adds
	// nothing but is still sent.
	if (const CashShopItem *bundle = GameInstance::CashShopItems().Find(dataId))
		agreedCash += bundle->sellPrice;
	return AskServer(manager.Client(), MsgTypes::CashShopBuy, RequestCashShopBuyMessage{dataId}, std::move(callback));
}

void CashShop::HandleResponseCashShopInfo(ConnectionId sender, NetReader &message)
{
	CompleteRequest(sender, message);
}

void CashShop::HandleResponseCashShopBuy(ConnectionId sender, NetReader &message)
{
	CompleteRequest(sender, message);
}

void CashShop::HandleRequestCashShopInfo(ConnectionId sender, NetReader &message)
{
	const auto header = message.Read<BaseAckMessage>();
	if (!message.HasFailed())
		SendInfo({sender, header.ackId});
}

void CashShop::HandleRequestCashShopBuy(ConnectionId sender, NetReader &message)
{
	const auto header = message.Read<BaseAckMessage>();
	const auto request = message.Read<RequestCashShopBuyMessage>();
	// A request that can't be read in full gets no response.
	if (!message.HasFailed())
		Sell({sender, header.ackId}, request.dataId);
}

void CashShop::SendInfo(Request request)
{
	RespondInfo(request, InfoError::NotAvailable);
}

void CashShop::Sell(Request request, std::int32_t)
{
	RespondBuy(request, {BuyError::NotAvailable});
}

void CashShop::RespondInfo(Request request, InfoError error, std::int32_t cash)
{
	// The ids are filled in for an error too, but serialization then leaves them out.
	ResponseCashShopInfoMessage response{error, cash, {}};
	for (const auto &[dataId, bundle] : GameInstance::CashShopItems())
		response.cashShopItemIds.push_back(dataId);
	RespondTo(manager.Server(), request.sender, MsgTypes::CashShopInfo, request.ackId, response);
}

void CashShop::RespondBuy(Request request, const ResponseCashShopBuyMessage &response)
{
	RespondTo(manager.Server(), request.sender, MsgTypes::CashShopBuy, request.ackId, response);
}

CashShop::BuyError CashShop::CheckPurchase(IPlayerCharacterData &character, std::int32_t cash,
										   const CashShopItem *bundle)
{
	if (!bundle)
		return BuyError::ItemNotFound;
	if (cash < bundle->sellPrice)
		return BuyError::NotEnoughCash;
	// The sum is made in 64 bits because it may not fit in 32: 2,147,483,600 gold plus 100 is
	// 2,147,483,700, above the limit of 2,147,483,647, so the purchase is refused.
	if (!std::in_range<std::int32_t>(std::int64_t{character.Gold()} + bundle->receiveGold) ||
		IncreasingItemsWillOverwhelming(character, bundle->receiveItems))
		return BuyError::CannotCarryAllRewards;
	return BuyError::None;
}

void CashShop::GiveRewards(IPlayerCharacterData &character, const CashShopItem &bundle)
{
	// After CheckPurchase the sum fits; without it, gold above the limit would be lost here.
	character.SetGold(SaturatingAdd(character.Gold(), bundle.receiveGold));
	IncreaseItems(character, bundle.receiveItems);
}

void CashShop::CompleteRequest(ConnectionId sender, NetReader &message)
{
	// Takes only the header, which leaves the reader at the body for the client endpoint.
	const auto header = message.Read<BaseAckMessage>();
	if (!message.HasFailed())
		manager.Client()->CompleteRequest(sender, header, message);
}

}
