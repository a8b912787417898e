#include "core/items/CashShopItem.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void CashShopItem::Describe(ClassInfo<CashShopItem> &c)
{
	c.Base<BaseGameData>();
	c.Field("externalIconUrl", &CashShopItem::externalIconUrl);
	c.Field("sellPrice", &CashShopItem::sellPrice);
	c.Field("receiveGold", &CashShopItem::receiveGold);
	c.Field("receiveItems", &CashShopItem::receiveItems);
}

void CashShopDatabase::Describe(ClassInfo<CashShopDatabase> &c)
{
	c.Base<Asset>();
	c.Field("cashStopItems", &CashShopDatabase::cashStopItems);
}

}
