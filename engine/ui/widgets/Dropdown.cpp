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
constexpr int mostRows = 8;

}

void Dropdown::Option::Describe(ClassInfo<Option> &c)
{
	c.MainField("text", &Option::text);
	c.Field("picture", &Option::picture);
}

void Dropdown::Describe(ClassInfo<Dropdown> &c)
{
	c.Base<Control>();
	c.MainField("options", &Dropdown::options);
	c.Field("value", &Dropdown::value);
	c.Event("onValueChanged", &Dropdown::onValueChanged);
	c.Operation("SetValue", &Dropdown::SetValue);
}

void Dropdown::SetSilently(int wanted)
{
	value = std::max(0, std::min(wanted, static_cast<int>(options.size()) - 1));
	Repaint();
}

void Dropdown::SetValue(int wanted)
{
	const int before = value;
	SetSilently(wanted);
	if (value != before)
		onValueChanged(value);
}

void Dropdown::SetOptions(std::vector<Option> list)
{
	options = std::move(list);
	SetSilently(value);
	Changed();
}

void Dropdown::Open()
{
	if (isOpen || options.empty() || !IsUsable())
		return;
	isOpen = true;
	marked = value;
	first = std::clamp(value - mostRows / 2, 0, std::max(0, static_cast<int>(options.size()) - mostRows));
	App().Get<Ui>().Open(this, this);
	Repaint();
}

void Dropdown::Press()
{
	if (!isOpen)
		return Open();
	if (marked >= 0)
		SetValue(marked);
	App().Get<Ui>().ClosePopup();
}

bool Dropdown::TakeKey(Key key)
{
	if (key != Key::Up && key != Key::Down)
		return false;
	const int step = key == Key::Down ? 1 : -1;
	if (!isOpen)
		SetValue(value + step);
	else
	{
		marked = std::clamp(marked + step, 0, static_cast<int>(options.size()) - 1);
		first = std::clamp(first, marked - RowsShown() + 1, marked);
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

Vector2 Dropdown::LeastSize() const
{
	return {96.0f, LeastOf(ButtonLook::Raised).y};
}

Vector2 Dropdown::Wish(float width)
{
	float widest = 0.0f;
	for (const Option &option : options)
		widest = std::max(widest, TextLayout(option.text, {TextStyle::Body}).Size().x);
	return {std::min(widest + 12.0f + 34.0f, width), 0.0f};
}

void Dropdown::Paint(Brush &brush, Vector2 size)
{
	PaintButton(brush, size, ButtonLook::Raised, false);
	const Color color = brush.Of(IsUsable() ? Ink::Text : Ink::Off);
	if (value >= 0 && value < static_cast<int>(options.size()))
	{
		const TextLayout laid(options[static_cast<std::size_t>(value)].text,
							  {TextStyle::Body, std::max(size.x - 46.0f, 1.0f), 1});
		brush.Text(laid, 12.0f, (size.y - 22.0f) / 2.0f, color);
	}
	brush.Symbol("More", {size.x - 28.0f, (size.y - 18.0f) / 2.0f, 18.0f, 18.0f}, color);
}

int Dropdown::RowsShown() const
{
	return std::min(mostRows, static_cast<int>(options.size()));
}

Area Dropdown::PopupArea() const
{
	const Area &own = Rect().OnScreen();
	const Vector2 screen = App().Get<Ui>().ScreenSize();
	const float height = static_cast<float>(RowsShown()) * rowHeight + 8.0f;
	const bool isBelow = own.Bottom() + 4.0f + height <= screen.y - 4.0f || own.y < screen.y - own.Bottom();
	return {own.x, isBelow ? own.Bottom() + 4.0f : own.y - 4.0f - height, own.w, height};
}

void Dropdown::PaintPopup(Brush &brush)
{
	const Area area = PopupArea();
	brush.Box(area, Theme::Box(BoxLook::FreeCard, Material::Paper));
	brush.material = Material::Paper;
	for (int i = 0; i < RowsShown(); ++i)
	{
		const int index = first + i;
		const Area row{area.x + 4.0f, area.y + 4.0f + static_cast<float>(i) * rowHeight, area.w - 8.0f, rowHeight};
		if (index == marked)
			brush.Box(row, Theme::Flat(Theme::Rgb(0x6B4A20, 0.1f), 6.0f));
		const Option &option = options[static_cast<std::size_t>(index)];
		float x = row.x + 8.0f;
		if (option.picture)
		{
			brush.Draw(*option.picture, {x, row.y + 4.0f, 26.0f, 26.0f});
			x += 32.0f;
		}
		const TextLayout laid(option.text,
							  {index == value ? TextStyle::Bold : TextStyle::Body, row.Right() - 30.0f - x, 1});
		brush.Text(laid, x, row.y + 6.0f, brush.Of(Ink::Text));
		if (index == value)
			brush.Symbol("Tick", {row.Right() - 24.0f, row.y + 9.0f, 16.0f, 16.0f}, brush.Of(Ink::Primary));
	}
	if (static_cast<int>(options.size()) > mostRows)
	{
		const float all = static_cast<float>(options.size()), view = area.h - 12.0f;
		brush.Box({area.Right() - 7.0f, area.y + 6.0f + view * static_cast<float>(first) / all, 4.0f,
				   view * static_cast<float>(mostRows) / all},
				  Theme::Flat(Theme::Rgb(0x9A7E50), 2.0f));
	}
}

int Dropdown::RowAt(Vector2 screenPoint) const
{
	const Area area = PopupArea();
	const Vector2 point{screenPoint.x, App().Get<Ui>().ScreenSize().y - screenPoint.y};
	if (!area.Contains(point))
		return -1;
	return first + std::clamp(static_cast<int>((point.y - area.y - 4.0f) / rowHeight), 0, RowsShown() - 1);
}

void Dropdown::PopupPointer(const PointerEvent &event, bool isPressed)
{
	if (event.wheel.y != 0.0f)
		first = std::clamp(first - (event.wheel.y > 0.0f ? 1 : -1), 0, static_cast<int>(options.size()) - RowsShown());
	marked = RowAt(event.position);
	if (!isPressed)
		return;
	const int chosen = marked;
	App().Get<Ui>().ClosePopup();
	if (chosen >= 0)
		SetValue(chosen);
}

void Dropdown::PopupClosed()
{
	isOpen = false;
	Repaint();
}

}
