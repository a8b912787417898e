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

constexpr int popupLayerId = 1, tooltipLayerId = 2;
constexpr int topOrder = 1 << 20;

// True if no ancestor has a canvas. A disabled one counts: it hides the nested ones.
bool IsRootCanvas(const Canvas &canvas)
{
	for (const SceneObject *object = canvas.Self().Parent(); object; object = object->Parent())
		if (object->Get<Canvas>())
			return false;
	return true;
}

std::vector<int> SiblingPath(const SceneObject &object)
{
	std::vector<int> path;
	for (const SceneObject *node = &object; node; node = node->Parent())
		path.insert(path.begin(), node->SiblingIndex());
	return path;
}

float OpacityOf(const CanvasGroup *group)
{
	return group && group->IsEnabled() ? group->Opacity() : 1.0f;
}

}

Ui::Ui(Application &value) : app(value), pointers(value, *this), focus(value, *this)
{
	app.Get<Input>().eventFilter = [this](const Input::RawEvent &event)
	{
		const bool isConsumed = pointers.HandleEvent(event);
		return focus.HandleEvent(event) || isConsumed;
	};
	app.AddFrameCallback(FramePhase::Render, [this] { Draw(); });
	app.AddFrameCallback(FramePhase::Destroyed, [this] { pointers.ReleaseDestroyedTargets(); });
}

Ui::~Ui() = default;

void Ui::Draw()
{
	const float seconds = app.clock.UnscaledDeltaTime();
	std::erase_if(animating, [&](const Ref<Widget> &widget) { return !widget || !widget->Advance(seconds); });
	UpdateLayout(painter != nullptr);
	if (std::exchange(hasLayerSetChanged, false))
		focus.FollowTopWindow();
	pointers.RefreshHover();
	UpdateTooltip();

	auto &input = app.Get<Input>();
	auto *edited = focus.EditedField();
	if (edited)
		edited->UpdateCaretBlink();
	input.wantsTextInput = edited != nullptr;
	input.wantsComposition = edited && !edited->IsMasked();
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

// --- Canvases and layout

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
	// Root canvases are sorted by `order`, then by hierarchy position. World canvases come first.
	std::vector<std::pair<std::vector<int>, Canvas *>> found;
	for (const Ref<Canvas> &canvas : canvases)
		if (canvas && IsRootCanvas(*canvas))
		{
			auto path = canvas->isInWorld ? std::vector<int>() : SiblingPath(canvas->Self());
			path.insert(path.begin(), canvas->isInWorld ? -(1 << 20) : canvas->order);
			found.emplace_back(std::move(path), canvas);
		}
	std::sort(found.begin(), found.end());
	std::unordered_map<std::uint64_t, std::unique_ptr<Root> *> known;
	for (std::unique_ptr<Root> &root : roots)
		known.emplace(root->canvas.Identity(), &root);
	std::vector<std::unique_ptr<Root>> now;
	for (const auto &[path, canvas] : found)
	{
		const auto same = known.find(canvas->Identity());
		now.push_back(same != known.end() ? std::move(*same->second) : std::make_unique<Root>());
		now.back()->canvas = canvas;
	}
	for (const auto &removed : roots)
		if (removed && painter)
			for (const Layer &layer : removed->layers)
				painter->DropLayer(layer.id);
	roots = std::move(now);
	hasLayerSetChanged = true;
	++stats.arranged; // something else may be under the pointer now
	areRootsStale = false;
}

void Ui::UpdateRoot(Root &root)
{
	const Canvas &canvas = *root.canvas;
	auto &rect = canvas.Self().GetOrAdd<LayoutRect>();
	root.rect = &rect;
	rect.parent = nullptr;
	rect.isInWorld = canvas.isInWorld;

	// World canvases and root windows use a single layer; other canvases get one per child.
	unsigned dirty = rect.SyncSelf();
	const bool isSingleLayer = canvas.isInWorld || rect.isSelfSized;
	if (isSingleLayer)
		dirty |= rect.SyncDescendants();
	if (canvas.isInWorld)
		dirty &= ~static_cast<unsigned>(LayoutRect::PositionDirty);
	const Vector2 size = ScreenSize();
	const UiRect screen{0.0f, 0.0f, size.x, size.y};
	const bool isStale = (dirty & (LayoutRect::LayoutDirty | LayoutRect::PositionDirty)) != 0 || root.area != screen;
	// Most nameplates of a frame have only moved.
	if (isSingleLayer && !root.layers.empty() && !isStale)
	{
		root.layers.front().needsPaint |= (dirty & LayoutRect::PaintDirty) != 0;
		return;
	}

	root.area = screen;
	const std::vector<LayoutRect *> staleRects = UpdateLayers(root, dirty, isSingleLayer);
	if (isStale || (rect.layout && !staleRects.empty()))
		ArrangeRoot(root);
	else if (!staleRects.empty())
	{
		++layoutPass;
		for (LayoutRect *inner : staleRects)
			inner->ArrangeByAnchor({0.0f, 0.0f, inner->parent->InnerSize().x, inner->parent->InnerSize().y});
	}
	for (Layer &layer : root.layers)
	{
		const Vector2 before = std::exchange(layer.size, layer.rect->Size());
		layer.needsPaint |= layer.size != before;
	}
}

