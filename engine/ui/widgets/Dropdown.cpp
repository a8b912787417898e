/*
 * Shows one chosen option in a button-like box and lets the user pick another from a popup list. A
 * click, or Press on a closed list, goes through Open, which registers this object as the popup;
 * PaintPopup, RowAt and OnPopupPointer then work on the rows from firstVisibleRow on. Choices end
 * in SetValue, which clamps the index and raises onValueChanged only on a real change. The
 * highlighted row is separate from the value until it is confirmed. OnPopupClosed resets isOpen,
 * so code that wants the list closed asks Ui to close it.
 */
#include "engine/ui/widgets/Dropdown.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"

namespace Talvaro
{

namespace
{

constexpr float rowHeight = 34.0f;
constexpr int maxVisibleRows = 8;

}

void Dropdown::Option::Describe(ClassInfo<Option> &c)
{
	c.MainField<&Option::text>();
	c.Fields<&Option::picture>();
}

void Dropdown::Describe(ClassInfo<Dropdown> &c)
{
	c.Base<Control>();
	c.MainField<&Dropdown::options>();
	c.Fields<&Dropdown::value, &Dropdown::onValueChanged>();
	c.Methods<&Dropdown::SetValue>();
}

// The outer max comes last so that an empty list, whose last index is -1, gives 0. The value can
// therefore be 0 with no option behind it, which is why Paint checks the range before it reads
// one.
void Dropdown::SetSilently(int requested)
{
	value = std::max(0, std::min(requested, static_cast<int>(options.size()) - 1));
	InvalidatePaint();
}

void Dropdown::SetValue(int requested)
{
	const int before = value;
	SetSilently(requested);
	if (value != before)
		onValueChanged(value);
}

// Keeps the selected index, not the selected text. If the new list is shorter, the index is
// clamped without raising onValueChanged.
void Dropdown::SetOptions(std::vector<Option> list)
{
	options = std::move(list);
	SetSilently(value);
	InvalidateLayout();
}

void Dropdown::Open()
{
	if (isOpen || options.empty() || !IsUsable())
		return;
	isOpen = true;
	highlightedRow = value;
	// Puts the selected row near the middle without scrolling past the end. With 20 options, value
	// 10 starts the list at row 6, and value 18 starts it at 12 rather than 14.
	firstVisibleRow =
		std::clamp(value - maxVisibleRows / 2, 0, std::max(0, static_cast<int>(options.size()) - maxVisibleRows));
	App().Get<Ui>().OpenPopup(this, this);
	InvalidatePaint();
}

void Dropdown::Press()
{
	if (!isOpen)
		return Open();
	if (highlightedRow >= 0)
		SetValue(highlightedRow);
	App().Get<Ui>().ClosePopup();
}

bool Dropdown::HandleKey(Key key)
{
	if (key != Key::Up && key != Key::Down)
		return false;
	const int step = key == Key::Down ? 1 : -1;
	// A closed dropdown changes its value at once; an open one only moves the highlight, and Press
	// confirms it.
	if (!isOpen)
		SetValue(value + step);
	else
	{
		highlightedRow = std::clamp(highlightedRow + step, 0, static_cast<int>(options.size()) - 1);
		// Scrolls just far enough to keep the highlighted row in view: it may be the first visible
		// row at the least and the last one at the most.
		firstVisibleRow = std::clamp(firstVisibleRow, highlightedRow - VisibleRowCount() + 1, highlightedRow);
	}
	return true;
}

void Dropdown::OnPointerClick(const PointerEvent &event)
{
	if (event.button == Key::MouseLeft)
		Open();
}

void Dropdown::OnDisable()
{
	if (isOpen)
		App().Get<Ui>().ClosePopup();
	Control::OnDisable();
}

Vector2 Dropdown::MinSize() const
{
	return {96.0f, MinSizeOf(ButtonVariant::Raised).y};
}

Vector2 Dropdown::PreferredSize(float width)
{
	// The 12 and 34 added to the widest text are the space that Paint keeps free left and right of
	// it, 46 in all.
	float widest = 0.0f;
	for (const Option &option : options)
		widest = std::max(widest, TextLayout(option.text, {TextStyle::Body}).Size().x);
	return {std::min(widest + 12.0f + 34.0f, width), 0.0f};
}

void Dropdown::Paint(PaintContext &context, Vector2 size)
{
	PaintButton(context, size, ButtonVariant::Raised, false);
	const Color color = context.ColorOf(IsUsable() ? ColorRole::Text : ColorRole::Disabled);
	if (value >= 0 && value < static_cast<int>(options.size()))
	{
		const TextLayout textLayout(options[static_cast<std::size_t>(value)].text,
									{TextStyle::Body, std::max(size.x - 46.0f, 1.0f), 1});
		context.DrawText(textLayout, 12.0f, (size.y - 22.0f) / 2.0f, color);
	}
	context.DrawSymbol("More", {size.x - 28.0f, (size.y - 18.0f) / 2.0f, 18.0f, 18.0f}, color);
}

int Dropdown::VisibleRowCount() const
{
	return std::min(maxVisibleRows, static_cast<int>(options.size()));
}

UiRect Dropdown::PopupRect() const
{
	const UiRect &own = GetRect().ScreenRect();
	const Vector2 screen = App().Get<Ui>().ScreenSize();
	const float height = static_cast<float>(VisibleRowCount()) * rowHeight + 8.0f;
	// Opens below if the list fits there with a margin of 4, or if there is more room below than
	// above. With 10 options the height is 8 * 34 + 8 = 280; on a screen 720 high, a control from
	// 500 to 534 opens upwards, at 500 - 4 - 280 = 216.
	const bool isBelow = own.Bottom() + 4.0f + height <= screen.y - 4.0f || own.y < screen.y - own.Bottom();
	return {own.x, isBelow ? own.Bottom() + 4.0f : own.y - 4.0f - height, own.w, height};
}

void Dropdown::PaintPopup(PaintContext &context)
{
	const UiRect area = PopupRect();
	context.DrawBox(area, Theme::Box(BoxVariant::FloatingCard, ThemeSurface::Paper));
	context.surface = ThemeSurface::Paper;
	for (int i = 0; i < VisibleRowCount(); ++i)
	{
		const int index = firstVisibleRow + i;
		const UiRect row{area.x + 4.0f, area.y + 4.0f + static_cast<float>(i) * rowHeight, area.w - 8.0f, rowHeight};
		if (index == highlightedRow)
			context.DrawBox(row, Theme::Flat(Theme::Rgb(0x6B4A20, 0.1f), 6.0f));
		const Option &option = options[static_cast<std::size_t>(index)];
		float x = row.x + 8.0f;
		if (option.picture)
		{
			context.DrawPicture(*option.picture, {x, row.y + 4.0f, 26.0f, 26.0f});
			x += 32.0f;
		}
		const TextLayout textLayout(option.text,
									{index == value ? TextStyle::Bold : TextStyle::Body, row.Right() - 30.0f - x, 1});
		context.DrawText(textLayout, x, row.y + 6.0f, context.ColorOf(ColorRole::Text));
		if (index == value)
			context.DrawSymbol("Tick", {row.Right() - 24.0f, row.y + 9.0f, 16.0f, 16.0f},
							   context.ColorOf(ColorRole::Primary));
	}
	if (static_cast<int>(options.size()) > maxVisibleRows)
	{
		// The thumb's length and offset are the visible and skipped shares of the list. For 20
		// options view is 268, so the thumb is 107.2 long and, at first row 12, ends exactly at
		// 268.
		const float all = static_cast<float>(options.size()), view = area.h - 12.0f;
		context.DrawBox({area.Right() - 7.0f, area.y + 6.0f + view * static_cast<float>(firstVisibleRow) / all, 4.0f,
						 view * static_cast<float>(maxVisibleRows) / all},
						Theme::Flat(Theme::Rgb(0x9A7E50), 2.0f));
	}
}

int Dropdown::RowAt(Vector2 screenPoint) const
{
	const UiRect area = PopupRect();
	// Pointer positions have y upwards while the popup's rectangle has y downwards, so y is
	// flipped before the test.
	const Vector2 point{screenPoint.x, App().Get<Ui>().ScreenSize().y - screenPoint.y};
	if (!area.Contains(point))
		return -1;
	return firstVisibleRow +
		   std::clamp(static_cast<int>((point.y - area.y - 4.0f) / rowHeight), 0, VisibleRowCount() - 1);
}

void Dropdown::OnPopupPointer(const PointerEvent &event, bool isPressed)
{
	if (event.wheel.y != 0.0f)
		firstVisibleRow = std::clamp(firstVisibleRow - (event.wheel.y > 0.0f ? 1 : -1), 0,
									 static_cast<int>(options.size()) - VisibleRowCount());
	highlightedRow = RowAt(event.position);
	if (!isPressed)
		return;
	const int chosen = highlightedRow;
	// The list is closed before the value is set, so listeners of onValueChanged run after the
	// request to close. A press outside the rows gives -1 and only closes it.
	App().Get<Ui>().ClosePopup();
	if (chosen >= 0)
		SetValue(chosen);
}

void Dropdown::OnPopupClosed()
{
	isOpen = false;
	InvalidatePaint();
}

}
