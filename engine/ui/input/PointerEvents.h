#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"
#include "engine/ui/input/Keys.h"

namespace Talvaro
{

class SceneObject;

// What a component hears of the pointer when it implements the interfaces below. An event goes to the topmost object
// that the pointer meets, or to the nearest one above it that listens for this event; there to all components that do,
// in their order. Components that are disabled hear nothing, except the end of what they have begun.
struct PointerEvent
{
	int pointer = 0;              // a finger, or -1, -2, -3 for the left, right and middle button of the mouse
	Key button = Key::MouseLeft;  // fingers press the left one
	Vector2 position{0.0f, 0.0f}; // pixels, from the bottom left
	Vector2 delta{0.0f, 0.0f};    // since the last event
	Vector2 pressedAt{0.0f, 0.0f};
	Vector2 wheel{0.0f, 0.0f};
	Ref<SceneObject> target;  // what the pointer met
	Ref<SceneObject> dragged; // the source of the drag that is going on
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
// Press and release on the same object, even when it was switched off and on in between. Any button.
struct IPointerClick
{
	virtual void OnPointerClick(const PointerEvent &event) = 0;
};
// The pointer is over the object or something below it.
struct IPointerHover
{
	virtual void OnPointerEnter(const PointerEvent &event) = 0;
	virtual void OnPointerExit(const PointerEvent &event) = 0;
};
// A drag begins when the pressed pointer has moved a little. It moves, drops on the targets, then ends here: always,
// also when the source was switched off or destroyed meanwhile.
struct IDrag
{
	// Asked when the pointer goes down: otherwise the drag is for whoever is above.
	virtual bool TakesDrag(const PointerEvent &event) { return true; }
	virtual void OnBeginDrag(const PointerEvent &event) = 0;
	virtual void OnDrag(const PointerEvent &event) = 0;
	virtual void OnEndDrag(const PointerEvent &event) = 0;
};
// What is dropped is event.dragged.
struct IDrop
{
	virtual void OnDrop(const PointerEvent &event) = 0;
};
struct IWheel
{
	virtual void OnWheel(const PointerEvent &event) = 0;
};

}