std::vector<LayoutRect *> Ui::UpdateLayers(Root &root, unsigned dirty, bool isSingleLayer)
{
	std::vector<Layer> known = std::exchange(root.layers, {});
	root.layers.reserve(known.size());
	auto next = known.begin(); // layers seldom change their order, so the search goes on from the last match
	const auto keepLayer = [&](LayoutRect &rect, unsigned found)
	{
		auto same = std::ranges::find(next, known.end(), rect.Identity(), &Layer::identity);
		if (same == known.end())
			same = std::ranges::find(known, rect.Identity(), &Layer::identity);
		if (same == known.end())
			root.layers.push_back(OpenLayer(rect, !known.empty()));
		else
		{
			root.layers.push_back(std::move(*same));
			same->id = 0;
			next = same + 1;
		}
		Layer &layer = root.layers.back();
		layer.rect = &rect;
		layer.isWindow = rect.isSelfSized;
		layer.needsPaint |= (found & (LayoutRect::PaintDirty | LayoutRect::LayoutDirty)) != 0;
	};
	keepLayer(*root.rect, dirty);

	std::vector<LayoutRect *> staleRects;
	const auto visitChildren = [&](const auto &self, LayoutRect &container) -> void
	{
		for (const LayoutRect::Child &child : container.children)
		{
			LayoutRect &inner = *child.rect;
			unsigned found = inner.SyncSelf();
			if (!inner.isPureContainer)
			{
				found |= inner.SyncDescendants();
				keepLayer(inner, found);
			}
			else if (!inner.canvas || inner.canvas->IsEnabled())
				self(self, inner);
			if ((found & LayoutRect::LayoutDirty) ||
				((found & LayoutRect::PositionDirty) && (container.layout || !inner.TryTranslate())))
				staleRects.push_back(&inner);
		}
	};
	if (!isSingleLayer)
		visitChildren(visitChildren, *root.rect);
	for (const Layer &layer : known)
		if (layer.id != 0)
			CloseLayer(layer);
	std::ranges::reverse(staleRects);
	return staleRects;
}

Ui::Layer Ui::OpenLayer(const LayoutRect &rect, bool isAudible)
{
	hasLayerSetChanged |= rect.isSelfSized;
	if (isAudible && rect.isSelfSized)
		PlaySound("WindowOpen");
	return {.identity = rect.Identity(), .id = ++lastLayerId, .createdAt = Time()};
}

void Ui::CloseLayer(const Layer &layer)
{
	if (painter)
		painter->DropLayer(layer.id);
	hasLayerSetChanged |= layer.isWindow;
	if (layer.isWindow)
		PlaySound("WindowClose");
}

void Ui::ArrangeRoot(Root &root)
{
	++layoutPass;
	LayoutRect &rect = *root.rect;
	if (rect.isInWorld)
	{
		const Vector2 preferred = rect.PreferredSize(root.area.w);
		rect.ApplyRect({0.0f, 0.0f, preferred.x, preferred.y});
	}
	else if (rect.isSelfSized)
		rect.ArrangeByAnchor(root.area);
	else
		rect.ApplyRect(root.area);
}

void Ui::LayoutNow()
{
	UpdateLayout(false);
}

// HitTest leaves world canvases out, so it doesn't need their layout.
void Ui::UpdateLayout(bool includesWorld)
{
	if (areRootsStale)
		UpdateRoots();
	for (std::size_t i = 0; i < roots.size(); ++i)
	{
		if (roots[i]->canvas && roots[i]->canvas->isInWorld && !includesWorld)
			continue;
		if (roots[i]->canvas)
			UpdateRoot(*roots[i]);
		else
			areRootsStale = true;
		if (areRootsStale) // a canvas was added during layout
		{
			UpdateRoots();
			i = static_cast<std::size_t>(-1);
		}
	}
}

