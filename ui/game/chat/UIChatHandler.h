#pragma once

#include <deque>
#include <string>
#include <vector>

#include "engine/ui/input/Keys.h"
#include "ui/framework/lists/UISelectionList.h"
#include "ui/game/chat/UIChatMessage.h"

namespace Talvaro
{

class InputFieldWrapper;
class ScrollView;

// The chat: the latest lines, and a field that opens and sends on a key. A line that begins with a command goes to
// that channel, and the command stays in the field for the next line, which may begin with another. Any other line is
// said nearby.
class UIChatHandler : public UIBase
{
public:
	static void Describe(ClassInfo<UIChatHandler> &c);
	// The lines that this peer has received, oldest first. They outlive the window and the scene.
	static std::deque<ChatMessage> &ChatMessages();

	std::string globalCommand = "/a", whisperCommand = "/w", partyCommand = "/p", guildCommand = "/g",
				systemCommand = "/s";
	// Acts when it is released, by which time an input method has committed the last syllable.
	Key enterChatKey = Key::Return;
	int chatEntrySize = 30;                                 // lines kept
	std::vector<Ref<SceneObject>> enterChatActiveObjects;   // shown while the field is open
	std::vector<Ref<SceneObject>> enterChatInactiveObjects; // shown while it is closed
	Ref<InputFieldWrapper> uiEnterChatField;
	TextRef uiTextDraft;            // what the closed field holds, such as the kept command
	Ref<SceneObject> noDraftObject; // shown in place of an empty draft
	Ref<UIChatMessage> uiChatMessagePrefab;
	Ref<SceneObject> uiChatMessageContainer;
	Ref<ScrollView> scrollRect;        // follows the newest line
	Ref<SceneObject> obstacle;         // such as the hotbar: on a narrow screen the chat moves up above it
	float liftedHistoryHeight = 58.0f; // replaces the scroll view's maxHeight while the chat is above the obstacle
	Ref<SceneObject> keptVisible;      // stands above the chat, whose history shrinks before it covers that

	bool EnterChatFieldVisible() const { return enterChatFieldVisible; }
	std::string EnterChatMessage() const; // the field's text, which stays while the field is closed
	void SetEnterChatMessage(const std::string &text);

	void ShowEnterChatField();
	void HideEnterChatField();
	void ToggleEnterChatField();
	void SendChatMessage(); // a blank line leaves the field open
	void OnReceiveChat(const ChatMessage &message);
	void VerticalScroll(float position); // 0 is the bottom

protected:
	void OnShowing() override;
	void OnUpdate() override;

private:
	struct TypedLine
	{
		ChatChannel channel = ChatChannel::Local;
		std::string message, receiver;
		std::string prefix; // what stays in the field
	};

	TypedLine Parse(const std::string &text) const;
	void HandleKeys();
	void UpdateLines();
	void AvoidObstacle();
	void OnInputFieldValueChange(const std::string &text);
	void SetEnterChatFieldVisible(bool isVisible);

	UISelectionList<UIChatMessage> lines{*this, uiChatMessagePrefab, uiChatMessageContainer};
	float lift = 0.0f;              // pixels by which it avoids the obstacle
	float fullHistoryHeight = 0.0f; // the scroll view's own maxHeight
	std::string keptPrefix;         // alone it is a blank line
	bool areLinesStale = true;
	bool enterChatFieldVisible = false;
	bool hasKeyOpened = false; // the key that is down has opened the field, so its release sends nothing
};

}
