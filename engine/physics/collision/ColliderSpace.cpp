#include "engine/physics/collision/ColliderSpace.h"

#include <algorithm>

#include "engine/core/object/Event.h"
#include "engine/core/object/Fetch.h"
#include "engine/core/text/Log.h"
#include "engine/physics/navigation/NavigationAgent.h"

namespace Talvaro
{

namespace
{

// Leaves are a little larger than their colliders, so that small steps change nothing in the trees.
constexpr float LeafMargin = 0.3f;

btDbvtVolume GrownVolume(const Bounds &bounds)
{
	const btVector3 margin(LeafMargin, LeafMargin, LeafMargin);
	return btDbvtVolume::FromMM(Detail::ToBullet(bounds.min) - margin, Detail::ToBullet(bounds.max) + margin);
}

TouchRecord *FindRecord(ColliderState &state, std::uint64_t identity)
{
	const auto place =
		std::lower_bound(state.touches.begin(), state.touches.end(), identity,
						 [](const TouchRecord &record, std::uint64_t value) { return record.identity < value; });
	return place != state.touches.end() && place->identity == identity ? &*place : nullptr;
}

constexpr std::uint8_t Bit(ObjectChange change)
{
	return static_cast<std::uint8_t>(change);
}

}

void ColliderState::ObjectChanged(SceneObject &, ObjectChange change)
{
	space->MarkChanged(*this, change);
}

ColliderSpace::ColliderSpace(Application &value) : app(value)
{
	// Leaves that moved look for their new place near the old one.
	for (btDbvt &tree : trees)
		tree.m_lkhd = 3;
}

ColliderSpace::~ColliderSpace() = default;

std::unique_ptr<ColliderState> ColliderSpace::Read(const Collider &collider)
{
	std::unique_ptr<ColliderState> state = collider.MakeState();
	return state->Update(true) ? std::move(state) : nullptr;
}

void ColliderSpace::Add(Collider &collider)
{
	collider.state = collider.MakeState();
	ColliderState &state = *collider.state;
	state.space = this;
	state.identity = collider.Identity();
	state.layer = collider.Self().Layer() & 31;
	state.isTrigger = collider.IsTrigger();
	collider.Self().Watch(state);
	MarkChanged(state, ObjectChange::Family);
	MarkChanged(state, ObjectChange::Components);
}

void ColliderSpace::Remove(Collider &collider)
{
	if (!collider.state)
		return;
	ColliderState &state = *collider.state;
	collider.Self().Unwatch(state);
	// Others notice that it is gone when they look next. Its own listeners may go on without it.
	for (const TouchRecord &record : state.touches)
		TellExit(state, record);
	OnRemoving(state);
	TakeOut(state);
	if (state.changedIndex >= 0)
		changed[state.changedIndex] = nullptr;
	if (state.listeningIndex >= 0)
	{
		listening.back()->listeningIndex = state.listeningIndex;
		listening[state.listeningIndex] = listening.back();
		listening.pop_back();
	}
	collider.state = nullptr;
}

void ColliderSpace::MarkChanged(ColliderState &state, std::uint8_t changes)
{
	state.changes |= changes;
	if (state.changedIndex >= 0)
		return;
	state.changedIndex = static_cast<std::int32_t>(changed.size());
	changed.push_back(&state);
}

void ColliderSpace::MarkBodyChanged(SceneObject &object)
{
	for (Collider *collider : object.GetAllInChildren<Collider>(true))
		if (collider->state && collider->state->space == this)
		{
			MarkChanged(*collider->state, ObjectChange::Family);
			MarkChanged(*collider->state, ObjectChange::Components);
		}
}

void ColliderSpace::SetLayersMeet(int a, int b, bool value)
{
	if (a < 0 || a >= LayerCount || b < 0 || b >= LayerCount)
		return LogWarning("[Physics] There are no layers {} and {}: nothing changes between them", a, b);
	if (value)
	{
		meets[a] |= MaskOf(b);
		meets[b] |= MaskOf(a);
	}
	else
	{
		meets[a] &= ~MaskOf(b);
		meets[b] &= ~MaskOf(a);
	}
	// Who lies on one of them may have touched the other, or begin to.
	constexpr Vector3 everywhere(2.0f * LargestPosition);
	Visit({-everywhere, everywhere}, MaskOf(a) | MaskOf(b), true, true,
		  [&](ColliderState &state) { MarkChanged(state, ObjectChange::Layer); });
}

void ColliderSpace::UpdateChanged()
{
	for (std::size_t i = 0; i < changed.size(); ++i) // may grow
	{
		if (i + 8 < changed.size())
			Fetch(changed[i + 8], sizeof(ColliderState));
		if (const ColliderState *next = i + 4 < changed.size() ? changed[i + 4] : nullptr)
		{
			Fetch(next->object, sizeof(SceneObject));
			Fetch(&next->collider, 128);
			Fetch(next->leaf);
		}
		if (ColliderState *state = changed[i])
			UpdateState(*state);
	}
	changed.clear();
}

void ColliderSpace::UpdateState(ColliderState &state)
{
	std::uint8_t changes = state.changes;
	const Bounds before = state.bounds;
	state.changes = 0;
	state.changedIndex = -1;
	state.movedAt = step;

	if (changes & Bit(ObjectChange::Family))
	{
		Component *body = FindBody(state.collider);
		if (body != state.body)
			changes |= BodyChange;
		state.body = body;
		state.isGround = !body && !state.collider.GetInParents<NavigationAgent>();
	}
	const int layer = state.collider.Self().Layer() & 31;
	if (layer != state.layer || state.isTrigger != state.collider.IsTrigger())
	{
		TakeOut(state);
		changes |= Bit(ObjectChange::Layer);
		state.layer = layer;
		state.isTrigger = state.collider.IsTrigger();
	}
	if (state.isGround)
		groundLayers |= MaskOf(state.layer);

	if (state.Update(changes & ShapeChange || !state.isSound))
	{
		state.isSound = true;
		state.wasRefused = false;
		if (!state.leaf)
			Insert(state);
		else if (btDbvtVolume exact =
					 btDbvtVolume::FromMM(Detail::ToBullet(state.bounds.min), Detail::ToBullet(state.bounds.max));
				 !state.leaf->volume.Contain(exact))
		{
			if (Intersect(state.leaf->volume, exact))
			{
				btDbvtVolume grown = GrownVolume(state.bounds);
				trees[Bucket(state)].update(state.leaf, grown);
			}
			else
			{
				TakeOut(state);
				Insert(state);
			}
		}
	}
	else
	{
		state.bounds = before;
		if (!state.wasRefused)
			LogWarning("[{}] Place or size of \"{}\" is no usable number: {}", state.collider.Type().Name(),
					   state.collider.DisplayName(), state.isSound ? "it stays where it was" : "nothing touches it");
		state.wasRefused = true;
		if (state.isSound && !state.leaf)
			Insert(state);
	}

	if (changes & (Bit(ObjectChange::Components) | Bit(ObjectChange::Family)))
		UpdateHearers(state);
	if (state.isSound && (!state.wasRefused || changes & BodyChange))
		OnUpdated(state, before, changes);
}

void ColliderSpace::Insert(ColliderState &state)
{
	state.leaf = trees[Bucket(state)].insert(GrownVolume(state.bounds), &state);
	(state.isTrigger ? triggerLayers : solidLayers) |= MaskOf(state.layer);
}

void ColliderSpace::TakeOut(ColliderState &state)
{
	if (!state.leaf)
		return;
	btDbvt &tree = trees[Bucket(state)];
	tree.remove(state.leaf);
	state.leaf = nullptr;
	if (tree.empty())
		(state.isTrigger ? triggerLayers : solidLayers) &= ~MaskOf(state.layer);
}

// --- listening

void ColliderSpace::UpdateHearers(ColliderState &state)
{
	std::vector<Hearer> hearers;
	LayerMask interest = 0;
	state.collisionHearers.clear();
	const auto add = [&](const SceneObject &object)
	{
		for (Component *component : object.Components())
		{
			if (auto *listener = component->Type().Cast<CollisionListener>(component))
				state.collisionHearers.push_back({component, listener});
			if (auto *listener = component->Type().Cast<TriggerListener>(component))
			{
				if (component->IsDestroyed() || hearers.size() == MostHearers)
					continue;
				const LayerMask layers = listener->TriggerLayers();
				hearers.push_back(
					{component, listener, component->Type().Cast<TriggerStayListener>(component), layers});
				interest |= layers;
			}
		}
	};
	add(state.collider.Self());
	if (state.body && &state.body->Self() != &state.collider.Self())
		add(state.body->Self());

	// Who knows of what stays the same, and who goes, with a body for example, leaves all.
	for (TouchRecord &record : state.touches)
	{
		std::uint32_t told = 0;
		for (std::size_t k = 0; k < state.hearers.size(); ++k)
		{
			if (!(record.told >> k & 1))
				continue;
			const auto same =
				std::find_if(hearers.begin(), hearers.end(),
							 [&](const Hearer &hearer) { return hearer.component == state.hearers[k].component; });
			if (same != hearers.end())
				told |= 1u << (same - hearers.begin());
			else
				notices.push_back({NoticeKind::Exit, state.hearers[k], {&state.collider, record.other, record.object}});
		}
		record.told = told;
	}
	state.hearers = std::move(hearers);
	state.interest = interest;
	state.checkedAt = 0;

	const bool listens = interest != 0 || !state.touches.empty();
	if (listens && state.listeningIndex < 0)
	{
		state.listeningIndex = static_cast<std::int32_t>(listening.size());
		listening.push_back(&state);
	}
	else if (!listens && state.listeningIndex >= 0)
	{
		listening.back()->listeningIndex = state.listeningIndex;
		listening[state.listeningIndex] = listening.back();
		listening.pop_back();
		state.listeningIndex = -1;
	}
}

void ColliderSpace::AddCollision(ColliderState &one, ColliderState &other, Vector3 point, Vector3 normal,
								 Vector3 impulse, bool isAwake)
{
	const auto add = [&](ColliderState &own, ColliderState &from, float sign)
	{
		if (own.collisionHearers.empty() || own.collider.IsDestroyed() || from.collider.IsDestroyed())
			return;
		colliding.emplace_back(own.identity, from.identity);
		if (!isAwake)
			return;
		// The few points of a contact come in a row, each for both sides.
		for (std::size_t i = collisions.size(); i > 0 && i + 8 > collisions.size(); --i)
			if (Found &known = collisions[i - 1]; known.own == &own && known.other == &from)
			{
				known.collision.impulse += impulse * sign;
				return;
			}
		collisions.push_back({&own,
							  &from,
							  {.own = &own.collider,
							   .other = &from.collider,
							   .object = &from.collider.Self(),
							   .point = point,
							   .normal = normal * sign,
							   .impulse = impulse * sign}});
	};
	add(one, other, 1.0f);
	add(other, one, -1.0f);
}

void ColliderSpace::TellCollisions()
{
	std::sort(colliding.begin(), colliding.end());
	// A listener may destroy colliders: from here on only references count.
	std::vector<std::pair<CollisionHearer, Collision>> told;
	for (Found &item : collisions)
	{
		item.collision.isNew = !std::binary_search(collidedBefore.begin(), collidedBefore.end(),
												   ColliderPair(item.own->identity, item.other->identity));
		for (const CollisionHearer &hearer : item.own->collisionHearers)
			told.emplace_back(hearer, item.collision);
	}
	collidedBefore.swap(colliding);
	colliding.clear();
	collisions.clear();
	for (const auto &[hearer, collision] : told)
	{
		Component *component = hearer.component;
		if (!component || !component->IsRunning() || !collision.own || !collision.other)
			continue;
		try
		{
			hearer.listener->OnCollision(collision);
		}
		catch (...)
		{
			Detail::ReportCallbackError(component);
		}
	}
}

void ColliderSpace::Notify()
{
	if (!colliding.empty() || !collidedBefore.empty())
		TellCollisions();
	Update();
	for (ColliderState *state : listening)
		FindTouches(*state);
	++step;

	// Those that walked far from their old neighbours get new ones, a few in each step.
	for (btDbvt &tree : trees)
		if (tree.m_leaves > 64)
			tree.optimizeIncremental(tree.m_leaves / 256 + 1);

	// Notices may add, change and destroy anything, colliders included. What they bring about is found in the next
	// step.
	delivering.clear();
	delivering.swap(notices);
	for (std::size_t i = 0; i < delivering.size(); ++i)
		Deliver(delivering[i]);
	delivering.clear();
}

void ColliderSpace::FindTouches(ColliderState &state)
{
	found.clear();
	const bool isFresh = state.checkedAt + 1 == step && state.movedAt < step;
	Visit(state.bounds, state.interest & meets[state.layer], state.isTrigger, true,
		  [&](ColliderState &other)
		  {
			  if ((state.body && state.body == other.body) || state.object == other.object)
				  return;
			  const TouchRecord *before = FindRecord(state, other.identity);
			  // Two that did not move are in each other as they were.
			  if ((isFresh && other.movedAt < step ? !before : !state.Overlaps(other)) || other.collider.IsDestroyed())
				  return;
			  if (before)
			  {
				  found.push_back(*before);
				  found.back().layer = other.layer;
			  }
			  else
				  found.push_back({other.identity, &other.collider, &other.collider.Self(), other.layer});
		  });
	state.checkedAt = step;
	if (found.empty() && state.touches.empty())
		return;
	std::sort(found.begin(), found.end(),
			  [](const TouchRecord &a, const TouchRecord &b) { return a.identity < b.identity; });

	auto next = found.begin();
	for (const TouchRecord &record : state.touches)
	{
		while (next != found.end() && next->identity < record.identity)
			++next;
		if (next == found.end() || next->identity != record.identity)
			TellExit(state, record);
	}
	for (TouchRecord &record : found)
		for (std::size_t i = 0; i < state.hearers.size(); ++i)
		{
			const Hearer &hearer = state.hearers[i];
			const TriggerTouch touch{&state.collider, record.other, record.object};
			if (!(hearer.layers >> record.layer & 1))
			{
				if (record.told >> i & 1) // it went to a layer that does not interest this one
					notices.push_back({NoticeKind::Exit, hearer, touch});
				record.told &= ~(1u << i);
				continue;
			}
			if (!(record.told >> i & 1))
			{
				const Component *component = hearer.component;
				if (!component || !component->IsRunning())
					continue;
				notices.push_back({NoticeKind::Enter, hearer, touch});
			}
			if (hearer.stay)
				notices.push_back({NoticeKind::Stay, hearer, touch});
		}
	state.touches.swap(found);
}

void ColliderSpace::TellExit(const ColliderState &state, const TouchRecord &record)
{
	for (std::size_t i = 0; i < state.hearers.size(); ++i)
		if (record.told >> i & 1)
			notices.push_back({NoticeKind::Exit, state.hearers[i], {&state.collider, record.other, record.object}});
}

void ColliderSpace::Deliver(const Notice &notice)
{
	Component *component = notice.hearer.component;
	if (!component || (!component->IsRunning() && notice.kind != NoticeKind::Exit))
		return;
	if (notice.kind != NoticeKind::Exit)
	{
		// An earlier notice may have ended one of the two: then there is nothing to enter, and nothing to leave later.
		const Collider *own = notice.touch.own, *other = notice.touch.other;
		if (!own || !other || !own->state || !other->state)
			return;
		ColliderState &state = *own->state;
		TouchRecord *record = FindRecord(state, notice.touch.other.Identity());
		const auto hearer =
			std::find_if(state.hearers.begin(), state.hearers.end(),
						 [&](const Hearer &known) { return known.component == notice.hearer.component; });
		if (!record || hearer == state.hearers.end())
			return;
		const std::uint32_t bit = 1u << (hearer - state.hearers.begin());
		if (notice.kind == NoticeKind::Enter)
			record->told |= bit;
		else if (!(record->told & bit))
			return;
	}
	try
	{
		if (notice.kind == NoticeKind::Enter)
			notice.hearer.listener->OnTriggerEnter(notice.touch);
		else if (notice.kind == NoticeKind::Stay)
			notice.hearer.stay->OnTriggerStay(notice.touch);
		else
			notice.hearer.listener->OnTriggerExit(notice.touch);
	}
	catch (...)
	{
		Detail::ReportCallbackError(component);
	}
}

}
