/*
 * Draws a cash shop bundle and starts its purchase, with or without a confirmation. UpdateData
 * shows the local icon first and starts loading the external picture, which takes its place when
 * it arrives. iconUrl links the two steps: a finished download counts only if the entry still
 * wants that address.
 */
#include "ui/game/shop/UICashShopItem.h"

#include "core/items/BaseItem.h"
#include "engine/core/scene/Application.h"
#include "engine/platform/ImageDownloader.h"
#include "engine/ui/paint/Picture.h"
#include "engine/ui/widgets/Image.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/game/shop/UICashShop.h"

namespace Talvaro
{

void UICashShopItem::Describe(ClassInfo<UICashShopItem> &c)
{
	UIGameDataEntry::Describe(c);
	c.Fields<&UICashShopItem::formatKeySellPrice, &UICashShopItem::uiCashShop, &UICashShopItem::rawImageExternalIcon,
			 &UICashShopItem::uiTextSellPrice>();
	c.Methods<&UICashShopItem::OnClickBuy, &UICashShopItem::OnClickBuy2>();
}

void UICashShopItem::OnClickBuy()
{
	// The answer is for this bundle, whatever the entry shows by then.
	UISceneGlobal::ShowConfirmDialog(
		*this, Localize({"UI_CASH_SHOP_CONFIRM", "Double Check"}),
		Localize({"UI_CASH_SHOP_CONFIRM_DESCRIPTION", "Are you sure to buy this item? Please double check"}),
		[this, bundle = Data()] { Buy(bundle); });
}

void UICashShopItem::OnClickBuy2()
{
	Buy(Data());
}

void UICashShopItem::UpdateData()
{
	const CashShopItem *bundle = Data();
	const BaseItem *firstItem = bundle && !bundle->receiveItems.empty() ? bundle->receiveItems.front().item : nullptr;
	ShowGameData(firstItem ? static_cast<const BaseGameData *>(firstItem) : bundle);
	// The description is the bundle's own, even where title and icon come from its first item.
	if (bundle)
		uiTextDescription.Format(formatKeyDescription, bundle->Description());
	uiTextSellPrice.Format(formatKeySellPrice, bundle ? bundle->sellPrice : 0);

	if (!rawImageExternalIcon)
		return;
	// A new address drops the old picture at once, so that the previous bundle's image isn't shown
	// for this one. With the same address the picture stays, and the local icon is hidden again
	// below.
	if (std::string url = bundle ? bundle->externalIconUrl : std::string(); url != iconUrl)
	{
		iconUrl = std::move(url);
		rawImageExternalIcon->SetPicture(nullptr);
	}
	if (rawImageExternalIcon->GetPicture())
		SetActive(imageIcon, false);
	SetActive(rawImageExternalIcon, !iconUrl.empty());
	if (!iconUrl.empty())
		LoadExternalIcon(this, iconUrl);
}

void UICashShopItem::Buy(const CashShopItem *bundle)
{
	if (uiCashShop && bundle)
		uiCashShop->Buy(bundle->DataId());
}

// The parameters are taken by value because the routine outlives the call that starts it.
Routine UICashShopItem::LoadExternalIcon(Ref<UICashShopItem> entry, std::string url)
{
	std::string bytes = co_await Application::Current().Get<ImageDownloader>().Load(url);
	// The entry may have changed during the wait. If it asked for A and then for B, the bytes of A
	// are dropped even when they arrive last. Empty bytes leave the local icon in place.
	if (bytes.empty() || !entry || entry->iconUrl != url || !entry->rawImageExternalIcon)
		co_return;
	const auto picture = std::make_shared<Picture>();
	picture->SetData(std::move(bytes));
	entry->rawImageExternalIcon->SetPicture(picture);
	SetActive(entry->imageIcon, false);
}

}