// --- Hit testing

void Ui::CollectHits(LayoutRect &rect, Vector2 point, std::vector<SceneObject *> &hits) const
{
	if (rect.canvas && !rect.canvas->IsEnabled())
		return;
	if (rect.group && rect.group->IsEnabled() && !rect.group->BlocksPointer())
		return;
	for (const Widget *widget : rect.widgets)
		if (!widget->IsEnabled() && widget->Type().Is(TypeOf<HitTestGroup>()))
			return;
	UiRect hitRect = rect.area;
	if (rect.scroll)
	{
		hitRect = {hitRect.x - 12.0f, hitRect.y, hitRect.w + (rect.scroll->HasScrollbar() ? 30.0f : 24.0f), hitRect.h};
		if (!hitRect.Contains(point))
			return;
	}
	for (auto child = rect.children.rbegin(); child != rect.children.rend(); ++child)
		CollectHits(*child->rect, point, hits);
	if (!hitRect.Contains(point))
		return;
	for (const Widget *widget : rect.widgets)
		if (widget->IsRunning() && widget->IsHitTarget())
		{
			hits.push_back(&rect.Self());
			return;
		}
}

std::vector<SceneObject *> Ui::HitTestYDown(Vector2 point)
{
	LayoutNow();
	std::vector<SceneObject *> hits;
	for (auto root = roots.rbegin(); root != roots.rend(); ++root)
		if ((*root)->canvas && (*root)->rect && !(*root)->canvas->isInWorld)
			CollectHits(*(*root)->rect, point, hits);
	return hits;
}

std::vector<SceneObject *> Ui::HitTest(Vector2 screenPoint)
{
	return HitTestYDown({screenPoint.x, ScreenSize().y - screenPoint.y});
}

void Ui::MarkReplaced(const SceneObject &object)
{
	pointers.lastPress.MarkReplaced(object);
	focus.lastPress.MarkReplaced(object);
}

std::vector<Canvas *> Ui::WorldCanvasesAt(Vector2 screenPoint)
{
	UpdateLayout(true);
	const Vector2 point{screenPoint.x, ScreenSize().y - screenPoint.y};
	const Camera *camera = Camera::Main(app);
	std::vector<std::pair<int, Canvas *>> found;
	for (const auto &root : roots)
	{
		if (!root->canvas || !root->canvas->isInWorld)
			continue;
		const LayerPlacement drawn = PlacementOf(*root, root->layers.front(), camera);
		const Vector2 size = root->rect->Size();
		if (drawn.opacity > 0.0f && UiRect{drawn.position.x, drawn.position.y, size.x, size.y}.Contains(point))
			found.emplace_back(drawn.order, root->canvas);
	}
	std::ranges::stable_sort(found, std::greater(), &std::pair<int, Canvas *>::first);
	std::vector<Canvas *> canvasesAtPoint;
	for (const auto &[order, canvas] : found)
		canvasesAtPoint.push_back(canvas);
	return canvasesAtPoint;
}

LayoutRect *Ui::TopWindow() const
{
	const auto search = [](const auto &self, LayoutRect &rect) -> LayoutRect *
	{
		if (rect.canvas && !rect.canvas->IsEnabled())
			return nullptr;
		for (auto child = rect.children.rbegin(); child != rect.children.rend(); ++child)
			if (LayoutRect *found = self(self, *child->rect))
				return found;
		const auto *card = rect.Find<Card>();
		const auto *window = rect.Find<Window>();
		if ((window && window->takesTab) || (card && card->isFloating) ||
			(rect.canvas && rect.canvas->hasKeyboardNavigation))
			return &rect;
		return nullptr;
	};
	for (auto root = roots.rbegin(); root != roots.rend(); ++root)
		if ((*root)->canvas && (*root)->rect && !(*root)->canvas->isInWorld)
			if (LayoutRect *found = search(search, *(*root)->rect))
				return found;
	return nullptr;
}

// --- Animation, sounds, popups and tooltips

bool Ui::Animate(Widget &widget)
{
	if (!painter || !animationsEnabled || !widget.IsRunning())
		return false;
	if (std::find(animating.begin(), animating.end(), &widget) == animating.end())
		animating.emplace_back(&widget);
	return true;
}

const Symbol *Ui::FindSymbol(const char *name) const
{
	return app.content.Find<Symbol>(name);
}

