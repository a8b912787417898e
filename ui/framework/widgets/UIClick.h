#pragma once

#include <optional>

#include "engine/core/object/Event.h"
#include "engine/core/scene/Component.h"
#include "engine/ui/input/PointerEvents.h"

namespace Talvaro
{

// Raises one event for each mouse button that clicks its object.
class UIClick : public Component, public IPointerClick
{
public:
	static void Describe(ClassInfo<UIClick> &c);

	Event<> onLeftClick, onMiddleClick, onRightClick;
	Event<> onDoubleClick; // after the second of two left clicks in quick succession

	void OnPointerClick(const PointerEvent &event) override;
	void ForgetLastClick() { lastClickTime.reset(); } // the object now stands for something else

private:
	std::optional<double> lastClickTime; // unscaled
};

// UIClick with the event names leftClick, middleClick and rightClick in content.
class UIMouseClickHandler : public UIClick
{
public:
	static void Describe(ClassInfo<UIMouseClickHandler> &c);
};

}
