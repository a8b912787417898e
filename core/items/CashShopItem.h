#pragma once

#include <vector>

#include "core/game/BaseGameData.h"
#include "core/rules/Amounts.h"

namespace Talvaro
{

// A cash shop offer.
class CashShopItem : public BaseGameData
{
public:
	static void Describe(ClassInfo<CashShopItem> &c);
	std::string externalIconUrl; // web image shown instead of the icon
	int sellPrice = 0;           // in cash
	int receiveGold = 0;
	std::vector<ItemAmount> receiveItems;
};

class CashShopDatabase : public Asset
{
public:
	static void Describe(ClassInfo<CashShopDatabase> &c);
	std::vector<CashShopItem *> cashStopItems;
};

}
