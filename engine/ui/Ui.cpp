/*
 * Runs the user interface of one application: it lays out canvases, routes input to the objects
 * under the pointer or in focus, and paints what changed. Input steps arrive through Take, which
 * hit-tests the arranged places and calls listener interfaces on components. Once a frame the draw
 * work advances animations, lays out, refreshes hover and tooltip, then paints; this order
 * matters, as painting relies on finished areas. Each topmost canvas is a Root split into Parts,
 * and a Part keeps its own painter canvas so that it can be moved without being repainted. Places
 * and hit points count y downwards, input positions upwards.
 */
#include "engine/ui/Ui.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Application.h"
#include "engine/core/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Control.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Place.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Text.h"
#include "engine/ui/Window.h"
#include "engine/visual/Camera.h"
#include "engine/visual/Screen.h"
#include "engine/visual/SoundSource.h"

namespace Talvaro
{

namespace
{

// A press becomes a drag at this distance from its start: moving from (100, 100) to (105, 105) is
// 7.1 and does nothing yet, (106, 106) is 8.5 and begins the drag.
constexpr float dragDistance = 8.0f;
// Fixed painter canvases of the popup and the tooltip; parts take their numbers from lastCanvas
// instead.
constexpr int popupCanvas = 1, tipCanvas = 2;
// The popup is shown at this order and the tooltip two above it. Parts on the screen count up from
// 1, so both lie over them.
constexpr int topOrder = 1 << 20;

// All components of an object that listen. Those that are disabled hear only the end of what they began.
template <class I, class F> void Call(SceneObject *object, bool evenDisabled, F &&call)
{
	if (!object)
		return;
	// A copy, because a listener may add or remove components of this very object, which would
	// upset a loop over the live list.
	const std::vector<Component *> all(object->Components().begin(), object->Components().end());
	for (Component *component : all)
	{
		auto *listener = component->Type().Cast<I>(component);
		if (!listener || (!evenDisabled && !component->IsRunning()))
			continue;
		// One listener that throws is reported, and those after it are still called.
		try
		{
			call(*listener);
		}
		catch (...)
		{
			Detail::ReportCallbackError(component);
		}
	}
}

// The object itself or the nearest above with a component that listens.
template <class I> SceneObject *ListenerAt(SceneObject *object)
{
	for (; object; object = object->Parent())
		for (Component *component : object->Components())
			if (component->IsRunning() && component->Type().Cast<I>(component))
				return object;
	return nullptr;
}

// A canvas that lies below no other.
bool IsTopmost(const Canvas &canvas)
{
	// Only running canvases count, so below a disabled canvas an inner one becomes a root itself.
	for (const SceneObject *object = canvas.Self().Parent(); object; object = object->Parent())
		if (const auto *above = object->Get<Canvas>(); above && above->IsRunning())
			return false;
	return true;
}

// Sibling indices from the outermost object down to this one: the third child of the first child
// of top object 2 gives {2, 0, 2}. Compared element by element, such paths sort objects in tree
// order, with a parent before its children.
std::vector<int> PathOf(const SceneObject &object)
{
	std::vector<int> path;
	for (const SceneObject *step = &object; step; step = step->Parent())
		path.insert(path.begin(), step->SiblingIndex());
	return path;
}

// A disabled group hides nothing, whatever its opacity.
bool HidesAll(const CanvasGroup *group)
{
	return group && group->IsEnabled() && group->Opacity() <= 0.0f;
}

}

Ui::Ui(Application &value) : app(value)
{
	app.Get<Input>().onStep = [this](const Input::Step &step)
	{
		bool isTaken = false;
		Take(step, isTaken);
		return isTaken;
	};
	app.AddWork(FramePart::Draw,
				[this]
				{
					const float seconds = app.clock.UnscaledDeltaTime();
					// Widgets that were destroyed or whose Advance reports the end leave the list.
					// This comes before the layout, so that what Advance changes is still arranged
					// and painted in this frame.
					std::erase_if(moving,
								  [&](const Ref<Widget> &widget) { return !widget || !widget->Advance(seconds); });
					LayoutNow();
					// What moved away below a resting pointer is not under it any more.
					if (hoveredAfter != counts.arranged && pointer.x >= 0.0f && !isTouch && !OpenPopup())
					{
						// Remembers the arrangement count this hover belongs to, so that a resting
						// pointer costs no hit test until something is arranged again.
						hoveredAfter = counts.arranged;
						const auto hits = HitsAt(pointer);
						Hover(hits.empty() ? nullptr : hits.front(), EventOf(PressOf(-1), Key::MouseLeft));
					}
					UpdateTooltip();
					if (auto *field = selected ? selected->Get<InputField>() : nullptr; field && field->IsFocused())
						field->Blink();
					// Set anew each frame, as focus may have changed through code as well as
					// through input.
					app.Get<Input>().wantsText = IsTyping();
					PaintAll();
				});
	// Runs at the end of the frame, where objects destroyed during it can still be told that their
	// press or drag is over.
	app.AddWork(FramePart::End, [this] { EndLost(); });
}

Ui::~Ui() = default;

double Ui::Time() const
{
	return app.clock.UnscaledTime();
}

Vector2 Ui::ScreenSize() const
{
	const auto &screen = app.Get<Screen>();
	return {static_cast<float>(screen.width), static_cast<float>(screen.height)};
}

// --- canvases and layout

void Ui::Register(Canvas &canvas)
{
	canvases.emplace_back(&canvas);
	areRootsStale = true;
}

void Ui::Unregister(Canvas &canvas)
{
	std::erase_if(canvases, [&](const Ref<Canvas> &known) { return known.Identity() == canvas.Identity(); });
	areRootsStale = true;
}

// Rebuilds the list of roots from back to front. Roots whose canvas is still there are carried
// over with their parts, so that what they have painted stays valid; the canvases of the others
// are dropped.
void Ui::UpdateRoots()
{
	// Objects can change places without telling.
	std::vector<std::pair<std::vector<int>, Canvas *>> found;
	for (const Ref<Canvas> &canvas : canvases)
		if (canvas && IsTopmost(*canvas))
		{
			auto path = PathOf(canvas->Self());
			// The canvas order goes before the path, so it decides first and the tree position
			// settles ties: order 5 at {2, 0} sorts as {5, 2, 0}. World canvases get a very low
			// number to lie behind those on the screen.
			path.insert(path.begin(), canvas->isInWorld ? -(1 << 20) : canvas->order);
			found.emplace_back(std::move(path), canvas);
		}
	std::sort(found.begin(), found.end());
	std::vector<std::unique_ptr<Root>> now;
	for (const auto &[path, canvas] : found)
	{
		// Matched by identity. A root found here is moved out and leaves a null entry behind,
		// which is why both this search and the loop below test for null.
		const auto same =
			std::find_if(roots.begin(), roots.end(),
						 [&](const auto &root) { return root && root->canvas.Identity() == canvas->Identity(); });
		now.push_back(same != roots.end() ? std::move(*same) : std::make_unique<Root>());
		now.back()->canvas = canvas;
	}
	for (const auto &gone : roots)
		if (gone && painter)
			for (const Part &part : gone->parts)
				painter->Drop(part.canvas);
	roots = std::move(now);
	areRootsStale = false;
}

// Brings one root up to date in three steps: ask the places what changed, match the resulting
// parts with those of the last layout, then arrange either everything or just the stale places. It
// marks parts for painting but paints nothing itself.
void Ui::UpdateRoot(Root &root)
{
	Canvas &canvas = *root.canvas;
	auto &place = canvas.Self().GetOrAdd<Place>();
	// Windows found in the first layout of a root are already there rather than being opened, so
	// they make no sound.
	const bool isNew = root.parts.empty();
	root.place = &place;
	place.parent = nullptr;
	place.isInWorld = canvas.isInWorld;
	const Vector2 size = ScreenSize();
	const Area screen{0.0f, 0.0f, size.x, size.y};

	// A name over a head and a window that is a canvas of its own are painted in one go, others part by part.
	unsigned own = place.UpdateSelf();
	const bool isWhole = canvas.isInWorld || place.isSelfSized;
	if (isWhole)
		own |= place.UpdateBelow();
	// A world canvas gets its position from the camera when it is shown, so a move alone needs no
	// new arrangement.
	if (canvas.isInWorld)
		own &= ~static_cast<unsigned>(Place::Move);

	std::vector<Part> parts;
	std::vector<Vector2> sizes;
	// Filled after the descent into a place, so inner places come before the ones that hold them.
	std::vector<Place *> stale; // to be arranged
	bool hasChanged = false;
	// Adds a part in painting order. A known one keeps its painter canvas, opening time and last
	// shown state; a new one gets a fresh canvas number. The size is noted before arranging, to be
	// compared afterwards.
	const auto keep = [&](Place &part, unsigned found)
	{
		const auto same = std::find_if(root.parts.begin(), root.parts.end(),
									   [&](const Part &known) { return known.identity == part.Identity(); });
		if (same == root.parts.end())
		{
			parts.push_back({.identity = part.Identity(), .canvas = ++lastCanvas, .since = Time()});
			if (!isNew && part.isSelfSized)
				PlaySound("WindowOpen");
		}
		else
		{
			parts.push_back(*same);
			// Zero marks the old entry as carried over, so that the loop over root.parts below
			// doesn't drop a canvas that is still in use.
			same->canvas = 0;
		}
		parts.back().place = &part;
		parts.back().isWindow = part.isSelfSized;
		parts.back().mustPaint |= (found & (Place::Paint | Place::Arrange)) != 0;
		sizes.push_back(part.Size());
	};
	keep(place, own);
	const auto collect = [&](const auto &self, Place &container) -> void
	{
		for (const Place::Child &child : container.children)
		{
			Place &inner = *child.place;
			unsigned found = inner.UpdateSelf();
			if (!inner.isPlain)
			{
				// A place that is not plain becomes a part with all that is below it, so the
				// descent stops here; a plain one is just passed through to find the parts inside.
				found |= inner.UpdateBelow();
				keep(inner, found);
			}
			else if (!inner.canvas || inner.canvas->IsEnabled())
				self(self, inner);
			if (found & (Place::Arrange | Place::Move))
				stale.push_back(&inner);
		}
	};
	if (!isWhole)
		collect(collect, place);
	for (const Part &gone : root.parts)
		if (gone.canvas != 0)
		{
			if (painter)
				painter->Drop(gone.canvas);
			if (gone.isWindow)
				PlaySound("WindowClose");
		}
	hasChanged = !stale.empty();
	root.parts = std::move(parts);

	// All is arranged when the root itself changed, the screen has a new size, or the root has a
	// layout, since there one changed child can shift its siblings. Otherwise the stale places are
	// put one by one.
	const bool arrangesAll =
		(own & (Place::Arrange | Place::Move)) != 0 || !(root.area == screen) || (place.layout && hasChanged);
	root.area = screen;
	if (arrangesAll || hasChanged)
		++pass;
	if (arrangesAll)
	{
		if (canvas.isInWorld)
		{
			// A world canvas takes the size it wishes for and lies at the origin; PaintPart adds
			// the place on the screen.
			const Vector2 wish = place.Wish(size.x);
			place.PutAt({0.0f, 0.0f, wish.x, wish.y});
		}
		else if (place.isSelfSized)
			place.PutByAnchor(screen);
		else
			place.PutAt(screen);
	}
	else
		for (auto inner = stale.rbegin(); inner != stale.rend(); ++inner) // the outer ones first
			(*inner)->PutByAnchor({0.0f, 0.0f, (*inner)->parent->InnerSize().x, (*inner)->parent->InnerSize().y});
	// A part can be resized by its surroundings without having reported a change. The sizes run
	// parallel to the parts, so a different one means its picture is out of date.
	for (std::size_t i = 0; i < root.parts.size(); ++i)
		root.parts[i].mustPaint |= sizes[i] != root.parts[i].place->Size();
}

// Called before each hit test and key press as well as in the draw work, so that these see current
// areas. Creating places can add canvases, so the loop may have to start over.
void Ui::LayoutNow()
{
	if (areRootsStale)
		UpdateRoots();
	for (std::size_t i = 0; i < roots.size(); ++i)
	{
		if (roots[i]->canvas)
			UpdateRoot(*roots[i]);
		else
			areRootsStale = true;
		if (areRootsStale) // a canvas was added while the places were made
		{
			UpdateRoots();
			// Wraps round to 0 with the loop's increment, so the first root is next.
			i = static_cast<std::size_t>(-1);
		}
	}
}

// --- hitting

void Ui::Hit(Place &place, Vector2 point, std::vector<SceneObject *> &hits) const
{
	if (place.canvas && !place.canvas->IsEnabled())
		return;
	if (place.group && place.group->IsEnabled() && !place.group->BlocksPointer())
		return;
	// A disabled catcher takes its whole object out of the test, children included.
	for (const Widget *widget : place.widgets)
		if (!widget->IsEnabled() && widget->Type().Is(TypeOf<PointerCatcher>()))
			return;
	// A scroll view reaches 12 further to the left and right, or 18 to the right with a bar: x 100
	// and width 200 become 88 to 318. Its children are hit only inside this reach, while those of
	// other places may stick out of their parent.
	Area reach = place.area;
	if (place.scroll)
	{
		reach = {reach.x - 12.0f, reach.y, reach.w + (place.scroll->HasBar() ? 30.0f : 24.0f), reach.h};
		if (!reach.Contains(point))
			return;
	}
	// Later children are painted over earlier ones, so they are asked first.
	for (auto child = place.children.rbegin(); child != place.children.rend(); ++child)
		Hit(*child->place, point, hits);
	if (!reach.Contains(point))
		return;
	for (const Widget *widget : place.widgets)
		if (widget->IsRunning() && widget->CatchesPointer())
		{
			// One entry is enough however many widgets of the object catch the pointer.
			hits.push_back(&place.Self());
			return;
		}
}

std::vector<SceneObject *> Ui::HitsAt(Vector2 point)
{
	LayoutNow();
	std::vector<SceneObject *> hits;
	// Roots are sorted from back to front, so the backward walk puts the topmost object first,
	// which the callers take as hits.front(). World canvases are for looking at and are never hit.
	for (auto root = roots.rbegin(); root != roots.rend(); ++root)
		if ((*root)->canvas && !(*root)->canvas->isInWorld)
			Hit(*(*root)->place, point, hits);
	return hits;
}

std::vector<SceneObject *> Ui::Hits(Vector2 screenPoint)
{
	// Turns y round: on a screen 1080 high, (100, 700) counted from below is (100, 380) from
	// above.
	return HitsAt({screenPoint.x, ScreenSize().y - screenPoint.y});
}

bool Ui::IsPointerOverUi()
{
	const Vector2 point = app.Get<Input>().PointerPosition();
	// An open popup claims the pointer everywhere, not just over its own area.
	return OpenPopup() || !Hits(point).empty();
}

// --- the pointer

PointerEvent Ui::EventOf(const Press &press, Key button) const
{
	PointerEvent event;
	event.pointer = press.pointer;
	event.button = button;
	event.position = press.position;
	event.pressedAt = press.start;
	// A press that drags nothing itself reports the source of another one that does, so that
	// hovered objects learn what is being carried over them.
	if (press.isDragging)
		event.dragged = press.sourceRef;
	else
		for (const Press &other : presses)
			if (other.isDragging)
				event.dragged = other.sourceRef;
	return event;
}

// Finds or creates the press of a pointer: -1, -2 and -3 are the left, right and middle mouse
// button, touches use their own number from 0. Adding one can move the others, so take the press
// anew after calls that may add to the list.
Ui::Press &Ui::PressOf(int number)
{
	for (Press &press : presses)
		if (press.pointer == number)
			return press;
	presses.push_back({.pointer = number});
	return presses.back();
}

void Ui::Take(const Input::Step &step, bool &isTaken)
{
	using Kind = Input::Step::Kind;
	const auto isMouse = [](Key key)
	{ return key == Key::MouseLeft || key == Key::MouseRight || key == Key::MouseMiddle; };
	const auto numberOf = [](Key key) { return key == Key::MouseLeft ? -1 : key == Key::MouseRight ? -2 : -3; };
	switch (step.kind)
	{
	case Kind::Pointer:
		isTouch = false;
		pointer = {step.place.x, ScreenSize().y - step.place.y};
		for (const int number : {-1, -2, -3})
			PointerMoved(PressOf(number), step.place);
		break;
	case Kind::Key:
		if (!isMouse(step.key))
		{
			isTaken = TakeKey(step);
			break;
		}
		// With a locked cursor new presses are left to the game, but releases still pass, so that
		// a press begun before the lock gets its end.
		if (app.Get<Input>().isCursorLocked && step.isDown)
			break;
		if (step.isDown)
			PointerPressed(PressOf(numberOf(step.key)), step.key);
		else
			PointerReleased(PressOf(numberOf(step.key)), step.key, false);
		break;
	case Kind::Wheel:
	{
		PointerEvent event = EventOf(PressOf(-1), Key::None);
		event.wheel = step.place;
		if (Popup *open = OpenPopup())
		{
			open->PopupPointer(event, false);
			isTaken = true;
			break;
		}
		const auto hits = HitsAt(pointer);
		if (hits.empty())
			break;
		isTaken = true; // a window above the world: the camera stays where it is
		event.target = hits.front();
		Call<IWheel>(ListenerAt<IWheel>(hits.front()), false, [&](IWheel &listener) { listener.OnWheel(event); });
		break;
	}
	case Kind::Touch:
		// The wheel, hover and tooltip code read the shared pointer, so it follows the finger too;
		// isTouch then keeps the tooltip away.
		isTouch = true;
		pointer = {step.place.x, ScreenSize().y - step.place.y};
		PointerMoved(PressOf(step.number), step.place);
		if (step.phase == TouchPhase::Began)
			PointerPressed(PressOf(step.number), Key::MouseLeft);
		else if (step.phase == TouchPhase::Ended)
		{
			PointerReleased(PressOf(step.number), Key::MouseLeft, false);
			// A lifted finger rests on nothing, so whatever it hovered is left.
			Hover(nullptr, EventOf(PressOf(step.number), Key::MouseLeft));
		}
		break;
	case Kind::Text:
	case Kind::Composition:
		if (auto *field = selected ? selected->Get<InputField>() : nullptr; field && field->IsFocused())
			field->TakeStep(step);
		break;
	case Kind::FocusLost:
		// The releases may never arrive once the focus is gone, so each press ends now as
		// cancelled, without a click or a drop.
		for (const Key key : {Key::MouseLeft, Key::MouseRight, Key::MouseMiddle})
			PointerReleased(PressOf(numberOf(key)), key, true);
		// By index, as listeners can cause further presses to be added during the loop.
		for (std::size_t i = 0; i < presses.size(); ++i)
			if (presses[i].pointer >= 0)
				PointerReleased(presses[i], Key::MouseLeft, true);
		takenKeys.clear();
		break;
	default:
		break;
	}
}

// Compares the old and new chain of objects from the hit one up to its root and tells just the
// differences. Going from button A to button B in the same panel, A hears the exit and B the
// enter, while the panel hears nothing.
void Ui::Hover(SceneObject *object, const PointerEvent &event)
{
	std::vector<Ref<SceneObject>> now;
	for (SceneObject *above = object; above; above = above->Parent())
		now.emplace_back(above);
	// The new chain is stored before any listener is called, so code that runs in one already sees
	// the current state.
	const std::vector<Ref<SceneObject>> before = std::exchange(hovered, now);
	for (const Ref<SceneObject> &left : before)
		if (left && std::find(now.begin(), now.end(), left) == now.end())
			Call<IPointerHover>(left, false, [&](IPointerHover &listener) { listener.OnPointerExit(event); });
	// Enters go from the outside in, exits above from the inside out.
	for (auto entered = now.rbegin(); entered != now.rend(); ++entered)
		if (*entered && std::find(before.begin(), before.end(), *entered) == before.end())
			Call<IPointerHover>(*entered, false, [&](IPointerHover &listener) { listener.OnPointerEnter(event); });
}

void Ui::PointerMoved(Press &moved, Vector2 position)
{
	const Vector2 delta = position - moved.position;
	moved.position = position;
	const int number = moved.pointer;
	const Key button = number == -2 ? Key::MouseRight : number == -3 ? Key::MouseMiddle : Key::MouseLeft;
	PointerEvent event = EventOf(moved, button);
	event.delta = delta;
	// The right and middle button follow the same mouse, so hover and popups are served once, by
	// the left one; those two go on only to a possible drag.
	if (number >= -1)
	{
		if (Popup *open = OpenPopup())
		{
			open->PopupPointer(event, false);
			return;
		}
		const auto hits = HitsAt({position.x, ScreenSize().y - position.y});
		event.target = hits.empty() ? nullptr : hits.front();
		if (number == -1 || moved.isDown)
			Hover(event.target, event);
	}
	if (!moved.isDown || !moved.source || delta == Vector2(0.0f, 0.0f))
		return;
	if (!moved.isDragging)
	{
		if (glm::length(position - moved.start) < dragDistance || !moved.sourceRef)
			return;
		// The first event covers the whole way since the press, so the distance spent on the
		// threshold is not lost to the dragged object. OnDrag follows at once with the same delta.
		event.delta = position - moved.start;
		moved.isDragging = true;
		event.dragged = moved.sourceRef;
		SceneObject *source = moved.source;
		// What was pressed is no click any more, unless it is what is dragged.
		if (moved.down && moved.down != source)
		{
			SceneObject *down = std::exchange(moved.down, nullptr);
			Call<IPointerUp>(down, true, [&](IPointerUp &listener) { listener.OnPointerUp(event); });
		}
		if (moved.clickTarget != source->Identity())
			moved.clickTarget = 0;
		Call<IDrag>(source, false, [&](IDrag &listener) { listener.OnBeginDrag(event); });
	}
	Press &press = PressOf(number); // the list may have grown
	if (press.isDragging && press.sourceRef)
		Call<IDrag>(press.source, false, [&](IDrag &listener) { listener.OnDrag(event); });
}

// Begins a press. An open popup comes first: a press outside it closes it and goes no further, so
// nothing below is hit by accident.
void Ui::PointerPressed(Press &pressed, Key button)
{
	const int number = pressed.pointer;
	const Vector2 point{pressed.position.x, ScreenSize().y - pressed.position.y};
	// The focus ring is for the keyboard; using the pointer hides it until a key moves the focus.
	showsFocus = false;
	if (Popup *open = OpenPopup())
	{
		if (open->PopupArea().Contains(point))
			open->PopupPointer(EventOf(pressed, button), true);
		else
			ClosePopup();
		return;
	}
	// A second press without a release in between first ends the former one as cancelled, so that
	// each OnPointerDown gets its OnPointerUp.
	if (pressed.isDown)
		PointerReleased(pressed, button, true);
	const auto hits = HitsAt(point);
	SceneObject *top = hits.empty() ? nullptr : hits.front();

	Press &press = PressOf(number);
	press.isDown = true;
	press.isDragging = false;
	press.start = press.position;
	// Held twice on purpose: the Ref turns empty when the object is destroyed, while the plain
	// pointer stays for EndLost to deliver the last call.
	press.downRef = press.down = ListenerAt<IPointerDown>(top);
	press.sourceRef = press.source = ListenerAt<IDrag>(top);
	const SceneObject *click = ListenerAt<IPointerClick>(top);
	// An identity instead of a pointer, so the release can compare it without touching an object
	// that may be gone.
	press.clickTarget = click ? click->Identity() : 0;
	PointerEvent event = EventOf(press, button);
	event.target = top;

	if (button == Key::MouseLeft)
	{
		// Walks the whole chain: the innermost usable control gets the focus and each window on
		// the way is raised. A press on no control clears the focus.
		SceneObject *control = nullptr;
		for (SceneObject *above = top; above; above = above->Parent())
		{
			if (auto *found = above->Get<Control>(); found && !control && found->IsUsable())
				control = above;
			if (auto *window = above->Get<Window>())
				window->Raise();
		}
		if (control != selected)
			Select(control);
		if (number >= 0)
			Hover(top, event);
	}
	SceneObject *down = press.down;
	Call<IPointerDown>(down, false, [&](IPointerDown &listener) { listener.OnPointerDown(event); });
}

// Ends a press in a fixed order: up, click, drop, end of drag. Cancelling leaves out click and
// drop, but what has begun still hears its end, even on a disabled component.
void Ui::PointerReleased(Press &released, Key button, bool isCancelled)
{
	if (!released.isDown)
		return;
	// Cleared before any listener runs, so a release caused by one of them returns at once.
	released.isDown = false;
	const int number = released.pointer;
	PointerEvent event = EventOf(released, button);
	const auto hits = HitsAt({released.position.x, ScreenSize().y - released.position.y});
	SceneObject *top = hits.empty() ? nullptr : hits.front();
	event.target = top;
	const std::uint64_t clickTarget = std::exchange(released.clickTarget, 0);
	SceneObject *down = std::exchange(released.down, nullptr);
	Call<IPointerUp>(down, true, [&](IPointerUp &listener) { listener.OnPointerUp(event); });

	SceneObject *click = ListenerAt<IPointerClick>(top);
	// A click needs the press and the release on the same listening object: pressing on one button
	// and letting go on another clicks neither.
	if (!isCancelled && click && clickTarget == click->Identity())
		Call<IPointerClick>(click, false, [&](IPointerClick &listener) { listener.OnPointerClick(event); });

	if (PressOf(number).isDragging)
	{
		// The drop comes before OnEndDrag, so the target can take over what is carried before the
		// source clears it away.
		if (!isCancelled)
			Call<IDrop>(ListenerAt<IDrop>(top), false, [&](IDrop &listener) { listener.OnDrop(event); });
		EndDrag(PressOf(number), event);
	}
	PressOf(number).source = nullptr;
}

void Ui::EndDrag(Press &press, PointerEvent &event)
{
	press.isDragging = false;
	SceneObject *source = std::exchange(press.source, nullptr);
	Call<IDrag>(source, true, [&](IDrag &listener) { listener.OnEndDrag(event); });
}

// Sources and pressed objects that are destroyed now hear the end while they still stand.
void Ui::EndLost()
{
	for (std::size_t i = 0; i < presses.size(); ++i)
	{
		PointerEvent event = EventOf(presses[i], Key::MouseLeft);
		// The pointer is set but its Ref is empty: the object was destroyed during this press.
		// Clearing the pointer makes the call happen once.
		if (presses[i].down && !presses[i].downRef)
		{
			SceneObject *down = std::exchange(presses[i].down, nullptr);
			Call<IPointerUp>(down, true, [&](IPointerUp &listener) { listener.OnPointerUp(event); });
		}
		if (presses[i].source && !presses[i].sourceRef)
		{
			if (presses[i].isDragging)
				EndDrag(presses[i], event);
			presses[i].source = nullptr;
		}
	}
}

// --- focus and keys

void Ui::Select(SceneObject *object)
{
	if (selected == object)
		return;
	const Ref<SceneObject> before = selected;
	selected = object;
	if (before)
	{
		if (auto *field = before->Get<InputField>())
			field->Deactivate();
		if (auto *control = before->Get<Control>())
			control->Repaint();
	}
	if (selected)
		if (auto *control = selected->Get<Control>())
			control->Repaint();
}

bool Ui::IsTyping() const
{
	const auto *field = selected ? selected->Get<InputField>() : nullptr;
	return field && field->IsFocused();
}

// The frontmost place that keys belong to: a window, a free card or a canvas that takes keys.
// Later children and roots lie in front and are searched first, and an inner match wins over the
// one around it.
Place *Ui::TopWindow() const
{
	const auto search = [](const auto &self, Place &place) -> Place *
	{
		if (place.canvas && !place.canvas->IsEnabled())
			return nullptr;
		for (auto child = place.children.rbegin(); child != place.children.rend(); ++child)
			if (Place *found = self(self, *child->place))
				return found;
		const auto *card = place.Find<Card>();
		if (place.Find<Window>() || (card && card->isFree) || (place.canvas && place.canvas->takesKeys))
			return &place;
		return nullptr;
	};
	for (auto root = roots.rbegin(); root != roots.rend(); ++root)
		if ((*root)->canvas && (*root)->place && !(*root)->canvas->isInWorld)
			if (Place *found = search(search, *(*root)->place))
				return found;
	return nullptr;
}

// Usable controls of the top window in tree order, those of an object before those of its
// children. As other windows are left out, Tab cannot leave the top one.
std::vector<Control *> Ui::FocusOrder() const
{
	std::vector<Control *> order;
	const auto walk = [&](const auto &self, const Place &place) -> void
	{
		if (place.canvas && !place.canvas->IsEnabled())
			return;
		for (Widget *widget : place.widgets)
			if (auto *control = widget->Type().Cast<Control>(widget); control && control->IsUsable())
				order.push_back(control);
		for (const Place::Child &child : place.children)
			self(self, *child.place);
	};
	if (const Place *window = TopWindow())
		walk(walk, *window);
	return order;
}

void Ui::MoveFocus(int direction)
{
	const auto order = FocusOrder();
	showsFocus = true;
	if (order.empty())
		return;
	const auto at =
		std::find_if(order.begin(), order.end(), [&](Control *control) { return &control->Self() == selected; });
	const auto count = static_cast<std::ptrdiff_t>(order.size());
	// Without a current control, forward starts at the first and backward at the last. The sum
	// then wraps: of 4 controls, 3 + 1 gives 0 and 0 - 1 gives 3.
	std::ptrdiff_t next = at == order.end() ? (direction > 0 ? 0 : count - 1) : at - order.begin() + direction;
	next = (next + count) % count;
	Control *control = order[static_cast<std::size_t>(next)];
	Select(&control->Self());
	// Select does nothing if this control was selected already, yet its ring may have to appear
	// now.
	control->Repaint();
	if (auto *field = control->Self().Get<InputField>())
		field->Activate();
	// Scroll views can be nested, so each one above brings the control into view.
	for (SceneObject *above = control->Self().Parent(); above; above = above->Parent())
		if (auto *scroll = above->Get<ScrollView>())
			scroll->Show(control->Self());
}

// To the nearest control on that side.
void Ui::MoveFocus(Vector2 direction)
{
	if (!selected)
		return MoveFocus(1);
	const auto middle = [](const Control &control)
	{
		const Area &area = control.Rect().OnScreen();
		return Vector2(area.x + area.w / 2.0f, area.y + area.h / 2.0f);
	};
	const auto order = FocusOrder();
	const auto at =
		std::find_if(order.begin(), order.end(), [&](Control *control) { return &control->Self() == selected; });
	if (at == order.end())
		return MoveFocus(1);
	const Vector2 from = middle(**at);
	Control *best = nullptr;
	float nearest = 1e9f;
	for (Control *control : order)
	{
		const Vector2 way = middle(*control) - from;
		const float along = glm::dot(way, direction), across = std::abs(way.x * direction.y - way.y * direction.x);
		// Distance sideways counts three times. Going right, a control 100 ahead scores 100, one
		// 40 ahead and 30 aside scores 130, so the first is chosen. Those not more than 4 ahead
		// are no candidates.
		const float distance = along + across * 3.0f;
		if (along > 4.0f && distance < nearest)
		{
			nearest = distance;
			best = control;
		}
	}
	if (!best)
		return;
	// Handed on as a difference of positions in the same order, so the other MoveFocus does the
	// selecting and scrolling.
	const auto step = std::find(order.begin(), order.end(), best) - at;
	MoveFocus(static_cast<int>(step));
}

// Tells whether the UI uses up the key. The first taker wins: popup, Tab, the focused control,
// then a question.
bool Ui::TakeKey(const Input::Step &step)
{
	// A release is taken exactly when its press was, so the game doesn't see half of a key stroke.
	if (!step.isDown)
		return std::erase(takenKeys, step.key) > 0;
	LayoutNow();
	auto &input = app.Get<Input>();
	const bool isShift = input.IsHeld(Key::LeftShift) || input.IsHeld(Key::RightShift);
	const bool isAlt = input.IsHeld(Key::LeftAlt) || input.IsHeld(Key::RightAlt);
	const auto take = [&]
	{
		// Repeats of a held key come here again, but one entry is enough for its single release.
		if (std::find(takenKeys.begin(), takenKeys.end(), step.key) == takenKeys.end())
			takenKeys.push_back(step.key);
		return true;
	};
	const bool isEnter = step.key == Key::Return || step.key == Key::KeypadEnter;
	if (Popup *open = OpenPopup())
	{
		// The popup has no focus of its own: the control that opened it handles the keys. While it
		// is open each key press is taken.
		auto *control = popupOwner->Self().Get<Control>();
		if (step.key == Key::Escape || step.key == Key::Tab)
			ClosePopup();
		else if (isEnter || step.key == Key::Space)
			control->Press();
		else
			control->TakeKey(step.key);
		static_cast<void>(open);
		return take();
	}

	Place *window = TopWindow();
	// Outside of windows and text fields Tab is left to the game, and with Alt to the system.
	if (step.key == Key::Tab && !isAlt && (window || IsTyping()))
	{
		MoveFocus(isShift ? -1 : 1);
		return take();
	}
	const auto *asking = window ? window->Find<Window>() : nullptr;
	const auto *card = window ? window->Find<Card>() : nullptr;
	const bool isQuestion = (asking && asking->IsQuestion()) || (card && card->isQuestion);
	// Noted before the field gets the key, because the key may end the typing; otherwise Return
	// could finish the text and press the control in the same step.
	const bool isTyping = IsTyping();
	if (isTyping)
		selected->Get<InputField>()->TakeStep(step);

	auto *control = selected ? selected->Get<Control>() : nullptr;
	if (!isTyping && showsFocus && control && control->IsUsable())
	{
		if (isEnter || step.key == Key::Space)
		{
			// Holding the key does not press again, but the repeats are still taken.
			if (!step.isRepeat)
				control->Press();
			return take();
		}
		// The control is asked before the focus moves, so one that uses the arrow keys itself
		// keeps them.
		if (control->TakeKey(step.key))
			return take();
		const Vector2 direction = step.key == Key::Left    ? Vector2(-1, 0)
								  : step.key == Key::Right ? Vector2(1, 0)
								  : step.key == Key::Up    ? Vector2(0, -1)
								  : step.key == Key::Down  ? Vector2(0, 1)
														   : Vector2(0, 0);
		if (direction != Vector2(0, 0))
		{
			MoveFocus(direction);
			return take();
		}
		// The first Escape just hides the ring. In a question it is an answer, so it passes on to
		// the code below.
		if (step.key == Key::Escape && !isQuestion)
		{
			showsFocus = false;
			control->Repaint();
			return take();
		}
	}
	if (!isQuestion || step.isRepeat || (!isEnter && step.key != Key::Escape))
		return false;

	// A question: return says yes, escape no; with one answer both give it.
	Button *yes = nullptr, *no = nullptr;
	// FocusOrder lists usable controls, so a disabled button cannot be answered by key. With
	// several buttons of one look the last one counts.
	for (Control *found : FocusOrder())
		if (auto *button = found->Self().Get<Button>())
		{
			if (button->Look() == ButtonLook::Primary)
				yes = button;
			else if (button->Look() == ButtonLook::Raised)
				no = button;
		}
	if (Button *answer = isEnter ? yes : no ? no : yes)
		answer->Click();
	return take();
}

// --- above everything

bool Ui::Animate(Widget &widget)
{
	if (!painter || !hasMotion || !widget.IsRunning())
		return false;
	if (std::find(moving.begin(), moving.end(), &widget) == moving.end())
		moving.emplace_back(&widget);
	return true;
}

void Ui::PlaySound(const char *name)
{
	if (SoundClip *clip = app.content.Find<SoundClip>(name))
		app.Get<Sounds>().Play(clip);
}

void Ui::Open(Popup *value, const Widget *owner)
{
	// The former popup hears PopupClosed before the new one is stored, so its clean-up cannot hit
	// its successor.
	ClosePopup();
	popup = value;
	popupOwner = const_cast<Widget *>(owner);
}

void Ui::ClosePopup()
{
	Popup *open = OpenPopup();
	// Forgotten before PopupClosed is called, so closing again from inside that call finds nothing
	// open.
	popup = nullptr;
	popupOwner = nullptr;
	if (open)
		open->PopupClosed();
}

void Ui::UpdateTooltip()
{
	SceneObject *over = hovered.empty() || isTouch ? nullptr : hovered.front().Get();
	std::string text;
	SceneObject *source = nullptr;
	// No tooltip while a popup is open or anything is pressed.
	const bool isBusy =
		OpenPopup() || std::any_of(presses.begin(), presses.end(), [](const Press &p) { return p.isDown; });
	// What is explained, or a text that has no room.
	const auto cut = [&](const auto &self, const Place &place) -> const Text *
	{
		if (!place.area.Contains(pointer))
			return nullptr;
		for (const Place::Child &child : place.children)
			if (const Text *found = self(self, *child.place))
				return found;
		const Text *own = place.Find<Text>();
		return own && own->IsCut() && own->IsRunning() ? own : nullptr;
	};
	if (over && !isBusy)
		if (const auto *place = over->Get<Place>(); place && over->IsActive())
			if (const Text *found = cut(cut, *place))
			{
				source = &found->Self();
				text = found->GetText();
			}
	// Text that is cut off goes first; failing that, the nearest object upwards with a running,
	// non-empty Tooltip.
	for (SceneObject *above = isBusy || source ? nullptr : over; above && !source; above = above->Parent())
		if (const auto *tip = above->Get<Tooltip>(); tip && tip->IsRunning() && !tip->text.empty())
		{
			source = above;
			text = tip->text;
		}
	// A new source starts the delay again. The second condition removes a tip still on show when
	// there is no source and tipObject compares equal to null already.
	if (tipObject != source || (!source && isTipShown))
	{
		tipObject = source;
		tipSince = Time();
		if (isTipShown && painter)
			painter->Drop(tipCanvas);
		isTipShown = false;
	}
	if (!source || Time() - tipSince < Theme::TooltipDelay)
		return;
	// The same text stays as painted. If it changes under the pointer, it is painted anew without
	// another delay.
	if (isTipShown && text == tipText)
		return;
	tipText = text;
	isTipShown = true;
	if (!painter)
		return;

	// The first line is the bold heading, the rest is small: "Sword\nSharp" splits into "Sword"
	// and "Sharp". Without a line break the rest is empty.
	const std::size_t end = std::min(text.find('\n'), text.size());
	const TextLayout head(text.substr(0, end), {TextStyle::Bold, 276.0f, 0});
	const TextLayout rest(end < text.size() ? text.substr(end + 1) : "", {TextStyle::Small, 276.0f, 0});
	const Area &what = source->Get<Place>()->OnScreen();
	const Vector2 screen = ScreenSize(),
				  size{std::max(head.Size().x, rest.Size().x) + 24.0f, head.Size().y + rest.Size().y + 16.0f};
	// Kept 4 from the sides: on a screen 1920 wide, a tip 300 wide has its x between 4 and 1616.
	// The inner max keeps the upper limit from falling below the lower one, which clamp requires.
	Area area{std::clamp(what.x, 4.0f, std::max(4.0f, screen.x - size.x - 4.0f)), what.Bottom() + 8.0f, size.x, size.y};
	if (area.Bottom() > screen.y - 4.0f)
		area.y = what.y - 8.0f - size.y;
	Brush brush(*this, *painter);
	brush.material = Material::Paper;
	brush.Box({0.0f, 0.0f, area.w, area.h}, BoxLook::FreeCard);
	brush.Text(head, 12.0f, 8.0f, brush.Of(Ink::Text));
	brush.Text(rest, 12.0f, 8.0f + head.Size().y, brush.Of(Ink::Soft));
	mustPaintAll |= !painter->Keep(tipCanvas);
	painter->Show(tipCanvas, topOrder + 2, area.x, area.y, 1.0f);
}

// --- painting

void Ui::SetPainter(Painter *value)
{
	// Null is allowed and turns painting off. A new painter holds none of the earlier pictures, so
	// everything is marked for painting.
	painter = value;
	mustPaintAll = true;
	isTipShown = false;
}

// Paints a place in layers: its widgets, its children, what the widgets put above them, and the
// focus ring. Brush, clip and opacity are shared along the recursion, so each is put back before
// returning.
void Ui::PaintPlace(Place &place, Brush &brush, bool withChildren)
{
	if ((place.canvas && !place.canvas->IsEnabled()) || HidesAll(place.group))
		return;
	Painter &to = brush.painter;
	const Brush before = brush;
	const Area clip = to.clip;
	const float opacity = to.opacity;
	if (place.group && place.group->IsEnabled())
		to.opacity *= place.group->Opacity();
	const Vector2 size = place.InnerSize();
	const auto begin = [&]
	{
		brush.origin = before.origin + Vector2(place.area.x, place.area.y);
		brush.scale = place.scale;
	};
	begin();
	Material material = brush.material;
	for (Widget *widget : place.widgets)
		if (widget->IsEnabled())
		{
			// Widgets of depth 0 or from 4 up are painted for the surface reached so far, the
			// others for the one outside this place. Surface then passes on what the next widget
			// and the children lie on.
			brush.material = widget->Depth() == 0 || widget->Depth() >= 4 ? material : before.material;
			widget->Paint(brush, size);
			material = widget->Surface(material);
		}
	brush.material = material;
	if (const auto *control = place.Find<Control>(); control && control->HasRingInside())
		brush.isLit = control->IsHovered() || std::any_of(place.children.begin(), place.children.end(),
														  [](const Place::Child &child)
														  {
															  const auto *image = child.place->Find<Image>();
															  return image && image->Box() == BoxLook::Chosen;
														  });
	if (withChildren)
	{
		const Area whole = brush.ToCanvas({0.0f, 0.0f, size.x, size.y});
		const bool isClipped = place.scroll && place.scroll->HasBar();
		// Clipped to the height of the view but 60 wider on each side, so children may reach out
		// sideways. The intersection with the former clip keeps nested views inside the outer one.
		if (isClipped)
			to.clip = clip.Common({whole.x - 60.0f, whole.y, whole.w + 120.0f, whole.h});
		for (const Place::Child &child : place.children)
		{
			const Area &area = child.place->area;
			const Area there{before.origin.x + area.x, before.origin.y + area.y, area.w, area.h};
			// Children wholly above or below the clip are skipped, which keeps long lists cheap.
			if (isClipped && (there.Bottom() < to.clip.y || there.y > to.clip.Bottom()))
				continue;
			// Areas of children are not relative to their parent, so they start from the outer
			// origin again.
			brush.origin = before.origin;
			brush.material = material;
			PaintPlace(*child.place, brush, true);
		}
		to.clip = clip;
	}
	// The children have changed the shared brush, so it is set up once more for this place.
	begin();
	brush.material = material;
	for (Widget *widget : place.widgets)
		if (widget->IsEnabled())
			widget->PaintAbove(brush, size);
	if (selected == &place.Self())
		if (const auto *control = place.Find<Control>(); control && (showsFocus || IsTyping()) && control->IsUsable())
		{
			// Outside, a control of 100 by 30 gets a ring of 108 by 38 starting at (-4, -4).
			const float out = control->HasRingInside() ? 0.0f : 4.0f;
			BoxStyle ring = Theme::Flat({0, 0, 0, 0}, control->RingRadius() + out);
			ring.edge = Theme::Of(Ink::Focus, before.material);
			ring.border = 2.0f;
			brush.Box({-out, -out, size.x + 2.0f * out, size.y + 2.0f * out}, ring);
		}
	to.opacity = opacity;
	const Vector2 origin = before.origin;
	brush.origin = origin;
	brush.scale = before.scale;
	brush.material = before.material;
	brush.isLit = before.isLit;
}

void Ui::PaintPart(Root &root, Part &part, int order)
{
	const Place &place = *part.place;
	const Vector2 corner{place.area.x, place.area.y};
	if (part.mustPaint)
	{
		painter->clip = {-1e5f, -1e5f, 2e5f, 2e5f};
		painter->opacity = 1.0f;
		Brush brush(*this, *painter);
		brush.material = Material::Plate;
		// Moves the part's corner to the origin of its canvas: with the part at (300, 200), a
		// child at (310, 220) is painted at (10, 20). Show puts the corner back.
		brush.origin = -corner;
		// The root paints its children itself only when it is the sole part; otherwise they have
		// canvases of their own and would appear twice.
		PaintPlace(*part.place, brush, part.place != root.place || root.parts.size() == 1);
		mustPaintAll |= !painter->Keep(part.canvas);
		part.mustPaint = false;
		++counts.painted;
	}

	Vector2 at = corner;
	float opacity = 1.0f;
	if (root.canvas->isInWorld)
	{
		const Camera *camera = Camera::Main(app);
		// Without a camera the depth is -1, which makes the canvas invisible below.
		const Vector3 point = camera ? camera->WorldToScreen(root.canvas->Position()) : Vector3(0.0f, 0.0f, -1.0f);
		// Its lower middle stands on the point.
		at += Vector2(point.x - root.place->area.w / 2.0f, ScreenSize().y - point.y - root.place->area.h);
		// Fades over the last 4 before the farthest distance: with 27 as the limit, a depth of 25
		// gives 2 / 4 = 0.5. Nearer canvases get a higher order: 25 gives -3500, 10 gives -2000.
		const float left = root.canvas->farthest - point.z;
		opacity = point.z <= 0.0f ? 0.0f : Clamp01(left / 4.0f);
		order -= static_cast<int>(std::min(point.z, 1e4f) * 100.0f);
	}
	else if (hasMotion && place.isSelfSized)
	{
		// A new window fades in and rises by 8 within 0.16 seconds: after 0.08 it is half opaque
		// and 4 too low.
		const auto age = static_cast<float>(Time() - part.since) / 0.16f;
		if (age < 1.0f)
		{
			opacity = age;
			at.y += 8.0f * (1.0f - age);
		}
	}
	// The painter keeps what it was last told, so unchanged parts cost no call.
	if (part.shownOrder == order && part.shownAt == at && part.shownOpacity == opacity)
		return;
	part.shownOrder = order;
	part.shownAt = at;
	part.shownOpacity = opacity;
	painter->Show(part.canvas, order, at.x, at.y, opacity);
}

void Ui::PaintAll()
{
	if (!painter)
		return;
	mustPaintAll |= painter->MustRepaint();
	// If a canvas could not be kept, the first round sets mustPaintAll and the second repaints
	// everything. Should that fail too, the flag stays set for the next frame.
	for (int tries = 0; tries < 2; ++tries)
	{
		const bool isAll = std::exchange(mustPaintAll, false);
		int order = 0;
		for (const auto &root : roots)
			for (Part &part : root->parts)
			{
				if (isAll)
				{
					part.mustPaint = true;
					// No real opacity is negative, so the comparison in PaintPart fails and each
					// part is shown again.
					part.shownOpacity = -1.0f;
				}
				if (root->canvas)
					PaintPart(*root, part, root->canvas->isInWorld ? -1000 : ++order);
			}
		// The tooltip's canvas is out of date as well; UpdateTooltip paints it anew in the next
		// frame.
		if (isAll)
			isTipShown = false;
		if (!mustPaintAll)
			break;
	}
	PaintTop(topOrder);
}

// An open popup is painted each frame, as it reports no changes. Once it is closed, its canvas is
// dropped a single time.
void Ui::PaintTop(int order)
{
	if (Popup *open = OpenPopup())
	{
		painter->clip = {-1e5f, -1e5f, 2e5f, 2e5f};
		painter->opacity = 1.0f;
		Brush brush(*this, *painter);
		open->PaintPopup(brush);
		mustPaintAll |= !painter->Keep(popupCanvas);
		painter->Show(popupCanvas, order, 0.0f, 0.0f, 1.0f);
		isPopupPainted = true;
	}
	else if (isPopupPainted)
	{
		painter->Drop(popupCanvas);
		isPopupPainted = false;
	}
}

}
