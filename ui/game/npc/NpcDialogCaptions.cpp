#include "ui/game/npc/NpcDialogCaptions.h"

#include <cctype>

#include "ui/game/npc/UINpcDialog.h"

namespace Talvaro
{

namespace
{

template <auto... Values> void AddCaptions(ClassInfo<UINpcDialog> &c)
{
	const auto names = Detail::ValueNames(__PRETTY_FUNCTION__);
	auto next = names.begin();
	const auto add = [&](NpcDialogCaption NpcDialogCaptions::*caption)
	{
		std::string name(*next++);
		name[0] = static_cast<char>(std::tolower(name[0]));
		c.Field(name, caption, &NpcDialogCaption::text);
		c.Field(name + "Titles", caption, &NpcDialogCaption::titles);
	};
	(add(Values), ...);
}

}

void NpcDialogCaptions::DescribeCaptions(ClassInfo<UINpcDialog> &c)
{
	using T = NpcDialogCaptions;
	AddCaptions<&T::MessageQuestAccept, &T::MessageQuestDecline, &T::MessageQuestAbandon, &T::MessageQuestComplete,
				&T::MessageCraftItemConfirm, &T::MessageCraftItemCancel, &T::MessageSaveRespawnPointConfirm,
				&T::MessageSaveRespawnPointCancel, &T::MessageWarpConfirm, &T::MessageWarpCancel,
				&T::MessageRefineItemConfirm, &T::MessageRefineItemCancel, &T::MessageDismantleItemConfirm,
				&T::MessageDismantleItemCancel, &T::MessagePlayerStorageConfirm, &T::MessagePlayerStorageCancel,
				&T::MessageGuildStorageConfirm, &T::MessageGuildStorageCancel>(c);
}

}
