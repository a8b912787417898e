#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/object/Object.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/input/PointerEvents.h"

namespace Talvaro
{

class Application;
class SceneObject;
class Ui;

// Turns what the mouse and fingers do into the events of PointerEvents.h.
class Pointers
{
public:
	explicit Pointers(Application &value, Ui &owner) : app(value), ui(owner) {}

	// True when it is no business of the game.
	bool Take(const Input::Step &step);
	// What moved away below a resting pointer is not under it any more.
	void LookAgain();
	// Sources and pressed objects that are destroyed now hear the end while they still stand.
	void EndLost();

	SceneObject *Hovered() const { return hovered.empty() ? nullptr : hovered.front().Get(); }
	Vector2 Position() const { return position; } // y down
	bool IsTouch() const { return isTouch; }
	bool IsAnyDown() const;

private:
	// A finger or a button of the mouse.
	struct Press
	{
		int pointer = 0;
		bool isDown = false, isDragging = false;
		Vector2 position{0.0f, 0.0f}, start{0.0f, 0.0f};
		std::uint64_t clickTarget = 0;
		// What has begun is ended, even on objects whose references read as none already: they stand until the end of
		// the frame, and by then it is done.
		SceneObject *down = nullptr, *source = nullptr;
		Ref<SceneObject> downRef, sourceRef;
	};

	void Move(Press &moved, Vector2 to);
	void Down(Press &pressed, Key button);
	void Up(Press &released, Key button, bool isCancelled);
	void Hover(SceneObject *object, const PointerEvent &event);
	void EndDrag(Press &press, PointerEvent &event);
	std::vector<SceneObject *> HitsOf(const Press &press);
	PointerEvent EventOf(const Press &press, Key button) const;
	Press &PressOf(int pointer);

	Application &app;
	Ui &ui;
	std::vector<Press> presses;
	std::vector<Ref<SceneObject>> hovered; // the topmost object and all above it
	Vector2 position{-1.0f, -1.0f};
	bool isTouch = false;
	std::uint64_t lookedAfter = 0; // Ui::Counts::arranged when it last looked
};

}
