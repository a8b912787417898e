/*
 * Passes each call to the non-null members first, so they have been switched before the group's
 * own events are raised.
 */
#include "ui/framework/panels/UIGroup.h"

namespace Talvaro
{

void UIGroup::Describe(ClassInfo<UIGroup> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIGroup::subSet>();
}

void UIGroup::Show()
{
	for (const Ref<UIBase> &member : subSet)
		if (member)
			member->Show();
	UIBase::Show();
}

void UIGroup::Hide()
{
	for (const Ref<UIBase> &member : subSet)
		if (member)
			member->Hide();
	UIBase::Hide();
}

}
