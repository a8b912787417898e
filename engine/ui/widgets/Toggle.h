#pragma once

#include <vector>

#include "engine/core/object/Event.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

class ToggleGroup;

// On or off. By itself a switch with its label beside it; with a look it is a tab, a list entry or a button that stays
// pressed. Below a ToggleGroup one is on at a time.
class Toggle : public Control, public IPointerClick
{
public:
	static void Describe(ClassInfo<Toggle> &c);

	Event<bool> onValueChanged;

	bool IsOn() const { return isOn; }
	// Raises the changed event when the value differs; also for what else the group switches off, and for that first.
	void SetOn(bool value);
	// Raises nothing.
	void SetSilently(bool value);

	void Press() override;
	void OnPointerClick(const PointerEvent &event) override;
	void OnCreate() override;
	bool HasRingInside() const override { return look == ButtonLook::Entry; }
	float RingRadius() const override { return IsSwitch() ? 12.0f : 8.0f; }

	Insets Padding() const override;
	Vector2 LeastSize() const override;
	float Outset() const override { return look == ButtonLook::Entry ? 12.0f : 0.0f; }
	bool Frame(Vector2 size, Material material, TextFrame &frame) const override;
	void Paint(Brush &brush, Vector2 size) override;

private:
	friend class ToggleGroup;
	bool IsSwitch() const { return look == ButtonLook::Bare; }
	void ShowPages();

	bool isOn = false;
	ButtonLook look = ButtonLook::Bare;
	std::vector<Ref<SceneObject>> shows; // active while it is on: the page of a tab
	Ref<ToggleGroup> group;              // none: the nearest above
};

class ToggleGroup : public Widget
{
public:
	static void Describe(ClassInfo<ToggleGroup> &c);
	ToggleGroup() { catchesPointer = false; }

	std::vector<Toggle *> Toggles() const;
	Toggle *FirstOn() const;
	void SetAllOff();

	bool canBeOff = false; // a click on the one that is on switches it off
};

}
