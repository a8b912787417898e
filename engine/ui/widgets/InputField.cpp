/*
 * Edits text by keyboard, pointer and input method. While editing, codePoints holds the text, with
 * caret and selectionAnchor as indices into it; the selection lies between them, in either order.
 * HandleEvent passes typed text to Insert and keys to HandleEditKey, and edits end in CommitText,
 * which rebuilds text and raises onValueChanged. Text still being composed stays in composition
 * and is only merged in for display. Painting, hit tests and line movement share LayOut, so they
 * agree on where characters are. Activate must come before editing, and Deactivate ends it with
 * onEndEdit.
 */
#include "engine/ui/widgets/InputField.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro
{

namespace
{

bool IsDigit(char32_t code)
{
	return code >= U'0' && code <= U'9';
}

}

void InputField::Describe(ClassInfo<InputField> &c)
{
	c.Base<Control>();
	c.MainField<&InputField::placeholder>();
	c.Fields<&InputField::text>();
	c.Field("characterLimit", &InputField::limit);
	c.Fields<&InputField::contentType, &InputField::lineType, &InputField::isInvalid, &InputField::onValueChanged,
			 &InputField::onSubmit, &InputField::onEndEdit>();
	c.Methods<&InputField::Select, &InputField::Activate, &InputField::Deactivate>();
}

// --- Text

void InputField::SetSilently(const std::string &value)
{
	// The argument may be text itself, as from SetCharacterLimit, so it is converted in full
	// before text is assigned. The limit counts code points, not bytes. Filter is not applied to
	// text set this way.
	codePoints = ToCodePoints(value);
	if (limit > 0 && codePoints.size() > static_cast<std::size_t>(limit))
		codePoints.resize(static_cast<std::size_t>(limit));
	text = FromCodePoints(codePoints);
	caret = selectionAnchor = isEditing ? static_cast<int>(codePoints.size()) : 0;
	scrollX = 0.0f;
	InvalidatePaint();
}

void InputField::SetText(const std::string &value)
{
	const std::string before = text;
	SetSilently(value);
	// Compared after the limit was applied, so a value that is cut back to the present text raises
	// nothing.
	if (text != before)
		onValueChanged(text);
}

void InputField::SetCharacterLimit(int value)
{
	// 0 means no limit, and negative values count as 0.
	limit = std::max(value, 0);
	if (limit > 0 && ToCodePoints(text).size() > static_cast<std::size_t>(limit))
		SetText(text);
}

void InputField::SetContentType(ContentType value)
{
	contentType = value;
	InvalidatePaint();
}

void InputField::SetLineType(LineType value)
{
	lineType = value;
	// The line type decides the minimum height, so the layout has to be redone.
	InvalidateLayout();
}

void InputField::SetPlaceholder(std::string value)
{
	placeholder = std::move(value);
	InvalidatePaint();
}

void InputField::SetInvalid(bool value)
{
	if (value == isInvalid)
		return;
	isInvalid = value;
	InvalidatePaint();
}

// --- Editing

void InputField::Select()
{
	App().Get<Ui>().Select(&Self());
}

void InputField::Activate()
{
	if (isEditing || !IsUsable())
		return;
	Select();
	// The text field can be filled by loading, without going through SetSilently, so the code
	// points are taken from it afresh.
	codePoints = ToCodePoints(text);
	isEditing = true;
	blinkStart = App().Get<Ui>().Time();
	SelectAll();
	InvalidatePaint();
}

void InputField::Deactivate()
{
	if (!isEditing)
		return;
	// Cleared first, so that a listener that calls Deactivate during the Insert below returns at
	// once and onEndEdit is raised a single time.
	isEditing = false;
	// The player has seen the syllable that is being composed.
	if (!composition.empty())
	{
		// The exchange empties the composition before Insert raises onValueChanged; otherwise a
		// listener would find the syllable both in the text and in the composition.
		Insert(std::exchange(composition, {}));
		if (const auto &end = App().Get<Input>().endComposition)
			end();
	}
	selectionAnchor = caret;
	scrollX = 0.0f;
	InvalidatePaint();
	onEndEdit(text);
}

void InputField::OnDisable()
{
	// Ends editing before the base class reacts, so a field that is disabled while in use still
	// raises onEndEdit.
	Deactivate();
	Control::OnDisable();
}

void InputField::SelectAll()
{
	selectionAnchor = 0;
	caret = static_cast<int>(codePoints.size());
	InvalidatePaint();
}

// Returns what may be inserted in place of the selection. Limits and the single minus and point
// are checked against the text that remains, so a selected "1.5" can be replaced by "-2.5", while
// another point typed at its end is dropped. With a limit of 5 and "bc" selected in "abcd", two
// characters remain and three of a pasted "12345" are accepted.
std::u32string InputField::Filter(const std::string &typed) const
{
	std::u32string accepted;
	const int from = std::min(caret, selectionAnchor), to = std::max(caret, selectionAnchor);
	const auto rest =
		codePoints.substr(0, static_cast<std::size_t>(from)) + codePoints.substr(static_cast<std::size_t>(to));
	for (char32_t code : ToCodePoints(typed))
	{
		// Done before control characters are dropped, so words pasted from several lines stay
		// apart in a single-line field.
		if (code == U'\t' || (code == U'\n' && lineType == LineType::Single))
			code = U' ';
		if ((code < 32 && code != U'\n') || code == 127 || code == U'\u200B') // a text layout leaves these out
			continue;
		const bool isFirst = from == 0 && accepted.empty();
		const bool isMinus = code == U'-' && isFirst && rest.find(U'-') == rest.npos;
		const bool isPoint = code == U'.' && rest.find(U'.') == rest.npos && accepted.find(U'.') == accepted.npos;
		const bool isAllowed = contentType == ContentType::Integer   ? IsDigit(code) || isMinus
							   : contentType == ContentType::Decimal ? IsDigit(code) || isMinus || isPoint
							   : contentType == ContentType::Pin     ? IsDigit(code)
																	 : true;
		if (!isAllowed)
			continue;
		if (limit > 0 && rest.size() + accepted.size() >= static_cast<std::size_t>(limit))
			break;
		accepted += code;
	}
	return accepted;
}

void InputField::CommitText(bool isSilent)
{
	text = FromCodePoints(codePoints);
	// Restarts the blink so that the caret is visible right after each edit.
	blinkStart = App().Get<Ui>().Time();
	isCaretShown = true;
	InvalidatePaint();
	if (!isSilent)
		onValueChanged(text);
}

void InputField::Insert(const std::string &typed)
{
	const std::u32string accepted = Filter(typed);
	// If nothing is accepted, the selection stays as it was instead of being deleted.
	if (accepted.empty())
		return;
	const int from = std::min(caret, selectionAnchor), to = std::max(caret, selectionAnchor);
	codePoints.replace(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from), accepted);
	caret = selectionAnchor = from + static_cast<int>(accepted.size());
	CommitText(false);
}

