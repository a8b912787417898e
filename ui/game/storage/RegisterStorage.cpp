/*
 * Passes the storage, bank, campfire and cash shop classes to the class registry, which has to
 * happen before content naming them is loaded.
 */
#include "ui/game/storage/RegisterStorage.h"

#include "ui/game/shop/UICashShop.h"
#include "ui/game/storage/UIBanks.h"
#include "ui/game/storage/UICampfireItems.h"
#include "ui/game/storage/UIStorageDropHandler.h"

namespace Talvaro
{

void RegisterStorageUi()
{
	RegisterClasses<UICampfireItems, UIGuildBank, UIPlayerBank, UIStorageDropHandler, UIStorageItems>();
	RegisterClasses<UICashShop, UICashShopItem>();
}

}
