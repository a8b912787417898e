#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Button;
class UICharacterItem;

// Beside an item entry, on the same object: shows the buttons that suit the item and the dialog that is open.
class ButtonsActivatorForUICharacterItem : public Component
{
public:
	static void Describe(ClassInfo<ButtonsActivatorForUICharacterItem> &c);

	Ref<Button> buttonEquip, buttonUnEquip, buttonUse, buttonRefine, buttonDismantle, buttonSocketEnhance, buttonSell,
		buttonOffer, buttonMoveToStorage, buttonMoveFromStorage, buttonDrop;

	void DeactivateAllButtons() { ActivateOnly({}); }

	// Listeners of the entry's events. The kind of item comes first and sets all buttons.
	void OnSetEquippedData();
	void OnSetUnEquippedData();
	void OnSetUnEquippableData();
	void OnSetUsableData();
	void OnSetStorageItemData();
	// Each dialog then switches its own.
	void OnRefineItemDialogAppear();
	void OnRefineItemDialogDisappear();
	void OnDismantleItemDialogAppear();
	void OnDismantleItemDialogDisappear();
	void OnNpcSellItemDialogAppear();
	void OnNpcSellItemDialogDisappear();
	void OnStorageDialogAppear();
	void OnStorageDialogDisappear();
	void OnEnterDealingState();
	void OnExitDealingState();

protected:
	void OnCreate() override;

private:
	void ActivateOnly(std::initializer_list<const Button *> buttons);
	bool IsDismantlable() const;
	// Null where the player needs an NPC for it.
	const Button *OwnRefineButton() const;
	const Button *OwnDismantleButton() const;

	Ref<UICharacterItem> ui;
};

}
