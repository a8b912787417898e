#include "ui/character/items/UIItemPanel.h"

#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UIItemPanel::Describe(ClassInfo<UIItemPanel> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIItemPanel::uiItemDialog>();
}

void UIItemPanel::UpdateData(CharacterRef value)
{
	character = std::move(value);
	isDirty = true;
	RefillIfShown();
}

void UIItemPanel::UpdateData(BasePlayerCharacterEntity &player)
{
	UpdateData(CharacterRef(&player));
}

void UIItemPanel::Show()
{
	UIBase::Show();
	RefillIfShown();
}

void UIItemPanel::OnEnable()
{
	RefillIfShown();
}

void UIItemPanel::OnDisable()
{
	if (!IsDestroyed())
		Deselect();
}

void UIItemPanel::RefillIfShown()
{
	if (CacheRoot().IsActive() && std::exchange(isDirty, false))
		Refill();
}

}
