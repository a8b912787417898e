#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/object/Object.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/input/LastPress.h"
#include "engine/ui/input/PointerEvents.h"

namespace Talvaro
{

class Application;
class SceneObject;
class Ui;

// Translates raw mouse and touch input into the events of PointerEvents.h and dispatches them to widgets.
class PointerDispatcher
{
public:
	explicit PointerDispatcher(Application &value, Ui &owner) : lastPress(value, owner), app(value), ui(owner) {}

	// Returns true if the event is consumed.
	bool HandleEvent(const Input::RawEvent &raw);
	// Repeats the hover hit test if the layout has changed under a stationary pointer.
	void RefreshHover();
	// Sends OnPointerUp and OnEndDrag to targets destroyed in this frame, before they are freed.
	void ReleaseDestroyedTargets();

	SceneObject *Hovered() const { return hovered.empty() ? nullptr : hovered.front().Get(); }
	Vector2 Position() const { return position; } // y down
	bool IsTouch() const { return isTouch; }
	bool IsAnyDown() const;

	LastPress lastPress; // of the left button or a finger

private:
	// State of one finger or mouse button.
	struct PointerState
	{
		int pointer = 0;
		bool isDown = false, isDragging = false;
		Vector2 position{0.0f, 0.0f}, start{0.0f, 0.0f};
		double startTime = 0.0; // unscaled
		std::uint64_t clickTarget = 0;
		// Raw pointers, because the closing events must also reach destroyed objects, whose Refs are already null.
		// These are freed at the end of the frame, after ReleaseDestroyedTargets.
		SceneObject *pressTarget = nullptr, *dragSource = nullptr;
		Ref<SceneObject> pressTargetRef, dragSourceRef;
	};

	void HandleMove(PointerState &moved, Vector2 to);
	void HandleDown(PointerState &pressed, Key button);
	void HandleUp(PointerState &released, Key button, bool isCancelled);
	void UpdateHover(SceneObject *object, const PointerEvent &event);
	void EndDrag(PointerState &state, PointerEvent &event);
	std::vector<SceneObject *> HitsUnder(const PointerState &state);
	PointerEvent MakeEvent(const PointerState &state, Key button) const;
	PointerState &StateOf(int pointer);

	Application &app;
	Ui &ui;
	std::vector<PointerState> states;
	std::vector<Ref<SceneObject>> hovered; // the hovered object, then its ancestors
	Vector2 position{-1.0f, -1.0f};
	bool isTouch = false;
	std::uint64_t hoverLayoutVersion = 0; // Ui::Stats::arranged at the last hover hit test
};

}
