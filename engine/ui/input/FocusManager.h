#pragma once

#include <vector>

#include "engine/core/object/Object.h"
#include "engine/ui/input/Input.h"

namespace Talvaro
{

class Application;
class Control;
class InputField;
class SceneObject;
class Ui;

// Keyboard focus and navigation: Tab and the arrow keys move the focus within the topmost window, Return and Space
// press the focused control. Handled keys are hidden from the game, except those typed into an input field.
class FocusManager
{
public:
	explicit FocusManager(Application &value, Ui &owner) : app(value), ui(owner) {}

	SceneObject *Selected() const { return selected; }
	void Select(SceneObject *object);
	InputField *EditedField() const; // null unless a field is being edited

	// The focus ring is visible only after keyboard navigation.
	bool IsRingVisible() const { return isRingVisible; }
	void HideRing() { isRingVisible = false; }

	bool HandleEvent(const Input::RawEvent &event); // key and text events; true if consumed

private:
	bool HandleKeyEvent(const Input::RawEvent &event);
	bool HandleKeyDown(const Input::RawEvent &event);
	bool HandleControlKey(const Input::RawEvent &event, Control &control, bool isDialog);
	void AnswerDialog(bool isConfirmed);
	std::vector<Control *> TabOrder() const;
	void MoveBy(int steps);
	void MoveTowards(Vector2 direction); // to the nearest control in that direction

	Application &app;
	Ui &ui;
	Ref<SceneObject> selected;
	bool isRingVisible = false;
	std::vector<Key> consumedKeys; // their key-up is consumed as well
};

}
