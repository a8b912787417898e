#pragma once

#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class BaseGameNetworkManager;
class NetReader;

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
	// Client.
	virtual void HandleResponseCashShopInfo(ConnectionId sender, NetReader &message) {}
	virtual void HandleResponseCashShopBuy(ConnectionId sender, NetReader &message) {}

protected:
	BaseGameNetworkManager &manager;
};

}
