#include "control/touch/MobileInputButton.h"

#include "control/input/InputManager.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void MobileInputButton::Describe(ClassInfo<MobileInputButton> &c)
{
	c.Base<Component>();
	c.MainField<&MobileInputButton::keyName>();
}

void MobileInputButton::OnPointerDown(const PointerEvent &event)
{
	pointers.push_back(event.pointer);
	InputManager::SetButtonDown(keyName);
}

void MobileInputButton::OnPointerUp(const PointerEvent &event)
{
	if (std::erase(pointers, event.pointer) > 0 && pointers.empty())
		InputManager::SetButtonUp(keyName);
}

void MobileInputButton::OnDisable()
{
	if (!pointers.empty())
		InputManager::SetButtonUp(keyName);
	pointers.clear();
}

}
