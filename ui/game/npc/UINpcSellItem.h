#pragma once

#include "core/rules/BaseGameplayRule.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class UICharacterItem;

// One offer of an NPC's shop.
class UINpcSellItem : public UISelectionEntry<NpcSellItem>
{
public:
	static void Describe(ClassInfo<UINpcSellItem> &c);

	UILocaleKeySetting formatKeySellPrice = UIFormatKeys::UI_FORMAT_SELL_PRICE;
	Ref<UICharacterItem> uiCharacterItem;
	TextRef uiTextSellPrice;

	int IndexOfData() const { return indexOfData; } // in the dialog's list

	void Setup(const NpcSellItem &offer, int index);
	void Mirror(const UINpcSellItem &other) { Setup(other.Data(), other.indexOfData); }

	void OnClickBuy(); // asks for an amount if the item stacks
	void OnBuyAmountConfirmed(int amount);

protected:
	void UpdateData() override;

private:
	int indexOfData = 0;
};

}
