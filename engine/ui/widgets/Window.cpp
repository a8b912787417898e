#include "engine/ui/widgets/Window.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"
#include "engine/platform/Preferences.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Symbol.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

namespace
{

constexpr float titleHeight = 52.0f, side = 20.0f, edge = 8.0f;

}

void Window::Describe(ClassInfo<Window> &c)
{
	c.Base<Column>();
	c.Field("width", &Window::width);
	c.Field("most", &Window::most);
	c.Field("ribbon", &Window::ribbon);
	c.Field("symbol", &Window::symbol);
	c.Field("canClose", &Window::canClose);
	c.Field("isQuestion", &Window::isQuestion);
	c.Event("onClose", &Window::onClose);
	c.Operation("Close", &Window::Close);
}

Window::Window()
{
	gap = 12.0f;
	catchesPointer = true;
}

std::string Window::MemoryKey() const
{
	return "Window." + Self().Name();
}

void Window::OnCreate()
{
	const auto known = Split(App().Get<Preferences>().GetText(MemoryKey()), ' ');
	wasDragged = known.size() == 2 && ParseNumber(known[0], corner.x) && ParseNumber(known[1], corner.y);
	if (!canClose)
		return;
	SceneObject *close = Self().Child("Close");
	if (!close)
	{
		close = &SceneObject::Make(App(), "Close", &Self());
		auto &place = close->Add<Talvaro::Place>();
		place.SetFree(true);
		place.SetAnchor(Anchor::TopRight);
		place.SetOffset({edge, edge});
		auto &button = close->Add<Button>();
		button.SetLook(ButtonLook::Quiet);
		button.SetSymbol(App().content.Find<Symbol>("Cross"));
	}
	// A copy of a living window has the button, but not what it does.
	if (auto *button = close->Get<Button>(); button && button->onClick.IsEmpty())
		button->onClick.Add(this, &Window::Close);
}

void Window::Close()
{
	if (auto *panel = Get<IHideable>())
		panel->Hide();
	else
		Self().SetActive(false);
	onClose();
}

Widget::Insets Window::Padding() const
{
	return {side, titleHeight + 16.0f, side, side};
}
Vector2 Window::LeastSize() const
{
	return {width, 0.0f};
}

bool Window::Frame(Vector2 size, Material material, TextFrame &frame) const
{
	const float left = ribbon == Ribbon::None ? side : 60.0f;
	frame.area = {left, 0.0f, size.x - left - (canClose ? 48.0f : side), titleHeight};
	frame.style = TextStyle::Title;
	frame.color = Theme::Of(Ink::Text, Material::Cloth);
	frame.isContent = false;
	return true;
}

void Window::Paint(Brush &brush, Vector2 size)
{
	brush.Box({0.0f, 0.0f, size.x, size.y}, Theme::Box(BoxLook::Window, Material::Cloth));
	brush.Seam(side, titleHeight, size.x - 2.0f * side, Theme::Box(BoxLook::Seam, Material::Cloth));
	if (ribbon == Ribbon::None)
		return;
	const auto look = static_cast<BoxLook>(static_cast<int>(BoxLook::RibbonYou) + static_cast<int>(ribbon) - 1);
	brush.Box({side, -5.0f, 28.0f, 44.0f}, look);
	brush.Box({side, -1.0f, 28.0f, 1.0f}, Theme::Flat(Theme::Rgb(0, 0.14f)));
	brush.Symbol(symbol, {side + 5.0f, 6.0f, 18.0f, 18.0f}, Theme::Rgb(0x1D1510));
}

