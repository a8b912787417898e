#pragma once

#include <string>
#include <vector>

#include "engine/core/object/Event.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Picture.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

// Selects one option from a popup list, by pointer or arrow keys. The list opens below, or above if it fits better.
class Dropdown : public Control, public IPointerClick, public Popup
{
public:
	struct Option
	{
		static void Describe(ClassInfo<Option> &c);
		std::string text;
		Picture *picture = nullptr;
	};
	static void Describe(ClassInfo<Dropdown> &c);

	Event<int> onValueChanged;

	int Value() const { return value; }
	// Clamps to the valid indices and raises onValueChanged if the value changes.
	void SetValue(int requested);
	void SetSilently(int requested);
	const std::vector<Option> &Options() const { return options; }
	void SetOptions(std::vector<Option> list);
	bool IsOpen() const { return isOpen; }
	void Open();

	void Press() override;
	bool HandleKey(Key key) override;
	void OnPointerClick(const PointerEvent &event) override;
	void OnDisable() override;

	Vector2 MinSize() const override;
	Vector2 PreferredSize(float width) override;
	void Paint(PaintContext &context, Vector2 size) override;

	UiRect PopupRect() const override;
	void PaintPopup(PaintContext &context) override;
	void OnPopupPointer(const PointerEvent &event, bool isPressed) override;
	void OnPopupClosed() override;

private:
	int RowAt(Vector2 screenPoint) const;
	int VisibleRowCount() const;

	std::vector<Option> options;
	int value = 0;
	bool isOpen = false;
	int highlightedRow = -1;
	int firstVisibleRow = 0;
};

}