void Ui::PlaySound(const char *name)
{
	if (SoundClip *clip = app.content.Find<SoundClip>(name))
		app.Get<AudioSystem>().Play(clip, soundVolume);
}

void Ui::OpenPopup(Popup *value, const Widget *owner)
{
	ClosePopup();
	popup = value;
	popupOwner = const_cast<Widget *>(owner);
}

void Ui::ClosePopup()
{
	Popup *open = ActivePopup();
	popup = nullptr;
	popupOwner = nullptr;
	if (open)
		open->OnPopupClosed();
}

void Ui::UpdateTooltip()
{
	const Input &input = app.Get<Input>();
	SceneObject *over = pointers.IsTouch() || input.isCursorLocked ? nullptr : pointers.Hovered();
	std::string text;
	SceneObject *source = nullptr;
	// The tooltip shows the full text of a truncated label, or else the nearest Tooltip component's.
	const auto findTruncated = [&](const auto &self, const LayoutRect &rect) -> const Text *
	{
		if (!rect.area.Contains(pointers.Position()))
			return nullptr;
		for (const LayoutRect::Child &child : rect.children)
			if (const Text *found = self(self, *child.rect))
				return found;
		const Text *own = rect.Find<Text>();
		return own && own->IsTruncated() && own->IsRunning() ? own : nullptr;
	};
	if (over)
		if (const auto *rect = over->Get<LayoutRect>(); rect && over->IsActive())
			if (const Text *found = findTruncated(findTruncated, *rect))
			{
				source = &found->Self();
				text = found->GetText();
			}
	for (SceneObject *above = source ? nullptr : over; above && !source; above = above->Parent())
		if (const auto *tooltip = above->Get<Tooltip>(); tooltip && tooltip->IsRunning() && !tooltip->text.empty())
		{
			source = above;
			text = tooltip->text;
		}
	// Whoever acts has read it: it stays away until the pointer has been elsewhere.
	const bool isBusy = ActivePopup() || pointers.IsAnyDown() || input.WasPressed(Key::MouseLeft);
	if (isBusy || source != dismissedTooltipSource)
		dismissedTooltipSource = isBusy ? source : nullptr;
	if (isBusy || dismissedTooltipSource)
		source = nullptr;
	if (tooltipSource != source || (!source && isTooltipShown))
	{
		tooltipSource = source;
		tooltipHoverStart = Time();
		if (isTooltipShown && painter)
			painter->DropLayer(tooltipLayerId);
		isTooltipShown = false;
	}
	if (!source || Time() - tooltipHoverStart < Theme::TooltipDelay)
		return;
	if (isTooltipShown && text == tooltipText)
		return;
	tooltipText = text;
	isTooltipShown = true;
	if (!painter)
		return;

	const std::size_t end = std::min(text.find('\n'), text.size());
	const TextLayout head(text.substr(0, end), {TextStyle::Bold, 276.0f, 0});
	const TextLayout rest(end < text.size() ? text.substr(end + 1) : "", {TextStyle::Small, 276.0f, 0});
	const UiRect &sourceRect = source->Get<LayoutRect>()->ScreenRect();
	const Vector2 screen = ScreenSize(),
				  size{std::max(head.Size().x, rest.Size().x) + 24.0f, head.Size().y + rest.Size().y + 16.0f};
	// Above, since what is chosen next mostly stands below: another row, a window's buttons.
	UiRect area{std::clamp(sourceRect.x, 4.0f, std::max(4.0f, screen.x - size.x - 4.0f)), sourceRect.y - 8.0f - size.y,
				size.x, size.y};
	if (area.y < 4.0f)
		area.y = sourceRect.Bottom() + 8.0f;
	PaintContext context(*this, *painter);
	context.surface = ThemeSurface::Paper;
	context.DrawBox({0.0f, 0.0f, area.w, area.h}, BoxVariant::FloatingCard);
	context.DrawText(head, 12.0f, 8.0f, context.ColorOf(ColorRole::Text));
	context.DrawText(rest, 12.0f, 8.0f + head.Size().y, context.ColorOf(ColorRole::Secondary));
	needsFullRepaint |= !painter->CommitLayer(tooltipLayerId);
	painter->ShowLayer(tooltipLayerId, topOrder + 2, area.x, area.y, 1.0f);
}

// --- Painting

void Ui::SetPainter(Painter *value)
{
	painter = value;
	needsFullRepaint = true;
	isTooltipShown = false;
}

