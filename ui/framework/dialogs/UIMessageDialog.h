/*
 * Declares the message dialog, whose click handlers pass the matching callback to Answer; a button
 * without a callback just closes the dialog.
 */
#pragma once

#include "core/contracts/UiServices.h"
#include "ui/framework/dialogs/UIDialog.h"

namespace Talvaro
{

// A message with up to four buttons.
class UIMessageDialog : public UIDialog
{
public:
	static void Describe(ClassInfo<UIMessageDialog> &c);

	Ref<Button> buttonOkay, buttonYes, buttonNo, buttonCancel;

	using UIDialog::Show;
	// Without the using-declaration this overload would hide the inherited Show().
	void Show(MessageDialog value);

	void OnClickOkay() { Answer(message.onClickOkay); }
	void OnClickYes() { Answer(message.onClickYes); }
	void OnClickNo() { Answer(message.onClickNo); }
	void OnClickCancel() { Answer(message.onClickCancel); }

protected:
	void OnShowing() override;

private:
	MessageDialog message;
};

}
