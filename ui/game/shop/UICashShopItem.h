#pragma once

#include <string>

#include "core/items/CashShopItem.h"
#include "engine/core/async/Routine.h"
#include "ui/framework/lists/UIGameDataEntry.h"
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

class RawImage;
class UICashShop;

// A bundle of the cash shop, as an entry or as the detail view. It has the title and the icon of its first item, or its
// own if there is none. A picture from the bundle's web address replaces the icon once it has arrived.
class UICashShopItem : public UIGameDataEntry<CashShopItem>
{
public:
	static void Describe(ClassInfo<UICashShopItem> &c);

	UILocaleKeySetting formatKeySellPrice = UIFormatKeys::UI_FORMAT_SELL_PRICE;
	Ref<UICashShop> uiCashShop; // set by the window
	Ref<RawImage> rawImageExternalIcon;
	TextRef uiTextSellPrice;

	void OnClickBuy();  // asks first
	void OnClickBuy2(); // buys

protected:
	void UpdateData() override;

private:
	void Buy(const CashShopItem *bundle);
	// Owned by the peer, since entries are also filled while hidden.
	static Routine LoadExternalIcon(Ref<UICashShopItem> entry, std::string url);

	std::string iconUrl; // of the picture that is shown or awaited
};

class UICashShopSelectionManager : public UISelectionManagerOf<UICashShopItem>
{
};
}
