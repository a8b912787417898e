#pragma once

#include "engine/core/object/Event.h"
#include "engine/ui/input/PointerEvents.h"
#include "engine/ui/layout/Widget.h"
#include "engine/ui/text/Text.h"

namespace Talvaro
{

// Base of what can be used: reacts to the pointer, can have the keyboard's focus, can be switched off.
class Control : public Widget, public IPointerDown, public IPointerUp, public IPointerHover
{
public:
	static void Describe(ClassInfo<Control> &c);

	bool IsInteractable() const { return isInteractable; }
	void SetInteractable(bool value);
	// Interactable and enabled, and so are all canvas groups above.
	bool IsUsable() const;
	bool IsHovered() const { return isHovered; }
	bool IsPressed() const { return isPressed; }
	bool IsSelected() const; // gets the keys
	bool ShowsRing() const;  // and says so

	void OnPointerDown(const PointerEvent &event) override;
	void OnPointerUp(const PointerEvent &event) override;
	void OnPointerEnter(const PointerEvent &event) override;
	void OnPointerExit(const PointerEvent &event) override;
	void OnDisable() override;
	bool Advance(float seconds) override;

	// Return and space, while it has the focus.
	virtual void Press() {}
	// Another key while it has the focus; true when it had a use for it.
	virtual bool TakeKey(Key key) { return false; }
	// Where the ring goes, and how round it is.
	virtual bool HasRingInside() const { return false; }
	virtual float RingRadius() const { return 8.0f; }

protected:
	Theme::State State() const;
	void PaintButton(Brush &brush, Vector2 size, ButtonLook look, bool isChosen) const;
	bool FrameLabel(Vector2 size, Material material, TextFrame &frame, ButtonLook look, bool isChosen) const;
	Insets PaddingOf(ButtonLook look) const;
	Vector2 LeastOf(ButtonLook look) const;

	Talvaro::Symbol *symbol = nullptr;

private:
	std::optional<Theme::State> pose; // for galleries: looks like this whatever happens
	bool isInteractable = true;
	bool isHovered = false, isPressed = false;
	float warmth = 0.0f; // 1 when the pointer has been over it for a moment
};

// "Button": "Hide" calls an operation of its own object or the nearest one above that has it. A Text on the same object
// is its label.
class Button : public Control, public IPointerClick
{
public:
	static void Describe(ClassInfo<Button> &c);

	Event<> onClick;

	ButtonLook Look() const { return look; }
	void SetLook(ButtonLook value);
	void SetSymbol(Talvaro::Symbol *value);
	void Click(); // as if pressed; nothing while it can't be used

	void OnPointerClick(const PointerEvent &event) override;
	void Press() override;
	bool HasRingInside() const override { return look == ButtonLook::Entry; }

	Insets Padding() const override { return PaddingOf(look); }
	Vector2 LeastSize() const override { return LeastOf(look); }
	float Outset() const override { return look == ButtonLook::Entry ? 12.0f : 0.0f; }
	bool Frame(Vector2 size, Material material, TextFrame &frame) const override;
	void Paint(Brush &brush, Vector2 size) override;

private:
	ButtonLook look = ButtonLook::Raised;
};

}
