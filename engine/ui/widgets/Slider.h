#pragma once

#include "engine/core/object/Event.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

// Selects a value in a range by dragging the knob, clicking the track or pressing the arrow keys.
class Slider : public Control, public IDrag
{
public:
	static void Describe(ClassInfo<Slider> &c);

	Event<float> onValueChanged;

	float Value() const { return value; }
	// Clamps to the range and raises onValueChanged if the value changes.
	void SetValue(float requested);
	void SetSilently(float requested);
	void SetRange(float newMin, float newMax);

	void OnPointerDown(const PointerEvent &event) override;
	void OnBeginDrag(const PointerEvent &event) override {}
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override {}
	bool HandleKey(Key key) override;
	float FocusRingRadius() const override { return 12.0f; }

	Vector2 MinSize() const override;
	void Paint(PaintContext &context, Vector2 size) override;

private:
	float ClampValue(float requested) const;
	void SetFromPointer(const PointerEvent &event);

	float minValue = 0.0f, maxValue = 1.0f, value = 0.0f;
	bool isInteger = false; // rounds to integers
};

}
