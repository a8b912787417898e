#include "ui/framework/widgets/UIClick.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void UIClick::Describe(ClassInfo<UIClick> &c)
{
	c.Base<Component>();
	c.Event("onLeftClick", &UIClick::onLeftClick);
	c.Event("onMiddleClick", &UIClick::onMiddleClick);
	c.Event("onRightClick", &UIClick::onRightClick);
}

void UIClick::OnPointerClick(const PointerEvent &event)
{
	if (event.button == Key::MouseLeft)
		onLeftClick();
	else if (event.button == Key::MouseMiddle)
		onMiddleClick();
	else if (event.button == Key::MouseRight)
		onRightClick();
}

void UIMouseClickHandler::Describe(ClassInfo<UIMouseClickHandler> &c)
{
	c.Base<Component>();
	c.Event("leftClick", &UIClick::onLeftClick);
	c.Event("middleClick", &UIClick::onMiddleClick);
	c.Event("rightClick", &UIClick::onRightClick);
}

}
