#pragma once

#include <cstdint>

#include "session/shop/CashShopMessages.h"
#include "ui/framework/lists/UISelectionList.h"
#include "ui/game/shop/UICashShopItem.h"

namespace Talvaro
{

enum class AckResponseCode : std::uint8_t;

// The cash shop's bundles and the player's cash. It asks the server for both when shown and after each purchase.
class UICashShop : public UIBase
{
public:
	static void Describe(ClassInfo<UICashShop> &c);

	UILocaleKeySetting formatKeyCash = UIFormatKeys::UI_FORMAT_CASH;
	Ref<UICashShopItem> uiCashShopItemDialog;
	Ref<UICashShopItem> uiCashShopItemPrefab;
	Ref<SceneObject> uiCashShopItemContainer;
	TextRef uiTextCash;

	void RefreshCashShopInfo();
	void Buy(std::int32_t dataId);
	void ResponseCashShopInfo(AckResponseCode code, const ResponseCashShopInfoMessage &message);
	void ResponseCashShopBuy(AckResponseCode code, const ResponseCashShopBuyMessage &message);

protected:
	void OnShowing() override { RefreshCashShopInfo(); }

private:
	UISelectionList<UICashShopItem> bundles{*this, uiCashShopItemPrefab, uiCashShopItemContainer, uiCashShopItemDialog};
};

}
