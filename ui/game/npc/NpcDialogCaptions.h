#pragma once

#include <string>
#include <vector>

#include "core/language/Language.h"

namespace Talvaro
{

class UINpcDialog;

// The captions of the NPC window's fixed answers, each an English text and its translations.
struct NpcDialogCaptions
{
	std::string messageQuestAccept = "Accept";
	std::string messageQuestDecline = "Decline";
	std::string messageQuestAbandon = "Abandon";
	std::string messageQuestComplete = "Complete";
	std::string messageCraftItemConfirm = "Craft";
	std::string messageCraftItemCancel = "Cancel";
	std::string messageSaveRespawnPointConfirm = "Confirm";
	std::string messageSaveRespawnPointCancel = "Cancel";
	std::string messageWarpConfirm = "Confirm";
	std::string messageWarpCancel = "Cancel";
	std::string messageRefineItemConfirm = "Refine Item";
	std::string messageRefineItemCancel = "Cancel";
	std::string messageDismantleItemConfirm = "Dismantle Item";
	std::string messageDismantleItemCancel = "Cancel";
	std::string messagePlayerStorageConfirm = "Open Storage";
	std::string messagePlayerStorageCancel = "Cancel";
	std::string messageGuildStorageConfirm = "Open Storage";
	std::string messageGuildStorageCancel = "Cancel";
	std::vector<LanguageData> messageQuestAcceptTitles, messageQuestDeclineTitles, messageQuestAbandonTitles,
		messageQuestCompleteTitles, messageCraftItemConfirmTitles, messageCraftItemCancelTitles,
		messageSaveRespawnPointConfirmTitles, messageSaveRespawnPointCancelTitles, messageWarpConfirmTitles,
		messageWarpCancelTitles, messageRefineItemConfirmTitles, messageRefineItemCancelTitles,
		messageDismantleItemConfirmTitles, messageDismantleItemCancelTitles, messagePlayerStorageConfirmTitles,
		messagePlayerStorageCancelTitles, messageGuildStorageConfirmTitles, messageGuildStorageCancelTitles;

	// In the current language.
	std::string MessageQuestAccept() const;
	std::string MessageQuestDecline() const;
	std::string MessageQuestAbandon() const;
	std::string MessageQuestComplete() const;
	std::string MessageCraftItemConfirm() const;
	std::string MessageCraftItemCancel() const;
	std::string MessageSaveRespawnPointConfirm() const;
	std::string MessageSaveRespawnPointCancel() const;
	std::string MessageWarpConfirm() const;
	std::string MessageWarpCancel() const;
	std::string MessageRefineItemConfirm() const;
	std::string MessageRefineItemCancel() const;
	std::string MessageDismantleItemConfirm() const;
	std::string MessageDismantleItemCancel() const;
	std::string MessagePlayerStorageConfirm() const;
	std::string MessagePlayerStorageCancel() const;
	std::string MessageGuildStorageConfirm() const;
	std::string MessageGuildStorageCancel() const;

	// Adds the fields to a window's description.
	static void DescribeCaptions(ClassInfo<UINpcDialog> &c);
};

}