void InputField::Remove(int from, int to)
{
	// Callers may pass a range beyond the text: Backspace at the start asks for -1 to 0, which
	// becomes empty and raises nothing.
	from = std::max(from, 0);
	to = std::min(to, static_cast<int>(codePoints.size()));
	if (from >= to)
		return;
	codePoints.erase(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from));
	caret = selectionAnchor = from;
	CommitText(false);
}

void InputField::MoveCaret(int to, bool keepsSelection)
{
	caret = std::clamp(to, 0, static_cast<int>(codePoints.size()));
	// With keepsSelection the anchor stays, so the selection grows or shrinks with the caret.
	if (!keepsSelection)
		selectionAnchor = caret;
	blinkStart = App().Get<Ui>().Time();
	isCaretShown = true;
	InvalidatePaint();
}

// Skips spaces first and then a word. In "one two", going back from 7 gives 4 and then 0; going
// forward from 0 gives 3 and then 7. Backwards it looks at the character before the position, so
// index -1 is never read.
int InputField::WordBoundary(int from, int direction) const
{
	const int size = static_cast<int>(codePoints.size());
	const auto isSpace = [&](int at)
	{ return codePoints[static_cast<std::size_t>(direction > 0 ? at : at - 1)] == U' '; };
	const auto canGo = [&](int at) { return direction > 0 ? at < size : at > 0; };
	while (canGo(from) && isSpace(from))
		from += direction;
	while (canGo(from) && !isSpace(from))
		from += direction;
	return from;
}

