#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"
#include "engine/ui/input/Keys.h"

namespace Talvaro
{

class SceneObject;

// Passed to components that implement the interfaces below. An event goes to the topmost object under the pointer and
// bubbles up to the nearest ancestor with a listener for it; all listeners on that object receive it, in component
// order. Disabled components receive only OnPointerUp and OnEndDrag.
struct PointerEvent
{
	int pointer = 0;              // finger id, or -1, -2, -3 for the left, right and middle mouse button
	Key button = Key::MouseLeft;  // MouseLeft for touches
	Vector2 position{0.0f, 0.0f}; // pixels, from the bottom left
	Vector2 delta{0.0f, 0.0f};    // since the last event
	Vector2 pressedAt{0.0f, 0.0f};
	Vector2 wheel{0.0f, 0.0f};
	Ref<SceneObject> target;  // the topmost object hit
	Ref<SceneObject> dragged; // source of the drag in progress
	bool isCancelled = false; // the press ended without a release: the window lost the focus
	bool isSwipe = false;     // for AcceptsDrag: a finger that moved on without resting first
};

struct IPointerDown
{
	virtual void OnPointerDown(const PointerEvent &event) = 0;
};
// Always follows OnPointerDown, wherever the pointer is by then.
struct IPointerUp
{
	virtual void OnPointerUp(const PointerEvent &event) = 0;
};
// Press and release of any button on the same object, even if it was deactivated and reactivated in between.
struct IPointerClick
{
	virtual void OnPointerClick(const PointerEvent &event) = 0;
};
// The pointer enters or leaves the object, including its descendants.
struct IPointerHover
{
	virtual void OnPointerEnter(const PointerEvent &event) = 0;
	virtual void OnPointerExit(const PointerEvent &event) = 0;
};
// A drag begins once the pressed pointer has moved past a threshold. Order: OnBeginDrag, OnDrag, OnDrop on the target,
// OnEndDrag. OnEndDrag is always delivered, even if the source was deactivated or destroyed meanwhile.
struct IDrag
{
	// Called on pointer down. Returning false passes the drag on to an ancestor. Called again if the finger swipes, so
	// that a list can scroll below what a finger lifts after a rest.
	virtual bool AcceptsDrag(const PointerEvent &event) { return true; }
	virtual void OnBeginDrag(const PointerEvent &event) = 0;
	virtual void OnDrag(const PointerEvent &event) = 0;
	virtual void OnEndDrag(const PointerEvent &event) = 0;
};
// The dropped object is event.dragged.
struct IDrop
{
	virtual void OnDrop(const PointerEvent &event) = 0;
};
struct IWheel
{
	virtual void OnWheel(const PointerEvent &event) = 0;
};

}
