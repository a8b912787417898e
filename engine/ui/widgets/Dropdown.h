#pragma once

#include <string>
#include <vector>

#include "engine/core/object/Event.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Picture.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

// One of several texts. Its list opens below, or above where there is more room; the arrow keys choose, too.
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
	// Cut to the options there are; raises the changed event when the value differs.
	void SetValue(int wanted);
	void SetSilently(int wanted);
	const std::vector<Option> &Options() const { return options; }
	void SetOptions(std::vector<Option> list);
	bool IsOpen() const { return isOpen; }
	void Open();

	void Press() override;
	bool TakeKey(Key key) override;
	void OnPointerClick(const PointerEvent &event) override;
	void OnDisable() override;

	Vector2 LeastSize() const override;
	Vector2 Wish(float width) override;
	void Paint(Brush &brush, Vector2 size) override;

	Area PopupArea() const override;
	void PaintPopup(Brush &brush) override;
	void PopupPointer(const PointerEvent &event, bool isPressed) override;
	void PopupClosed() override;

private:
	int RowAt(Vector2 screenPoint) const;
	int RowsShown() const;

	std::vector<Option> options;
	int value = 0;
	bool isOpen = false;
	int marked = -1; // the row under the pointer
	int first = 0;   // the row at the top of a long list
};

}