std::size_t InputField::CaretLine(const std::vector<TextLayout::Line> &lines) const
{
	std::size_t line = 0;
	// A caret exactly at the start of a line belongs to that line, not to the end of the one
	// before.
	while (line + 1 < lines.size() && caret >= lines[line + 1].begin)
		++line;
	return line;
}

void InputField::MoveCaretInLine(bool isBack, bool keepsSelection)
{
	const TextLayout textLayout = LayOut();
	const auto &lines = textLayout.Lines();
	if (lines.empty())
		return;
	const TextLayout::Line &line = lines[CaretLine(lines)];
	MoveCaret(isBack ? line.begin : line.end, keepsSelection);
}

void InputField::MoveCaretToNextLine(bool isBack, bool keepsSelection)
{
	const TextLayout textLayout = LayOut();
	const auto &lines = textLayout.Lines();
	const std::size_t line = CaretLine(lines);
	// Also returns for an empty layout, so the lines below exist when they are indexed.
	if (isBack ? line == 0 : line + 1 >= lines.size())
		return;
	const float x = textLayout.CharacterX(caret) - textLayout.CharacterX(lines[line].begin);
	const TextLayout::Line &next = lines[isBack ? line - 1 : line + 1];
	int best = next.begin;
	// Finds the last position that is not right of the old x, with 3 pixels of tolerance so that
	// small differences in character width don't push the caret left.
	while (best < next.end && textLayout.CharacterX(best + 1) - textLayout.CharacterX(next.begin) <= x + 3.0f)
		++best;
	MoveCaret(best, keepsSelection);
}

void InputField::HandleEditKey(Key key, bool isShift, bool isControl)
{
	// Taken before any edit, since Remove and MoveCaret change the caret and the anchor.
	const int size = static_cast<int>(codePoints.size()), from = std::min(caret, selectionAnchor),
			  to = std::max(caret, selectionAnchor);
	auto &input = App().Get<Input>();
	const auto selected = [&]
	{
		return FromCodePoints(std::u32string_view(codePoints)
								  .substr(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from)));
	};
	switch (key)
	{
	case Key::Backspace:
		if (from != to)
			Remove(from, to);
		else
			Remove(isControl ? WordBoundary(caret, -1) : caret - 1, caret);
		break;
	case Key::Delete:
		if (from != to)
			Remove(from, to);
		else
			Remove(caret, isControl ? WordBoundary(caret, 1) : caret + 1);
		break;
	case Key::Left:
		// Without Shift, Left on a selection goes to its start instead of moving by one; Right
		// goes to its end in the same way.
		MoveCaret(isControl ? WordBoundary(caret, -1) : from != to && !isShift ? from : caret - 1, isShift);
		break;
	case Key::Right:
		MoveCaret(isControl ? WordBoundary(caret, 1) : from != to && !isShift ? to : caret + 1, isShift);
		break;
	case Key::Home:
	case Key::End:
	case Key::Up:
	case Key::Down:
	{
		const bool isBack = key == Key::Home || key == Key::Up;
		// A single line has no line above or below, so Up and Down act as Home and End.
		if (lineType == LineType::Single || isControl)
			MoveCaret(isBack ? 0 : size, isShift);
		else if (key == Key::Home || key == Key::End)
			MoveCaretInLine(isBack, isShift);
		else
			MoveCaretToNextLine(isBack, isShift);
		break;
	}
	case Key::A:
		if (isControl)
			SelectAll();
		break;
	case Key::C:
	case Key::X:
		// Masked text must not reach the clipboard, so neither copy nor cut does anything there.
		if (!isControl || from == to || IsMasked())
			break;
		input.SetClipboard(selected());
		if (key == Key::X)
			Remove(from, to);
		break;
	case Key::V:
		if (isControl)
			Insert(input.Clipboard());
		break;
	case Key::Return:
	case Key::KeypadEnter:
		if (lineType == LineType::Multi)
		{
			Insert("\n");
			break;
		}
		// Editing ends first, so onEndEdit comes before onSubmit and the submit listener sees the
		// final text.
		Deactivate();
		onSubmit(text);
		break;
	case Key::Escape:
		Deactivate();
		break;
	default:
		break;
	}
}

