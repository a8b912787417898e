#pragma once

#include <vector>

#include "engine/core/object/Object.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/input/LastPress.h"

namespace Talvaro
{

class Application;
class Control;
class InputField;
class LayoutRect;
class SceneObject;
class Ui;

// Keyboard focus and navigation: Tab and the arrow keys move the focus within the topmost window, Return and Space
// press the focused control. Handled keys are hidden from the game. A dialog takes the focus from a field behind it and
// gives it back. In a menu (Canvas::hasKeyboardNavigation) a control is preselected, Return falls back on the primary
// button and Escape closes the window.
class FocusManager
{
public:
	explicit FocusManager(Application &value, Ui &owner) : lastPress(value, owner), app(value), ui(owner) {}

	SceneObject *Selected() const { return selected; }
	void Select(SceneObject *object);
	// A click selects the control, if any. A click on a dialog, or on the surface around it, doesn't end the typing.
	void SelectClicked(SceneObject *control, const SceneObject *hit);
	InputField *EditedField() const; // null unless a field is being edited

	// The focus ring is visible only after keyboard navigation.
	bool IsRingVisible() const { return isRingVisible; }
	bool IsPreselected() const { return isPreselected; } // the player has not moved the focus yet
	void HideRing() { isRingVisible = false; }

	bool HandleEvent(const Input::RawEvent &event); // key and text events; true if consumed
	void FollowTopWindow();                         // after the layout has changed

	LastPress lastPress;

private:
	bool HandleKeyEvent(const Input::RawEvent &event);
	bool HandleKeyDown(const Input::RawEvent &event);
	bool HandleControlKey(const Input::RawEvent &event, Control &control, bool isDialog);
	static bool CloseWindow(const LayoutRect &window, const Input::RawEvent &event);
	void Interrupt();
	void Preselect(const LayoutRect &window);
	void AnswerDialog(Key key);
	void PressControl(Control &control, Key key);
	std::vector<Control *> TabOrder() const;
	void MoveBy(int steps);
	void MoveTowards(Vector2 direction); // to the nearest control in that direction

	Application &app;
	Ui &ui;
	Ref<SceneObject> selected;
	Ref<InputField> lastField, interruptedField; // by a dialog
	bool isRingVisible = false, isPreselected = false;
	std::uint64_t topWindow = 0;   // its identity at the last FollowTopWindow
	Key pressKey{};                // of lastPress
	std::vector<Key> consumedKeys; // their key-up is consumed as well
};

}
