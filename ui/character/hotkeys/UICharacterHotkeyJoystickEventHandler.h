#pragma once

#include <optional>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class MobileMovementJoystick;
class UICharacterHotkey;
class UICharacterHotkeys;

// Lays a copy of the bar's aim joystick over the slot on its object. Dragging it aims the slot, and lifting the finger
// uses it, unless that happens over the bar's cancel area.
class UICharacterHotkeyJoystickEventHandler : public Component
{
public:
	static void Describe(ClassInfo<UICharacterHotkeyJoystickEventHandler> &c);

	bool IsDragging() const { return isDragging; }
	std::optional<Vector3> AimPosition() const { return aimPosition; }

	// Called by the bar in every frame of mobile input.
	void UpdateEvent();

protected:
	void OnStart() override;

private:
	Ref<UICharacterHotkey> slot;
	Ref<UICharacterHotkeys> bar;
	Ref<MobileMovementJoystick> joystick;
	unsigned handledDrags = 0; // of the joystick's DragCount
	bool isDragging = false;
	std::optional<Vector3> aimPosition;
};

}
