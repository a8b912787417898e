#include "ui/character/hotkeys/UICharacterHotkeyJoystickEventHandler.h"

#include "control/input/InputManager.h"
#include "control/touch/MobileMovementJoystick.h"
#include "engine/ui/layout/LayoutRect.h"
#include "ui/character/hotkeys/UICharacterHotkey.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"

namespace Talvaro
{

void UICharacterHotkeyJoystickEventHandler::Describe(ClassInfo<UICharacterHotkeyJoystickEventHandler> &c)
{
	c.Base<Component>();
}

void UICharacterHotkeyJoystickEventHandler::UpdateEvent()
{
	if (!joystick || !slot)
		return;
	joystick->interactable = slot->IsAssigned();
	// Counted, because a tap may begin and end within one frame.
	const bool hasNewDrag = joystick->DragCount() != handledDrags;
	if (hasNewDrag && !isDragging)
		UICharacterHotkeys::SetUsingHotkey(slot);
	isDragging = UICharacterHotkeys::UsingHotkey() == slot && (isDragging || hasNewDrag);
	if (isDragging || !joystick->IsDragging()) // otherwise it waits for another slot's drag to end
		handledDrags = joystick->DragCount();
	if (!isDragging)
		return;

	if (joystick->IsDragging())
		aimPosition = slot->UpdateAimControls(
			{InputManager::GetAxis(joystick->axisXName, false), InputManager::GetAxis(joystick->axisYName, false)});
	else
	{
		const LayoutRect *cancelArea = bar->hotkeyCancelArea;
		isDragging = false;
		UICharacterHotkeys::FinishHotkeyAimControls(cancelArea && cancelArea->Contains(joystick->CurrentPosition()));
	}
}

void UICharacterHotkeyJoystickEventHandler::OnStart()
{
	slot = Get<UICharacterHotkey>();
	bar = GetInParents<UICharacterHotkeys>();
	if (!slot || !bar || !bar->hotkeyAimJoyStickPrefab)
		return;
	joystick = &Instantiate(*bar->hotkeyAimJoyStickPrefab, {.parent = &Self()});
	joystick->axisXName = "HotkeyAxisX_" + slot->Data().hotkeyId;
	joystick->axisYName = "HotkeyAxisY_" + slot->Data().hotkeyId;
	joystick->hideWhileIdle = true;
	bar->RegisterHotkeyJoystick(*this);
}

}