void InputField::HandleEvent(const Input::RawEvent &event)
{
	const auto &input = App().Get<Input>();
	if (event.kind == Input::RawEvent::Kind::Text)
	{
		// The finished text replaces the composition; if that stayed, it would be displayed a
		// second time beside the inserted text.
		composition.clear();
		Insert(event.text);
		InvalidatePaint();
	}
	else if (event.kind == Input::RawEvent::Kind::Composition)
	{
		// The start of a composition replaces the selection, as typing does. Later updates leave
		// the text alone.
		if (composition.empty() && !event.text.empty() && caret != selectionAnchor)
			Remove(std::min(caret, selectionAnchor), std::max(caret, selectionAnchor));
		// Kept out of the text, so onValueChanged isn't raised for unfinished input. While it is
		// there, keys other than Escape are ignored, so they can't move the caret it hangs on.
		composition = event.text;
		compositionCaret = event.number;
		InvalidatePaint();
	}
	else if (event.kind == Input::RawEvent::Kind::Key && event.isDown &&
			 (composition.empty() || event.key == Key::Escape))
	{
		// The Super keys count as Control, so shortcuts also work with Command on a Mac keyboard.
		const auto isHeld = [&](Key left, Key right) { return input.IsHeld(left) || input.IsHeld(right); };
		HandleEditKey(event.key, isHeld(Key::LeftShift, Key::RightShift),
					  isHeld(Key::LeftControl, Key::RightControl) || isHeld(Key::LeftSuper, Key::RightSuper));
	}
}

void InputField::UpdateCaretBlink()
{
	// The caret is shown for the first 0.53 of each 1.06 seconds since blinkStart. The early
	// return limits repaints to the moments when it changes.
	const bool isShown = std::fmod(App().Get<Ui>().Time() - blinkStart, 1.06) < 0.53;
	if (isShown == isCaretShown)
		return;
	isCaretShown = isShown;
	InvalidatePaint();
}

// --- Presentation

std::string InputField::DisplayText(int *displayCaret) const
{
	// Merges the composition in at the caret: "abc" with the caret at 1, "xy" composed and its own
	// caret at 1 gives "axybc" and a display caret of 2.
	std::u32string display = ToCodePoints(text);
	const int at = std::min(caret, static_cast<int>(display.size()));
	const std::u32string composed = ToCodePoints(composition);
	display.insert(static_cast<std::size_t>(at), composed);
	// One mark per code point, so caret and selection indices also fit the masked text.
	if (IsMasked())
		display.assign(display.size(), U'●');
	if (displayCaret)
		*displayCaret =
			at + (composed.empty() ? 0 : std::clamp(compositionCaret, 0, static_cast<int>(composed.size())));
	return FromCodePoints(display);
}

TextLayout InputField::LayOut(int *displayCaret) const
{
	const bool isSingle = lineType == LineType::Single;
	// A single line gets a width that it won't reach, so it doesn't wrap; Paint scrolls it
	// instead.
	const float width = isSingle ? 1e6f : TextRect(GetRect().Size()).w;
	return TextLayout(DisplayText(displayCaret), {TextStyle::Body, width, isSingle ? 1 : 0, false});
}

