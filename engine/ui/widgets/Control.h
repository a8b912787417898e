#pragma once

#include "engine/core/object/Event.h"
#include "engine/ui/input/PointerEvents.h"
#include "engine/ui/layout/Widget.h"
#include "engine/ui/text/Text.h"

namespace Talvaro
{

// Base of interactive widgets: tracks hover and press state, can have the keyboard focus and can be disabled.
class Control : public Widget, public IPointerDown, public IPointerUp, public IPointerHover
{
public:
	static void Describe(ClassInfo<Control> &c);

	bool IsInteractable() const { return isInteractable; }
	void SetInteractable(bool value);
	// True if it is running and interactable, and no ancestor CanvasGroup disables it.
	bool IsUsable() const;
	// Marks the menu item whose window is open.
	void SetCurrent(bool value);
	bool IsHovered() const { return isHovered; }
	bool IsPressed() const { return isPressed; }
	bool IsSelected() const;     // has the keyboard focus
	bool ShowsFocusRing() const; // focused by keyboard navigation

	void OnPointerDown(const PointerEvent &event) override;
	void OnPointerUp(const PointerEvent &event) override;
	void OnPointerEnter(const PointerEvent &event) override;
	void OnPointerExit(const PointerEvent &event) override;
	void OnDisable() override;
	bool Advance(float seconds) override;

	// Called for Return and Space while it has the focus.
	virtual void Press() {}
	// Called for other keys while it has the focus. Returns true if the key was handled.
	virtual bool HandleKey(Key key) { return false; }
	virtual bool HasFocusRing() const { return true; } // false if it shows the focus in its own way
	// Placement and corner radius of the focus ring.
	virtual bool HasInnerFocusRing() const { return false; }
	virtual float FocusRingRadius() const { return 8.0f; }

protected:
	Theme::State State() const;
	void PaintButton(PaintContext &context, Vector2 size, ButtonVariant variant, bool isSelected) const;
	bool ButtonLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame, ButtonVariant variant,
						  bool isSelected) const;
	Insets PaddingOf(ButtonVariant variant) const;
	Vector2 MinSizeOf(ButtonVariant variant) const;

	Symbol *symbol = nullptr;

private:
	bool IsMenuItemLit() const;

	std::optional<Theme::State> forcedState; // overrides the visual state, for galleries
	bool isInteractable = true;
	bool isHovered = false, isPressed = false, isCurrent = false;
	float hoverBlend = 0.0f; // fades from 0 to 1 while hovered
};

// A push button. "Button": "Hide" calls that operation on its own object or the nearest ancestor that has it. A Text on
// the same object is its label.
class Button : public Control, public IPointerClick
{
public:
	static void Describe(ClassInfo<Button> &c);

	Event<> onClick;

	ButtonVariant Variant() const { return variant; }
	void SetVariant(ButtonVariant value);
	void SetSymbol(Symbol *value);
	void Click(); // raises onClick if it is usable

	void OnPointerClick(const PointerEvent &event) override;
	void Press() override;
	bool HasFocusRing() const override { return variant != ButtonVariant::Menu; }
	bool HasInnerFocusRing() const override { return variant == ButtonVariant::Entry; }

	Insets Padding() const override { return PaddingOf(variant); }
	Vector2 MinSize() const override { return MinSizeOf(variant); }
	float Outset() const override { return variant == ButtonVariant::Entry ? 12.0f : 0.0f; }
	bool GetLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const override;
	void Paint(PaintContext &context, Vector2 size) override;

private:
	ButtonVariant variant = ButtonVariant::Raised;
};

}
