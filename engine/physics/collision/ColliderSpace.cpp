/*
 * Tracks running colliders in bounding-volume trees and turns their overlaps and contacts into
 * listener callbacks. MarkChanged only queues a change; UpdateChanged applies it later, refreshing
 * the bounds, tree leaf, body and listeners as needed. Each DispatchEvents call is one step: it
 * delivers the contacts collected by AddCollision, compares the overlaps of each listening
 * collider with its sorted records from before, and sends the resulting enter, stay and exit
 * events. The step counter, stamped into states as movedAt and checkedAt, lets unchanged pairs
 * skip the exact shape test.
 */
#include "engine/physics/collision/ColliderSpace.h"

#include <algorithm>

#include "engine/core/object/Event.h"
#include "engine/core/object/Prefetch.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/physics/navigation/NavigationAgent.h"

namespace Talvaro
{

namespace
{

// Fat AABBs: leaves are larger than their colliders by this margin, so small moves don't touch the BVH.
constexpr float leafMargin = 0.3f;

// A leaf that its collider has left also reaches ahead by this many of the last displacements, up to a limit in metres.
constexpr float leafLookahead = 4.0f, maxLeafLookahead = 1.0f;

btDbvtVolume VolumeOf(const Aabb &bounds)
{
	return btDbvtVolume::FromMM(Detail::ToBullet(bounds.min), Detail::ToBullet(bounds.max));
}

bool Contains(const Aabb &outer, const Aabb &inner)
{
	return glm::all(glm::lessThanEqual(outer.min, inner.min)) && glm::all(glm::greaterThanEqual(outer.max, inner.max));
}

// A binary search, so the overlaps must be sorted by identity. The pointer is valid until records
// are inserted or erased.
OverlapRecord *FindRecord(ColliderState &state, std::uint64_t identity)
{
	const auto it =
		std::lower_bound(state.overlaps.begin(), state.overlaps.end(), identity,
						 [](const OverlapRecord &record, std::uint64_t value) { return record.identity < value; });
	return it != state.overlaps.end() && it->identity == identity ? &*it : nullptr;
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
	// Lookahead: a moved leaf is reinserted from three levels above its old position, not from the root.
	for (btDbvt &tree : trees)
		tree.m_lkhd = 3;
}

ColliderSpace::~ColliderSpace() = default;

// Builds a temporary state that is in no tree, so that a disabled collider can be measured too.
// Returns null if the transform or size is invalid.
std::unique_ptr<ColliderState> ColliderSpace::Snapshot(const Collider &collider)
{
	std::unique_ptr<ColliderState> state = collider.MakeState();
	return state->Update(true) ? std::move(state) : nullptr;
}

// The new state has no leaf yet. The two marks make the next UpdateState look up its body and
// listeners, and the leaf is inserted there once the shape is valid.
void ColliderSpace::Add(Collider &collider)
{
	collider.state = collider.MakeState();
	ColliderState &state = *collider.state;
	state.space = this;
	state.identity = collider.Identity();
	state.layer = collider.Self().Layer() & 31;
	state.isTrigger = collider.IsTrigger();
	collider.Self().Watch(state);
	MarkChanged(state, ObjectChange::Hierarchy);
	MarkChanged(state, ObjectChange::Components);
}

void ColliderSpace::Remove(Collider &collider)
{
	if (!collider.state)
		return;
	ColliderState &state = *collider.state;
	collider.Self().Unwatch(state);
	// Other colliders detect the removal in their next overlap pass. This one's listeners may outlive it.
	for (const OverlapRecord &record : state.overlaps)
		QueueExit(state, record);
	OnRemoving(state);
	RemoveLeaf(state);
	// Leave a hole instead of erasing: other states store their index into this list, and
	// UpdateChanged skips nulls.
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

// Changes add up until UpdateState consumes them. A changedIndex of 0 or more means that the state
// is already queued, so it is not added twice.
void ColliderSpace::MarkChanged(ColliderState &state, std::uint8_t changes)
{
	state.changes |= changes;
	changedLayers |= changes == Bit(ObjectChange::Transform) ? MaskOf(state.layer) : AllLayers; // its layer may be new
	if (state.changedIndex >= 0)
		return;
	state.changedIndex = static_cast<std::int32_t>(changed.size());
	changed.push_back(&state);
}

// The body these colliders belong to, and the listeners they take from the body's object, may be
// different now. Colliders without a state or in another space are skipped.
void ColliderSpace::MarkBodyChanged(SceneObject &object)
{
	for (Collider *collider : object.GetAllInChildren<Collider>(true))
		if (collider->state && collider->state->space == this)
		{
			MarkChanged(*collider->state, ObjectChange::Hierarchy);
			MarkChanged(*collider->state, ObjectChange::Components);
		}
}

void ColliderSpace::SetLayersCollide(int a, int b, bool value)
{
	if (a < 0 || a >= LayerCount || b < 0 || b >= LayerCount)
		return LogWarning("[Physics] Invalid layer pair {}, {}: the collision matrix is unchanged", a, b);
	if (value)
	{
		collisionMatrix[a] |= MaskOf(b);
		collisionMatrix[b] |= MaskOf(a);
	}
	else
	{
		collisionMatrix[a] &= ~MaskOf(b);
		collisionMatrix[b] &= ~MaskOf(a);
	}
	// Overlaps between the two layers may begin or end: mark every collider on them dirty.
	constexpr Vector3 everywhere(2.0f * MaxPosition);
	// The mark makes UpdateState renew movedAt. Without it, two resting colliders would reuse
	// their last result in UpdateOverlaps, and a newly allowed pair would not enter.
	QueryAabb({-everywhere, everywhere}, MaskOf(a) | MaskOf(b), true, true,
			  [&](ColliderState &state) { MarkChanged(state, ObjectChange::Layer); });
}

void ColliderSpace::UpdateChanged()
{
	for (std::size_t i = 0; i < changed.size(); ++i) // may grow
	{
		// Prefetch in two stages: the state eight entries ahead, then, four entries later, the
		// object whose address is read from that state.
		if (i + 8 < changed.size())
			Prefetch(changed[i + 8], 2 * sizeof(ColliderState)); // with the shape
		if (const ColliderState *next = i + 4 < changed.size() ? changed[i + 4] : nullptr)
			Prefetch(next->object, SceneObject::TransformSize);
		if (ColliderState *state = changed[i])
			UpdateState(*state);
	}
	changed.clear();
	changedLayers = 0;
}

void ColliderSpace::UpdateState(ColliderState &state)
{
	std::uint8_t changes = state.changes;
	const Aabb before = state.bounds;
	// Reset before the work, so that a change marked from here on queues the state again.
	state.changes = 0;
	state.changedIndex = -1;
	// Counts as moved in this step, so UpdateOverlaps tests its pairs again instead of reusing the
	// last result.
	state.movedAt = step;

	if (changes & Bit(ObjectChange::Hierarchy))
	{
		Component *body = FindBody(state.collider);
		if (body != state.body)
			changes |= BodyChange;
		state.body = body;
		state.isStatic = !body && !state.collider.GetInParents<NavigationAgent>();
	}
	if (changes != Bit(ObjectChange::Transform))
	{
		const int layer = state.object->Layer() & 31;
		if (layer != state.layer || state.isTrigger != state.collider.IsTrigger())
		{
			// Must run before the new layer and trigger flag are stored, because it finds the tree
			// and the layer mask by the old ones. The leaf is inserted again below.
			RemoveLeaf(state);
			changes |= Bit(ObjectChange::Layer);
			state.layer = layer;
			state.isTrigger = state.collider.IsTrigger();
		}
		if (state.isStatic)
			staticLayers |= MaskOf(state.layer);
	}

	if (state.Update(changes & ShapeChange || !state.isValid))
	{
		state.isValid = true;
		state.hasWarned = false;
		if (!state.leaf)
			InsertLeaf(state);
		else if (!Contains(state.leafBounds, state.bounds))
			MoveLeaf(state, before);
	}
	else
	{
		// Keep the last valid bounds, and warn once until an update succeeds. A leaf removed above
		// for a layer change is put back with these bounds.
		state.bounds = before;
		if (!state.hasWarned)
			LogWarning("[{}] \"{}\" has an invalid transform or size: {}", state.collider.Type().Name(),
					   state.collider.DisplayName(), state.isValid ? "it keeps its last valid shape" : "it is ignored");
		state.hasWarned = true;
		if (state.isValid && !state.leaf)
			InsertLeaf(state);
	}

	if (changes & (Bit(ObjectChange::Components) | Bit(ObjectChange::Hierarchy)))
		UpdateListeners(state);
	// While the shape is invalid, only a change of body is passed on.
	if (state.isValid && (!state.hasWarned || changes & BodyChange))
		OnUpdated(state, before, changes);
}

// Bounds from 0 to 1 get a leaf from -0.3 to 1.3. The layer is also entered in the mask for
// triggers or for solids.
void ColliderSpace::InsertLeaf(ColliderState &state)
{
	state.leafBounds = {state.bounds.min - leafMargin, state.bounds.max + leafMargin};
	state.leaf = trees[TreeIndex(state)].insert(VolumeOf(state.leafBounds), &state);
	(state.isTrigger ? triggerLayers : solidLayers) |= MaskOf(state.layer);
}

void ColliderSpace::MoveLeaf(ColliderState &state, const Aabb &before)
{
	// The collider has left its old leaf entirely, as after a teleport: insert from the root,
	// since an update starts near the old position.
	if (!Intersect(state.leaf->volume, VolumeOf(state.bounds)))
	{
		RemoveLeaf(state);
		return InsertLeaf(state);
	}
	// A box that moved 0.1 to the right reaches 0.4 further right, on top of the margin; a move of
	// 0.5 would ask for 2 and is cut to 1. The opposite side keeps just the margin.
	const Vector3 ahead =
		glm::clamp((state.bounds.min - before.min) * leafLookahead, -maxLeafLookahead, maxLeafLookahead);
	state.leafBounds = {state.bounds.min - leafMargin + glm::min(ahead, Zero),
						state.bounds.max + leafMargin + glm::max(ahead, Zero)};
	btDbvtVolume volume = VolumeOf(state.leafBounds);
	trees[TreeIndex(state)].update(state.leaf, volume);
}

void ColliderSpace::RemoveLeaf(ColliderState &state)
{
	if (!state.leaf)
		return;
	btDbvt &tree = trees[TreeIndex(state)];
	tree.remove(state.leaf);
	state.leaf = nullptr;
	// Other leaves in the tree may still need the bit, so it is cleared with the last one.
	if (tree.empty())
		(state.isTrigger ? triggerLayers : solidLayers) &= ~MaskOf(state.layer);
}

// --- trigger and collision events

void ColliderSpace::UpdateListeners(ColliderState &state)
{
	std::vector<TriggerSubscriber> listeners;
	LayerMask listenerMask = 0;
	state.collisionListeners.clear();
	const auto add = [&](const SceneObject &object)
	{
		for (Component *component : object.Components())
		{
			if (auto *listener = component->Type().Cast<CollisionListener>(component))
				state.collisionListeners.push_back({component, listener});
			if (auto *listener = component->Type().Cast<TriggerListener>(component))
			{
				// Each listener takes one bit of a record's 32-bit enteredMask, so the list has to
				// be capped.
				if (component->IsDestroyed() || listeners.size() == MaxTriggerListeners)
					continue;
				const LayerMask layers = listener->TriggerLayers();
				listeners.push_back(
					{component, listener, component->Type().Cast<TriggerStayListener>(component), layers});
				listenerMask |= layers;
			}
		}
	};
	add(state.collider.Self());
	if (state.body && &state.body->Self() != &state.collider.Self())
		add(state.body->Self());

	// Remap the entered bits to the new listener list. Removed listeners get an exit for each overlap.
	for (OverlapRecord &record : state.overlaps)
	{
		// With old listeners A, B, C and new ones A, C, a mask of binary 110 becomes 010: C moves
		// from bit 2 to bit 1, and B gets an exit.
		std::uint32_t enteredMask = 0;
		for (std::size_t k = 0; k < state.listeners.size(); ++k)
		{
			if (!(record.enteredMask >> k & 1))
				continue;
			const auto same = std::find_if(listeners.begin(), listeners.end(),
										   [&](const TriggerSubscriber &subscriber)
										   { return subscriber.component == state.listeners[k].component; });
			if (same != listeners.end())
				enteredMask |= 1u << (same - listeners.begin());
			else
				pendingEvents.push_back(
					{EventKind::Exit, state.listeners[k], {&state.collider, record.other, record.object}});
		}
		record.enteredMask = enteredMask;
	}
	state.listeners = std::move(listeners);
	state.listenerMask = listenerMask;
	state.checkedAt = 0;

	// Leftover overlaps keep a state listed without listeners, so that the next overlap pass,
	// whose layer mask is then empty, drops them.
	const bool listens = listenerMask != 0 || !state.overlaps.empty();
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
		// Comes last, because the swap above writes to this same field when the state is the last
		// entry.
		state.listeningIndex = -1;
	}
}

void ColliderSpace::AddCollision(ColliderState &one, ColliderState &other, Vector3 point, Vector3 normal,
								 Vector3 impulse, bool isAwake)
{
	const auto add = [&](ColliderState &own, ColliderState &from, float sign)
	{
		if (own.collisionListeners.empty() || own.collider.IsDestroyed() || from.collider.IsDestroyed())
			return;
		// Recorded even for sleeping contacts, so that a pair that wakes up later is not reported
		// as new.
		colliding.emplace_back(own.identity, from.identity);
		if (!isAwake)
			return;
		// The points of a contact manifold arrive consecutively, once per side: merge them into one collision.
		for (std::size_t i = collisions.size(); i > 0 && i + 8 > collisions.size(); --i)
			if (PendingCollision &known = collisions[i - 1]; known.own == &own && known.other == &from)
			{
				// Only the impulse is summed; point and normal stay those of the first contact
				// point.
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

void ColliderSpace::DispatchCollisions()
{
	// Sorted because, after the swap below, the next call searches this list as collidedBefore.
	std::sort(colliding.begin(), colliding.end());
	// A callback may destroy colliders, so only Refs are used from here on.
	std::vector<std::pair<CollisionSubscriber, Collision>> calls;
	for (PendingCollision &item : collisions)
	{
		item.collision.isNew = !std::binary_search(collidedBefore.begin(), collidedBefore.end(),
												   ColliderPair(item.own->identity, item.other->identity));
		for (const CollisionSubscriber &subscriber : item.own->collisionListeners)
			calls.emplace_back(subscriber, item.collision);
	}
	collidedBefore.swap(colliding);
	colliding.clear();
	collisions.clear();
	for (const auto &[subscriber, collision] : calls)
	{
		Component *component = subscriber.component;
		if (!component || !component->IsRunning() || !collision.own || !collision.other)
			continue;
		try
		{
			subscriber.listener->OnCollision(collision);
		}
		catch (...)
		{
			Detail::ReportCallbackError(component);
		}
	}
}

void ColliderSpace::DispatchEvents()
{
	// A filled collidedBefore is reason enough: without another pass its ended pairs would stay,
	// and their next contact would not count as new.
	if (!colliding.empty() || !collidedBefore.empty())
		DispatchCollisions();
	// Applies what the collision callbacks changed before overlaps are searched.
	Update();
	for (std::size_t i = 0; i < listening.size(); ++i)
	{
		if (i + 8 < listening.size())
			Prefetch(listening[i + 8], sizeof(ColliderState));
		UpdateOverlaps(*listening[i]);
	}
	// Counted up before the trigger callbacks: a collider that is moved and updated in a callback
	// after pass 7 gets movedAt 8, so pass 8 tests it. With 7 it would look unchanged.
	++step;

	// Rebalance the BVHs incrementally, a few leaves per frame: a server's frames differ in their number of steps.
	if (std::exchange(rebalancedFrame, app.clock.FrameCount()) != app.clock.FrameCount())
		for (btDbvt &tree : trees)
			if (tree.m_leaves > 64)
				tree.optimizeIncremental(tree.m_leaves / 256 + 1);

	// Callbacks may create, change or destroy anything, colliders included. The effects are detected in the next step.
	dispatching.clear();
	// Events queued during the callbacks, such as exits from Remove, land in the emptied
	// pendingEvents and are sent in the next step.
	dispatching.swap(pendingEvents);
	for (std::size_t i = 0; i < dispatching.size(); ++i)
		Dispatch(dispatching[i]);
	dispatching.clear();
}

void ColliderSpace::UpdateOverlaps(ColliderState &state)
{
	found.clear();
	const bool isUnchanged = state.checkedAt + 1 == step && state.movedAt < step;
	QueryAabb(state.bounds, state.listenerMask & collisionMatrix[state.layer], state.isTrigger, true,
			  [&](ColliderState &other)
			  {
				  if ((state.body && state.body == other.body) || state.object == other.object)
					  return;
				  OverlapRecord *before = FindRecord(state, other.identity);
				  // If neither collider moved, reuse the last result and skip the narrow phase.
				  if ((isUnchanged && other.movedAt < step ? !before : !state.Overlaps(other)) ||
					  other.collider.IsDestroyed())
					  return;
				  // Confirm known overlaps and keep new ones apart in found: adding them here
				  // would break the sort order that FindRecord needs.
				  if (before)
				  {
					  before->layer = other.layer;
					  before->isConfirmed = true;
				  }
				  else
					  found.push_back({other.identity, &other.collider, &other.collider.Self(), other.layer});
			  });
	state.checkedAt = step;

	// The records stay sorted in place, so a step in which nothing enters sorts nothing.
	std::vector<OverlapRecord> &overlaps = state.overlaps;
	// A record the query did not confirm has ended. Its exits are queued before the record, which
	// holds the entered bits, is erased.
	for (const OverlapRecord &record : overlaps)
		if (!record.isConfirmed)
			QueueExit(state, record);
	std::erase_if(overlaps, [](const OverlapRecord &record) { return !record.isConfirmed; });
	if (!found.empty())
	{
		const auto byIdentity = [](const OverlapRecord &a, const OverlapRecord &b) { return a.identity < b.identity; };
		std::sort(found.begin(), found.end(), byIdentity);
		const auto entered = overlaps.insert(overlaps.end(), found.begin(), found.end());
		std::inplace_merge(overlaps.begin(), entered, overlaps.end(), byIdentity);
	}
	for (OverlapRecord &record : overlaps)
	{
		record.isConfirmed = false;
		for (std::size_t i = 0; i < state.listeners.size(); ++i)
		{
			const TriggerSubscriber &subscriber = state.listeners[i];
			const TriggerEvent event{&state.collider, record.other, record.object};
			if (!(subscriber.layers >> record.layer & 1))
			{
				if (record.enteredMask >> i & 1) // it moved to a layer outside this listener's mask
					pendingEvents.push_back({EventKind::Exit, subscriber, event});
				record.enteredMask &= ~(1u << i);
				continue;
			}
			// The bit is set in Dispatch, not here, so an enter that was not delivered is queued
			// again in the next pass. A stay follows its enter in the same step.
			if (!(record.enteredMask >> i & 1))
			{
				const Component *component = subscriber.component;
				if (!component || !component->IsRunning())
					continue;
				pendingEvents.push_back({EventKind::Enter, subscriber, event});
			}
			if (subscriber.stay)
				pendingEvents.push_back({EventKind::Stay, subscriber, event});
		}
	}
}

// Only listeners whose enter was delivered get an exit. The event copies the subscriber, so it
// does not depend on the state, which Remove destroys.
void ColliderSpace::QueueExit(const ColliderState &state, const OverlapRecord &record)
{
	for (std::size_t i = 0; i < state.listeners.size(); ++i)
		if (record.enteredMask >> i & 1)
			pendingEvents.push_back(
				{EventKind::Exit, state.listeners[i], {&state.collider, record.other, record.object}});
}

void ColliderSpace::Dispatch(const PendingEvent &pending)
{
	Component *component = pending.subscriber.component;
	// Exits also reach a listener that has stopped running but still exists, to close the enters
	// it received.
	if (!component || (!component->IsRunning() && pending.kind != EventKind::Exit))
		return;
	if (pending.kind != EventKind::Exit)
	{
		// An earlier callback may have removed either collider. Then no enter is sent, and so no exit later.
		const Collider *own = pending.event.own, *other = pending.event.other;
		if (!own || !other || !own->state || !other->state)
			return;
		ColliderState &state = *own->state;
		// Looked up afresh, because earlier callbacks may have changed the records and the order
		// of the listeners since UpdateOverlaps queued the event.
		OverlapRecord *record = FindRecord(state, pending.event.other.Identity());
		const auto subscriber = std::find_if(state.listeners.begin(), state.listeners.end(),
											 [&](const TriggerSubscriber &known)
											 { return known.component == pending.subscriber.component; });
		if (!record || subscriber == state.listeners.end())
			return;
		const std::uint32_t bit = 1u << (subscriber - state.listeners.begin());
		// Set before the callback runs, so that removing the collider inside OnTriggerEnter
		// already queues the matching exit.
		if (pending.kind == EventKind::Enter)
			record->enteredMask |= bit;
		else if (!(record->enteredMask & bit))
			return;
	}
	// An exception is reported here, and the remaining events are still sent.
	try
	{
		if (pending.kind == EventKind::Enter)
			pending.subscriber.listener->OnTriggerEnter(pending.event);
		else if (pending.kind == EventKind::Stay)
			pending.subscriber.stay->OnTriggerStay(pending.event);
		else
			pending.subscriber.listener->OnTriggerExit(pending.event);
	}
	catch (...)
	{
		Detail::ReportCallbackError(component);
	}
}

}
