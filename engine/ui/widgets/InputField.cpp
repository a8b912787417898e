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
	c.MainField("hint", &InputField::hint);
	c.Field("text", &InputField::text);
	c.Field("characterLimit", &InputField::limit);
	c.Field("contentType", &InputField::contentType);
	c.Field("lineType", &InputField::lineType);
	c.Field("isWrong", &InputField::isWrong);
	c.Event("onValueChanged", &InputField::onValueChanged);
	c.Event("onSubmit", &InputField::onSubmit);
	c.Event("onEndEdit", &InputField::onEndEdit);
	c.Operation("Select", &InputField::Select);
	c.Operation("Activate", &InputField::Activate);
	c.Operation("Deactivate", &InputField::Deactivate);
}

// --- text

void InputField::SetSilently(const std::string &value)
{
	letters = ToCodePoints(value);
	if (limit > 0 && letters.size() > static_cast<std::size_t>(limit))
		letters.resize(static_cast<std::size_t>(limit));
	text = FromCodePoints(letters);
	caret = other = isEditing ? static_cast<int>(letters.size()) : 0;
	moved = 0.0f;
	Repaint();
}

void InputField::SetText(const std::string &value)
{
	const std::string before = text;
	SetSilently(value);
	if (text != before)
		onValueChanged(text);
}

void InputField::SetCharacterLimit(int value)
{
	limit = std::max(value, 0);
	if (limit > 0 && ToCodePoints(text).size() > static_cast<std::size_t>(limit))
		SetText(text);
}

void InputField::SetContentType(Talvaro::ContentType value)
{
	contentType = value;
	Repaint();
}

void InputField::SetHint(std::string value)
{
	hint = std::move(value);
	Repaint();
}

void InputField::SetWrong(bool value)
{
	if (value == isWrong)
		return;
	isWrong = value;
	Repaint();
}

// --- editing

void InputField::Select()
{
	App().Get<Ui>().Select(&Self());
}

void InputField::Activate()
{
	if (isEditing || !IsUsable())
		return;
	Select();
	letters = ToCodePoints(text);
	isEditing = true;
	caretSince = App().Get<Ui>().Time();
	SelectAll();
	Repaint();
}

void InputField::Deactivate()
{
	if (!isEditing)
		return;
	isEditing = false;
	composition.clear();
	other = caret;
	moved = 0.0f;
	Repaint();
	onEndEdit(text);
}

void InputField::OnDisable()
{
	Deactivate();
	Control::OnDisable();
}

void InputField::SelectAll()
{
	other = 0;
	caret = static_cast<int>(letters.size());
	Repaint();
}

std::u32string InputField::Filter(const std::string &typed) const
{
	std::u32string kept;
	const int from = std::min(caret, other), to = std::max(caret, other);
	const auto rest = letters.substr(0, static_cast<std::size_t>(from)) + letters.substr(static_cast<std::size_t>(to));
	for (char32_t code : ToCodePoints(typed))
	{
		if (code == U'\t' || (code == U'\n' && lineType == LineType::Single))
			code = U' ';
		if ((code < 32 && code != U'\n') || code == 127)
			continue;
		const bool isFirst = from == 0 && kept.empty();
		const bool isMinus = code == U'-' && isFirst && rest.find(U'-') == rest.npos;
		const bool isPoint = code == U'.' && rest.find(U'.') == rest.npos && kept.find(U'.') == kept.npos;
		const bool isAllowed = contentType == ContentType::Integer   ? IsDigit(code) || isMinus
							   : contentType == ContentType::Decimal ? IsDigit(code) || isMinus || isPoint
							   : contentType == ContentType::Pin     ? IsDigit(code)
																	 : true;
		if (!isAllowed)
			continue;
		if (limit > 0 && rest.size() + kept.size() >= static_cast<std::size_t>(limit))
			break;
		kept += code;
	}
	return kept;
}

