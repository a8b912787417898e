#include "ui/game/chat/UIChatHandler.h"

#include "character/social/ChatMessage.h"
#include "control/base/BasePlayerCharacterController.h"
#include "core/language/TextKeys.h"
#include "engine/ui/layout/Ui.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "session/social/ChatRouter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

// Removes the first word from `text` and returns it.
std::string TakeWord(std::string &text)
{
	const std::size_t end = text.find(' ');
	std::string word = text.substr(0, end);
	text.erase(0, end == std::string::npos ? end : end + 1);
	return word;
}

}

void UIChatHandler::Describe(ClassInfo<UIChatHandler> &c)
{
	c.Base<UIBase>();
	c.Field("globalCommand", &UIChatHandler::globalCommand);
	c.Field("whisperCommand", &UIChatHandler::whisperCommand);
	c.Field("partyCommand", &UIChatHandler::partyCommand);
	c.Field("guildCommand", &UIChatHandler::guildCommand);
	c.Field("systemCommand", &UIChatHandler::systemCommand);
	c.Field("enterChatKey", &UIChatHandler::enterChatKey);
	c.Field("chatEntrySize", &UIChatHandler::chatEntrySize);
	c.Field("enterChatActiveObjects", &UIChatHandler::enterChatActiveObjects);
	c.Field("enterChatInactiveObjects", &UIChatHandler::enterChatInactiveObjects);
	c.Field("uiEnterChatField", &UIChatHandler::uiEnterChatField);
	c.Field("uiChatMessagePrefab", &UIChatHandler::uiChatMessagePrefab);
	c.Field("uiChatMessageContainer", &UIChatHandler::uiChatMessageContainer);
	c.Method("ShowEnterChatField", &UIChatHandler::ShowEnterChatField);
}

void UIChatHandler::ShowEnterChatField()
{
	SetEnterChatFieldVisible(true);
	if (uiEnterChatField)
		uiEnterChatField->Activate();
}

void UIChatHandler::HideEnterChatField()
{
	if (uiEnterChatField)
		uiEnterChatField->SetText({});
	SetEnterChatFieldVisible(false);
}

void UIChatHandler::SendChatMessage()
{
	std::string text = uiEnterChatField ? uiEnterChatField->GetText() : std::string();
	const BasePlayerCharacterEntity *player = BasePlayerCharacterController::GetOwningCharacter();
	BaseGameNetworkManager *session = BaseGameNetworkManager::Singleton();
	if (!player || !session)
		return;

	const std::pair<const std::string &, ChatChannel> commands[] = {{globalCommand, ChatChannel::Global},
																	{whisperCommand, ChatChannel::Whisper},
																	{partyCommand, ChatChannel::Party},
																	{guildCommand, ChatChannel::Guild},
																	{systemCommand, ChatChannel::System}};
	ChatChannel channel = ChatChannel::Local;
	for (const auto &[command, commandChannel] : commands)
		if (channel == ChatChannel::Local && text.starts_with(command + ' '))
		{
			TakeWord(text);
			channel = commandChannel;
		}
	const std::string receiver = channel == ChatChannel::Whisper ? TakeWord(text) : std::string();
	if (!text.empty())
		session->Chat().EnterChat(channel, text, player->CharacterName(), receiver);
}

void UIChatHandler::OnShowing()
{
	Listen(BaseGameNetworkManager::Singleton(), &BaseGameNetworkManager::onClientReceiveChat,
		   &UIChatHandler::OnReceiveChat);
	Listen(uiEnterChatField, &InputField::onSubmit, &UIChatHandler::SendChatMessage);
	SetEnterChatFieldVisible(false);
}

void UIChatHandler::OnUpdate()
{
	// The field closes here and not when it submits, or the same key press would open it again.
	if (enterChatFieldVisible && !(uiEnterChatField && uiEnterChatField->IsFocused()))
		HideEnterChatField();
	else if (App().Get<Input>().WasPressed(enterChatKey) && !App().Get<Ui>().IsTyping())
		ShowEnterChatField();
}

void UIChatHandler::OnReceiveChat(const ChatMessage &message)
{
	if (!uiChatMessagePrefab || !uiChatMessageContainer)
		return;
	while (std::ssize(uiChatMessageContainer->Children()) >= std::max(chatEntrySize, 1))
		uiChatMessageContainer->Child(0)->DestroyNow();
	Text &line = Instantiate(*uiChatMessagePrefab, {.parent = uiChatMessageContainer});
	line.SetText(message.sender.empty()
					 ? EscapeTags(message.message)
					 : Localize("UI_HUD_CHAT_LINE", EscapeTags(message.sender), EscapeTags(message.message)));
	constexpr ColorRole colors[] = {ColorRole::Text,  ColorRole::Primary, ColorRole::Socket,
									ColorRole::Party, ColorRole::Guild,   ColorRole::Warn};
	if (const auto channel = static_cast<std::size_t>(message.channel); channel < std::size(colors))
		line.SetColorRole(colors[channel]);
}

void UIChatHandler::SetEnterChatFieldVisible(bool isVisible)
{
	enterChatFieldVisible = isVisible;
	for (SceneObject *object : enterChatActiveObjects)
		SetActive(object, isVisible);
	for (SceneObject *object : enterChatInactiveObjects)
		SetActive(object, !isVisible);
}

}
