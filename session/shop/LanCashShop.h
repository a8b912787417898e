#pragma once

#include "session/shop/CashShop.h"

namespace Talvaro
{

// A LAN host's shop. The cash is that of the buyer's character.
class LanCashShop : public CashShop
{
public:
	using CashShop::CashShop;

protected:
	void SendInfo(Request request) override;
	void Sell(Request request, std::int32_t dataId) override;
};

}
