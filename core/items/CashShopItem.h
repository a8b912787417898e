#pragma once

#include <vector>

#include "core/game/BaseGameData.h"
#include "core/rules/Amounts.h"

namespace Talvaro
{

// Something that players buy with cash.
class CashShopItem : public BaseGameData
{
public:
	static void Describe(ClassInfo<CashShopItem> &c);
	std::string externalIconUrl; // of a picture on the web, shown in place of the icon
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