UiRect InputField::TextRect(Vector2 size) const
{
	// 22 is the line height that CharacterIndexAt and Paint also count with, so they have to
	// change together.
	const float height = lineType == LineType::Single ? 22.0f : size.y - 14.0f;
	return {12.0f, lineType == LineType::Single ? (size.y - height) / 2.0f : 7.0f, std::max(size.x - 24.0f, 1.0f),
			height};
}

int InputField::CharacterIndexAt(Vector2 screenPoint) const
{
	const UiRect &area = GetRect().ScreenRect();
	const UiRect textRect = TextRect(GetRect().Size());
	const float x = screenPoint.x - area.x - textRect.x + scrollX;
	// Screen points have y upwards and the layout has y downwards.
	const float y = App().Get<Ui>().ScreenSize().y - screenPoint.y - area.y - textRect.y;
	const TextLayout textLayout = LayOut();
	if (textLayout.Lines().empty())
		return 0;
	const auto number = std::clamp<std::ptrdiff_t>(static_cast<std::ptrdiff_t>(y / 22.0f), 0,
												   static_cast<std::ptrdiff_t>(textLayout.Lines().size()) - 1);
	const TextLayout::Line &line =
		textLayout.Lines()[static_cast<std::size_t>(lineType == LineType::Single ? 0 : number)];
	// Steps past each character whose middle is left of the point, so a click on its right half
	// puts the caret after it. With "axybc" shown for "abc" and "xy" composed at 1, a hit at 4
	// becomes 2, and a hit inside "xy" becomes 1.
	int at = line.begin;
	while (at < line.end &&
		   (textLayout.CharacterX(at) + textLayout.CharacterX(at + 1)) / 2.0f - textLayout.CharacterX(line.begin) < x)
		++at;
	// What is being composed is shown at the caret, but isn't part of the text yet.
	return at <= caret ? at : std::max(caret, at - static_cast<int>(ToCodePoints(composition).size()));
}

void InputField::OnPointerDown(const PointerEvent &event)
{
	Control::OnPointerDown(event);
	if (event.button != Key::MouseLeft || !IsUsable())
		return;
	// Activate selects everything, so the caret is placed after it; otherwise a click would leave
	// the whole text selected.
	Activate();
	const double now = App().Get<Ui>().Time();
	const int at = CharacterIndexAt(event.position);
	if (now - lastClick < 0.35 && at >= std::min(caret, selectionAnchor) - 1)
	{
		// A quick second click selects the word: at 5 in "one two", the anchor goes to 4 and the
		// caret to 7.
		selectionAnchor = WordBoundary(at, -1);
		MoveCaret(WordBoundary(at, 1), true);
	}
	else
		MoveCaret(at, false);
	lastClick = now;
}

void InputField::OnDrag(const PointerEvent &event)
{
	// The anchor was set by the press, so dragging extends the selection from there.
	if (isEditing)
		MoveCaret(CharacterIndexAt(event.position), true);
}

Vector2 InputField::MinSize() const
{
	const float height = App().settings.isMobile ? Theme::TouchHeight : Theme::ControlHeight;
	return {96.0f, lineType == LineType::Single ? height : 80.0f};
}