// The height of the entry that the bottom edge of a scroll view cuts, as far as it is in view. Whatever fills half of
// the view is a list of entries.
float Ui::CutHeight(const LayoutRect &view)
{
	const float end = view.area.Bottom();
	for (const LayoutRect *list = &view; list;)
	{
		const LayoutRect *cut = nullptr;
		for (const LayoutRect::Child &child : list->children)
			if (child.rect->area.y < end && child.rect->area.Bottom() > end + 1.0f)
				cut = child.rect;
		if (cut && cut->area.h < view.area.h / 2.0f)
			return end - cut->area.y;
		list = cut;
	}
	return 0.0f;
}

void Ui::PaintRect(LayoutRect &rect, PaintContext &context, bool withChildren, bool isLayer)
{
	if ((rect.canvas && !rect.canvas->IsEnabled()) || (!isLayer && OpacityOf(rect.group) <= 0.0f))
		return;
	Painter &to = context.painter;
	const PaintContext before = context;
	const UiRect clip = to.clip;
	const float opacity = to.opacity;
	if (!isLayer) // the opacity of a whole layer is part of its placement
		to.opacity *= OpacityOf(rect.group);
	const Vector2 size = rect.InnerSize();
	const auto begin = [&]
	{
		context.origin = before.origin + Vector2(rect.area.x, rect.area.y);
		context.scale = rect.scale;
	};
	begin();
	ThemeSurface surface = context.surface;
	for (Widget *widget : rect.widgets)
		if (widget->IsEnabled())
		{
			context.surface = widget->PaintOrder() == 0 || widget->PaintOrder() >= 4 ? surface : before.surface;
			widget->Paint(context, size);
			surface = widget->ChildSurface(surface);
		}
	context.surface = surface;
	if (const auto *control = rect.Find<Control>(); control && control->HasInnerFocusRing())
		context.isHighlighted =
			control->IsHovered() || std::any_of(rect.children.begin(), rect.children.end(),
												[](const LayoutRect::Child &child)
												{
													const auto *image = child.rect->Find<Image>();
													return image && image->Box() == BoxVariant::Selected;
												});
	if (withChildren)
	{
		UiRect whole = context.ToLayer({0.0f, 0.0f, size.x, size.y});
		const bool isClipped = rect.scroll && rect.scroll->HasScrollbar();
		if (isClipped && rect.scroll->hidesCutEntries)
			whole.h -= CutHeight(rect);
		if (isClipped)
			to.clip = clip.Intersection({whole.x - 60.0f, whole.y, whole.w + 120.0f, whole.h});
		for (const LayoutRect::Child &child : rect.children)
		{
			const UiRect &area = child.rect->area;
			const UiRect childRect{before.origin.x + area.x, before.origin.y + area.y, area.w, area.h};
			if (isClipped && (childRect.Bottom() < to.clip.y || childRect.y > to.clip.Bottom()))
				continue;
			context.origin = before.origin;
			context.surface = surface;
			PaintRect(*child.rect, context, true, false);
		}
		to.clip = clip;
	}
	begin();
	context.surface = surface;
	for (Widget *widget : rect.widgets)
		if (widget->IsEnabled())
			widget->PaintOverlay(context, size);
	if (Selected() == &rect.Self())
		if (const auto *control = rect.Find<Control>();
			control && (ShowsFocus() || IsTyping()) && control->IsUsable() && control->HasFocusRing())
		{
			const float out = control->HasInnerFocusRing() ? 0.0f : 4.0f;
			BoxStyle ring = Theme::Flat({0, 0, 0, 0}, control->FocusRingRadius() + out);
			ring.edge = Theme::ColorOf(ColorRole::Focus, before.surface);
			ring.border = 2.0f;
			context.DrawBox({-out, -out, size.x + 2.0f * out, size.y + 2.0f * out}, ring);
		}
	to.opacity = opacity;
	const Vector2 origin = before.origin;
	context.origin = origin;
	context.scale = before.scale;
	context.surface = before.surface;
	context.isHighlighted = before.isHighlighted;
}

// World canvases are painted below all others, but panels are translucent: a name would shine through them.
void Ui::CollectPanels()
{
	panels.clear();
	for (const auto &root : roots)
		for (const Layer &layer : root->layers)
			if (layer.placement.opacity > 0.5f)
				for (const UiRect &panel : layer.panels)
					panels.push_back(panel.Translated(layer.placement.position.x, layer.placement.position.y));
}

