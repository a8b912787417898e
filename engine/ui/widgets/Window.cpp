/*
 * Draws titled windows and cards and decides where a window sits on the screen. OnEnable and
 * OnDisable register a window with the WindowArea around it, if there is one. FitToScreen turns a
 * preferred size into a rectangle, by separate rules for phones, dragged windows, windows in an
 * area and free ones. Dragging the title bar only changes draggedPosition and asks for a new
 * position; the result is stored in the preferences at the end of the drag and read back in
 * OnCreate.
 */
#include "engine/ui/widgets/Window.h"

#include <algorithm>
#include <utility>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"
#include "engine/platform/Preferences.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Symbol.h"
#include "engine/ui/widgets/Control.h"
#include "engine/ui/widgets/WindowArea.h"

namespace Talvaro
{

namespace
{

constexpr float sidePadding = 20.0f, margin = 8.0f;

}

void Window::Describe(ClassInfo<Window> &c)
{
	c.Base<Column>();
	c.Fields<&Window::width, &Window::maxHeight, &Window::takesTab, &Window::ribbon, &Window::symbol, &Window::canClose,
			 &Window::fillsPhoneScreen, &Window::isDialog, &Window::onClose>();
	c.Methods<&Window::Close>();
}

Window::Window()
{
	gap = 12.0f;
	isHitTarget = true;
}

std::string Window::PreferenceKey() const
{
	// Windows with the same object name share one saved position, and renaming the object loses
	// it.
	return "Window." + Self().Name();
}

void Window::OnCreate()
{
	const auto saved = Split(App().Get<Preferences>().GetString(PreferenceKey()), ' ');
	// Expects the two numbers that OnEndDrag writes, parted by a space. With anything else
	// wasDragged stays false and the window is placed automatically.
	wasDragged =
		saved.size() == 2 && ParseNumber(saved[0], draggedPosition.x) && ParseNumber(saved[1], draggedPosition.y);
	if (!canClose)
		return;
	SceneObject *close = Self().Child("Close");
	if (!close)
	{
		close = &SceneObject::Make(App(), "Close", &Self());
		auto &rect = close->Add<LayoutRect>();
		rect.SetIgnoresLayout(true);
		// At the right edge of a phone, a second tap would hit what the HUD has there.
		rect.SetAnchor(App().settings.isMobile ? Anchor::TopLeft : Anchor::TopRight);
		rect.SetOffset({margin, margin});
		auto &button = close->Add<Button>();
		button.SetVariant(ButtonVariant::Quiet);
		button.SetSymbol(App().content.Find<Symbol>("Cross"));
	}
	closeButton = close->Get<Button>();
	// A clone of a live window has the button but not its listener.
	if (closeButton && closeButton->onClick.IsEmpty())
		closeButton->onClick.Add(this, &Window::Close);
}

void Window::OnEnable()
{
	Column::OnEnable();
	// Looked up on each enable, so a window that was moved to another parent while disabled joins
	// the right area. OnDisable leaves the area stored here.
	windowArea = Self().GetInParents<WindowArea>();
	if (windowArea)
		windowArea->Add(*this);
}

void Window::OnDisable()
{
	Column::OnDisable();
	if (windowArea)
		windowArea->Remove(*this);
}

void Window::Close()
{
	// A panel hides in its own way; other windows are just deactivated. Either way onClose comes
	// last.
	if (auto *panel = Get<IHideable>())
		panel->Hide();
	else
		Self().SetActive(false);
	onClose();
}

Widget::Insets Window::Padding() const
{
	return {sidePadding, TitleHeight + 16.0f, sidePadding, sidePadding};
}
Vector2 Window::MinSize() const
{
	return {width, 0.0f};
}

bool Window::GetLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const
{
	// A ribbon takes 20 + 28 pixels plus a gap of 12, the close button 48. On a phone the two swap
	// sides, so the title's insets do too: at width 400 with both, it runs from 60 to 352, or from
	// 48 to 340 on a phone.
	float left = ribbon == Ribbon::None ? sidePadding : 60.0f, right = canClose ? 48.0f : sidePadding;
	if (App().settings.isMobile)
		std::swap(left, right);
	frame.area = {left, 0.0f, size.x - left - right, TitleHeight};
	frame.style = TextStyle::Title;
	frame.color = Theme::ColorOf(ColorRole::Text, ThemeSurface::Cloth);
	frame.affectsSize = false;
	return true;
}

void Window::Paint(PaintContext &context, Vector2 size)
{
	context.DrawBox({0.0f, 0.0f, size.x, size.y}, Theme::Box(BoxVariant::Window, ThemeSurface::Cloth));
	context.DrawSeam(sidePadding, TitleHeight, size.x - 2.0f * sidePadding,
					 Theme::Box(BoxVariant::Seam, ThemeSurface::Cloth));
	if (ribbon == Ribbon::None)
		return;
	// Maps ribbon value 1 to RibbonYou, 2 to the variant after it, and so on. Both enums must
	// therefore list the ribbons in the same order without gaps.
	const auto variant =
		static_cast<BoxVariant>(static_cast<int>(BoxVariant::RibbonYou) + static_cast<int>(ribbon) - 1);
	const float x = App().settings.isMobile ? size.x - sidePadding - 28.0f : sidePadding; // opposite the close button
	context.DrawBox({x, -5.0f, 28.0f, 44.0f}, variant);
	context.DrawBox({x, -1.0f, 28.0f, 1.0f}, Theme::Flat(Theme::Rgb(0, 0.14f)));
	context.DrawSymbol(symbol, {x + 5.0f, 6.0f, 18.0f, 18.0f}, Theme::Rgb(0x1D1510));
}

UiRect Window::FitToScreen(Vector2 preferred, Vector2 screen) const
{
	LayoutRect &rect = GetRect();
	const WindowArea *hud = windowArea;
	if (App().settings.isMobile)
	{
		// No gaps: a finger would hit the HUD or the scene through them.
		float available = screen.x;
		// A small window keeps its height, so that it covers neither the health bar nor the controls.
		const float height = fillsPhoneScreen ? screen.y : std::min(preferred.y, screen.y);
		// Starts at the area's top but moves up if it would run off the bottom: with screen height
		// 400, window height 380 and top 60, y becomes 20.
		if (hud && rect.GetAnchor() == Anchor::Left)
			return {0.0f, std::min(hud->top, screen.y - height), std::min(preferred.x, available), height};
		if (hud && rect.GetAnchor() == Anchor::Right)
		{
			// Beside what is open at the left, such as a trade. Else a large screen has room for a card there.
			const bool isLarge = hud->columnWidths.x + hud->columnWidths.y <= available;
			const float edge = hud->LeftColumnEdge(screen);
			const float taken = edge > 0.0f || !isLarge ? edge : WindowArea::CardWidth;
			// Gives way only if the preferred width still fits. On a screen 800 wide with 300
			// taken, a window of 400 gets 500 to use; one of 600 ignores the left column and may
			// cover it.
			if (taken + preferred.x <= available)
				available -= taken;
		}
		const float used = fillsPhoneScreen ? available : std::min(preferred.x, available);
		return {screen.x - used, 0.0f, used, height};
	}
	// The ribbon overhangs the top edge.
	const float topMargin = margin + 5.0f;
	UiRect area{0.0f, 0.0f, std::min(preferred.x, screen.x - 2.0f * margin),
				std::min({preferred.y, std::max(maxHeight, 0.0f), screen.y - margin - topMargin})};
	// A position chosen by the user wins over area and anchor. Phones have returned above and
	// don't use it.
	if (wasDragged)
	{
		area.x = draggedPosition.x;
		area.y = draggedPosition.y;
	}
	else if (hud)
	{
		area = hud->Place(rect.GetAnchor(), {area.w, area.h},
						  preferred.y - rect.ShrinkableHeight(area.w, MinViewHeight), screen);
	}
	else
	{
		// Right of centre if it fits, so that the player's character stays visible.
		const float beside = screen.x / 2.0f + 90.0f;
		// On a screen 1280 wide, beside is 730. A window of 400 fits and goes to x 790, one of 500
		// is held back to 732 by the 48 pixel gap at the right, and one of 600 is centred at 340.
		const bool hasRoom = beside + area.w + 48.0f <= screen.x && rect.GetAnchor() == Anchor::Fill;
		area.x = hasRoom ? std::min(screen.x - 48.0f - area.w, beside + 60.0f) : (screen.x - area.w) / 2.0f;
		area.y = (screen.y - area.h) / 2.0f;
		if (rect.GetAnchor() == Anchor::Left)
			area.x = std::min(48.0f, screen.x / 2.0f - area.w);
		else if (rect.GetAnchor() == Anchor::Right)
			area.x = screen.x - 48.0f - area.w;
		area.x += rect.Offset().x;
		// A positive y offset moves the window up, as area.y counts downwards from the top.
		area.y -= rect.Offset().y;
	}
	// Brings back a position saved on a larger screen: x 1500 becomes 872 for a window of 400 on a
	// screen 1280 wide. The inner max keeps the upper bound from falling below the lower one,
	// which std::clamp requires.
	area.x = std::clamp(area.x, margin, std::max(margin, screen.x - area.w - margin));
	area.y = std::clamp(area.y, topMargin, std::max(topMargin, screen.y - area.h - margin));
	return area;
}

void Window::BringToFront()
{
	// A window that is one page of a panel takes the panel along.
	SceneObject *raised = &Self();
	if (!Get<IHideable>() && raised->Parent() && raised->Parent()->Get<IHideable>())
		raised = raised->Parent();
	if (!raised->Parent())
		return;
	// It passes other windows, but no question: that stays answerable.
	const auto isQuestion = [](const SceneObject *sibling) { return sibling->IsActiveSelf() && sibling->Get<Card>(); };
	const auto &siblings = raised->Parent()->Children();
	const auto self = std::ranges::find(siblings, raised);
	// Finds the place just before the next question, or the end of the list. Among A, B, C and a
	// question, raising A gives index 2; if a question follows directly, nothing moves.
	const auto last = std::find_if(self + 1, siblings.end(), isQuestion) - 1;
	if (last != self)
		raised->SetSiblingIndex(static_cast<int>(last - siblings.begin()));
}

bool Window::AcceptsDrag(const PointerEvent &event)
{
	// The pointer's y points up and the rectangle's down, so y is flipped before it is compared
	// with the title bar's lower edge.
	return event.button == Key::MouseLeft &&
		   App().Get<Ui>().ScreenSize().y - event.position.y < GetRect().ScreenRect().y + TitleHeight;
}

void Window::OnBeginDrag(const PointerEvent &event)
{
	const UiRect &area = GetRect().ScreenRect();
	// Starts from where the window is shown, which may differ from the stored position after
	// clamping or automatic placement. wasDragged waits for the first movement, so a mere press
	// doesn't pin the window.
	draggedPosition = {area.x, area.y};
}

void Window::OnDrag(const PointerEvent &event)
{
	wasDragged = true;
	// The sum isn't clamped here, only the rectangle in FitToScreen. After a drag past the edge,
	// the window moves again once the pointer has come back as far.
	draggedPosition += Vector2(event.delta.x, -event.delta.y);
	GetRect().InvalidatePosition();
}

void Window::OnEndDrag(const PointerEvent &event)
{
	if (wasDragged)
		App().Get<Preferences>().SetString(PreferenceKey(),
										   NumberToString(draggedPosition.x) + ' ' + NumberToString(draggedPosition.y));
}

// --- Card

void Card::Describe(ClassInfo<Card> &c)
{
	c.Base<Column>();
	c.Fields<&Card::width, &Card::isFloating, &Card::hasSeam, &Card::isDialog>();
}

Card::Card()
{
	gap = 12.0f;
	isHitTarget = true;
}

bool Card::HasTitle() const
{
	// The title is the Text on the card's own object; an empty one counts as none and reserves no
	// room.
	const auto *title = Get<Text>();
	return title && !title->GetText().empty();
}

Widget::Insets Card::Padding() const
{
	// The seam is drawn at 50, and 16 pixels below it make 66. Paint must draw the seam under the
	// same condition, or it would cross the content.
	return {16.0f, HasTitle() ? hasSeam ? 66.0f : 50.0f : 16.0f, 16.0f, 16.0f};
}

bool Card::GetLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const
{
	frame.area = {16.0f, 14.0f, size.x - 32.0f, 26.0f};
	frame.style = TextStyle::Card;
	frame.color = Theme::ColorOf(ColorRole::Text, ThemeSurface::Paper);
	frame.affectsSize = false;
	return true;
}

void Card::Paint(PaintContext &context, Vector2 size)
{
	context.DrawBox({0.0f, 0.0f, size.x, size.y},
					Theme::Box(isFloating ? BoxVariant::FloatingCard : BoxVariant::Card, ThemeSurface::Paper));
	if (HasTitle() && hasSeam)
		context.DrawSeam(16.0f, 50.0f, size.x - 32.0f, Theme::Box(BoxVariant::Seam, ThemeSurface::Paper));
}

// --- Tooltip

void Tooltip::Describe(ClassInfo<Tooltip> &c)
{
	c.Base<Widget>();
	c.MainField<&Tooltip::text>();
}

}
