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

// Which widget gets the keys, and how they move from one to the next: tab and the arrows within the topmost window,
// return and space to press. Keys that it has a use for are hidden from the game, except those typed into a field.
class KeyFocus
{
public:
	explicit KeyFocus(Application &value, Ui &owner) : app(value), ui(owner) {}

	SceneObject *Selected() const { return selected; }
	void Select(SceneObject *object);
	InputField *EditedField() const; // none while nothing is being typed

	// The ring shows only after a key was used.
	bool HasRing() const { return hasRing; }
	void HideRing() { hasRing = false; }

	bool Take(const Input::Step &step); // keys and typed text; true when it is no business of the game

private:
	bool TakeKey(const Input::Step &step);
	bool UseKey(const Input::Step &step);
	bool TakeInControl(const Input::Step &step, Control &control, bool isQuestion);
	void Answer(bool isYes);
	std::vector<Control *> Order() const;
	void MoveBy(int steps);
	void MoveTowards(Vector2 direction); // to the nearest control on that side

	Application &app;
	Ui &ui;
	Ref<SceneObject> selected;
	bool hasRing = false;
	std::vector<Key> takenKeys; // whose release is taken as well
};

}
