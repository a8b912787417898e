/*
 * Measures and places UI rectangles and keeps each in step with the transform of its scene object.
 * Setters and scene notifications mark a rectangle stale; SyncSelf and SyncDescendants then
 * refresh the cached widgets and children and collect dirty flags, before a layout pass reads
 * those caches. PreferredSize derives sizes from the content upwards, while ApplyRect runs
 * downwards: it stores the final area, writes the transform and arranges the content. Areas are in
 * screen pixels with y down, but scene positions have y up.
 */
#include "engine/ui/layout/LayoutRect.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/Layouts.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/widgets/ScrollView.h"
#include "engine/ui/widgets/Window.h"
#include "engine/ui/widgets/WindowArea.h"

namespace Talvaro
{

namespace
{

struct Anchors
{
	float left, top, right, bottom; // fractions of the parent
};

// Equal opposite edges make a point that the rectangle hangs from; different ones make a span that
// it stretches over.
Anchors AnchorsOf(Anchor anchor)
{
	switch (anchor)
	{
	case Anchor::Center:
		return {0.5f, 0.5f, 0.5f, 0.5f};
	case Anchor::Top:
		return {0.5f, 0.0f, 0.5f, 0.0f};
	case Anchor::TopRight:
		return {1.0f, 0.0f, 1.0f, 0.0f};
	case Anchor::Right:
		return {1.0f, 0.5f, 1.0f, 0.5f};
	case Anchor::BottomRight:
		return {1.0f, 1.0f, 1.0f, 1.0f};
	case Anchor::Bottom:
		return {0.5f, 1.0f, 0.5f, 1.0f};
	case Anchor::BottomLeft:
		return {0.0f, 1.0f, 0.0f, 1.0f};
	case Anchor::Left:
		return {0.0f, 0.5f, 0.0f, 0.5f};
	case Anchor::TopLeft:
		return {0.0f, 0.0f, 0.0f, 0.0f};
	case Anchor::FillTop:
		return {0.0f, 0.0f, 1.0f, 0.0f};
	case Anchor::FillRight:
		return {1.0f, 0.0f, 1.0f, 1.0f};
	case Anchor::FillBottom:
		return {0.0f, 1.0f, 1.0f, 1.0f};
	case Anchor::FillLeft:
		return {0.0f, 0.0f, 0.0f, 1.0f};
	default:
		return {0.0f, 0.0f, 1.0f, 1.0f};
	}
}

// Resolves position and length on one axis. Between two different anchors the rectangle stretches, inset by `offset` on
// both sides, or is centred if it has a fixed size. At a single anchor it is offset inwards.
void ResolveAxis(float available, float from, float to, float offset, float size, float preferred, float centerSign,
				 float &at, float &length)
{
	if (from != to)
	{
		// With 400 available between 0 and 1, an offset of 10 gives a length of 380 at 10. A fixed
		// size of 100 ignores the offset and is centred at 150.
		const float start = available * from, span = available * (to - from);
		length = size > 0.0f ? size : span - 2.0f * offset;
		at = start + (span - length) / 2.0f;
		return;
	}
	length = size > 0.0f ? size : preferred;
	// With 400 available, a length of 100 and an anchor of 1, it starts at 300, and an offset of 8
	// moves it inwards to 292. At 0.5 no direction is inwards, so `centerSign` decides.
	at = available * from - length * from;
	at += from < 0.5f ? offset : from > 0.5f ? -offset : offset * centerSign;
}

}

void LayoutRect::Describe(ClassInfo<LayoutRect> &c)
{
	c.Base<Component>();
	c.MainField<&LayoutRect::size>();
	c.Fields<&LayoutRect::anchor, &LayoutRect::offset, &LayoutRect::grow, &LayoutRect::ignoresLayout,
			 &LayoutRect::minSize, &LayoutRect::maxSize, &LayoutRect::pivot, &LayoutRect::anchors,
			 &LayoutRect::syncedPosition>(); // set by the layout, so that clones inherit it
}

void LayoutRect::SetAnchor(Anchor value)
{
	anchor = value;
	// An explicit `anchors` value would override the new anchor, and a position set by code would
	// keep the layout from applying it.
	anchors.reset();
	isMovedByCode = false;
	Invalidate(LayoutDirty | PaintDirty);
}

void LayoutRect::SetOffset(Vector2 value)
{
	// Setting the same offset still counts after code has moved the object, because it hands the
	// position back to the anchor.
	if (value == offset && !isMovedByCode)
		return;
	offset = value;
	isMovedByCode = false;
	Invalidate(LayoutDirty | PaintDirty);
}

void LayoutRect::SetFixedSize(Vector2 value)
{
	if (value == size)
		return;
	size = value;
	Invalidate(LayoutDirty | PaintDirty);
}

void LayoutRect::SetIgnoresLayout(bool value)
{
	Invalidate(LayoutDirty | PaintDirty);
	if (std::exchange(ignoresLayout, value) == value || !Self().Parent())
		return;
	if (auto *above = Self().Parent()->Get<LayoutRect>())
	{
		// The list of children hasn't changed, so IsCacheValid would accept the cache although
		// `managedChildren` depends on this flag. A count that no object reaches forces the
		// rebuild.
		above->componentCount = ~std::size_t{0}; // its cache is invalid
		above->MarkStale();
	}
}

void LayoutRect::Stretch()
{
	offset = size = {0.0f, 0.0f};
	pivot = {0.5f, 0.5f};
	Self().SetLocalScale(One);
	SetAnchor(Anchor::Fill);
}

bool LayoutRect::Contains(Vector2 screenPoint) const
{
	return isLaidOut && area.Contains({screenPoint.x, App().Get<Ui>().ScreenSize().y - screenPoint.y});
}

void LayoutRect::OnCreate()
{
	Self().Watch(*this);
	MarkStale();
}

void LayoutRect::OnDestroy()
{
	Self().Unwatch(*this);
	// Widgets hold a raw pointer back to their rectangle, which would dangle otherwise. One that
	// already points to another rectangle is left alone.
	for (Component *component : Self().Components())
		if (auto *widget = component->Type().Cast<Widget>(component); widget && widget->rect == this)
			widget->rect = nullptr;
}

// --- Synchronisation with the scene

void LayoutRect::Invalidate(unsigned flags)
{
	dirty |= static_cast<unsigned char>(flags);
	MarkStale();
}

// Most rectangles of a frame are unchanged. So the ancestors of a changed one lead to it, and the others are skipped.
void LayoutRect::MarkStale()
{
	if (std::exchange(isStale, true))
		return;
	// The climb stops at an ancestor without a rectangle or at a marked one, which relies on the
	// path above that being marked too.
	for (const SceneObject *above = Self().Parent(); above; above = above->Parent())
		if (auto *rect = above->Get<LayoutRect>(); !rect || std::exchange(rect->hasStaleDescendant, true))
			return;
}

void LayoutRect::ObjectChanged(SceneObject &object, ObjectChange change)
{
	// Neither an ancestor's move nor its own arrangement displaces it.
	if (change == ObjectChange::Components ||
		(change == ObjectChange::Transform &&
		 (object.LocalPosition() != syncedPosition || object.LocalScale() != syncedScale)))
		MarkStale();
}

bool LayoutRect::IsCacheValid() const
{
	if (Self().Components().size() != componentCount)
		return false;
	// Walks the active children and the cached list side by side, so a new order is a mismatch
	// too. The identity matters because a new object can get the address of a destroyed one.
	std::size_t i = 0;
	for (const SceneObject *child : Self().Children())
	{
		if (!child->IsActive())
			continue;
		if (i == children.size() || children[i].object != child || children[i].identity != child->Identity())
			return false;
		++i;
	}
	return i == children.size();
}

void LayoutRect::RebuildCache()
{
	componentCount = Self().Components().size();
	widgets.clear();
	layout = nullptr;
	for (Component *component : Self().Components())
		if (auto *widget = component->Type().Cast<Widget>(component); widget && !widget->IsDestroyed())
		{
			widget->rect = this;
			widgets.push_back(widget);
		}
	std::stable_sort(widgets.begin(), widgets.end(),
					 [](Widget *a, Widget *b) { return a->PaintOrder() < b->PaintOrder(); });
	// The first layout that isn't a fallback wins. A fallback holds the place only until the next
	// layout comes.
	for (Widget *widget : widgets)
		if (auto *candidate = dynamic_cast<Layout *>(widget); candidate && (!layout || layout->IsFallback()))
			layout = candidate;
	scroll = Find<ScrollView>();
	canvas = Find<Canvas>();
	group = Find<CanvasGroup>();
	isSelfSized = Find<Window>() || Find<Card>();
	isPureContainer =
		std::all_of(widgets.begin(), widgets.end(),
					[](const Widget *widget)
					{ return widget->Type().Is(TypeOf<Canvas>()) || widget->Type().Is(TypeOf<HitTestGroup>()); });

	children.clear();
	managedChildren.clear();
	for (SceneObject *child : Self().Children())
		if (child->IsActive())
		{
			auto &rect = child->GetOrAdd<LayoutRect>();
			rect.parent = this;
			children.push_back({child, child->Identity(), &rect});
			if (!rect.ignoresLayout)
				managedChildren.push_back(&rect);
		}
}

unsigned LayoutRect::ReadTransform()
{
	// Before the first layout there is no synchronised transform to compare with; ArrangeByAnchor
	// judges the position itself then.
	if (!isLaidOut || Self().TransformVersion() == syncedVersion)
		return 0;
	syncedVersion = Self().TransformVersion();
	unsigned flags = 0;
	if (Self().LocalScale() != syncedScale)
	{
		syncedScale = Self().LocalScale();
		flags |= LayoutDirty | PaintDirty;
	}
	const Vector3 displacement = Self().LocalPosition() - syncedPosition;
	// `syncedPosition` keeps its old value here, because TryTranslate derives the distance to move
	// from the difference.
	if (std::abs(displacement.x) > 0.01f || std::abs(displacement.y) > 0.01f)
	{
		isMovedByCode = true;
		flags |= PositionDirty;
	}
	return flags;
}

unsigned LayoutRect::SyncSelf()
{
	if (!std::exchange(isStale, false))
		return 0;
	unsigned flags = std::exchange(dirty, static_cast<unsigned char>(0));
	if (!IsCacheValid())
	{
		RebuildCache();
		// The new children may carry stale state of their own, and SyncDescendants would skip them
		// without this mark.
		hasStaleDescendant = true;
		flags |= LayoutDirty | PaintDirty;
	}
	return flags | ReadTransform();
}

unsigned LayoutRect::SyncDescendants()
{
	unsigned flags = 0;
	if (!std::exchange(hasStaleDescendant, false))
		return flags;
	for (const Child &child : children)
	{
		// SyncSelf has to run first: it may rebuild the child's cache and mark its descendants for
		// the next call.
		unsigned childFlags = child.rect->SyncSelf();
		childFlags |= child.rect->SyncDescendants();
		// A child that moved needs its parent to arrange and repaint, so PositionDirty (2) goes up
		// as LayoutDirty | PaintDirty (5).
		flags |= childFlags & PositionDirty ? static_cast<unsigned>(LayoutDirty | PaintDirty) : childFlags;
		if (childFlags & OpacityDirty)
			flags |= PaintDirty;
	}
	return flags;
}

// --- Layout

namespace
{

Widget::Insets PaddingOf(const std::vector<Widget *> &widgets)
{
	Widget::Insets all;
	for (const Widget *widget : widgets)
	{
		const Widget::Insets own = widget->Padding();
		all = {all.left + own.left, all.top + own.top, all.right + own.right, all.bottom + own.bottom};
	}
	return all;
}

}

Vector2 LayoutRect::PreferredSize(float width)
{
	const auto layoutPass = App().Get<Ui>().layoutPass;
	if (size.x > 0.0f)
		width = size.x;
	else if (maxSize.x > 0.0f)
		width = std::min(width, maxSize.x);
	// The lookup follows the limits above, so requests that end up at the same width share a
	// result. Only the latest width is kept.
	if (measuredPass == layoutPass && measuredWidth == width)
		return preferred;

	const Widget::Insets padding = PaddingOf(widgets);
	const float inner = std::max(0.0f, width - padding.left - padding.right);
	Vector2 result{0.0f, 0.0f}, minimum = minSize;
	const auto include = [&](Vector2 other) { result = {std::max(result.x, other.x), std::max(result.y, other.y)}; };
	for (Widget *widget : widgets)
	{
		const Vector2 own = widget->MinSize();
		minimum = {std::max(minimum.x, own.x), std::max(minimum.y, own.y)};
		include(widget->PreferredSize(inner));
	}
	// The layout is measured at the minimum width even when less is offered. Without a layout the
	// children overlap, so the largest extent counts, and those beside the parent take no space.
	if (layout)
		include(layout->MeasureChildren(managedChildren, std::max(inner, minimum.x - padding.left - padding.right)));
	else
		for (const Child &child : children)
			if (!child.rect->ignoresLayout && child.rect->anchor != Anchor::Beside)
				include(child.rect->PreferredSize(inner) + child.rect->offset);
	// The limits apply in rising priority: content of 180 with 20 of padding makes 200, a maximum
	// of 160 cuts that even below a higher minimum, and a fixed size replaces it all.
	result = {std::max(result.x + padding.left + padding.right, minimum.x),
			  std::max(result.y + padding.top + padding.bottom, minimum.y)};
	if (scroll && scroll->maxHeight > 0.0f)
		result.y = std::min(result.y, scroll->maxHeight);
	if (maxSize.x > 0.0f)
		result.x = std::min(result.x, maxSize.x);
	if (maxSize.y > 0.0f)
		result.y = std::min(result.y, maxSize.y);
	if (size.x > 0.0f)
		result.x = size.x;
	if (size.y > 0.0f)
		result.y = size.y;
	measuredPass = layoutPass;
	measuredWidth = width;
	preferred = result;
	return result;
}

float LayoutRect::ShrinkableHeight(float width, float minViewHeight)
{
	if (scroll)
		return std::max(PreferredSize(width).y - std::max(minViewHeight, minSize.y), 0.0f);
	if (grow > 0.0f && size.y > 0.0f && minSize.y > 0.0f)
		return std::max(size.y - minSize.y, 0.0f);
	if (!layout || size.y > 0.0f || minSize.y > 0.0f)
		return 0.0f;
	const Widget::Insets padding = PaddingOf(widgets);
	return layout->ShrinkableHeight(managedChildren, std::max(0.0f, width - padding.left - padding.right),
									minViewHeight);
}

void LayoutRect::Arrange(const UiRect &slot)
{
	// The parent layout takes the position back from code, which also lets WriteTransform record
	// it as the anchored one.
	isMovedByCode = false;
	ApplyRect(slot);
}

void LayoutRect::ApplyRect(const UiRect &requested)
{
	UiRect slot = requested;
	for (const Widget *widget : widgets)
		if (const float out = widget->Outset(); out > 0.0f && parent)
		{
			// An outset of 6 starts the rectangle 6 further left and adds 12 to its width, or only
			// 4 if the parent shows a scrollbar.
			slot.x -= out;
			slot.w += 2.0f * out - (parent->scroll && parent->scroll->HasScrollbar() ? 8.0f : 0.0f);
		}
	const UiRect above = parent ? parent->area : UiRect{};
	const float parentScale = parent ? parent->scale : 1.0f;
	syncedScale = Self().LocalScale();
	scale = parentScale * (parent ? std::max(syncedScale.x, 1e-3f) : 1.0f); // avoids dividing by zero
	// Scaling happens around the pivot. In an unscaled parent at 0, a slot at 100 with width 200,
	// a centred pivot and a scale of 0.5 becomes 150 to 250, still centred on 200.
	area = {above.x + (slot.x + slot.w * pivot.x) * parentScale - slot.w * pivot.x * scale,
			above.y + (slot.y + slot.h * (1.0f - pivot.y)) * parentScale - slot.h * (1.0f - pivot.y) * scale,
			slot.w * scale, slot.h * scale};
	isLaidOut = true;
	++App().Get<Ui>().stats.arranged;
	WriteTransform();
	ArrangeContent();
}

void LayoutRect::ArrangeByAnchor(const UiRect &available)
{
	const bool isFirst = !isLaidOut;
	const Vector3 local = Self().LocalPosition();
	// A clone starts with the `syncedPosition` of its source, so a position that differs from it
	// before the first layout may have been set by code.
	if (isFirst && (std::abs(local.x - syncedPosition.x) > 0.01f || std::abs(local.y - syncedPosition.y) > 0.01f))
	{
		// A clone that was only reparented is still at the world origin, which doesn't count as an explicit position.
		const Vector3 world = Self().Position();
		isMovedByCode = std::abs(world.x) > 0.01f || std::abs(world.y) > 0.01f;
	}
	// Moving it back to its anchored position, after a drag for example, returns control to the anchor.
	if (isMovedByCode && !isFirst && Distance(local, anchoredPosition) < 0.05f)
		isMovedByCode = false;
	if (isMovedByCode)
	{
		const Vector2 own = isFirst ? PreferredSize(available.w) : InnerSize();
		const Vector2 parentPivot = parent ? parent->InnerSize() * Vector2(parent->pivot.x, 1.0f - parent->pivot.y)
										   : Vector2(0.0f, App().Get<Ui>().ScreenSize().y);
		// Converts from the pivot with y up to the top left corner with y down. With centred
		// pivots in a parent of 400 x 300, a 100 x 50 rectangle at (10, 20) goes to (160, 105).
		return ApplyRect({parentPivot.x + local.x - own.x * pivot.x, parentPivot.y - local.y - own.y * (1.0f - pivot.y),
						  own.x, own.y});
	}
	if (const auto *window = Find<Window>())
		return ApplyRect(
			window->FitToScreen(PreferredSize(std::min(window->width, available.w)), {available.w, available.h}));

	const auto *card = isSelfSized ? Find<Card>() : nullptr;
	const Vector2 own = PreferredSize(card && card->width > 0.0f ? std::min(card->width, available.w) : available.w);
	if (anchor == Anchor::Beside && parent)
	{
		const Vector3 before = syncedPosition;
		ApplyRect(RectBeside(own));
		if (syncedPosition != before) // because of another window; else nothing in this layer may have changed
			Invalidate(PaintDirty);
		return;
	}
	Anchors at = AnchorsOf(isSelfSized && anchor == Anchor::Fill ? Anchor::Center : anchor);
	// `anchors` counts from the bottom and the struct from the top: a bottom of 0.5 and a top of 1
	// become a top of 0 and a bottom of 0.5, the upper half.
	if (anchors)
		at = {anchors->x, 1.0f - anchors->w, anchors->z, 1.0f - anchors->y};
	UiRect slot;
	ResolveAxis(available.w, at.left, at.right, offset.x, size.x, own.x, 1.0f, slot.x, slot.w);
	ResolveAxis(available.h, at.top, at.bottom, offset.y, size.y, own.y, -1.0f, slot.y, slot.h);
	// A card that grows up from the bottom steps aside before it reaches the reserved corner.
	if (const auto *hud = card && anchor == Anchor::Bottom ? Self().GetInParents<WindowArea>() : nullptr;
		hud && slot.y < hud->corner.y)
		slot.x = std::max(slot.x, std::min(hud->corner.x, available.w - slot.w));
	if (card && card->isFloating)
		slot.y = std::max(slot.y, 8.0f); // a low screen hides none of its title
	ApplyRect({available.x + slot.x, available.y + slot.y, std::max(slot.w, 0.0f), std::max(slot.h, 0.0f)});
}

// In the parent's space. The side on which it covers less of its own and of other windows wins.
UiRect LayoutRect::RectBeside(Vector2 own)
{
	constexpr float titleBar = 60.0f;
	// A finger would hit the HUD or the scene through a gap.
	const float gap = App().settings.isMobile ? 0.0f : 12.0f, margin = App().settings.isMobile ? 0.0f : 8.0f;
	const Vector2 screen = App().Get<Ui>().ScreenSize();
	const auto *hud = Self().GetInParents<WindowArea>();
	const float lowest = screen.y - std::max(hud ? hud->hotbar : 0.0f, margin);
	const auto place = [&](float x)
	{
		// The inner max keeps the upper bound from falling below the lower one on a narrow screen,
		// which std::clamp doesn't allow.
		UiRect at{std::clamp(x, margin, std::max(margin, screen.x - margin - own.x)), parent->area.y, own.x, own.y};
		float highest = hud && at.x < hud->corner.x ? hud->corner.y : margin;
		// Where it lies over the window, the title bar and its close button stay free.
		if (at.x < parent->area.Right() && at.x + own.x > parent->area.x)
			highest = std::max(highest, at.y += titleBar);
		// The height yields to the free space, but no further than the content can shrink. Between
		// 100 and 700, a height of 800 that can give up 150 becomes 650 and then starts at 50.
		at.h = std::min(own.y, std::max(lowest - highest, own.y - ShrinkableHeight(own.x, Window::MinViewHeight)));
		at.y = std::max(std::min(std::max(at.y, highest), lowest - at.h), margin);
		return at;
	};
	const auto covered = [&](const UiRect &at)
	{
		const auto common = [&](const UiRect &window)
		{
			const UiRect part = window.Intersection(at);
			return part.w * part.h;
		};
		float total = 2.0f * common(parent->area); // there is what the player has just pressed
		if (hud)
			for (const Window *window : hud->OpenWindows())
				if (const LayoutRect &rect = window->GetRect(); &rect != parent && rect.isLaidOut)
					total += common(rect.area);
		return total;
	};
	const UiRect right = place(parent->area.Right() + gap);
	UiRect left = place(parent->area.x - gap - own.x);
	// Buttons tend to be at the right, so over a window that fills the screen it lies at the left. On a phone, the same
	// holds for a window at the left, such as a trade.
	if (hud && App().settings.isMobile && covered(left) > 0.0f)
		left = place(margin);
	// The right side wins if it covers nothing, and otherwise only if it covers less than the
	// left; a tie goes to the left.
	const float hiddenByRight = covered(right);
	UiRect best = hiddenByRight > 0.0f && covered(left) <= hiddenByRight ? left : right;
	// By touch, it covers all of a window at the left if no finger fits beside it: a tap on that strip would buy
	// something from a merchant.
	const float strip = hud && App().settings.isMobile ? hud->LeftColumnEdge(screen) - best.Right() : 0.0f;
	if (strip > 0.0f && strip < Theme::TouchHeight)
	{
		best.w += strip;
		best.h = lowest - best.y;
	}
	return best.Translated(-parent->area.x, -parent->area.y);
}

// Follows a position that code has set without arranging the content again. Returns false if that isn't enough.
bool LayoutRect::TryTranslate()
{
	const Vector3 local = Self().LocalPosition();
	// Close to the anchored position a full arrangement is needed instead, since ArrangeByAnchor
	// then hands control back to the anchor.
	if (!isLaidOut || !isMovedByCode || !parent || Distance(local, anchoredPosition) < 0.05f)
		return false;
	// With a parent scale of 2, a local move of 5 right and 20 up shifts the area by (10, -40).
	Translate(Vector2(local.x - syncedPosition.x, syncedPosition.y - local.y) * parent->scale);
	syncedPosition = local;
	if (!group || group->BlocksPointer())
		++App().Get<Ui>().stats.arranged; // something else may be under the pointer now
	return true;
}

void LayoutRect::Translate(Vector2 delta)
{
	// Areas are absolute, so the whole subtree shifts. The children's transforms stay, as they are
	// relative to this object.
	area = area.Translated(delta.x, delta.y);
	for (const Child &child : children)
		child.rect->Translate(delta);
}

void LayoutRect::ArrangeContent()
{
	const Vector2 whole = InnerSize();
	const Widget::Insets pad = PaddingOf(widgets);
	UiRect available{pad.left, pad.top, std::max(0.0f, whole.x - pad.left - pad.right),
					 std::max(0.0f, whole.y - pad.top - pad.bottom)};
	if (layout)
	{
		if (scroll)
		{
			// UpdateExtents needs the height of the view, so the slot is extended only afterwards.
			// The layout then doesn't squeeze content that scrolls.
			const float content = layout->MeasureChildren(managedChildren, available.w).y;
			available.y -= scroll->UpdateExtents(content, available.h);
			available.h = std::max(available.h, content);
		}
		layout->ArrangeChildren(managedChildren, available);
	}
	for (const Child &child : children)
		if (!layout || child.rect->ignoresLayout)
			child.rect->ArrangeByAnchor(child.rect->ignoresLayout ? UiRect{0.0f, 0.0f, whole.x, whole.y} : available);
}

void LayoutRect::WriteTransform()
{
	if (isInWorld)
		return;
	const auto point = [](const LayoutRect &rect)
	{ return Vector2(rect.area.x + rect.area.w * rect.pivot.x, rect.area.y + rect.area.h * (1.0f - rect.pivot.y)); };
	const Vector2 own = point(*this);
	Vector3 local = Self().LocalPosition();
	if (parent)
	{
		const Vector2 above = point(*parent);
		// The parent's scale applies to local coordinates on screen, so it is divided out: pivots
		// 100 apart at scale 2 give 50.
		local.x = (own.x - above.x) / parent->scale;
		local.y = (above.y - own.y) / parent->scale;
	}
	else
	{
		const Vector3 world(own.x, App().Get<Ui>().ScreenSize().y - own.y, Self().Position().z);
		local = Self().Parent() ? Self().Parent()->ToLocal(world) : world;
	}
	// Stored before the write, so that ObjectChanged sees no difference and doesn't mark the
	// rectangle stale again.
	syncedPosition = local;
	const Vector3 before = Self().LocalPosition();
	if (std::abs(before.x - local.x) > 0.005f || std::abs(before.y - local.y) > 0.005f)
		Self().SetLocalPosition(local);
	else
		syncedPosition = before;
	// Read after the write, so that ReadTransform doesn't examine the layout's own change.
	syncedVersion = Self().TransformVersion();
	if (!isMovedByCode)
		anchoredPosition = syncedPosition;
}

}
