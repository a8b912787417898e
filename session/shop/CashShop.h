#pragma once

#include <cstdint>

#include "engine/net/transport/Endpoint.h"

namespace Talvaro
{

class BaseGameNetworkManager;

// The shop that sells items and gold for in-game cash.
// TODO: the requests and their handlers are not implemented yet.
class CashShop
{
public:
	explicit CashShop(BaseGameNetworkManager &owner) : manager(owner) {}
	virtual ~CashShop() = default;

	// Server.
	virtual void HandleRequestCashShopInfo(ConnectionId sender, NetReader &message) {}
	virtual void HandleRequestCashShopBuy(ConnectionId sender, NetReader &message) {}
	// Client. The requests return their ack id.
	virtual std::uint32_t RequestCashShopInfo(const Endpoint::ResponseCallback &callback) { return 0; }
	virtual std::uint32_t RequestCashShopBuy(std::int32_t dataId, const Endpoint::ResponseCallback &callback)
	{
		return 0;
	}
	virtual void HandleResponseCashShopInfo(ConnectionId sender, NetReader &message) {}
	virtual void HandleResponseCashShopBuy(ConnectionId sender, NetReader &message) {}

protected:
	BaseGameNetworkManager &manager;
};

}
