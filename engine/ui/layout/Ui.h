#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/object/Event.h"
#include "engine/core/object/Object.h"
#include "engine/ui/input/FocusManager.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/input/PointerDispatcher.h"
#include "engine/ui/input/PointerEvents.h"
#include "engine/ui/paint/Painter.h"
#include "engine/ui/text/TextLayout.h"

namespace Talvaro
{

class Application;
class PaintContext;
class Camera;
class Canvas;
class LayoutRect;
class SceneObject;
class Symbol;
class Widget;

// A transient overlay above all windows, such as the list of a dropdown.
class Popup
{
public:
	virtual ~Popup() = default;
	virtual UiRect PopupRect() const = 0;
	virtual void PaintPopup(PaintContext &context) = 0; // in screen coordinates, y down
	virtual void OnPopupPointer(const PointerEvent &event, bool isPressed) = 0;
	virtual void OnPopupClosed() = 0;
};

// Lays out, hit-tests and paints the widgets of one peer: App().Get<Ui>(). Without a painter it runs headless.
class Ui
{
public:
	explicit Ui(Application &app);
	~Ui();

	// --- For the game.

	// All hit targets at this screen point, topmost first.
	std::vector<SceneObject *> HitTest(Vector2 screenPoint);
	// True if a press at this point was for what the one before has closed or changed. Widgets don't get it, and the
	// world must not either.
	bool IsSecondTap(Vector2 screenPoint) const { return pointers.lastPress.HasSecondTapAt(screenPoint); }
	// To be called when an object that stays on the screen shows something else, such as the next tip.
	void MarkReplaced(const SceneObject &object);
	// To be called when a press brings up a button that may be pressed at once, such as that for one page more.
	void AcceptNextPress() { pointers.lastPress.Clear(); }
	// The world canvases drawn at this screen point, frontmost first. HitTest leaves them out: they are part of the
	// world.
	std::vector<Canvas *> WorldCanvasesAt(Vector2 screenPoint);

	// The selected object has the keyboard focus. Selecting an input field doesn't start editing; see InputField.
	SceneObject *Selected() const { return focus.Selected(); }
	void Select(SceneObject *object) { focus.Select(object); }
	// True while an input field is being edited; the game should then ignore the keyboard.
	bool IsTyping() const { return focus.EditedField() != nullptr; }

	// Runs pending layout now rather than when the frame is drawn.
	void LayoutNow();

	// False for reduced motion: no fades or slides.
	bool animationsEnabled = true;
	float soundVolume = 1.0f; // of clicks and opening windows

	// --- For widgets.

	// Calls Widget::Advance every frame until it returns false. Returns false if animations are off or there is no
	// painter; the widget should then jump to its final state.
	bool Animate(Widget &widget);
	void PlaySound(const char *name);
	void OpenPopup(Popup *popup, const Widget *owner);
	void ClosePopup();
	Popup *ActivePopup() const { return popupOwner ? popup : nullptr; }
	Widget *PopupOwner() const { return popupOwner; }
	bool ShowsFocus() const { return focus.IsRingVisible(); }
	bool IsFocusPreselected() const { return focus.IsPreselected(); }
	void HideFocus() { focus.HideRing(); }
	void SelectClicked(SceneObject *control, const SceneObject *hit) { focus.SelectClicked(control, hit); }
	Vector2 ScreenSize() const; // logical pixels
	double Time() const;        // unscaled seconds
	// Like HitTest, with the origin at the top left.
	std::vector<SceneObject *> HitTestYDown(Vector2 point);
	// The topmost window, floating card or canvas with keyboard navigation; null if there is none.
	LayoutRect *TopWindow() const;

	// --- For the window.

	// Sets the painter and repaints all layers. Null stops painting.
	void SetPainter(Painter *value);

	// Work counters, with which tests and benchmarks detect redundant layout and painting.
	struct Stats
	{
		std::uint64_t arranged = 0, painted = 0; // rectangles, layers
	};
	Stats stats;

	void Register(Canvas &canvas);
	void Unregister(Canvas &canvas);
	void SortCanvases() { areRootsStale = true; }
	const Symbol *FindSymbol(const char *name) const;

private:
	friend class LayoutRect;

	struct LayerPlacement
	{
		int order = 0;
		Vector2 position{0.0f, 0.0f};
		float opacity = 1.0f;
		bool operator==(const LayerPlacement &) const = default;
	};
	// A subtree, such as a window or a nameplate, that the painter caches as one layer.
	struct Layer
	{
		std::uint64_t identity = 0;
		LayoutRect *rect = nullptr;
		int id = 0;               // the painter's layer id
		Vector2 size{0.0f, 0.0f}; // when last arranged
		bool needsPaint = true;
		bool isWindow = false;
		double createdAt = 0.0;     // for the fade-in
		std::vector<UiRect> panels; // translucent ones, relative to the layer
		LayerPlacement placement{.opacity = 0.0f};
	};
	struct Root
	{
		Ref<Canvas> canvas;
		LayoutRect *rect = nullptr;
		std::vector<Layer> layers; // the first one is the canvas itself
		UiRect area;
	};
	void Draw();
	void UpdateLayout(bool includesWorld);
	void UpdateRoots();
	void UpdateRoot(Root &root);
	// Finds what the root's layers show now. Returns the rectangles to be arranged again, ancestors first.
	std::vector<LayoutRect *> UpdateLayers(Root &root, unsigned dirty, bool isSingleLayer);
	Layer OpenLayer(const LayoutRect &rect, bool isAudible);
	void CloseLayer(const Layer &layer);
	void ArrangeRoot(Root &root);
	void PaintAll();
	void CollectPanels();
	float OpacityBehindPanels(const UiRect &area) const;
	LayerPlacement PlacementOf(const Root &root, const Layer &layer, const Camera *camera) const;
	void PaintLayer(Root &root, Layer &layer);
	static float CutHeight(const LayoutRect &view);
	void PaintRect(LayoutRect &rect, PaintContext &context, bool withChildren, bool isLayer);
	void PaintPopupLayer(int order);
	void CollectHits(LayoutRect &rect, Vector2 point, std::vector<SceneObject *> &hits) const;
	void UpdateTooltip();

	Application &app;
	std::vector<Ref<Canvas>> canvases;
	std::vector<std::unique_ptr<Root>> roots;
	bool areRootsStale = true;
	bool hasLayerSetChanged = false; // a canvas or window has appeared or disappeared
	std::uint32_t layoutPass = 1;

	Painter *painter = nullptr;
	std::vector<UiRect> panels; // translucent ones of all layers, in screen pixels
	int lastLayerId = 10;
	bool needsFullRepaint = true;

	PointerDispatcher pointers;
	FocusManager focus;
	std::vector<Ref<Widget>> animating;

	Popup *popup = nullptr;
	Ref<Widget> popupOwner;
	bool isPopupPainted = false;

	Ref<SceneObject> tooltipSource, dismissedTooltipSource;
	double tooltipHoverStart = 0.0;
	std::string tooltipText;
	bool isTooltipShown = false;
};

}
