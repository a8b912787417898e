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
	Pin,      // digits, masked
	Password, // masked
};

enum class LineType
{
	Single,
	Multi, // Return inserts a line break
};

// An editable text field with caret, selection, clipboard and IME composition. The content type filters typed and
// pasted characters, but not text set by code.
class InputField : public Control, public IDrag
{
public:
	static void Describe(ClassInfo<InputField> &c);

	Event<const std::string &> onValueChanged;
	Event<const std::string &> onSubmit;  // Return in a single-line field, after onEndEdit
	Event<const std::string &> onEndEdit; // editing ended for any reason

	const std::string &GetText() const { return text; }
	// Truncates to the character limit and raises onValueChanged if the text changes.
	void SetText(const std::string &value);
	void SetSilently(const std::string &value); // raises no event
	int CharacterLimit() const { return limit; }
	void SetCharacterLimit(int value); // 0: unlimited
	ContentType GetContentType() const { return contentType; }
	void SetContentType(ContentType value);
	bool IsMasked() const { return contentType == ContentType::Pin || contentType == ContentType::Password; }
	LineType GetLineType() const { return lineType; }
	void SetLineType(LineType value);
	void SetPlaceholder(std::string value);
	void SetInvalid(bool value); // shows an error border; the message is a separate Text

	bool IsFocused() const { return isEditing; } // true while editing
	void Select();                               // gives it the keyboard focus
	void Activate();                             // begins editing
	void Deactivate();                           // ends editing and keeps the text

	void SelectAll();
	const std::string &Composition() const { return composition; }

	void HandleEvent(const Input::RawEvent &event); // while it is being edited
	void UpdateCaretBlink();                        // every frame while it is being edited

	void Press() override { Activate(); }
	void OnPointerDown(const PointerEvent &event) override;
	void OnBeginDrag(const PointerEvent &event) override {}
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override {}
	void OnDisable() override;

	Vector2 MinSize() const override;
	void Paint(PaintContext &context, Vector2 size) override;

private:
	void HandleEditKey(Key key, bool isShift, bool isControl);
	void Insert(const std::string &typed);
	void Remove(int from, int to);
	void MoveCaret(int to, bool keepsSelection);
	void MoveCaretInLine(bool isBack, bool keepsSelection);     // to its begin or end
	void MoveCaretToNextLine(bool isBack, bool keepsSelection); // or to the one before
	std::size_t CaretLine(const std::vector<TextLayout::Line> &lines) const;
	void CommitText(bool isSilent);
	std::u32string Filter(const std::string &typed) const;
	std::string DisplayText(int *displayCaret = nullptr) const;
	TextLayout LayOut(int *displayCaret = nullptr) const;
	int CharacterIndexAt(Vector2 screenPoint) const;
	int WordBoundary(int from, int direction) const;
	UiRect TextRect(Vector2 size) const;

	std::string text, placeholder, composition;
	std::u32string codePoints;
	int limit = 0;
	ContentType contentType = ContentType::Standard;
	LineType lineType = LineType::Single;
	bool isInvalid = false;

	int caret = 0, selectionAnchor = 0, compositionCaret = 0;
	bool isEditing = false, isCaretShown = true;
	float scrollX = 0.0f; // horizontal scroll that keeps the caret visible
	double lastClick = -1.0, blinkStart = 0.0;
};

}
