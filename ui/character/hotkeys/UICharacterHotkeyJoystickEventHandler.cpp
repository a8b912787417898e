#include "ui/character/hotkeys/UICharacterHotkeyJoystickEventHandler.h"

#include <glm/geometric.hpp>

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
	if (namedHotkeyId != slot->HotkeyId())
	{
		namedHotkeyId = slot->HotkeyId();
		joystick->axisXName = "HotkeyAxisX_" + namedHotkeyId;
		joystick->axisYName = "HotkeyAxisY_" + namedHotkeyId;
	}
	// The joystick of an empty slot lets touches through to it.
	joystick->interactable = !namedHotkeyId.empty() && slot->IsAssigned();
	joystick->GetOrAdd<CanvasGroup>().SetBlocksPointer(joystick->interactable);
	// Counted, because a tap may begin and end within one frame.
	const bool hasNewDrag = joystick->DragCount() != handledDrags;
	if (hasNewDrag && !isDragging)
	{
		aimPosition.reset();
		isTap = true;
		UICharacterHotkeys::SetUsingHotkey(slot);
	}
	isDragging = UICharacterHotkeys::UsingHotkey() == slot && (isDragging || hasNewDrag);
	if (isDragging || !joystick->IsDragging()) // otherwise it waits for another slot's drag to end
		handledDrags = joystick->DragCount();
	if (!isDragging)
		return;

	if (joystick->IsDragging() || hasNewDrag) // each aims for at least one frame
	{
		const Vector2 axes{InputManager::GetAxis(joystick->axisXName, false),
						   InputManager::GetAxis(joystick->axisYName, false)};
		constexpr float slip = 0.15f; // of a finger, in parts of the joystick's range
		isTap = isTap && glm::length(axes) < slip;
		// A tap means an enemy. Only a drag can aim an attack at the player's own feet.
		if (!isTap || !slot->IsAttack())
			aimPosition = slot->UpdateAimControls(axes);
	}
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
	bar = slot && slot->Bar() ? slot->Bar() : GetInParents<UICharacterHotkeys>();
	if (!slot || !bar || !bar->hotkeyAimJoyStickPrefab)
		return;
	joystick = &Instantiate(*bar->hotkeyAimJoyStickPrefab, {.parent = Self().Parent()});
	joystick->Self().SetActive(true);
	joystick->setAsLastSiblingOnDrag = true;
	joystick->hideWhileIdle = true;
	joystick->interactable = false; // until its axes are named: the template's would move the player
	bar->RegisterHotkeyJoystick(*this);
}

}