void InputField::Store(bool isSilent)
{
	text = FromCodePoints(letters);
	caretSince = App().Get<Ui>().Time();
	isCaretShown = true;
	Repaint();
	if (!isSilent)
		onValueChanged(text);
}

void InputField::Insert(const std::string &typed)
{
	const std::u32string kept = Filter(typed);
	if (kept.empty())
		return;
	const int from = std::min(caret, other), to = std::max(caret, other);
	letters.replace(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from), kept);
	caret = other = from + static_cast<int>(kept.size());
	Store(false);
}

void InputField::Remove(int from, int to)
{
	from = std::max(from, 0);
	to = std::min(to, static_cast<int>(letters.size()));
	if (from >= to)
		return;
	letters.erase(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from));
	caret = other = from;
	Store(false);
}

void InputField::MoveCaret(int to, bool keepsSelection)
{
	caret = std::clamp(to, 0, static_cast<int>(letters.size()));
	if (!keepsSelection)
		other = caret;
	caretSince = App().Get<Ui>().Time();
	isCaretShown = true;
	Repaint();
}

int InputField::WordEnd(int from, int direction) const
{
	const int size = static_cast<int>(letters.size());
	const auto isSpace = [&](int at) { return letters[static_cast<std::size_t>(direction > 0 ? at : at - 1)] == U' '; };
	const auto canGo = [&](int at) { return direction > 0 ? at < size : at > 0; };
	while (canGo(from) && isSpace(from))
		from += direction;
	while (canGo(from) && !isSpace(from))
		from += direction;
	return from;
}

