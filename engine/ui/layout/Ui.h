#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/object/Event.h"
#include "engine/core/object/Object.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/input/FocusManager.h"
#include "engine/ui/input/PointerEvents.h"
#include "engine/ui/input/PointerDispatcher.h"
#include "engine/ui/paint/Painter.h"
#include "engine/ui/text/TextLayout.h"

namespace Talvaro
{

class Application;
class Brush;
class Camera;
class Canvas;
class Control;
class Place;
class SceneObject;
class Symbol;
class Widget;

// Something that lies above all windows for a while: the list of a dropdown.
class Popup
{
public:
	virtual ~Popup() = default;
	virtual Area PopupArea() const = 0;
	virtual void PaintPopup(Brush &brush) = 0; // from the screen's upper left corner
	virtual void PopupPointer(const PointerEvent &event, bool isPressed) = 0;
	virtual void PopupClosed() = 0;
};

// Lays out, hits and paints a peer's widgets: App().Get<Ui>(). It works the same without a window; then nothing paints.
class Ui
{
public:
	explicit Ui(Application &app);
	~Ui();

	// --- For the game.

	// All objects that catch the pointer at this point of the screen, topmost first.
	std::vector<SceneObject *> Hits(Vector2 screenPoint);
	bool IsPointerOverUi();

	// The selected object gets the keys. A text field that is selected is not edited yet, see InputField.
	SceneObject *Selected() const { return focus.Selected(); }
	void Select(SceneObject *object) { focus.Select(object); }
	// A text field takes what is typed: the game should leave its keys alone.
	bool IsTyping() const { return focus.EditedField() != nullptr; }

	// Brings all places up to date now instead of when the frame is drawn.
	void LayoutNow();

	// Less motion: nothing fades or slides.
	bool hasMotion = true;

	// --- For widgets.

	// Lets a widget move by itself from now on. False when nothing moves, without a painter for example: then it should
	// be at its end at once.
	bool Animate(Widget &widget);
	void PlaySound(const char *name);
	void Open(Popup *popup, const Widget *owner);
	void ClosePopup();
	Popup *OpenPopup() const { return popupOwner ? popup : nullptr; }
	Widget *PopupOwner() const { return popupOwner; }
	bool ShowsFocus() const { return focus.HasRing(); }
	void HideFocus() { focus.HideRing(); }
	Vector2 ScreenSize() const; // pixels of the game
	double Time() const;        // real seconds
	// As Hits, for a point whose y points down.
	std::vector<SceneObject *> HitsAt(Vector2 point);
	// The topmost window or free card, or a canvas that takes keys; none when nothing is open.
	Place *TopWindow() const;

	// --- For the window.

	// Draws with this one from now on; none stops it. All canvases are painted anew.
	void SetPainter(Painter *value);

	// What has been done, to see that nothing was done in vain.
	struct Counts
	{
		std::uint64_t arranged = 0, painted = 0; // places, canvases of the painter
	};
	Counts counts;

	void Register(Canvas &canvas);
	void Unregister(Canvas &canvas);
	void SortCanvases() { areRootsStale = true; }
	const Symbol *FindSymbol(const char *name) const;

private:
	friend class Place;

	struct Showing
	{
		int order = 0;
		Vector2 at{0.0f, 0.0f};
		float opacity = 1.0f;
		bool operator==(const Showing &) const = default;
	};
	// A part of a canvas that is painted for itself: a window, a plate.
	struct Part
	{
		std::uint64_t identity = 0;
		Place *place = nullptr;
		int canvas = 0; // of the painter
		bool mustPaint = true;
		bool isWindow = false;
		double since = 0.0; // when it appeared
		Showing shown{.opacity = 0.0f};
	};
	struct Root
	{
		Ref<Canvas> canvas;
		Place *place = nullptr;
		std::vector<Part> parts; // the first one is the canvas itself
		Area area;
	};
	void Draw();
	void UpdateRoots();
	void UpdateRoot(Root &root);
	void PaintAll();
	Showing ShowingOf(const Root &root, const Part &part, const Camera *camera) const;
	void PaintPart(Root &root, Part &part);
	void PaintPlace(Place &place, Brush &brush, bool withChildren);
	void PaintTop(int order);
	void Hit(Place &place, Vector2 point, std::vector<SceneObject *> &hits) const;
	void UpdateTooltip();

	Application &app;
	std::vector<Ref<Canvas>> canvases;
	std::vector<std::unique_ptr<Root>> roots;
	bool areRootsStale = true;
	std::uint32_t pass = 1;

	Painter *painter = nullptr;
	int lastCanvas = 10;
	bool mustPaintAll = true;

	Pointers pointers;
	KeyFocus focus;
	std::vector<Ref<Widget>> moving;

	Popup *popup = nullptr;
	Ref<Widget> popupOwner;
	bool isPopupPainted = false;

	Ref<SceneObject> tipObject;
	double tipSince = 0.0;
	std::string tipText;
	bool isTipShown = false;
};

}
