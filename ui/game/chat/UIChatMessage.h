#pragma once

#include "character/social/ChatMessage.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class UIChatHandler;

// One line of the chat, in the format of its channel.
class UIChatMessage : public UISelectionEntry<ChatMessage>
{
public:
	static void Describe(ClassInfo<UIChatMessage> &c);

	// With the sender and the message.
	UILocaleKeySetting formatLocal = UIFormatKeys::UI_FORMAT_CHAT_LOCAL;
	UILocaleKeySetting formatGlobal = UIFormatKeys::UI_FORMAT_CHAT_GLOBAL;
	UILocaleKeySetting formatWhisper = UIFormatKeys::UI_FORMAT_CHAT_WHISPER;
	UILocaleKeySetting formatParty = UIFormatKeys::UI_FORMAT_CHAT_PARTY;
	UILocaleKeySetting formatGuild = UIFormatKeys::UI_FORMAT_CHAT_GUILD;
	UILocaleKeySetting formatSystem = UIFormatKeys::UI_FORMAT_CHAT_SYSTEM; // with the message alone
	TextRef uiTextMessage;
	Ref<UIChatHandler> uiChatHandler;

	void OnClickEntry(); // begins a whisper to the sender

protected:
	void UpdateData() override { uiTextMessage.SetText(FormatLine()); }

private:
	std::string FormatLine() const;
};

}
