#include "ui/game/npc/UINpcDialog.h"

#include "character/records/PlayerCharacterDataExtension.h"
#include "core/items/BaseItem.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"
#include "engine/visual/audio/SoundClip.h"
#include "model/audio/SoundEffects.h"
#include "ui/character/crafting/UICraftItem.h"
#include "ui/character/quests/UICharacterQuest.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/lists/SubView.h"
#include "world/npcs/NpcDialog.h"
#include "world/npcs/PlayerNpc.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

using MenuKind = UINpcDialogMenuAction::Kind;

MenuKind KindOfQuestMenu(const Quest &quest, BasePlayerCharacterEntity &player)
{
	const int index = IndexOfQuest(player, quest.DataId());
	if (index < 0)
		return MenuKind::NewQuest;
	return player.Quests()[index]->IsAllTasksDone(player) ? MenuKind::DoneQuest : MenuKind::OngoingQuest;
}

std::vector<UINpcDialogMenuAction> ActionsOfMenus(const NpcDialog &dialog, BasePlayerCharacterEntity &player)
{
	std::vector<UINpcDialogMenuAction> actions;
	for (int i = 0; i < std::ssize(dialog.menus); ++i)
	{
		const NpcDialogMenu &menu = dialog.menus[static_cast<std::size_t>(i)];
		if (!menu.IsPassConditions(player))
			continue;
		if (const Quest *quest = menu.dialog ? menu.dialog->quest : nullptr)
			actions.push_back({quest->Title(), i, KindOfQuestMenu(*quest, player)});
		else
			actions.push_back({menu.Title(), i});
	}
	return actions;
}

std::vector<UINpcDialogMenuAction> ConfirmOrCancel(std::string confirm, std::string cancel)
{
	return {{std::move(confirm), NpcDialog::CONFIRM_MENU_INDEX, MenuKind::Confirm},
			{std::move(cancel), NpcDialog::CANCEL_MENU_INDEX}};
}

}

void UINpcDialog::Describe(ClassInfo<UINpcDialog> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UINpcDialog::formatKeyTitle, &UINpcDialog::formatKeyDescription, &UINpcDialog::formatKeyGold,
			 &UINpcDialog::uiTextTitle, &UINpcDialog::uiTextDescription, &UINpcDialog::imageIcon,
			 &UINpcDialog::uiCharacterQuest, &UINpcDialog::uiCraftItem, &UINpcDialog::uiMenuContainer,
			 &UINpcDialog::uiMenuPrefab, &UINpcDialog::uiMenuRoot, &UINpcDialog::uiSellItemPrefab,
			 &UINpcDialog::uiSellItemDialog, &UINpcDialog::uiSellItemRoot, &UINpcDialog::uiSellItemContainer,
			 &UINpcDialog::uiTextShopTitle, &UINpcDialog::uiTextShopDescription, &UINpcDialog::uiTextGold,
			 &UINpcDialog::tradeSound, &UINpcDialog::questCompletedSound>();
	DescribeCaptions(c);
	c.Fields<&UINpcDialog::onSwitchToNormalDialog, &UINpcDialog::onSwitchToQuestDialog,
			 &UINpcDialog::onSwitchToSellItemDialog, &UINpcDialog::onSwitchToCraftItemDialog,
			 &UINpcDialog::onSwitchToSaveRespawnPointDialog, &UINpcDialog::onSwitchToWarpDialog,
			 &UINpcDialog::onSwitchToRefineItemDialog, &UINpcDialog::onSwitchToDismantleItemDialog,
			 &UINpcDialog::onSwitchToPlayerStorageDialog, &UINpcDialog::onSwitchToGuildStorageDialog>();
}

void UINpcDialog::SelectMenu(std::uint8_t menuIndex)
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (!player || player->IsDead() || isAwaitingAnswer)
		return;
	const auto *dialog = dynamic_cast<NpcDialog *>(Data());
	if (!dialog || dialog->type != NpcDialogType::Quest || menuIndex != NpcDialog::QUEST_ABANDON_MENU_INDEX)
		return SendChoice(menuIndex);
	UISceneGlobal::ShowConfirmDialog(*this, MessageQuestAbandon(),
									 Localize("UI_QUEST_ABANDON_CONFIRM", dialog->quest->Title()),
									 [=, this]
									 {
										 if (IsVisible() && Data() == dialog)
											 SendChoice(menuIndex);
									 });
}

void UINpcDialog::SendChoice(std::uint8_t menuIndex)
{
	// Before sending: a host answers inside the call.
	isAwaitingAnswer = true;
	if (const auto *dialog = dynamic_cast<NpcDialog *>(Data());
		dialog && dialog->type == NpcDialogType::Quest && menuIndex == NpcDialog::QUEST_COMPLETE_MENU_INDEX)
		thanks = dialog->questCompletedDialog;
	LocalPlayerCharacter()->Npc().RequestSelectNpcDialogMenu(menuIndex);
}

void UINpcDialog::OnShowing()
{
	isAwaitingAnswer = false;
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (std::exchange(thanks, nullptr) == Data() && Data() && player)
		PlaySoundEffect(App(), questCompletedSound, player->Position());
	menus.ScrollToTop();
	sellItems.ScrollToTop();
	if (Data() && Data()->IsShop())
		Listen(player, &BasePlayerCharacterEntity::onGoldChange, &UINpcDialog::OnGoldChange);
}

