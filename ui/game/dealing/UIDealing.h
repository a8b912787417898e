#pragma once

#include "ui/character/items/UIItemDropHandlers.h"
#include "ui/character/items/UIItemList.h"
#include "ui/framework/widgets/TextWrapper.h"
#include "world/dealing/PlayerDealing.h"

namespace Talvaro
{

class UICharacter;

// The trade window: both offers and both states, as the server announces them. The data is the partner; setting it
// starts a new trade. Hiding the window does not end the trade, so its template offers only Cancel.
class UIDealing : public UISelectionEntry<Ref<BasePlayerCharacterEntity>>
{
public:
	static void Describe(ClassInfo<UIDealing> &c);

	UILocaleKeySetting formatKeyDealingGold = UIFormatKeys::UI_FORMAT_GOLD,
					   formatKeyAnotherDealingGold = UIFormatKeys::UI_FORMAT_GOLD;
	Ref<UICharacterItem> uiDealingItemPrefab; // for both sides
	Ref<UICharacterItem> uiItemDialog;        // shows the selected item of either side
	TextRef uiTextDealingGold;
	Ref<SceneObject> uiDealingItemsContainer;
	Ref<UICharacter> uiAnotherCharacter;
	TextRef uiTextAnotherDealingGold;
	Ref<SceneObject> uiAnotherDealingItemsContainer;

	Event<> onStateChangeToDealing, onStateChangeToLock, onStateChangeToConfirm;
	Event<> onAnotherStateChangeToDealing, onAnotherStateChangeToLock, onAnotherStateChangeToConfirm;
	Event<> onBothStateChangeToLock; // after the event of the side that locked last

	DealingState GetDealingState() const { return dealingState; }
	DealingState GetAnotherDealingState() const { return anotherDealingState; }
	std::int32_t DealingGold() const { return dealingGold; }
	std::int32_t AnotherDealingGold() const { return anotherDealingGold; }

	void UpdateDealingState(DealingState state); // None hides the window
	void UpdateAnotherDealingState(DealingState state);
	void UpdateDealingGold(std::int32_t gold);
	void UpdateAnotherDealingGold(std::int32_t gold);
	void UpdateDealingItems(const DealingCharacterItems &items) { ShowOffer(dealingItems, items); }
	void UpdateAnotherDealingItems(const DealingCharacterItems &items) { ShowOffer(anotherDealingItems, items); }

	void OnClickSetDealingGold();
	void OnClickLock();
	void OnClickConfirm();
	void OnClickCancel();

protected:
	void OnShowing() override;
	void UpdateData() override;
	void UpdateUI() override;

private:
	void ChangeState(DealingState &shown, DealingState state, Event<> &onDealing, Event<> &onLock, Event<> &onConfirm);
	void ShowOffer(UIItemList &list, const DealingCharacterItems &items);
	void PlaySound(const char *name);
	void TakeSelectionFrom(UIItemList &other);

	UIItemList dealingItems{*this, uiDealingItemPrefab, uiDealingItemsContainer, uiItemDialog};
	UIItemList anotherDealingItems{*this, uiDealingItemPrefab, uiAnotherDealingItemsContainer, uiItemDialog};
	DealingState dealingState = DealingState::None, anotherDealingState = DealingState::None;
	std::int32_t dealingGold = 0, anotherDealingGold = 0;
	unsigned shownLanguage = 0; // LanguageManager::Revision at the last UpdateData
};

// Offers an item that is dragged onto it from the bag.
class UIDealingItemDropHandler : public UIItemDropArea
{
public:
	static void Describe(ClassInfo<UIDealingItemDropHandler> &c) { c.Base<UIItemDropArea>(); }

protected:
	void OnItemDropped(UICharacterItem &entry) override { entry.OnClickSetDealingItem(); }
};

}
