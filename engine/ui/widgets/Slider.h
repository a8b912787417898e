#pragma once

#include "engine/core/object/Event.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

// A number between two others, moved by its knob, by a click on its bar or by the arrow keys.
class Slider : public Control, public IDrag
{
public:
	static void Describe(ClassInfo<Slider> &c);

	Event<float> onValueChanged;

	float Value() const { return value; }
	// Cut to the range; raises the changed event when the value differs.
	void SetValue(float wanted);
	void SetSilently(float wanted);
	float Least() const { return least; }
	float Most() const { return most; }
	void SetRange(float newLeast, float newMost);

	void OnPointerDown(const PointerEvent &event) override;
	void OnBeginDrag(const PointerEvent &event) override {}
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override {}
	bool TakeKey(Key key) override;
	float RingRadius() const override { return 12.0f; }

	Vector2 LeastSize() const override;
	void Paint(Brush &brush, Vector2 size) override;

private:
	float Fit(float wanted) const;
	void Follow(const PointerEvent &event);

	float least = 0.0f, most = 1.0f, value = 0.0f;
	bool isWhole = false; // whole numbers only
};

}
