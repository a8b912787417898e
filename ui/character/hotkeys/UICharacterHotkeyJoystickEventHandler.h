#pragma once

#include <optional>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class MobileMovementJoystick;
class UICharacterHotkey;
class UICharacterHotkeys;

// Lays a copy of the bar's aim joystick over the slot on its object. Dragging it aims the slot, and lifting the finger
// uses it, unless that happens over the bar's cancel area. A tap uses an attack without an aim, so it meets an enemy.
// The copy is the slot's sibling and fills their parent, so each slot needs a parent of its own size.
class UICharacterHotkeyJoystickEventHandler : public Component
{
public:
	static void Describe(ClassInfo<UICharacterHotkeyJoystickEventHandler> &c);

	bool HasJoystick() const { return joystick.Identity() != 0; }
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
	std::string namedHotkeyId; // in the names of the joystick's axes
	unsigned handledDrags = 0; // of the joystick's DragCount
	bool isDragging = false;
	bool isTap = false; // the finger has hardly moved yet
	std::optional<Vector3> aimPosition;
};

}
