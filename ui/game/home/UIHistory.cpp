#include "ui/game/home/UIHistory.h"

#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/game/home/UICharacterList.h"

namespace Talvaro
{

void UIHistory::Describe(ClassInfo<UIHistory> &c)
{
	c.Base<Component>();
	c.Fields<&UIHistory::firstUI>();
	c.Methods<&UIHistory::Next, &UIHistory::Back, &UIHistory::ClearHistory>();
}

void UIHistory::Next(const Ref<UIBase> &ui)
{
	if (!ui)
		return;
	if (const auto *list = dynamic_cast<UICharacterList *>(Top()); list && !list->CanCreateCharacter())
		return UISceneGlobal::ShowMessageDialog(
			*this, {.title = Localize({"UI_HOME_LIMIT_TITLE", "WARNING !!!!!!!!!"}),
					.description = Localize({"UI_HOME_LIMIT", "Cannot create more Character"})});
	if (UIBase *top = Top())
		top->Hide();
	uiStack.push_back(ui);
	ui->Show();
}

void UIHistory::Back()
{
	if (!uiStack.empty())
		Pop();
	if (UIBase *top = Top())
		top->Show();
}

void UIHistory::ClearHistory()
{
	while (!uiStack.empty())
		Pop();
	Back();
}

void UIHistory::OnCreate()
{
	Back();
}

void UIHistory::Pop()
{
	const Ref<UIBase> top = uiStack.back();
	uiStack.pop_back();
	if (top)
		top->Hide();
}

}
