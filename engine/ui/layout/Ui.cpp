#include "engine/ui/layout/Ui.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/paint/Symbol.h"
#include "engine/ui/text/Text.h"
#include "engine/ui/widgets/Control.h"
#include "engine/ui/widgets/Image.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/ScrollView.h"
#include "engine/ui/widgets/Window.h"
#include "engine/visual/audio/SoundSource.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Screen.h"

namespace Talvaro
{

namespace
{

constexpr int popupCanvas = 1, tipCanvas = 2;
constexpr int topOrder = 1 << 20;

// A canvas that lies below no other.
bool IsTopmost(const Canvas &canvas)
{
	for (const SceneObject *object = canvas.Self().Parent(); object; object = object->Parent())
		if (const auto *above = object->Get<Canvas>(); above && above->IsRunning())
			return false;
	return true;
}

std::vector<int> PathOf(const SceneObject &object)
{
	std::vector<int> path;
	for (const SceneObject *step = &object; step; step = step->Parent())
		path.insert(path.begin(), step->SiblingIndex());
	return path;
}

bool HidesAll(const CanvasGroup *group)
{
	return group && group->IsEnabled() && group->Opacity() <= 0.0f;
}

}

Ui::Ui(Application &value) : app(value), pointers(value, *this), focus(value, *this)
{
	app.Get<Input>().onStep = [this](const Input::Step &step)
	{
		const bool isTaken = pointers.Take(step);
		return focus.Take(step) || isTaken;
	};
	app.AddWork(FramePart::Draw, [this] { Draw(); });
	app.AddWork(FramePart::End, [this] { pointers.EndLost(); });
}

Ui::~Ui() = default;

void Ui::Draw()
{
	const float seconds = app.clock.UnscaledDeltaTime();
	std::erase_if(moving, [&](const Ref<Widget> &widget) { return !widget || !widget->Advance(seconds); });
	LayoutNow();
	pointers.LookAgain();
	UpdateTooltip();

	auto &input = app.Get<Input>();
	if (auto *field = focus.EditedField())
		field->Blink();
	input.wantsText = IsTyping();
	const auto *field = pointers.Hovered() ? pointers.Hovered()->Get<InputField>() : nullptr;
	input.cursor = field && field->IsUsable() ? Cursor::Text : Cursor::Arrow;
	PaintAll();
}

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

void Ui::UpdateRoots()
{
	// Objects can change places without telling.
	std::vector<std::pair<std::vector<int>, Canvas *>> found;
	for (const Ref<Canvas> &canvas : canvases)
		if (canvas && IsTopmost(*canvas))
		{
			auto path = PathOf(canvas->Self());
			path.insert(path.begin(), canvas->isInWorld ? -(1 << 20) : canvas->order);
			found.emplace_back(std::move(path), canvas);
		}
	std::sort(found.begin(), found.end());
	std::vector<std::unique_ptr<Root>> now;
	for (const auto &[path, canvas] : found)
	{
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

void Ui::UpdateRoot(Root &root)
{
	Canvas &canvas = *root.canvas;
	auto &place = canvas.Self().GetOrAdd<Place>();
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
	if (canvas.isInWorld)
		own &= ~static_cast<unsigned>(Place::Move);

	std::vector<Part> parts;
	std::vector<Vector2> sizes;
	std::vector<Place *> stale; // to be arranged
	bool hasChanged = false;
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

	const bool arrangesAll =
		(own & (Place::Arrange | Place::Move)) != 0 || !(root.area == screen) || (place.layout && hasChanged);
	root.area = screen;
	if (arrangesAll || hasChanged)
		++pass;
	if (arrangesAll)
	{
		if (canvas.isInWorld)
		{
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
	for (std::size_t i = 0; i < root.parts.size(); ++i)
		root.parts[i].mustPaint |= sizes[i] != root.parts[i].place->Size();
}

void Ui::LayoutNow()
{
	if (areRootsStale)
		UpdateRoots();
	for (std::size_t i = 0; i < roots.size(); ++i)
	{
		if (roots[i]->canvas && roots[i]->canvas->isInWorld && !painter)
			continue; // names over heads are only looked at
		if (roots[i]->canvas)
			UpdateRoot(*roots[i]);
		else
			areRootsStale = true;
		if (areRootsStale) // a canvas was added while the places were made
		{
			UpdateRoots();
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
	for (const Widget *widget : place.widgets)
		if (!widget->IsEnabled() && widget->Type().Is(TypeOf<PointerCatcher>()))
			return;
	Area reach = place.area;
	if (place.scroll)
	{
		reach = {reach.x - 12.0f, reach.y, reach.w + (place.scroll->HasBar() ? 30.0f : 24.0f), reach.h};
		if (!reach.Contains(point))
			return;
	}
	for (auto child = place.children.rbegin(); child != place.children.rend(); ++child)
		Hit(*child->place, point, hits);
	if (!reach.Contains(point))
		return;
	for (const Widget *widget : place.widgets)
		if (widget->IsRunning() && widget->CatchesPointer())
		{
			hits.push_back(&place.Self());
			return;
		}
}

std::vector<SceneObject *> Ui::HitsAt(Vector2 point)
{
	LayoutNow();
	std::vector<SceneObject *> hits;
	for (auto root = roots.rbegin(); root != roots.rend(); ++root)
		if ((*root)->canvas && (*root)->place && !(*root)->canvas->isInWorld)
			Hit(*(*root)->place, point, hits);
	return hits;
}

std::vector<SceneObject *> Ui::Hits(Vector2 screenPoint)
{
	return HitsAt({screenPoint.x, ScreenSize().y - screenPoint.y});
}

bool Ui::IsPointerOverUi()
{
	const Vector2 point = app.Get<Input>().PointerPosition();
	return OpenPopup() || !Hits(point).empty();
}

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

// --- above everything

bool Ui::Animate(Widget &widget)
{
	if (!painter || !hasMotion || !widget.IsRunning())
		return false;
	if (std::find(moving.begin(), moving.end(), &widget) == moving.end())
		moving.emplace_back(&widget);
	return true;
}

const Symbol *Ui::FindSymbol(const char *name) const
{
	return app.content.Find<Symbol>(name);
}

void Ui::PlaySound(const char *name)
{
	if (SoundClip *clip = app.content.Find<SoundClip>(name))
		app.Get<Sounds>().Play(clip);
}

void Ui::Open(Popup *value, const Widget *owner)
{
	ClosePopup();
	popup = value;
	popupOwner = const_cast<Widget *>(owner);
}

void Ui::ClosePopup()
{
	Popup *open = OpenPopup();
	popup = nullptr;
	popupOwner = nullptr;
	if (open)
		open->PopupClosed();
}

void Ui::UpdateTooltip()
{
	SceneObject *over = pointers.IsTouch() ? nullptr : pointers.Hovered();
	std::string text;
	SceneObject *source = nullptr;
	const bool isBusy = OpenPopup() || pointers.IsAnyDown();
	// What is explained, or a text that has no room.
	const auto cut = [&](const auto &self, const Place &place) -> const Text *
	{
		if (!place.area.Contains(pointers.Position()))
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
	for (SceneObject *above = isBusy || source ? nullptr : over; above && !source; above = above->Parent())
		if (const auto *tip = above->Get<Tooltip>(); tip && tip->IsRunning() && !tip->text.empty())
		{
			source = above;
			text = tip->text;
		}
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
	if (isTipShown && text == tipText)
		return;
	tipText = text;
	isTipShown = true;
	if (!painter)
		return;

	const std::size_t end = std::min(text.find('\n'), text.size());
	const TextLayout head(text.substr(0, end), {TextStyle::Bold, 276.0f, 0});
	const TextLayout rest(end < text.size() ? text.substr(end + 1) : "", {TextStyle::Small, 276.0f, 0});
	const Area &what = source->Get<Place>()->OnScreen();
	const Vector2 screen = ScreenSize(),
				  size{std::max(head.Size().x, rest.Size().x) + 24.0f, head.Size().y + rest.Size().y + 16.0f};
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
	painter = value;
	mustPaintAll = true;
	isTipShown = false;
}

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
		if (isClipped)
			to.clip = clip.Common({whole.x - 60.0f, whole.y, whole.w + 120.0f, whole.h});
		for (const Place::Child &child : place.children)
		{
			const Area &area = child.place->area;
			const Area there{before.origin.x + area.x, before.origin.y + area.y, area.w, area.h};
			if (isClipped && (there.Bottom() < to.clip.y || there.y > to.clip.Bottom()))
				continue;
			brush.origin = before.origin;
			brush.material = material;
			PaintPlace(*child.place, brush, true);
		}
		to.clip = clip;
	}
	begin();
	brush.material = material;
	for (Widget *widget : place.widgets)
		if (widget->IsEnabled())
			widget->PaintAbove(brush, size);
	if (Selected() == &place.Self())
		if (const auto *control = place.Find<Control>(); control && (ShowsFocus() || IsTyping()) && control->IsUsable())
		{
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

// Where a part stands on the screen now, and how much of it shows.
Ui::Showing Ui::ShowingOf(const Root &root, const Part &part, const Camera *camera) const
{
	const Place &place = *part.place;
	Showing now{.at = {place.area.x, place.area.y}};
	if (root.canvas->isInWorld)
	{
		// Its lower middle stands on the point; near ones lie above far ones.
		const Vector3 point = camera ? camera->WorldToScreen(root.canvas->Position()) : Vector3(0.0f, 0.0f, -1.0f);
		now.at += Vector2(point.x - place.area.w / 2.0f, ScreenSize().y - point.y - place.area.h);
		now.order = -1000 - static_cast<int>(std::min(point.z, 1e4f) * 100.0f);
		now.opacity = point.z <= 0.0f ? 0.0f : Clamp01((root.canvas->farthest - point.z) / 4.0f);
	}
	else if (const auto age = static_cast<float>(Time() - part.since) / 0.16f;
			 age < 1.0f && hasMotion && place.isSelfSized)
	{
		now.at.y += 8.0f * (1.0f - age);
		now.opacity = age;
	}
	return now;
}

void Ui::PaintPart(Root &root, Part &part)
{
	painter->clip = {-1e5f, -1e5f, 2e5f, 2e5f};
	painter->opacity = 1.0f;
	Brush brush(*this, *painter);
	brush.material = Material::Plate;
	brush.origin = {-part.place->area.x, -part.place->area.y};
	PaintPlace(*part.place, brush, part.place != root.place || root.parts.size() == 1);
	mustPaintAll |= !painter->Keep(part.canvas);
	part.mustPaint = false;
	++counts.painted;
}

void Ui::PaintAll()
{
	if (!painter)
		return;
	mustPaintAll |= painter->MustRepaint();
	const bool hasPlates = std::any_of(roots.begin(), roots.end(),
									   [](const auto &root) { return root->canvas && root->canvas->isInWorld; });
	const Camera *camera = hasPlates ? Camera::Main(app) : nullptr;
	for (int tries = 0; tries < 2; ++tries)
	{
		const bool isAll = std::exchange(mustPaintAll, false);
		isTipShown &= !isAll;
		int order = 0;
		for (const auto &root : roots)
			for (Part &part : root->parts)
			{
				if (!root->canvas)
					continue;
				part.mustPaint |= isAll;
				Showing now = ShowingOf(*root, part, camera);
				if (!root->canvas->isInWorld)
					now.order = ++order;
				if (now.opacity > 0.0f && part.mustPaint)
					PaintPart(*root, part);
				if (isAll || !(now == part.shown))
					painter->Show(part.canvas, now.order, now.at.x, now.at.y, now.opacity);
				part.shown = now;
			}
		if (!mustPaintAll)
			break;
	}
	PaintTop(topOrder);
}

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
