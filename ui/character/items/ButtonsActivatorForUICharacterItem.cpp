#include "ui/character/items/ButtonsActivatorForUICharacterItem.h"

#include "core/game/GameInstance.h"
#include "ui/character/items/UICharacterItem.h"

namespace Talvaro
{

namespace
{

bool CanPlayersRefine()
{
	return GameInstance::Singleton() && GameInstance::Singleton()->canRefineItemByPlayer;
}

bool CanPlayersDismantle()
{
	return GameInstance::Singleton() && GameInstance::Singleton()->canDismantleItemByPlayer;
}

}

void ButtonsActivatorForUICharacterItem::Describe(ClassInfo<ButtonsActivatorForUICharacterItem> &c)
{
	c.Base<Component>();
	c.Fields<&ButtonsActivatorForUICharacterItem::buttonEquip, &ButtonsActivatorForUICharacterItem::buttonUnEquip,
			 &ButtonsActivatorForUICharacterItem::buttonUse, &ButtonsActivatorForUICharacterItem::buttonRefine,
			 &ButtonsActivatorForUICharacterItem::buttonDismantle,
			 &ButtonsActivatorForUICharacterItem::buttonSocketEnhance, &ButtonsActivatorForUICharacterItem::buttonSell,
			 &ButtonsActivatorForUICharacterItem::buttonOffer, &ButtonsActivatorForUICharacterItem::buttonMoveToStorage,
			 &ButtonsActivatorForUICharacterItem::buttonMoveFromStorage,
			 &ButtonsActivatorForUICharacterItem::buttonDrop>();
}

void ButtonsActivatorForUICharacterItem::OnSetEquippedData()
{
	ActivateOnly({buttonUnEquip, OwnRefineButton(), buttonSocketEnhance});
}

void ButtonsActivatorForUICharacterItem::OnSetUnEquippedData()
{
	ActivateOnly({buttonEquip, OwnRefineButton(), OwnDismantleButton(), buttonSocketEnhance, buttonDrop});
}

void ButtonsActivatorForUICharacterItem::OnSetUnEquippableData()
{
	ActivateOnly({OwnDismantleButton(), buttonDrop});
}

void ButtonsActivatorForUICharacterItem::OnSetUsableData()
{
	ActivateOnly({buttonUse, OwnDismantleButton(), buttonDrop});
}

void ButtonsActivatorForUICharacterItem::OnSetStorageItemData()
{
	ActivateOnly({buttonMoveFromStorage});
}

void ButtonsActivatorForUICharacterItem::OnRefineItemDialogAppear()
{
	if (!CanPlayersRefine())
		SetActive(buttonRefine, true);
}

void ButtonsActivatorForUICharacterItem::OnRefineItemDialogDisappear()
{
	if (!CanPlayersRefine())
		SetActive(buttonRefine, false);
}

void ButtonsActivatorForUICharacterItem::OnDismantleItemDialogAppear()
{
	if (!CanPlayersDismantle())
		SetActive(buttonDismantle, IsDismantlable());
}

void ButtonsActivatorForUICharacterItem::OnDismantleItemDialogDisappear()
{
	if (!CanPlayersDismantle())
		SetActive(buttonDismantle, false);
}

void ButtonsActivatorForUICharacterItem::OnNpcSellItemDialogAppear()
{
	SetActive(buttonSell, true);
}

void ButtonsActivatorForUICharacterItem::OnNpcSellItemDialogDisappear()
{
	SetActive(buttonSell, false);
}

void ButtonsActivatorForUICharacterItem::OnStorageDialogAppear()
{
	SetActive(buttonMoveToStorage, true);
}

void ButtonsActivatorForUICharacterItem::OnStorageDialogDisappear()
{
	SetActive(buttonMoveToStorage, false);
}

void ButtonsActivatorForUICharacterItem::OnEnterDealingState()
{
	SetActive(buttonOffer, true);
}

void ButtonsActivatorForUICharacterItem::OnExitDealingState()
{
	SetActive(buttonOffer, false);
}

void ButtonsActivatorForUICharacterItem::OnCreate()
{
	ui = Get<UICharacterItem>();
	if (!ui)
		return;
	using Activator = ButtonsActivatorForUICharacterItem;
	ui->onSetEquippedData.Add(this, &Activator::OnSetEquippedData);
	ui->onSetUnEquippedData.Add(this, &Activator::OnSetUnEquippedData);
	ui->onSetUnEquippableData.Add(this, &Activator::OnSetUnEquippableData);
	ui->onSetUsableData.Add(this, &Activator::OnSetUsableData);
	ui->onSetStorageItemData.Add(this, &Activator::OnSetStorageItemData);
	ui->onRefineItemDialogAppear.Add(this, &Activator::OnRefineItemDialogAppear);
	ui->onRefineItemDialogDisappear.Add(this, &Activator::OnRefineItemDialogDisappear);
	ui->onDismantleItemDialogAppear.Add(this, &Activator::OnDismantleItemDialogAppear);
	ui->onDismantleItemDialogDisappear.Add(this, &Activator::OnDismantleItemDialogDisappear);
	ui->onNpcSellItemDialogAppear.Add(this, &Activator::OnNpcSellItemDialogAppear);
	ui->onNpcSellItemDialogDisappear.Add(this, &Activator::OnNpcSellItemDialogDisappear);
	ui->onStorageDialogAppear.Add(this, &Activator::OnStorageDialogAppear);
	ui->onStorageDialogDisappear.Add(this, &Activator::OnStorageDialogDisappear);
	ui->onEnterDealingState.Add(this, &Activator::OnEnterDealingState);
	ui->onExitDealingState.Add(this, &Activator::OnExitDealingState);
	ui->ForceUpdate();
}

void ButtonsActivatorForUICharacterItem::ActivateOnly(std::initializer_list<const Button *> buttons)
{
	for (const Button *button :
		 {buttonEquip, buttonUnEquip, buttonUse, buttonRefine, buttonDismantle, buttonSocketEnhance, buttonSell,
		  buttonOffer, buttonMoveToStorage, buttonMoveFromStorage, buttonDrop})
		SetActive(button, std::ranges::find(buttons, button) != buttons.end());
}

bool ButtonsActivatorForUICharacterItem::IsDismantlable() const
{
	return ui && GameInstance::Singleton() && GameInstance::Singleton()->dismantleFilter.Filter(ui->GetCharacterItem());
}

const Button *ButtonsActivatorForUICharacterItem::OwnRefineButton() const
{
	return CanPlayersRefine() ? buttonRefine.Get() : nullptr;
}

const Button *ButtonsActivatorForUICharacterItem::OwnDismantleButton() const
{
	return CanPlayersDismantle() && IsDismantlable() ? buttonDismantle.Get() : nullptr;
}

}
