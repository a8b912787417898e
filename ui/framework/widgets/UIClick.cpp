#include "ui/framework/widgets/UIClick.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void UIClick::Describe(ClassInfo<UIClick> &c)
{
	c.Base<Component>();
	c.Fields<&UIClick::onLeftClick, &UIClick::onMiddleClick, &UIClick::onRightClick, &UIClick::onDoubleClick>();
}

void UIClick::OnPointerClick(const PointerEvent &event)
{
	if (event.button == Key::MouseLeft)
	{
		constexpr double doubleClickTime = 0.35;
		const double now = App().clock.UnscaledTime();
		// The click came at some time of the last frame, which is long on a busy machine.
		const double earliest = now - App().clock.UnscaledDeltaTime();
		const bool isDouble = lastClickTime && earliest - *lastClickTime <= doubleClickTime;
		lastClickTime = isDouble ? std::nullopt : std::optional(now);
		onLeftClick();
		if (isDouble)
			onDoubleClick();
	}
	else if (event.button == Key::MouseMiddle)
		onMiddleClick();
	else if (event.button == Key::MouseRight)
		onRightClick();
}

void UIMouseClickHandler::Describe(ClassInfo<UIMouseClickHandler> &c)
{
	c.Base<Component>();
	c.Field("leftClick", &UIClick::onLeftClick);
	c.Field("middleClick", &UIClick::onMiddleClick);
	c.Field("rightClick", &UIClick::onRightClick);
}

}
