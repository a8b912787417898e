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

namespace Talvaro
{

namespace
{

struct Anchors
{
	float left, top, right, bottom; // parts of the parent
};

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

// One direction: between two anchors it fills the room less the offset on both sides, or is centred with a size of its
// own; at one anchor it stands inwards of it.
void PutAlong(float room, float from, float to, float offset, float size, float wish, float middleSign, float &at,
			  float &length)
{
	if (from != to)
	{
		const float start = room * from, span = room * (to - from);
		length = size > 0.0f ? size : span - 2.0f * offset;
		at = start + (span - length) / 2.0f;
		return;
	}
	length = size > 0.0f ? size : wish;
	at = room * from - length * from;
	at += from < 0.5f ? offset : from > 0.5f ? -offset : offset * middleSign;
}

}

void Place::Describe(ClassInfo<Place> &c)
{
	c.Base<Component>();
	c.MainField("size", &Place::size);
	c.Field("anchor", &Place::anchor);
	c.Field("offset", &Place::offset);
	c.Field("grow", &Place::grow);
	c.Field("isFree", &Place::isFree);
	c.Field("least", &Place::least);
	c.Field("most", &Place::most);
	c.Field("pivot", &Place::pivot);
	c.Field("anchors", &Place::anchors);
	c.Field("laidAt", &Place::written); // written by the layout: so that copies know where their original stood
}

void Place::SetAnchor(Talvaro::Anchor value)
{
	anchor = value;
	anchors.reset();
	isMovedByCode = false;
	changes |= Arrange | Paint;
}

void Place::SetOffset(Vector2 value)
{
	if (value == offset && !isMovedByCode)
		return;
	offset = value;
	isMovedByCode = false;
	changes |= Arrange | Paint;
}

void Place::SetWantedSize(Vector2 value)
{
	if (value == size)
		return;
	size = value;
	changes |= Arrange | Paint;
}

void Place::SetPivot(Vector2 value)
{
	pivot = value;
	changes |= Arrange | Paint;
}

void Place::SetGrow(float value)
{
	grow = value;
	changes |= Arrange | Paint;
}

void Place::SetFree(bool value)
{
	isFree = value;
	changes |= Arrange | Paint;
}

void Place::Stretch()
{
	offset = size = {0.0f, 0.0f};
	pivot = {0.5f, 0.5f};
	Self().SetLocalScale(One);
	SetAnchor(Talvaro::Anchor::Fill);
}

bool Place::Contains(Vector2 screenPoint) const
{
	return hasArea && area.Contains({screenPoint.x, App().Get<Ui>().ScreenSize().y - screenPoint.y});
}

void Place::OnDestroy()
{
	for (Component *component : Self().Components())
		if (auto *widget = component->Type().Cast<Widget>(component); widget && widget->place == this)
			widget->place = nullptr;
}

// --- following the scene

bool Place::Matches() const
{
	if (Self().Components().size() != componentCount)
		return false;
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

void Place::Build()
{
	componentCount = Self().Components().size();
	widgets.clear();
	layout = nullptr;
	for (Component *component : Self().Components())
		if (auto *widget = component->Type().Cast<Widget>(component); widget && !widget->IsDestroyed())
		{
			widget->place = this;
			widgets.push_back(widget);
		}
	std::stable_sort(widgets.begin(), widgets.end(), [](Widget *a, Widget *b) { return a->Depth() < b->Depth(); });
	for (Widget *widget : widgets)
		if (auto *found = dynamic_cast<Layout *>(widget); found && (!layout || layout->IsOnlyDefault()))
			layout = found;
	scroll = Find<ScrollView>();
	canvas = Find<Canvas>();
	group = Find<CanvasGroup>();
	isSelfSized = Find<Window>() || Find<Card>();
	isPlain = std::all_of(widgets.begin(), widgets.end(),
						  [](const Widget *widget) {
							  return widget->Type().Is(TypeOf<Canvas>()) || widget->Type().Is(TypeOf<PointerCatcher>());
						  });

	children.clear();
	for (SceneObject *child : Self().Children())
		if (child->IsActive())
		{
			auto &place = child->GetOrAdd<Place>();
			place.parent = this;
			children.push_back({child, child->Identity(), &place});
		}
}

unsigned Place::FollowObject()
{
	if (!hasArea || Self().PlaceVersion() == seenVersion)
		return 0;
	seenVersion = Self().PlaceVersion();
	unsigned found = 0;
	if (Self().LocalScale() != writtenScale)
	{
		writtenScale = Self().LocalScale();
		found |= Arrange | Paint;
	}
	const Vector3 away = Self().LocalPosition() - written;
	if (std::abs(away.x) > 0.01f || std::abs(away.y) > 0.01f)
	{
		isMovedByCode = true;
		found |= Move;
	}
	return found;
}

unsigned Place::UpdateSelf()
{
	unsigned found = changes;
	changes = 0;
	if (!Matches())
	{
		Build();
		found |= Arrange | Paint;
	}
	return found | FollowObject();
}

unsigned Place::UpdateBelow()
{
	unsigned found = 0;
	for (const Child &child : children)
	{
		unsigned below = child.place->UpdateSelf();
		below |= child.place->UpdateBelow();
		found |= below & Move ? static_cast<unsigned>(Arrange | Paint) : below;
	}
	return found;
}

// --- layout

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

Vector2 Place::Wish(float width)
{
	const auto pass = App().Get<Ui>().pass;
	if (size.x > 0.0f)
		width = size.x;
	else if (most.x > 0.0f)
		width = std::min(width, most.x);
	if (wishPass == pass && wishWidth == width)
		return wish;

	const Widget::Insets room = PaddingOf(widgets);
	const float inner = std::max(0.0f, width - room.left - room.right);
	Vector2 result{0.0f, 0.0f}, atLeast = least;
	const auto include = [&](Vector2 other) { result = {std::max(result.x, other.x), std::max(result.y, other.y)}; };
	for (Widget *widget : widgets)
	{
		const Vector2 own = widget->LeastSize();
		atLeast = {std::max(atLeast.x, own.x), std::max(atLeast.y, own.y)};
		include(widget->Wish(inner));
	}
	if (layout)
	{
		Layout::Places flowing;
		for (const Child &child : children)
			if (!child.place->isFree)
				flowing.push_back(child.place);
		include(layout->WishOfAll(flowing, std::max(inner, atLeast.x - room.left - room.right)));
	}
	else
		for (const Child &child : children)
			if (!child.place->isFree && child.place->anchor != Talvaro::Anchor::Beside)
				include(child.place->Wish(inner) + child.place->offset);
	result = {std::max(result.x + room.left + room.right, atLeast.x),
			  std::max(result.y + room.top + room.bottom, atLeast.y)};
	if (scroll && scroll->height > 0.0f)
		result.y = std::min(result.y, scroll->height);
	if (most.x > 0.0f)
		result.x = std::min(result.x, most.x);
	if (most.y > 0.0f)
		result.y = std::min(result.y, most.y);
	if (size.x > 0.0f)
		result.x = size.x;
	if (size.y > 0.0f)
		result.y = size.y;
	wishPass = pass;
	wishWidth = width;
	wish = result;
	return result;
}

void Place::Put(const Area &part)
{
	isMovedByCode = false;
	PutAt(part);
}

void Place::PutAt(const Area &wanted)
{
	Area part = wanted;
	for (const Widget *widget : widgets)
		if (const float out = widget->Outset(); out > 0.0f && parent)
		{
			part.x -= out;
			part.w += 2.0f * out - (parent->scroll && parent->scroll->HasBar() ? 8.0f : 0.0f);
		}
	const Area above = parent ? parent->area : Area{};
	const float outer = parent ? parent->scale : 1.0f;
	writtenScale = Self().LocalScale();
	scale = outer * (parent ? std::max(writtenScale.x, 1e-3f) : 1.0f); // at scale 0 it is too small to see
	area = {above.x + (part.x + part.w * pivot.x) * outer - part.w * pivot.x * scale,
			above.y + (part.y + part.h * (1.0f - pivot.y)) * outer - part.h * (1.0f - pivot.y) * scale, part.w * scale,
			part.h * scale};
	hasArea = true;
	++App().Get<Ui>().counts.arranged;
	WriteObject();
	ArrangeContent();
}

void Place::PutByAnchor(const Area &room)
{
	const bool isFirst = !hasArea;
	const Vector3 local = Self().LocalPosition();
	if (isFirst && (std::abs(local.x - written.x) > 0.01f || std::abs(local.y - written.y) > 0.01f))
	{
		// A copy that was only put below its parent still stands at the world's origin: nobody meant that.
		const Vector3 world = Self().Position();
		isMovedByCode = std::abs(world.x) > 0.01f || std::abs(world.y) > 0.01f;
	}
	// Put back where it was, after a drag for example.
	if (isMovedByCode && !isFirst && Distance(local, anchoredAt) < 0.05f)
		isMovedByCode = false;
	if (isMovedByCode)
	{
		const Vector2 own = isFirst ? Wish(room.w) : InnerSize();
		const Vector2 middle = parent ? parent->InnerSize() * Vector2(parent->pivot.x, 1.0f - parent->pivot.y)
									  : Vector2(0.0f, App().Get<Ui>().ScreenSize().y);
		return PutAt(
			{middle.x + local.x - own.x * pivot.x, middle.y - local.y - own.y * (1.0f - pivot.y), own.x, own.y});
	}
	if (const auto *window = Find<Window>())
		return PutAt(window->PutOnScreen(Wish(std::min(window->width, room.w)), {room.w, room.h}));

	const auto *card = isSelfSized ? Find<Card>() : nullptr;
	const Vector2 own = Wish(card && card->width > 0.0f ? std::min(card->width, room.w) : room.w);
	if (anchor == Talvaro::Anchor::Beside && parent)
	{
		const Vector2 screen = App().Get<Ui>().ScreenSize();
		const float right = parent->area.w + 12.0f;
		const bool fits = parent->area.x + right + own.x + 8.0f <= screen.x;
		const float x = fits || parent->area.x < own.x + 20.0f ? right : -own.x - 12.0f;
		const float lowest = screen.y - 8.0f - parent->area.y - own.y;
		return PutAt({std::min(x, screen.x - 8.0f - own.x - parent->area.x), std::min(0.0f, lowest), own.x, own.y});
	}
	Anchors at = AnchorsOf(isSelfSized && anchor == Talvaro::Anchor::Fill ? Talvaro::Anchor::Center : anchor);
	if (anchors)
		at = {anchors->x, 1.0f - anchors->w, anchors->z, 1.0f - anchors->y};
	Area part;
	PutAlong(room.w, at.left, at.right, offset.x, size.x, own.x, 1.0f, part.x, part.w);
	PutAlong(room.h, at.top, at.bottom, offset.y, size.y, own.y, -1.0f, part.y, part.h);
	PutAt({room.x + part.x, room.y + part.y, std::max(part.w, 0.0f), std::max(part.h, 0.0f)});
}

void Place::ArrangeContent()
{
	const Vector2 whole = InnerSize();
	const Widget::Insets pad = PaddingOf(widgets);
	Area room{pad.left, pad.top, std::max(0.0f, whole.x - pad.left - pad.right),
			  std::max(0.0f, whole.y - pad.top - pad.bottom)};
	if (layout)
	{
		Layout::Places flowing;
		for (const Child &child : children)
			if (!child.place->isFree)
				flowing.push_back(child.place);
		if (scroll)
		{
			const float content = layout->WishOfAll(flowing, room.w).y;
			room.y -= scroll->Fit(content, room.h);
			room.h = std::max(room.h, content);
		}
		layout->PutAll(flowing, room);
	}
	for (const Child &child : children)
		if (!layout || child.place->isFree)
			child.place->PutByAnchor(child.place->isFree ? Area{0.0f, 0.0f, whole.x, whole.y} : room);
}

void Place::WriteObject()
{
	if (isInWorld)
		return;
	const auto point = [](const Place &place) {
		return Vector2(place.area.x + place.area.w * place.pivot.x,
					   place.area.y + place.area.h * (1.0f - place.pivot.y));
	};
	const Vector2 own = point(*this);
	Vector3 local = Self().LocalPosition();
	if (parent)
	{
		const Vector2 above = point(*parent);
		local.x = (own.x - above.x) / parent->scale;
		local.y = (above.y - own.y) / parent->scale;
	}
	else
	{
		const Vector3 world(own.x, App().Get<Ui>().ScreenSize().y - own.y, Self().Position().z);
		local = Self().Parent() ? Self().Parent()->ToLocal(world) : world;
	}
	written = local;
	const Vector3 before = Self().LocalPosition();
	if (std::abs(before.x - local.x) > 0.005f || std::abs(before.y - local.y) > 0.005f)
		Self().SetLocalPosition(local);
	else
		written = before;
	seenVersion = Self().PlaceVersion();
	if (!isMovedByCode)
		anchoredAt = written;
}

}
