/*
 * Opens the shared dialogs on behalf of other objects and withdraws a question when its asker is
 * gone. The functions that take an asker wrap the callbacks with ExpireWith and then call
 * OpenDialog, which finds the holder, records dialog and asker, and shows the question. OnUpdate
 * watches these records and hides the dialog of a lost asker. The holder has to be claimed in
 * OnCreate first.
 */
#include "ui/framework/dialogs/UISceneGlobal.h"

#include "core/language/DisconnectText.h"
#include "core/scene/PersistentSingleton.h"

namespace Talvaro
{

namespace
{

// Makes the callback do nothing once the asker is gone. An empty callback stays empty, so later
// tests for one still work.
template <class... Args> void ExpireWith(Object &asker, std::function<void(Args...)> &callback)
{
	if (callback)
		callback = [asker = Ref<Object>(&asker), inner = std::move(callback)](Args... args)
		{
			if (asker)
				inner(args...);
		};
}
}

template <class Dialog, class Question>
void UISceneGlobal::OpenDialog(Ref<Dialog> UISceneGlobal::*dialog, Question question, Object *asker)
{
	UISceneGlobal *holder = Singleton();
	Dialog *shown = holder ? (holder->*dialog).Get() : nullptr;
	if (!shown)
	{
		LogInfo("[UISceneGlobal] {}: {}", question.title, question.description);
		return;
	}
	// The record of the replaced question has to go, or the end of its asker would close the new
	// question. Dialogs are compared, not fields, because the password field may refer to the
	// input dialog.
	std::erase_if(holder->openQuestions, [&](const OpenQuestion &open) { return open.dialog.Get() == shown; });
	if (asker)
		holder->openQuestions.push_back({shown, asker});
	shown->Show(std::move(question));
}

void UISceneGlobal::Describe(ClassInfo<UISceneGlobal> &c)
{
	c.Base<Component>();
	c.Fields<&UISceneGlobal::uiMessageDialog, &UISceneGlobal::uiInputDialog, &UISceneGlobal::uiPasswordDialog>();
}

UISceneGlobal *UISceneGlobal::Singleton()
{
	return PersistentSingleton<UISceneGlobal>::Get();
}

void UISceneGlobal::ShowMessageDialog(Object &asker, MessageDialog message)
{
	// The callbacks are wrapped in place, and showButtonYes is read below, before `message` is
	// moved away.
	for (auto *callback : {&message.onClickOkay, &message.onClickYes, &message.onClickNo, &message.onClickCancel})
		ExpireWith(asker, *callback);
	Object *owner = message.showButtonYes ? &asker : nullptr; // a mere notice stays worth reading
	OpenDialog(&UISceneGlobal::uiMessageDialog, std::move(message), owner);
}

void UISceneGlobal::ShowConfirmDialog(Object &asker, std::string title, std::string description,
									  std::function<void()> onYes)
{
	// No gets no callback, so pressing it just hides the dialog.
	ShowMessageDialog(asker, {.title = std::move(title),
							  .description = std::move(description),
							  .showButtonOkay = false,
							  .showButtonYes = true,
							  .showButtonNo = true,
							  .onClickYes = std::move(onYes)});
}

void UISceneGlobal::ShowErrorDialog(TextKey description)
{
	OpenDialog(&UISceneGlobal::uiMessageDialog,
			   MessageDialog{.title = Localize(UITextKeys::UI_LABEL_ERROR), .description = Localize(description)});
}

void UISceneGlobal::ShowInputDialog(Object &asker, TextInput input)
{
	ExpireWith(asker, input.onConfirm);
	OpenDialog(&UISceneGlobal::uiInputDialog, std::move(input), &asker);
}

void UISceneGlobal::ShowInputDialog(Object &asker, IntegerInput input)
{
	ExpireWith(asker, input.onConfirm);
	OpenDialog(&UISceneGlobal::uiInputDialog, std::move(input), &asker);
}

void UISceneGlobal::ShowInputDialog(Object &asker, DecimalInput input)
{
	ExpireWith(asker, input.onConfirm);
	OpenDialog(&UISceneGlobal::uiInputDialog, std::move(input), &asker);
}

void UISceneGlobal::ShowPasswordDialog(Object &asker, TextInput input)
{
	ExpireWith(asker, input.onConfirm);
	OpenDialog(&UISceneGlobal::uiPasswordDialog, std::move(input), &asker);
}

void UISceneGlobal::ShowDisconnectDialog(const DisconnectInfo &disconnectInfo)
{
	OpenDialog(&UISceneGlobal::uiMessageDialog, MessageDialog{.title = Localize(UITextKeys::UI_LABEL_DISCONNECTED),
															  .description = GetDisconnectText(disconnectInfo)});
}

bool UISceneGlobal::IsAnyDialogVisible()
{
	const UISceneGlobal *holder = Singleton();
	const auto isVisible = [](UIBase *dialog) { return dialog && dialog->IsVisible(); };
	return holder && (isVisible(holder->uiMessageDialog) || isVisible(holder->uiInputDialog) ||
					  isVisible(holder->uiPasswordDialog));
}

void UISceneGlobal::OnCreate()
{
	// A second holder stops here and leaves the service of the first in place.
	if (!PersistentSingleton<UISceneGlobal>::Claim(*this))
		return;
	if (!uiPasswordDialog)
		uiPasswordDialog = uiInputDialog;
	// Questions that come through the service have no asker: their callbacks are not wrapped, and
	// OnUpdate does not close them.
	App().Get<UiServices>().showMessageDialog = [](MessageDialog message)
	{ OpenDialog(&UISceneGlobal::uiMessageDialog, std::move(message)); };
}

void UISceneGlobal::OnUpdate()
{
	// Handles one lost asker per frame; further ones follow in the next frames.
	const auto orphan = std::ranges::find_if(openQuestions, [](const OpenQuestion &open) { return !open.asker; });
	if (orphan == openQuestions.end())
		return;
	// Read before the erase, which invalidates the iterator.
	UIBase *dialog = orphan->dialog;
	openQuestions.erase(orphan);
	if (dialog && dialog->IsVisible())
		dialog->Hide();
}
}