float Ui::OpacityBehindPanels(const UiRect &area) const
{
	float covered = 0.0f;
	for (const UiRect &panel : panels)
	{
		const UiRect common = panel.Intersection(area);
		covered += common.w * common.h;
	}
	constexpr float fadeStart = 0.2f, fadeEnd = 0.3f; // as fractions of the area
	return 1.0f - Clamp01((covered / std::max(area.w * area.h, 1.0f) - fadeStart) / (fadeEnd - fadeStart));
}

// Current screen position, sort order and opacity of a layer.
Ui::LayerPlacement Ui::PlacementOf(const Root &root, const Layer &layer, const Camera *camera) const
{
	const LayoutRect &rect = *layer.rect;
	LayerPlacement now{.position = {rect.area.x, rect.area.y}};
	if (root.canvas->isInWorld)
	{
		// The bottom centre is pinned to the projected point. Layers are sorted back to front.
		const Vector3 point = camera ? camera->WorldToScreen(root.canvas->Position()) : Vector3(0.0f, 0.0f, -1.0f);
		now.position += Vector2(point.x - rect.area.w / 2.0f, ScreenSize().y - point.y - rect.area.h);
		now.order = -1000 - static_cast<int>(std::min(point.z, 1e4f) * 100.0f);
		now.opacity = point.z <= 0.0f ? 0.0f : Clamp01((root.canvas->maxDistance - point.z) / 4.0f);
		if (now.opacity > 0.0f)
			now.opacity *= OpacityBehindPanels({now.position.x, now.position.y, rect.area.w, rect.area.h});
	}
	else if (const auto age = static_cast<float>(Time() - layer.createdAt) / 0.16f;
			 age < 1.0f && animationsEnabled && rect.isSelfSized)
	{
		now.position.y += 8.0f * (1.0f - age);
		now.opacity = age;
	}
	now.opacity *= OpacityOf(rect.group);
	return now;
}

void Ui::PaintLayer(Root &root, Layer &layer)
{
	painter->clip = {-1e5f, -1e5f, 2e5f, 2e5f};
	painter->opacity = 1.0f;
	PaintContext context(*this, *painter);
	context.surface = ThemeSurface::Plate;
	context.origin = {-layer.rect->area.x, -layer.rect->area.y};
	layer.panels.clear();
	context.panels = root.canvas->isInWorld ? nullptr : &layer.panels;
	PaintRect(*layer.rect, context, layer.rect != root.rect || root.layers.size() == 1, true);
	needsFullRepaint |= !painter->CommitLayer(layer.id);
	layer.needsPaint = false;
	++stats.painted;
}

void Ui::PaintAll()
{
	if (!painter)
		return;
	needsFullRepaint |= painter->NeedsFullRepaint();
	const bool hasWorldCanvases = std::any_of(roots.begin(), roots.end(),
											  [](const auto &root) { return root->canvas && root->canvas->isInWorld; });
	const Camera *camera = hasWorldCanvases ? Camera::Main(app) : nullptr;
	if (hasWorldCanvases)
		CollectPanels();
	for (int attempt = 0; attempt < 2; ++attempt)
	{
		const bool isAll = std::exchange(needsFullRepaint, false);
		isTooltipShown &= !isAll;
		int order = 0;
		for (const auto &root : roots)
			for (Layer &layer : root->layers)
			{
				if (!root->canvas)
					continue;
				layer.needsPaint |= isAll;
				LayerPlacement now = PlacementOf(*root, layer, camera);
				if (!root->canvas->isInWorld)
					now.order = ++order;
				if (now.opacity > 0.0f && layer.needsPaint)
					PaintLayer(*root, layer);
				if (isAll || !(now == layer.placement))
					painter->ShowLayer(layer.id, now.order, now.position.x, now.position.y, now.opacity);
				layer.placement = now;
			}
		if (!needsFullRepaint)
			break;
	}
	PaintPopupLayer(topOrder);
}

void Ui::PaintPopupLayer(int order)
{
	if (Popup *open = ActivePopup())
	{
		painter->clip = {-1e5f, -1e5f, 2e5f, 2e5f};
		painter->opacity = 1.0f;
		PaintContext context(*this, *painter);
		open->PaintPopup(context);
		needsFullRepaint |= !painter->CommitLayer(popupLayerId);
		painter->ShowLayer(popupLayerId, order, 0.0f, 0.0f, 1.0f);
		isPopupPainted = true;
	}
	else if (isPopupPainted)
	{
		painter->DropLayer(popupLayerId);
		isPopupPainted = false;
	}
}

}
