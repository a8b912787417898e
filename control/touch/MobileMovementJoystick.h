#pragma once

#include <optional>
#include <string>

#include "engine/core/scene/Component.h"
#include "engine/ui/input/PointerEvents.h"

namespace Talvaro
{

class CanvasGroup;

// An on-screen joystick that writes two simulated axes, together at most 1 long. Disabling it ends the drag.
class MobileMovementJoystick : public Component, public IPointerDown, public IPointerUp, public IDrag
{
public:
	static void Describe(ClassInfo<MobileMovementJoystick> &c);

	int movementRange = 150; // pixels from the start of the drag to full deflection
	bool useAxisX = true, useAxisY = true;
	std::string axisXName = "Horizontal", axisYName = "Vertical";
	bool fixControllerPosition = false; // the knob starts from its resting place instead of under the finger
	bool interactable = true;           // accepts new drags
	bool setAsLastSiblingOnDrag = false;
	bool hideWhileIdle = false;
	Ref<SceneObject> movementBackground; // the ring behind the knob; optional
	Ref<SceneObject> movementController; // the knob

	bool IsDragging() const { return pointer.has_value(); }
	Vector2 CurrentPosition() const { return currentPosition; } // of the finger, in screen pixels
	unsigned DragCount() const { return dragCount; }            // how many drags have begun
	// Whether any joystick of the current peer holds this finger.
	static bool IsJoystickTouch(int finger);

	void OnPointerDown(const PointerEvent &event) override;
	void OnPointerUp(const PointerEvent &event) override;
	void OnBeginDrag(const PointerEvent &event) override {}
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override {}

protected:
	void OnStart() override;
	void OnDisable() override;

private:
	void EndDrag();
	void SetAxes(Vector2 axes) const;
	void UpdateOpacity() const;

	std::optional<int> pointer; // the finger that drags
	Vector2 currentPosition{0.0f, 0.0f}, startDragPosition{0.0f, 0.0f};
	// Local positions.
	Vector3 restingKnobPosition = Zero, restingBackgroundPosition = Zero;
	int defaultSiblingIndex = 0;
	unsigned dragCount = 0;
	Ref<CanvasGroup> canvasGroup;
	float defaultCanvasGroupAlpha = 1.0f;
};

}