void InputField::Edit(Key key, bool isShift, bool isControl)
{
	const int size = static_cast<int>(letters.size()), from = std::min(caret, other), to = std::max(caret, other);
	auto &input = App().Get<Input>();
	const auto selected = [&]
	{
		return FromCodePoints(
			std::u32string_view(letters).substr(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from)));
	};
	switch (key)
	{
	case Key::Backspace:
		if (from != to)
			Remove(from, to);
		else
			Remove(isControl ? WordEnd(caret, -1) : caret - 1, caret);
		break;
	case Key::Delete:
		if (from != to)
			Remove(from, to);
		else
			Remove(caret, isControl ? WordEnd(caret, 1) : caret + 1);
		break;
	case Key::Left:
		MoveCaret(isControl ? WordEnd(caret, -1) : from != to && !isShift ? from : caret - 1, isShift);
		break;
	case Key::Right:
		MoveCaret(isControl ? WordEnd(caret, 1) : from != to && !isShift ? to : caret + 1, isShift);
		break;
	case Key::Home:
	case Key::End:
	case Key::Up:
	case Key::Down:
	{
		const bool isBack = key == Key::Home || key == Key::Up;
		if (lineType == LineType::Single || isControl)
		{
			MoveCaret(isBack ? 0 : size, isShift);
			break;
		}
		const TextLayout laid = LayOut();
		const auto &lines = laid.Lines();
		std::size_t line = 0;
		while (line + 1 < lines.size() && caret >= lines[line + 1].begin)
			++line;
		if (lines.empty())
			break;
		if (key == Key::Home || key == Key::End)
		{
			MoveCaret(isBack ? lines[line].begin : lines[line].end, isShift);
			break;
		}
		if (isBack ? line == 0 : line + 1 == lines.size())
			break;
		const float x = laid.LetterAt(caret) - laid.LetterAt(lines[line].begin);
		const TextLayout::Line &next = lines[isBack ? line - 1 : line + 1];
		int best = next.begin;
		while (best < next.end && laid.LetterAt(best + 1) - laid.LetterAt(next.begin) <= x + 3.0f)
			++best;
		MoveCaret(best, isShift);
		break;
	}
	case Key::A:
		if (isControl)
			SelectAll();
		break;
	case Key::C:
	case Key::X:
		if (!isControl || from == to || IsHidden())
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
		if (lineType == LineType::Several)
		{
			Insert("\n");
			break;
		}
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

void InputField::TakeStep(const Input::Step &step)
{
	const auto &input = App().Get<Input>();
	if (step.kind == Input::Step::Kind::Text)
	{
		composition.clear();
		Insert(step.text);
		Repaint();
	}
	else if (step.kind == Input::Step::Kind::Composition)
	{
		if (composition.empty() && !step.text.empty() && caret != other)
			Remove(std::min(caret, other), std::max(caret, other));
		composition = step.text;
		composedCaret = step.number;
		Repaint();
	}
	else if (step.kind == Input::Step::Kind::Key && step.isDown && composition.empty())
	{
		const auto isHeld = [&](Key left, Key right) { return input.IsHeld(left) || input.IsHeld(right); };
		Edit(step.key, isHeld(Key::LeftShift, Key::RightShift),
			 isHeld(Key::LeftControl, Key::RightControl) || isHeld(Key::LeftSuper, Key::RightSuper));
	}
}

void InputField::Blink()
{
	const bool isShown = std::fmod(App().Get<Ui>().Time() - caretSince, 1.06) < 0.53;
	if (isShown == isCaretShown)
		return;
	isCaretShown = isShown;
	Repaint();
}

// --- what it looks like

std::string InputField::Shown(int *shownCaret) const
{
	std::u32string shown = ToCodePoints(text);
	if (IsHidden())
		shown.assign(shown.size(), U'●');
	const int at = std::min(caret, static_cast<int>(shown.size()));
	const std::u32string composed = ToCodePoints(composition);
	shown.insert(static_cast<std::size_t>(at), composed);
	if (shownCaret)
		*shownCaret = at + (composed.empty() ? 0 : std::clamp(composedCaret, 0, static_cast<int>(composed.size())));
	return FromCodePoints(shown);
}

TextLayout InputField::LayOut(int *shownCaret) const
{
	const bool isSingle = lineType == LineType::Single;
	const float width = isSingle ? 1e6f : Inside(Rect().Size()).w;
	return TextLayout(Shown(shownCaret), {TextStyle::Body, width, isSingle ? 1 : 0, false});
}

Area InputField::Inside(Vector2 size) const
{
	const float high = lineType == LineType::Single ? 22.0f : size.y - 14.0f;
	return {12.0f, lineType == LineType::Single ? (size.y - high) / 2.0f : 7.0f, std::max(size.x - 24.0f, 1.0f), high};
}

int InputField::LetterNear(Vector2 screenPoint) const
{
	const Area &area = Rect().OnScreen();
	const Area inside = Inside(Rect().Size());
	const float x = screenPoint.x - area.x - inside.x + moved;
	const float y = App().Get<Ui>().ScreenSize().y - screenPoint.y - area.y - inside.y;
	const TextLayout laid = LayOut();
	if (laid.Lines().empty())
		return 0;
	const auto number = std::clamp<std::ptrdiff_t>(static_cast<std::ptrdiff_t>(y / 22.0f), 0,
												   static_cast<std::ptrdiff_t>(laid.Lines().size()) - 1);
	const TextLayout::Line &line = laid.Lines()[static_cast<std::size_t>(lineType == LineType::Single ? 0 : number)];
	int at = line.begin;
	while (at < line.end && (laid.LetterAt(at) + laid.LetterAt(at + 1)) / 2.0f - laid.LetterAt(line.begin) < x)
		++at;
	return at;
}

void InputField::OnPointerDown(const PointerEvent &event)
{
	Control::OnPointerDown(event);
	if (event.button != Key::MouseLeft || !IsUsable())
		return;
	Activate();
	const double now = App().Get<Ui>().Time();
	const int at = LetterNear(event.position);
	if (now - lastClick < 0.35 && at >= std::min(caret, other) - 1)
	{
		other = WordEnd(at, -1);
		MoveCaret(WordEnd(at, 1), true);
	}
	else
		MoveCaret(at, false);
	lastClick = now;
}

void InputField::OnDrag(const PointerEvent &event)
{
	if (isEditing)
		MoveCaret(LetterNear(event.position), true);
}

Vector2 InputField::LeastSize() const
{
	const float high = App().settings.isMobile ? Theme::TouchHeight : Theme::ControlHeight;
	return {96.0f, lineType == LineType::Single ? high : 80.0f};
}

void InputField::Paint(Brush &brush, Vector2 size)
{
	const bool isOff = !IsUsable();
	BoxStyle fill = Theme::Box(BoxLook::Field, brush.material);
	if (isOff)
		fill.top.a = fill.bottom.a = 0.4f;
	if (isWrong)
		fill.edge = brush.Of(Ink::Bad);
	brush.Box({0.0f, 0.0f, size.x, size.y}, fill);

	const Area inside = Inside(size);
	Painter &painter = brush.painter;
	const Area clip = painter.clip;
	painter.clip = clip.Common(brush.ToCanvas({inside.x - 2.0f, 1.0f, inside.w + 4.0f, size.y - 2.0f}));
	if (text.empty() && composition.empty())
	{
		TextLayout laid(hint, {TextStyle::Body, inside.w, lineType == LineType::Single ? 1 : 0, false});
		brush.Text(laid, inside.x, inside.y, brush.Of(isOff ? Ink::Off : Ink::Soft));
	}
	int shownCaret = 0;
	const TextLayout laid = LayOut(&shownCaret);
	const auto &lines = laid.Lines();
	std::size_t caretLine = 0;
	while (caretLine + 1 < lines.size() && shownCaret >= lines[caretLine + 1].begin)
		++caretLine;
	const float caretX = lines.empty() ? 0.0f : laid.LetterAt(shownCaret) - laid.LetterAt(lines[caretLine].begin);
	float movedDown = 0.0f;
	if (isEditing)
	{
		if (lineType == LineType::Single)
			moved = std::clamp(moved, std::max(0.0f, caretX - inside.w + 1.0f), caretX);
		else
			movedDown = std::max(0.0f, 22.0f * static_cast<float>(caretLine + 1) - inside.h);
	}
	const float left = inside.x - moved, top = inside.y - movedDown;
	const auto mark = [&](int from, int to, float y, float height, Color color)
	{
		for (std::size_t i = 0; i < lines.size(); ++i)
		{
			const int begin = std::max(from, lines[i].begin), end = std::min(to, lines[i].end);
			if (begin < end)
				brush.Box({left + laid.LetterAt(begin) - laid.LetterAt(lines[i].begin),
						   top + 22.0f * static_cast<float>(i) + y, laid.LetterAt(end) - laid.LetterAt(begin), height},
						  Theme::Flat(color));
		}
	};
	if (isEditing && composition.empty() && caret != other)
		mark(std::min(caret, other), std::max(caret, other), 1.0f, 20.0f,
			 brush.material == Material::Paper ? Theme::Rgb(0x275D92, 0.25f) : Theme::Rgb(0xFFE28C, 0.28f));
	brush.Text(laid, left, top, brush.Of(isOff ? Ink::Off : Ink::Text));
	if (!composition.empty())
	{
		const int length = static_cast<int>(ToCodePoints(composition).size());
		mark(caret, caret + length, 20.0f, 1.0f, brush.Of(Ink::Text));
	}
	if (isEditing)
	{
		const Area line{left + caretX, top + 22.0f * static_cast<float>(caretLine) + 2.0f, 2.0f, 18.0f};
		if (isCaretShown)
			brush.Box(line, Theme::Flat(brush.Of(Ink::Focus)));
		auto &input = App().Get<Input>();
		const Area &area = Rect().OnScreen();
		input.textPosition = {area.x + line.x, App().Get<Ui>().ScreenSize().y - area.y - line.Bottom()};
		input.textHeight = line.h;
	}
	painter.clip = clip;
}

}
