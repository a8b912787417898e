#include "ui/framework/dialogs/UIDialog.h"

#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Ui.h"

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
	App().Get<Ui>().MarkReplaced(CacheRoot()); // the answer to one question must not count for the next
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
