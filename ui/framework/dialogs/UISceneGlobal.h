#pragma once

#include "ui/framework/dialogs/UIInputDialog.h"
#include "ui/framework/dialogs/UIMessageDialog.h"

namespace Talvaro
{

struct DisconnectInfo;

// Holds the dialogs that all windows share; one per peer, kept across scene loads. A question is one call:
//   UISceneGlobal::ShowConfirmDialog(*this, Localize(...), Localize(...), [this] { Leave(); });
// The dialogs outlive scenes, so a question closes unanswered once `asker` is gone. On a peer without a holder the text
// is logged and nothing is answered.
class UISceneGlobal : public Component
{
public:
	static void Describe(ClassInfo<UISceneGlobal> &c);
	static UISceneGlobal *Singleton();

	Ref<UIMessageDialog> uiMessageDialog;
	Ref<UIInputDialog> uiInputDialog;
	Ref<UIInputDialog> uiPasswordDialog; // null: uiInputDialog

	static void ShowMessageDialog(Object &asker, MessageDialog message);
	// With the buttons Yes and No.
	static void ShowConfirmDialog(Object &asker, std::string title, std::string description,
								  std::function<void()> onYes);
	// Titled "Error", with the button OK.
	static void ShowErrorDialog(TextKey description);
	static void ShowInputDialog(Object &asker, TextInput input);
	static void ShowInputDialog(Object &asker, IntegerInput input);
	static void ShowInputDialog(Object &asker, DecimalInput input);
	static void ShowPasswordDialog(Object &asker, TextInput input);
	static void ShowDisconnectDialog(const DisconnectInfo &disconnectInfo);

	static bool IsAnyDialogVisible();

protected:
	void OnCreate() override;
	void OnUpdate() override;

private:
	struct OpenQuestion
	{
		Ref<UIBase> dialog;
		Ref<Object> asker;
	};

	// Without an asker the dialog stays until the player closes it.
	template <class Dialog, class Question>
	static void OpenDialog(Ref<Dialog> UISceneGlobal::*dialog, Question question, Object *asker = nullptr);

	std::vector<OpenQuestion> openQuestions; // the latest of each dialog
};

}
