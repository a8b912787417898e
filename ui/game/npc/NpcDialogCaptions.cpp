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
	c.Field("messageQuestAccept", &NpcDialogCaptions::messageQuestAccept);
	c.Field("messageQuestAcceptTitles", &NpcDialogCaptions::messageQuestAcceptTitles);
	c.Field("messageQuestDecline", &NpcDialogCaptions::messageQuestDecline);
	c.Field("messageQuestDeclineTitles", &NpcDialogCaptions::messageQuestDeclineTitles);
	c.Field("messageQuestAbandon", &NpcDialogCaptions::messageQuestAbandon);
	c.Field("messageQuestAbandonTitles", &NpcDialogCaptions::messageQuestAbandonTitles);
	c.Field("messageQuestComplete", &NpcDialogCaptions::messageQuestComplete);
	c.Field("messageQuestCompleteTitles", &NpcDialogCaptions::messageQuestCompleteTitles);
	c.Field("messageCraftItemConfirm", &NpcDialogCaptions::messageCraftItemConfirm);
	c.Field("messageCraftItemConfirmTitles", &NpcDialogCaptions::messageCraftItemConfirmTitles);
	c.Field("messageCraftItemCancel", &NpcDialogCaptions::messageCraftItemCancel);
	c.Field("messageCraftItemCancelTitles", &NpcDialogCaptions::messageCraftItemCancelTitles);
	c.Field("messageSaveRespawnPointConfirm", &NpcDialogCaptions::messageSaveRespawnPointConfirm);
	c.Field("messageSaveRespawnPointConfirmTitles", &NpcDialogCaptions::messageSaveRespawnPointConfirmTitles);
	c.Field("messageSaveRespawnPointCancel", &NpcDialogCaptions::messageSaveRespawnPointCancel);
	c.Field("messageSaveRespawnPointCancelTitles", &NpcDialogCaptions::messageSaveRespawnPointCancelTitles);
	c.Field("messageWarpConfirm", &NpcDialogCaptions::messageWarpConfirm);
	c.Field("messageWarpConfirmTitles", &NpcDialogCaptions::messageWarpConfirmTitles);
	c.Field("messageWarpCancel", &NpcDialogCaptions::messageWarpCancel);
	c.Field("messageWarpCancelTitles", &NpcDialogCaptions::messageWarpCancelTitles);
	c.Field("messageRefineItemConfirm", &NpcDialogCaptions::messageRefineItemConfirm);
	c.Field("messageRefineItemConfirmTitles", &NpcDialogCaptions::messageRefineItemConfirmTitles);
	c.Field("messageRefineItemCancel", &NpcDialogCaptions::messageRefineItemCancel);
	c.Field("messageRefineItemCancelTitles", &NpcDialogCaptions::messageRefineItemCancelTitles);
	c.Field("messageDismantleItemConfirm", &NpcDialogCaptions::messageDismantleItemConfirm);
	c.Field("messageDismantleItemConfirmTitles", &NpcDialogCaptions::messageDismantleItemConfirmTitles);
	c.Field("messageDismantleItemCancel", &NpcDialogCaptions::messageDismantleItemCancel);
	c.Field("messageDismantleItemCancelTitles", &NpcDialogCaptions::messageDismantleItemCancelTitles);
	c.Field("messagePlayerStorageConfirm", &NpcDialogCaptions::messagePlayerStorageConfirm);
	c.Field("messagePlayerStorageConfirmTitles", &NpcDialogCaptions::messagePlayerStorageConfirmTitles);
	c.Field("messagePlayerStorageCancel", &NpcDialogCaptions::messagePlayerStorageCancel);
	c.Field("messagePlayerStorageCancelTitles", &NpcDialogCaptions::messagePlayerStorageCancelTitles);
	c.Field("messageGuildStorageConfirm", &NpcDialogCaptions::messageGuildStorageConfirm);
	c.Field("messageGuildStorageConfirmTitles", &NpcDialogCaptions::messageGuildStorageConfirmTitles);
	c.Field("messageGuildStorageCancel", &NpcDialogCaptions::messageGuildStorageCancel);
	c.Field("messageGuildStorageCancelTitles", &NpcDialogCaptions::messageGuildStorageCancelTitles);
}

}
