#pragma once

#include "engine/core/object/Event.h"
#include "engine/ui/input/PointerEvents.h"
#include "engine/ui/layout/Layouts.h"
#include "engine/ui/text/Text.h"

namespace Talvaro
{

class Button;
class WindowArea;

// A window's category, which selects its ribbon colour.
enum class Ribbon
{
	None,
	You,
	People,
	Places, // and crafting
	Game,   // and settings
	Foes,
};

// Implemented by panels. A window's close button calls it on the window's own object.
struct IHideable
{
	virtual void Hide() = 0;
};

// A draggable window with a title bar. The Text on the same object is its title. Its children form a column unless the
// object has another layout. It grows with its content up to maxHeight, after which a ScrollView inside shrinks. It is
// clamped to the screen and its position is saved in the preferences.
//   "Window": {"ribbon": "People", "symbol": "People"}, "Text": "Friends", "children": {...}
class Window : public Column, public IDrag
{
public:
	static void Describe(ClassInfo<Window> &c);
	Window();

	static constexpr float TitleHeight = 52.0f;
	// What a window or card that has to shrink leaves of its scroll views: most of two rows of slots.
	static constexpr float MinViewHeight = 96.0f;

	// Calls IHideable::Hide on its object, or deactivates the object if nothing implements it.
	void Close();
	Event<> onClose; // raised after hiding

	bool IsDialog() const { return isDialog; }
	bool CanClose() const { return canClose; }
	const Button *CloseButton() const { return closeButton; } // null if it can't be closed
	void BringToFront(); // of the other windows, but not of a question (a Card) that lies before it

	void OnCreate() override;
	void OnEnable() override;
	void OnDisable() override;
	bool AcceptsDrag(const PointerEvent &event) override; // on the title bar only
	void OnBeginDrag(const PointerEvent &event) override;
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override;

	bool IsFallback() const override { return true; }
	int PaintOrder() const override { return 0; }
	Insets Padding() const override;
	Vector2 MinSize() const override;
	bool GetLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const override;
	void Paint(PaintContext &context, Vector2 size) override;
	ThemeSurface ChildSurface(ThemeSurface inherited) const override { return ThemeSurface::Cloth; }
	// Its rectangle: the dragged or default position, clamped to the screen.
	UiRect FitToScreen(Vector2 preferred, Vector2 screen) const;

	float width = 344.0f; // 344 for a list, 480, 653 for two columns
	float maxHeight = 512.0f;
	bool takesTab = true; // false if it opens during play that needs the key

protected:
	Ribbon ribbon = Ribbon::None;
	Symbol *symbol = nullptr;
	bool canClose = true;
	bool fillsPhoneScreen = true; // false: a sheet at the right edge, which leaves the scene visible
	// Return presses its primary button, Escape the other one.
	bool isDialog = false;

private:
	std::string PreferenceKey() const;

	Ref<Button> closeButton;
	Ref<WindowArea> windowArea; // while enabled
	bool wasDragged = false;
	Vector2 draggedPosition{0.0f, 0.0f}; // top left corner
};

// A panel on the Paper surface, titled by the Text on the same object. Outside a layout it is centred, or next to its
// parent with the anchor Beside.
class Card : public Column
{
public:
	static void Describe(ClassInfo<Card> &c);
	Card();

	bool IsDialog() const { return isDialog; }

	bool IsFallback() const override { return true; }
	int PaintOrder() const override { return 0; }
	Insets Padding() const override;
	Vector2 MinSize() const override { return {width, 0.0f}; }
	bool GetLabelFrame(Vector2 size, ThemeSurface surface, LabelFrame &frame) const override;
	void Paint(PaintContext &context, Vector2 size) override;
	ThemeSurface ChildSurface(ThemeSurface inherited) const override { return ThemeSurface::Paper; }

	float width = 0.0f;     // minimum; 300 beside a window, 352 for dialogs
	bool isFloating = true; // casts a large shadow and takes Tab, like a window; false inside one or in the HUD
	bool hasSeam = true;
	bool isDialog = false; // Return presses its primary button, Escape the other one

private:
	bool HasTitle() const;
};

// Text shown after the pointer has hovered over its object for a moment. The first line is bold.
class Tooltip : public Widget
{
public:
	static void Describe(ClassInfo<Tooltip> &c);
	Tooltip() { isHitTarget = false; }

	std::string text;
};

}
