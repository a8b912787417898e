#pragma once

#include "engine/core/object/Object.h"

namespace Talvaro
{

class Application;
class SceneObject;
class Ui;

// The last press of the pointer or of a key. It recognises the second one of a double tap, which is dropped if the
// first has brought up something else: less than half a second later, at the same spot or, where a window has opened
// over the world that was pressed, on that window.
class LastPress
{
public:
	LastPress(Application &value, Ui &owner) : app(value), ui(owner) {}

	void Set(Vector2 point); // in screen pixels; a key presses the middle of its control
	// What moves under the pointer by the player's own hand doesn't count.
	void Clear() { time = -1.0; }
	// `object` now shows something else.
	void MarkReplaced(const SceneObject &object);

	bool HasSecondTapAt(Vector2 at) const;
	bool HasSecondTap() const { return HasSecondTapAt(point); }

private:
	SceneObject *TargetAt(Vector2 at) const;
	bool IsTargetAt(Vector2 at) const;

	Application &app;
	Ui &ui;
	Vector2 point{0.0f, 0.0f};
	Ref<SceneObject> target; // the control or window at that point; null for the world
	bool isReplaced = false;
	double time = -1.0; // unscaled
};

}
