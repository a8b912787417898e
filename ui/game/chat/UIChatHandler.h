#pragma once

#include <string>
#include <vector>

#include "engine/ui/input/Keys.h"
#include "engine/ui/widgets/InputField.h"
#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

class Text;
struct ChatMessage;

// The chat: the latest lines, and a field that opens and sends on a key. A line that begins with a command goes to
// that channel; any other is said nearby.
class UIChatHandler : public UIBase
{
public:
	static void Describe(ClassInfo<UIChatHandler> &c);

	std::string globalCommand = "/a", whisperCommand = "/w", partyCommand = "/p", guildCommand = "/g",
				systemCommand = "/s";
	Key enterChatKey = Key::Return;
	int chatEntrySize = 30;                                 // lines kept
	std::vector<Ref<SceneObject>> enterChatActiveObjects;   // shown while the field is open
	std::vector<Ref<SceneObject>> enterChatInactiveObjects; // shown while it is closed
	Ref<InputField> uiEnterChatField;
	Ref<Text> uiChatMessagePrefab;
	Ref<SceneObject> uiChatMessageContainer;

	void ShowEnterChatField();
	void HideEnterChatField();
	void SendChatMessage(); // the field's text

protected:
	void OnShowing() override;
	void OnUpdate() override;

private:
	void OnReceiveChat(const ChatMessage &message);
	void SetEnterChatFieldVisible(bool isVisible);

	bool enterChatFieldVisible = false;
};

}
