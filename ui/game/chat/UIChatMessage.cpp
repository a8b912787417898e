#include "ui/game/chat/UIChatMessage.h"

#include "ui/game/chat/UIChatHandler.h"

namespace Talvaro
{

void UIChatMessage::Describe(ClassInfo<UIChatMessage> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIChatMessage::formatLocal, &UIChatMessage::formatGlobal, &UIChatMessage::formatWhisper,
			 &UIChatMessage::formatParty, &UIChatMessage::formatGuild, &UIChatMessage::formatSystem,
			 &UIChatMessage::uiTextMessage, &UIChatMessage::uiChatHandler>();
	c.Methods<&UIChatMessage::OnClickEntry>();
}

void UIChatMessage::OnClickEntry()
{
	if (!uiChatHandler)
		return;
	uiChatHandler->ShowEnterChatField();
	uiChatHandler->SetEnterChatMessage(uiChatHandler->whisperCommand + ' ' + Data().sender + ' ');
}

std::string UIChatMessage::FormatLine() const
{
	const std::string sender = EscapeTags(Data().sender), message = EscapeTags(Data().message);
	switch (Data().channel)
	{
	case ChatChannel::Local:
		return Localize(formatLocal, sender, message);
	case ChatChannel::Global:
		return Localize(formatGlobal, sender, message);
	case ChatChannel::Whisper:
		return Localize(formatWhisper, sender, message);
	case ChatChannel::Party:
		return Localize(formatParty, sender, message);
	case ChatChannel::Guild:
		return Localize(formatGuild, sender, message);
	case ChatChannel::System:
		return Localize(formatSystem, message);
	}
	return {};
}

}
