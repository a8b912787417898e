#pragma once

#include <string>
#include <vector>

#include "core/language/Language.h"

namespace Talvaro
{

class UINpcDialog;

// An English text and its translations.
struct NpcDialogCaption
{
	std::string text;
	std::vector<LanguageData> titles;

	std::string operator()() const { return Language::GetText(titles, text); } // in the current language
};

// The captions of the NPC window's fixed answers. Content sets the text of MessageWarpCancel as "messageWarpCancel" and
// its translations as "messageWarpCancelTitles".
struct NpcDialogCaptions
{
	NpcDialogCaption MessageQuestAccept{"Accept"};
	NpcDialogCaption MessageQuestDecline{"Decline"};
	NpcDialogCaption MessageQuestAbandon{"Abandon"};
	NpcDialogCaption MessageQuestComplete{"Complete"};
	NpcDialogCaption MessageCraftItemConfirm{"Craft"};
	NpcDialogCaption MessageCraftItemCancel{"Cancel"};
	NpcDialogCaption MessageSaveRespawnPointConfirm{"Confirm"};
	NpcDialogCaption MessageSaveRespawnPointCancel{"Cancel"};
	NpcDialogCaption MessageWarpConfirm{"Confirm"};
	NpcDialogCaption MessageWarpCancel{"Cancel"};
	NpcDialogCaption MessageRefineItemConfirm{"Refine Item"};
	NpcDialogCaption MessageRefineItemCancel{"Cancel"};
	NpcDialogCaption MessageDismantleItemConfirm{"Dismantle Item"};
	NpcDialogCaption MessageDismantleItemCancel{"Cancel"};
	NpcDialogCaption MessagePlayerStorageConfirm{"Open Storage"};
	NpcDialogCaption MessagePlayerStorageCancel{"Cancel"};
	NpcDialogCaption MessageGuildStorageConfirm{"Open Storage"};
	NpcDialogCaption MessageGuildStorageCancel{"Cancel"};

	// Adds the fields to a window's description.
	static void DescribeCaptions(ClassInfo<UINpcDialog> &c);
};

}
