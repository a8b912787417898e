#include "ui/game/dealing/UIDealing.h"

#include <utility>

#include "core/language/LanguageManager.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"
#include "ui/character/stats/UICharacter.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

template <class... Args> void SendDealingRequest(bool (PlayerDealing::*request)(Args...), Args... args)
{
	if (const BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		(player->Dealing().*request)(args...);
}

}

void UIDealing::Describe(ClassInfo<UIDealing> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIDealing::formatKeyDealingGold, &UIDealing::formatKeyAnotherDealingGold, &UIDealing::uiDealingItemPrefab,
			 &UIDealing::uiItemDialog, &UIDealing::uiTextDealingGold, &UIDealing::uiDealingItemsContainer,
			 &UIDealing::uiAnotherCharacter, &UIDealing::uiTextAnotherDealingGold,
			 &UIDealing::uiAnotherDealingItemsContainer, &UIDealing::onStateChangeToDealing,
			 &UIDealing::onStateChangeToLock, &UIDealing::onStateChangeToConfirm,
			 &UIDealing::onAnotherStateChangeToDealing, &UIDealing::onAnotherStateChangeToLock,
			 &UIDealing::onAnotherStateChangeToConfirm, &UIDealing::onBothStateChangeToLock>();
	c.Methods<&UIDealing::OnClickSetDealingGold, &UIDealing::OnClickLock, &UIDealing::OnClickConfirm,
			  &UIDealing::OnClickCancel>();
}

void UIDealing::UpdateDealingState(DealingState state)
{
	if (state == DealingState::None && dealingState != DealingState::None)
		Hide();
	ChangeState(dealingState, state, onStateChangeToDealing, onStateChangeToLock, onStateChangeToConfirm);
}

void UIDealing::UpdateAnotherDealingState(DealingState state)
{
	ChangeState(anotherDealingState, state, onAnotherStateChangeToDealing, onAnotherStateChangeToLock,
				onAnotherStateChangeToConfirm);
}

void UIDealing::UpdateDealingGold(std::int32_t gold)
{
	if (std::exchange(dealingGold, gold) != gold)
		PlaySound("Coin");
	uiTextDealingGold.Format(formatKeyDealingGold, gold);
}

void UIDealing::UpdateAnotherDealingGold(std::int32_t gold)
{
	if (std::exchange(anotherDealingGold, gold) != gold)
		PlaySound("Coin");
	uiTextAnotherDealingGold.Format(formatKeyAnotherDealingGold, gold);
}

void UIDealing::OnClickSetDealingGold()
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (!player)
		return;
	UISceneGlobal::ShowInputDialog(
		*this,
		IntegerInput{.title = Localize(UITextKeys::UI_OFFER_GOLD),
					 .description = Localize(UITextKeys::UI_OFFER_GOLD_DESCRIPTION),
					 .onConfirm = [](int gold) { SendDealingRequest(&PlayerDealing::RequestSetDealingGold, gold); },
					 .minAmount = 0,
					 .maxAmount = player->Gold(),
					 .defaultAmount = dealingGold});
}

void UIDealing::OnClickLock()
{
	SendDealingRequest(&PlayerDealing::RequestLockDealing);
}

void UIDealing::OnClickConfirm()
{
	SendDealingRequest(&PlayerDealing::RequestConfirmDealing);
}

void UIDealing::OnClickCancel()
{
	SendDealingRequest(&PlayerDealing::RequestCancelDealing);
}

void UIDealing::OnShowing()
{
	Listen(dealingItems.Entries().OnSelect(), [this] { TakeSelectionFrom(anotherDealingItems); });
	Listen(anotherDealingItems.Entries().OnSelect(), [this] { TakeSelectionFrom(dealingItems); });
}

void UIDealing::UpdateData()
{
	// A change of language also ends up here, and must not clear the table of a running trade.
	if (std::exchange(shownLanguage, LanguageManager::Revision()) != LanguageManager::Revision() && IsVisible())
	{
		UpdateDealingGold(dealingGold);
		UpdateAnotherDealingGold(anotherDealingGold);
		return;
	}
	if (uiAnotherCharacter)
		uiAnotherCharacter->SetData(Data().Get());
	dealingState = anotherDealingState = DealingState::None;
	UpdateDealingState(DealingState::Dealing);
	UpdateAnotherDealingState(DealingState::Dealing);
	UpdateDealingGold(0);
	UpdateAnotherDealingGold(0);
	dealingItems.Clear();
	anotherDealingItems.Clear();
}

void UIDealing::UpdateUI()
{
	if (!HasLocalPlayerLeft(Data()))
		return;
	// The server keeps the player in the trade until they cancel it.
	if (dealingState != DealingState::None)
		OnClickCancel();
	Hide();
}

void UIDealing::ChangeState(DealingState &shown, DealingState state, Event<> &onDealing, Event<> &onLock,
							Event<> &onConfirm)
{
	if (std::exchange(shown, state) == state)
		return;
	if (state == DealingState::Dealing)
		onDealing();
	else if (state == DealingState::LockDealing)
		onLock();
	else if (state == DealingState::ConfirmDealing)
		onConfirm();
	if (dealingState == DealingState::LockDealing && anotherDealingState == DealingState::LockDealing)
		onBothStateChangeToLock();
}

void UIDealing::ShowOffer(UIItemList &list, const DealingCharacterItems &items)
{
	// The detail view must never show an item that is no longer on the table.
	dealingItems.Deselect();
	anotherDealingItems.Deselect();
	std::vector<Shared<CharacterItem>> goods;
	for (const DealingCharacterItem &offered : items)
		goods.push_back(offered.characterItem);
	list.FillGoods(goods, LocalPlayerCharacter());
	PlaySound("Drop");
}

void UIDealing::PlaySound(const char *name)
{
	if (IsVisible())
		App().Get<Ui>().PlaySound(name);
}

void UIDealing::TakeSelectionFrom(UIItemList &other)
{
	if (!other.Selected())
		return;
	other.Deselect(); // also hides the shared detail view, which already holds the new item
	if (uiItemDialog)
		uiItemDialog->Show();
}

}