void UINpcDialog::UpdateData()
{
	App().Get<Ui>().MarkReplaced(Self());
	const std::string title = Data() ? Data()->Title() : LanguageManager::GetUnknowTitle();
	const std::string description = Data() ? Data()->Description() : LanguageManager::GetUnknowDescription();
	uiTextTitle.Format(formatKeyTitle, title);
	uiTextShopTitle.Format(formatKeyTitle, title);
	uiTextDescription.Format(formatKeyDescription, description);
	uiTextShopDescription.Format(formatKeyDescription, description);
	SetActive(imageIcon, Data() && Data()->icon);
	if (imageIcon)
		imageIcon->SetPicture(Data() ? Data()->icon : nullptr);

	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	const auto *dialog = player ? dynamic_cast<NpcDialog *>(Data()) : nullptr;
	uiTextGold.Format(formatKeyGold, player ? player->Gold() : 0);
	HideSubView(uiCharacterQuest);
	HideSubView(uiCraftItem);
	SetActive(uiSellItemRoot, dialog && dialog->IsShop());
	const Actions actions = dialog ? RenderUI(*dialog, *player) : Actions();
	SetActive(uiMenuRoot, !actions.empty());
	menus.Fill(actions, {.bind = [this](UINpcDialogMenu &entry, const UINpcDialogMenuAction &action, int)
						 {
							 entry.uiNpcDialog = this;
							 entry.SetData(action);
						 }});
}

UINpcDialog::Actions UINpcDialog::RenderUI(const NpcDialog &dialog, BasePlayerCharacterEntity &player)
{
	switch (dialog.type)
	{
	case NpcDialogType::Normal:
		return ActionsOfMenus(dialog, player);
	case NpcDialogType::Quest:
		return RenderQuest(dialog, player);
	case NpcDialogType::Shop:
		RenderShop(dialog);
		return {};
	case NpcDialogType::CraftItem:
		return RenderCraft(dialog);
	case NpcDialogType::SaveRespawnPoint:
		onSwitchToSaveRespawnPointDialog();
		return ConfirmOrCancel(MessageSaveRespawnPointConfirm(), MessageSaveRespawnPointCancel());
	case NpcDialogType::Warp:
		onSwitchToWarpDialog();
		return ConfirmOrCancel(MessageWarpConfirm(), MessageWarpCancel());
	case NpcDialogType::RefineItem:
		onSwitchToRefineItemDialog();
		return ConfirmOrCancel(MessageRefineItemConfirm(), MessageRefineItemCancel());
	case NpcDialogType::DismantleItem:
		onSwitchToDismantleItemDialog();
		return ConfirmOrCancel(MessageDismantleItemConfirm(), MessageDismantleItemCancel());
	case NpcDialogType::PlayerStorage:
		onSwitchToPlayerStorageDialog();
		return ConfirmOrCancel(MessagePlayerStorageConfirm(), MessagePlayerStorageCancel());
	case NpcDialogType::GuildStorage:
		onSwitchToGuildStorageDialog();
		return ConfirmOrCancel(MessageGuildStorageConfirm(), MessageGuildStorageCancel());
	}
	return {};
}

UINpcDialog::Actions UINpcDialog::RenderQuest(const NpcDialog &dialog, BasePlayerCharacterEntity &player)
{
	if (!uiCharacterQuest || !dialog.quest)
		return {};
	const int index = IndexOfQuest(player, dialog.quest->DataId());
	uiCharacterQuest->Setup(index < 0 ? CharacterQuest::Create(*dialog.quest) : player.Quests()[index], &player, index);
	uiCharacterQuest->Show();

	const std::string back = Localize({"UI_NPC_BACK", "Back"});
	switch (KindOfQuestMenu(*dialog.quest, player))
	{
	case MenuKind::NewQuest:
		return {{MessageQuestAccept(), NpcDialog::QUEST_ACCEPT_MENU_INDEX, MenuKind::Confirm},
				{back, NpcDialog::QUEST_DECLINE_MENU_INDEX}};
	case MenuKind::DoneQuest:
		return {{MessageQuestComplete(), NpcDialog::QUEST_COMPLETE_MENU_INDEX, MenuKind::Confirm},
				{back, NpcDialog::QUEST_BACK_MENU_INDEX}};
	default:
		return {{MessageQuestAbandon(), NpcDialog::QUEST_ABANDON_MENU_INDEX}, {back, NpcDialog::QUEST_BACK_MENU_INDEX}};
	}
}

UINpcDialog::Actions UINpcDialog::RenderCraft(const NpcDialog &dialog)
{
	if (!uiCraftItem || !dialog.itemCraft.craftingItem)
		return {};
	uiCraftItem->Setup(CrafterType::Npc, nullptr, dialog.itemCraft);
	uiCraftItem->Show();
	return ConfirmOrCancel(MessageCraftItemConfirm(), MessageCraftItemCancel());
}

void UINpcDialog::RenderShop(const NpcDialog &dialog)
{
	sellItems.Fill(
		dialog.sellItems,
		{.key = [](const NpcSellItem &offer) { return offer.item ? offer.item->DataId() : 0; },
		 .bind = [](UINpcSellItem &entry, const NpcSellItem &offer, int index) { entry.Setup(offer, index); }});
}

void UINpcDialog::OnGoldChange(std::int32_t gold)
{
	uiTextGold.Format(formatKeyGold, gold);
	if (const BasePlayerCharacterEntity *player = LocalPlayerCharacter())
		PlaySoundEffect(App(), tradeSound, player->Position());
}

}