Area Window::PutOnScreen(Vector2 wish, Vector2 screen) const
{
	if (App().settings.isMobile)
		return {edge, edge, screen.x - 2.0f * edge, screen.y - 2.0f * edge};
	// The ribbon stands out above.
	const float topEdge = edge + 5.0f;
	Area area{0.0f, 0.0f, std::min(wish.x, screen.x - 2.0f * edge),
			  std::min({wish.y, std::max(most, 0.0f), screen.y - edge - topEdge})};
	const Talvaro::Place &place = Rect();
	if (wasDragged)
	{
		area.x = corner.x;
		area.y = corner.y;
	}
	else
	{
		// Beside the middle where there is room, so that the own character stays visible.
		const float beside = screen.x / 2.0f + 90.0f;
		const bool hasRoom = beside + area.w + 48.0f <= screen.x && place.GetAnchor() == Anchor::Fill;
		area.x = hasRoom ? std::min(screen.x - 48.0f - area.w, beside + 60.0f) : (screen.x - area.w) / 2.0f;
		area.y = (screen.y - area.h) / 2.0f;
		if (place.GetAnchor() == Anchor::Left)
			area.x = std::max(edge, std::min(48.0f, screen.x / 2.0f - area.w));
		else if (place.GetAnchor() == Anchor::Right)
			area.x = screen.x - 48.0f - area.w;
		area.x += place.Offset().x;
		area.y -= place.Offset().y;
	}
	area.x = std::clamp(area.x, edge, std::max(edge, screen.x - area.w - edge));
	area.y = std::clamp(area.y, topEdge, std::max(topEdge, screen.y - area.h - edge));
	return area;
}

void Window::Raise()
{
	const SceneObject *parent = Self().Parent();
	if (parent && parent->Children().back() != &Self())
		Self().SetSiblingIndex(static_cast<int>(parent->Children().size()));
}

bool Window::TakesDrag(const PointerEvent &event)
{
	return event.button == Key::MouseLeft &&
		   App().Get<Ui>().ScreenSize().y - event.position.y < Rect().OnScreen().y + titleHeight;
}

void Window::OnBeginDrag(const PointerEvent &event)
{
	const Area &area = Rect().OnScreen();
	corner = {area.x, area.y};
}

void Window::OnDrag(const PointerEvent &event)
{
	wasDragged = true;
	corner += Vector2(event.delta.x, -event.delta.y);
	Rect().Moved();
}

void Window::OnEndDrag(const PointerEvent &event)
{
	if (wasDragged)
		App().Get<Preferences>().SetText(MemoryKey(), PlainNumber(corner.x) + ' ' + PlainNumber(corner.y));
}

// --- Card

void Card::Describe(ClassInfo<Card> &c)
{
	c.Base<Column>();
	c.Field("width", &Card::width);
	c.Field("isFree", &Card::isFree);
	c.Field("hasSeam", &Card::hasSeam);
	c.Field("isQuestion", &Card::isQuestion);
}

Card::Card()
{
	gap = 12.0f;
	catchesPointer = true;
}

bool Card::HasTitle() const
{
	const auto *title = Get<Text>();
	return title && !title->GetText().empty();
}

Widget::Insets Card::Padding() const
{
	return {16.0f, HasTitle() ? hasSeam ? 66.0f : 50.0f : 16.0f, 16.0f, 16.0f};
}

bool Card::Frame(Vector2 size, Material material, TextFrame &frame) const
{
	frame.area = {16.0f, 14.0f, size.x - 32.0f, 26.0f};
	frame.style = TextStyle::Card;
	frame.color = Theme::Of(Ink::Text, Material::Paper);
	frame.isContent = false;
	return true;
}

void Card::Paint(Brush &brush, Vector2 size)
{
	brush.Box({0.0f, 0.0f, size.x, size.y}, Theme::Box(isFree ? BoxLook::FreeCard : BoxLook::Card, Material::Paper));
	if (HasTitle() && hasSeam)
		brush.Seam(16.0f, 50.0f, size.x - 32.0f, Theme::Box(BoxLook::Seam, Material::Paper));
}

// --- Tooltip

void Tooltip::Describe(ClassInfo<Tooltip> &c)
{
	c.Base<Widget>();
	c.MainField("text", &Tooltip::text);
}

}
