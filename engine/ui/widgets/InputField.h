#pragma once

#include <string>

#include "engine/core/object/Event.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/text/TextLayout.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

enum class ContentType
{
	Standard,
	Integer,
	Decimal,
	Pin,      // digits, hidden
	Password, // hidden
};

enum class LineType
{
	Single,
	Several, // return begins a new line
};

// Takes typed text: caret, selection, clipboard, and syllables that are still being put together. What its content type
// has no use for can't be typed; code can set any text.
class InputField : public Control, public IDrag
{
public:
	static void Describe(ClassInfo<InputField> &c);

	Event<const std::string &> onValueChanged;
	Event<const std::string &> onSubmit;  // return in a single line; editing has ended by then
	Event<const std::string &> onEndEdit; // however it ended

	const std::string &GetText() const { return text; }
	// Cut to the limit; raises the changed event when the text differs.
	void SetText(const std::string &value);
	void SetSilently(const std::string &value); // raises nothing
	int CharacterLimit() const { return limit; }
	void SetCharacterLimit(int value); // 0: none
	Talvaro::ContentType GetContentType() const { return contentType; }
	void SetContentType(Talvaro::ContentType value);
	LineType GetLineType() const { return lineType; }
	void SetHint(std::string value);
	void SetWrong(bool value); // a border that says so; the reason is a text of its own

	bool IsFocused() const { return isEditing; } // takes what is typed
	void Select();                               // makes it the selected widget
	void Activate();                             // begins editing
	void Deactivate();                           // ends it; the text stays

	// From the caret to the other end of the selection, in letters.
	int Caret() const { return caret; }
	int SelectionEnd() const { return other; }
	void SelectAll();
	const std::string &Composition() const { return composition; }

	void TakeStep(const Input::Step &step); // while it is being edited
	void Blink();                           // every frame while it is being edited

	void Press() override { Activate(); }
	void OnPointerDown(const PointerEvent &event) override;
	void OnBeginDrag(const PointerEvent &event) override {}
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override {}
	void OnDisable() override;

	Vector2 LeastSize() const override;
	void Paint(Brush &brush, Vector2 size) override;

private:
	void Edit(Key key, bool isShift, bool isControl);
	void Insert(const std::string &typed);
	void Remove(int from, int to);
	void MoveCaret(int to, bool keepsSelection);
	void Store(bool isSilent);
	std::u32string Filter(const std::string &typed) const;
	bool IsHidden() const { return contentType == ContentType::Pin || contentType == ContentType::Password; }
	std::string Shown(int *shownCaret = nullptr) const;
	TextLayout LayOut(int *shownCaret = nullptr) const;
	int LetterNear(Vector2 screenPoint) const;
	int WordEnd(int from, int direction) const;
	Area Inside(Vector2 size) const;

	std::string text, hint, composition;
	std::u32string letters;
	int limit = 0;
	Talvaro::ContentType contentType = Talvaro::ContentType::Standard;
	LineType lineType = LineType::Single;
	bool isWrong = false;

	int caret = 0, other = 0, composedCaret = 0;
	bool isEditing = false, isCaretShown = true;
	float moved = 0.0f; // how far the line is moved to the left to show the caret
	double lastClick = -1.0, caretSince = 0.0;
};

}
