#include "core/items/CashShopItem.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void CashShopItem::Describe(ClassInfo<CashShopItem> &c)
{
	c.Base<BaseGameData>();
	c.Fields<&CashShopItem::externalIconUrl, &CashShopItem::sellPrice, &CashShopItem::receiveGold,
			 &CashShopItem::receiveItems>();
}

void CashShopDatabase::Describe(ClassInfo<CashShopDatabase> &c)
{
	c.Base<Asset>();
	c.Fields<&CashShopDatabase::cashStopItems>();
}

}
