#pragma once

#include "engine/core/async/Routine.h"
#include "session/shop/CashShop.h"

namespace Talvaro::MMO
{

class MapNetworkManager;

// A map server's shop. The cash is the account's, in the database; the price and the rewards of a purchase are stored
// in one save. While the database fails, the answer is NotAvailable.
class MapCashShop : public CashShop
{
public:
	explicit MapCashShop(MapNetworkManager &owner);

	const Component &RoutineOwner() const;

protected:
	void SendInfo(Request request) override;
	void Sell(Request request, std::int32_t dataId) override;

private:
	class Purchase;

	Routine HandleRequestCashShopInfoRoutine(Request request, std::string userId);

	MapNetworkManager &map;
};

}
