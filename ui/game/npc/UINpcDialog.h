#pragma once

#include "engine/ui/widgets/Image.h"
#include "ui/framework/lists/UISelectionList.h"
#include "ui/game/npc/NpcDialogCaptions.h"
#include "ui/game/npc/UINpcDialogMenu.h"
#include "ui/game/npc/UINpcSellItem.h"

namespace Talvaro
{

class BaseNpcDialog;
class BasePlayerCharacterEntity;
class NpcDialog;
class SoundClip;
class UICharacterQuest;
class UICraftItem;

// The window of a conversation. It shows the dialog that the server names: its text, the panel of its type and the
// player's answers.
class UINpcDialog : public UISelectionEntry<BaseNpcDialog *>, public NpcDialogCaptions
{
public:
	static void Describe(ClassInfo<UINpcDialog> &c);

	UILocaleKeySetting formatKeyTitle = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyDescription = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyGold = UIFormatKeys::UI_FORMAT_GOLD;
	TextRef uiTextTitle, uiTextDescription;
	Ref<Image> imageIcon; // inactive without an icon

	Ref<UICharacterQuest> uiCharacterQuest;
	Ref<UICraftItem> uiCraftItem;

	Ref<UINpcDialogMenu> uiMenuPrefab;
	Ref<SceneObject> uiMenuRoot, uiMenuContainer; // the root is active while there are answers

	Ref<UINpcSellItem> uiSellItemPrefab, uiSellItemDialog; // an entry, and the detail view
	Ref<SceneObject> uiSellItemRoot, uiSellItemContainer;
	TextRef uiTextShopTitle, uiTextShopDescription; // for a shop that is a panel of its own
	TextRef uiTextGold;                             // the player's

	SoundClip *tradeSound = nullptr, *questCompletedSound = nullptr;

	// Never raised: these types have a panel instead.
	Event<> onSwitchToNormalDialog, onSwitchToQuestDialog, onSwitchToSellItemDialog, onSwitchToCraftItemDialog;
	// Raised when a dialog of the type is drawn.
	Event<> onSwitchToSaveRespawnPointDialog, onSwitchToWarpDialog, onSwitchToRefineItemDialog,
		onSwitchToDismantleItemDialog, onSwitchToPlayerStorageDialog, onSwitchToGuildStorageDialog;

	// Sends the player's choice. No other is taken until the window is shown anew, which is how the server answers:
	// a menu index names no dialog, so it would count for the next one. To give up a quest takes a Yes as well.
	void SelectMenu(std::uint8_t menuIndex);

protected:
	void OnShowing() override;
	void UpdateData() override;

private:
	using Actions = std::vector<UINpcDialogMenuAction>;

	// These show the panel of the dialog's type and return its answers.
	Actions RenderUI(const NpcDialog &dialog, BasePlayerCharacterEntity &player);
	Actions RenderQuest(const NpcDialog &dialog, BasePlayerCharacterEntity &player);
	Actions RenderCraft(const NpcDialog &dialog);
	void RenderShop(const NpcDialog &dialog);
	void OnGoldChange(std::int32_t gold);
	void SendChoice(std::uint8_t menuIndex);

	UISelectionList<UINpcDialogMenu> menus{*this, uiMenuPrefab, uiMenuContainer};
	UISelectionList<UINpcSellItem> sellItems{*this, uiSellItemPrefab, uiSellItemContainer, uiSellItemDialog};
	bool isAwaitingAnswer = false;
	const BaseNpcDialog *thanks = nullptr; // follows if the quest that was just handed in is accepted
};

}
