#include "ui/game/npc/NpcDialogCaptions.h"

#include "ui/game/npc/UINpcDialog.h"

namespace Talvaro
{

std::string NpcDialogCaptions::MessageQuestAccept() const
{
	return Language::GetText(messageQuestAcceptTitles, messageQuestAccept);
}

std::string NpcDialogCaptions::MessageQuestDecline() const
{
	return Language::GetText(messageQuestDeclineTitles, messageQuestDecline);
}

std::string NpcDialogCaptions::MessageQuestAbandon() const
{
	return Language::GetText(messageQuestAbandonTitles, messageQuestAbandon);
}

std::string NpcDialogCaptions::MessageQuestComplete() const
{
	return Language::GetText(messageQuestCompleteTitles, messageQuestComplete);
}

std::string NpcDialogCaptions::MessageCraftItemConfirm() const
{
	return Language::GetText(messageCraftItemConfirmTitles, messageCraftItemConfirm);
}

std::string NpcDialogCaptions::MessageCraftItemCancel() const
{
	return Language::GetText(messageCraftItemCancelTitles, messageCraftItemCancel);
}

std::string NpcDialogCaptions::MessageSaveRespawnPointConfirm() const
{
	return Language::GetText(messageSaveRespawnPointConfirmTitles, messageSaveRespawnPointConfirm);
}

std::string NpcDialogCaptions::MessageSaveRespawnPointCancel() const
{
	return Language::GetText(messageSaveRespawnPointCancelTitles, messageSaveRespawnPointCancel);
}

std::string NpcDialogCaptions::MessageWarpConfirm() const
{
	return Language::GetText(messageWarpConfirmTitles, messageWarpConfirm);
}

std::string NpcDialogCaptions::MessageWarpCancel() const
{
	return Language::GetText(messageWarpCancelTitles, messageWarpCancel);
}

std::string NpcDialogCaptions::MessageRefineItemConfirm() const
{
	return Language::GetText(messageRefineItemConfirmTitles, messageRefineItemConfirm);
}

std::string NpcDialogCaptions::MessageRefineItemCancel() const
{
	return Language::GetText(messageRefineItemCancelTitles, messageRefineItemCancel);
}

std::string NpcDialogCaptions::MessageDismantleItemConfirm() const
{
	return Language::GetText(messageDismantleItemConfirmTitles, messageDismantleItemConfirm);
}

std::string NpcDialogCaptions::MessageDismantleItemCancel() const
{
	return Language::GetText(messageDismantleItemCancelTitles, messageDismantleItemCancel);
}

std::string NpcDialogCaptions::MessagePlayerStorageConfirm() const
{
	return Language::GetText(messagePlayerStorageConfirmTitles, messagePlayerStorageConfirm);
}

std::string NpcDialogCaptions::MessagePlayerStorageCancel() const
{
	return Language::GetText(messagePlayerStorageCancelTitles, messagePlayerStorageCancel);
}

std::string NpcDialogCaptions::MessageGuildStorageConfirm() const
{
	return Language::GetText(messageGuildStorageConfirmTitles, messageGuildStorageConfirm);
}

std::string NpcDialogCaptions::MessageGuildStorageCancel() const
{
	return Language::GetText(messageGuildStorageCancelTitles, messageGuildStorageCancel);
}

void NpcDialogCaptions::DescribeCaptions(ClassInfo<UINpcDialog> &c)
{
	c.Fields<&NpcDialogCaptions::messageQuestAccept, &NpcDialogCaptions::messageQuestAcceptTitles,
			 &NpcDialogCaptions::messageQuestDecline, &NpcDialogCaptions::messageQuestDeclineTitles,
			 &NpcDialogCaptions::messageQuestAbandon, &NpcDialogCaptions::messageQuestAbandonTitles,
			 &NpcDialogCaptions::messageQuestComplete, &NpcDialogCaptions::messageQuestCompleteTitles,
			 &NpcDialogCaptions::messageCraftItemConfirm, &NpcDialogCaptions::messageCraftItemConfirmTitles,
			 &NpcDialogCaptions::messageCraftItemCancel, &NpcDialogCaptions::messageCraftItemCancelTitles,
			 &NpcDialogCaptions::messageSaveRespawnPointConfirm,
			 &NpcDialogCaptions::messageSaveRespawnPointConfirmTitles,
			 &NpcDialogCaptions::messageSaveRespawnPointCancel, &NpcDialogCaptions::messageSaveRespawnPointCancelTitles,
			 &NpcDialogCaptions::messageWarpConfirm, &NpcDialogCaptions::messageWarpConfirmTitles,
			 &NpcDialogCaptions::messageWarpCancel, &NpcDialogCaptions::messageWarpCancelTitles,
			 &NpcDialogCaptions::messageRefineItemConfirm, &NpcDialogCaptions::messageRefineItemConfirmTitles,
			 &NpcDialogCaptions::messageRefineItemCancel, &NpcDialogCaptions::messageRefineItemCancelTitles,
			 &NpcDialogCaptions::messageDismantleItemConfirm, &NpcDialogCaptions::messageDismantleItemConfirmTitles,
			 &NpcDialogCaptions::messageDismantleItemCancel, &NpcDialogCaptions::messageDismantleItemCancelTitles,
			 &NpcDialogCaptions::messagePlayerStorageConfirm, &NpcDialogCaptions::messagePlayerStorageConfirmTitles,
			 &NpcDialogCaptions::messagePlayerStorageCancel, &NpcDialogCaptions::messagePlayerStorageCancelTitles,
			 &NpcDialogCaptions::messageGuildStorageConfirm, &NpcDialogCaptions::messageGuildStorageConfirmTitles,
			 &NpcDialogCaptions::messageGuildStorageCancel, &NpcDialogCaptions::messageGuildStorageCancelTitles>();
}

}
