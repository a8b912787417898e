/*
 * Fills the message dialog from one question and connects its four buttons. Show stores the
 * question before it opens the dialog, because the click handlers take their callbacks from
 * `message` when a button is pressed.
 */
#include "ui/framework/dialogs/UIMessageDialog.h"

namespace Talvaro
{

void UIMessageDialog::Describe(ClassInfo<UIMessageDialog> &c)
{
	c.Base<UIDialog>();
	c.Fields<&UIMessageDialog::buttonOkay, &UIMessageDialog::buttonYes, &UIMessageDialog::buttonNo,
			 &UIMessageDialog::buttonCancel>();
}

void UIMessageDialog::Show(MessageDialog value)
{
	message = std::move(value);
	SetTitle(message.title);
	SetDescription(message.description);
	// Set for all four buttons, so none is left over from the previous question.
	SetActive(buttonOkay, message.showButtonOkay);
	SetActive(buttonYes, message.showButtonYes);
	SetActive(buttonNo, message.showButtonNo);
	SetActive(buttonCancel, message.showButtonCancel);
	Show();
}

void UIMessageDialog::OnShowing()
{
	Listen(buttonOkay, &UIMessageDialog::OnClickOkay);
	Listen(buttonYes, &UIMessageDialog::OnClickYes);
	Listen(buttonNo, &UIMessageDialog::OnClickNo);
	Listen(buttonCancel, &UIMessageDialog::OnClickCancel);
}

}
