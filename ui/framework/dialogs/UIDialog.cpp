#include "ui/framework/dialogs/UIDialog.h"

namespace Talvaro
{

void UIDialog::Describe(ClassInfo<UIDialog> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIDialog::uiTextTitle, &UIDialog::uiTextDescription>();
}

void UIDialog::Show()
{
	++showCount;
	UIBase::Show();
}

void UIDialog::Answer(std::function<void()> callback) // NOLINT(performance-unnecessary-value-param)
{
	const unsigned question = showCount;
	if (callback)
		Detail::CallGuarded(this, callback);
	if (showCount == question)
		Hide();
}

}