void InputField::Paint(PaintContext &context, Vector2 size)
{
	const bool isDisabled = !IsUsable();
	BoxStyle fill = Theme::Box(BoxVariant::Field, context.surface);
	if (isDisabled)
		fill.top.a = fill.bottom.a = 0.4f;
	if (isInvalid)
		fill.edge = context.ColorOf(ColorRole::Bad);
	context.DrawBox({0.0f, 0.0f, size.x, size.y}, fill);

	const UiRect textRect = TextRect(size);
	Painter &painter = context.painter;
	const UiRect clip = painter.clip;
	// Keeps scrolled text inside the field, with 2 pixels more on each side so that the caret, 2
	// wide, isn't cut at the edge.
	painter.clip = clip.Intersection(context.ToLayer({textRect.x - 2.0f, 1.0f, textRect.w + 4.0f, size.y - 2.0f}));
	if (text.empty() && composition.empty())
	{
		TextLayout textLayout(placeholder, {TextStyle::Body, textRect.w, lineType == LineType::Single ? 1 : 0, false});
		context.DrawText(textLayout, textRect.x, textRect.y,
						 context.ColorOf(isDisabled ? ColorRole::Disabled : ColorRole::Secondary));
	}
	int displayCaret = 0;
	const TextLayout textLayout = LayOut(&displayCaret);
	const auto &lines = textLayout.Lines();
	// Works like CaretLine, but with the display caret, which counts the composition.
	std::size_t caretLine = 0;
	while (caretLine + 1 < lines.size() && displayCaret >= lines[caretLine + 1].begin)
		++caretLine;
	const float caretX =
		lines.empty() ? 0.0f : textLayout.CharacterX(displayCaret) - textLayout.CharacterX(lines[caretLine].begin);
	float scrollY = 0.0f;
	if (isEditing)
	{
		// Scrolls only as far as the caret needs. With a width of 100 and the caret at 150,
		// scrollX goes from 0 to 51; when the caret goes back to 30, it becomes 30. TextRect's
		// minimum width of 1 keeps the lower bound from exceeding the upper one.
		if (lineType == LineType::Single)
			scrollX = std::clamp(scrollX, std::max(0.0f, caretX - textRect.w + 1.0f), caretX);
		else
			scrollY = std::max(0.0f, 22.0f * static_cast<float>(caretLine + 1) - textRect.h);
	}
	const float left = textRect.x - scrollX, top = textRect.y - scrollY;
	// Draws a range as one box per line, since it may span several. It serves both the selection
	// and the line under a composition.
	const auto highlight = [&](int from, int to, float y, float height, Color color)
	{
		for (std::size_t i = 0; i < lines.size(); ++i)
		{
			const int begin = std::max(from, lines[i].begin), end = std::min(to, lines[i].end);
			if (begin < end)
				context.DrawBox({left + textLayout.CharacterX(begin) - textLayout.CharacterX(lines[i].begin),
								 top + 22.0f * static_cast<float>(i) + y,
								 textLayout.CharacterX(end) - textLayout.CharacterX(begin), height},
								Theme::Flat(color));
		}
	};
	// Drawn before the text so that the text stays on top. It is left out during a composition,
	// whose characters would shift the indices.
	if (isEditing && composition.empty() && caret != selectionAnchor)
		highlight(std::min(caret, selectionAnchor), std::max(caret, selectionAnchor), 1.0f, 20.0f,
				  context.surface == ThemeSurface::Paper ? Theme::Rgb(0x275D92, 0.25f) : Theme::Rgb(0xFFE28C, 0.28f));
	context.DrawText(textLayout, left, top, context.ColorOf(isDisabled ? ColorRole::Disabled : ColorRole::Text));
	if (!composition.empty())
	{
		const int length = static_cast<int>(ToCodePoints(composition).size());
		highlight(caret, caret + length, 20.0f, 1.0f, context.ColorOf(ColorRole::Text));
	}
	if (isEditing)
	{
		const UiRect line{left + caretX, top + 22.0f * static_cast<float>(caretLine) + 2.0f, 2.0f, 18.0f};
		if (isCaretShown)
			context.DrawBox(line, Theme::Flat(context.ColorOf(ColorRole::Focus)));
		auto &input = App().Get<Input>();
		const UiRect &area = GetRect().ScreenRect();
		// Gives Input the lower left corner of the caret on the screen, with y upwards again.
		input.caretPosition = {area.x + line.x, App().Get<Ui>().ScreenSize().y - area.y - line.Bottom()};
		input.caretHeight = line.h;
	}
	painter.clip = clip;
}

}
