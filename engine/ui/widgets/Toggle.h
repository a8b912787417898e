#pragma once

#include <vector>

#include "engine/core/object/Event.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

class ToggleGroup;

// A two-state control. By default it is a switch with a label; other variants make it a tab, a list entry or a latching
// button. Toggles in a ToggleGroup are mutually exclusive.
class Toggle : public Control, public IPointerClick
{
public:
	static void Describe(ClassInfo<Toggle> &c);

	Event<bool> onValueChanged;

	bool IsOn() const { return isOn; }
	// Raises onValueChanged if the value changes, first on the toggles that the group turns off.
	void SetOn(bool value);
	// Raises no event and leaves the group alone.
	void SetSilently(bool value);

	void Press() override;
	void OnPointerClick(const PointerEvent &event) override;
	void OnCreate() override;
	bool HasInnerFocusRing() const override { return variant == ButtonVariant::Entry; }
	float FocusRingRadius() const override { return IsSwitch() ? 12.0f : 8.0f; }

	Insets Padding() const override;
	Vector2 MinSize() const override;
	float Outset() const override { return variant == ButtonVariant::Entry ? 12.0f : 0.0f; }
	bool GetLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const override;
	void Paint(PaintContext &context, Vector2 size) override;

private:
	friend class ToggleGroup;
	bool IsSwitch() const { return variant == ButtonVariant::Bare; }
	void ShowPages();

	bool isOn = false;
	ButtonVariant variant = ButtonVariant::Bare;
	std::vector<Ref<SceneObject>> pages; // active while it is on: the page of a tab
	Ref<ToggleGroup> group;              // null: the nearest ancestor's
};

// Makes its descendant toggles mutually exclusive, like radio buttons.
class ToggleGroup : public Widget
{
public:
	static void Describe(ClassInfo<ToggleGroup> &c);
	ToggleGroup() { isHitTarget = false; }

	std::vector<Toggle *> Toggles() const;

	bool allowsNone = false; // clicking the active toggle turns it off
};

}
