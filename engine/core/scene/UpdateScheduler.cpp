/*
 * Feeds components through one sorted list per phase and carries out queued destruction in rounds.
 * Add puts a component into the lists of the phases its class implements, and into the start queue
 * if the class has an OnStart that hasn't run yet. Changes made during a pass don't move the
 * entries being iterated: they leave null entries or wait in `added` until the next pass compacts
 * the list. Start has to run before the update passes, since these skip components that haven't
 * started.
 */
#include "engine/core/scene/UpdateScheduler.h"

#include <algorithm>

#include "engine/core/object/Event.h"
#include "engine/core/object/Prefetch.h"
#include "engine/core/scene/UpdatePhases.h"

namespace Talvaro
{

// Tombstones go before the new entries come in, so a component that was paused and resumed between
// two passes doesn't end up with two entries of the same key.
void UpdateScheduler::List::Compact()
{
	if (tombstones > 0)
	{
		std::erase_if(entries, [](const Entry &entry) { return !entry.component; });
		tombstones = 0;
	}
	if (added.empty())
		return;
	const auto before = [](const Entry &a, const Entry &b) { return a.order < b.order; };
	std::erase_if(added, [](const Entry &entry) { return !entry.component; });
	std::sort(added.begin(), added.end(), before);
	const auto middle = static_cast<std::ptrdiff_t>(entries.size());
	entries.insert(entries.end(), added.begin(), added.end());
	// A merge is needed only if the smallest new key is below the largest old one. With old keys 3
	// and 8, a new 9 is already in place, but a new 5 has to move between them.
	if (middle > 0 && !added.empty() && before(added.front(), entries[static_cast<std::size_t>(middle - 1)]))
		std::inplace_merge(entries.begin(), entries.begin() + middle, entries.end(), before);
	added.clear();
}

void UpdateScheduler::List::Remove(Component &component, std::uint64_t order)
{
	// Tombstones keep their order, so the list stays sorted for this binary search.
	const auto found = std::lower_bound(entries.begin(), entries.end(), order,
										[](const Entry &entry, std::uint64_t value) { return entry.order < value; });
	// The pointer is compared too: after a pause and a resume, the entry with this key may be a
	// tombstone while the live one still waits in `added`.
	if (found != entries.end() && found->component == &component)
	{
		found->component = nullptr;
		++tombstones;
		return;
	}
	for (Entry &entry : added)
		if (entry.component == &component)
			entry.component = nullptr;
}

std::uint64_t UpdateScheduler::LateUpdateKey(const Component &component)
{
	// The class order fills the top byte and the identity breaks ties: order 2 and identity 5 give
	// 0x0200000000000005. Identities must stay below 2^56, or they would spill into the class
	// order.
	return static_cast<std::uint64_t>(component.Type().lateUpdateOrder) << 56 | component.Identity();
}

void UpdateScheduler::Add(Component &component)
{
	if (!component.started)
	{
		// Without an OnStart there is nothing to wait for, so the component may update at once.
		if (component.Type().hasStart)
			starting.push_back(&component);
		else
			component.started = true;
	}
	component.isScheduled = true;
	Resume(component, AllUpdatePhases);
}

void UpdateScheduler::Resume(Component &component, unsigned phases)
{
	const ClassType &type = component.Type();
	// The entries keep pointers into the map, which survive a rehash. Sets that are added after
	// this call are not picked up until the component is resumed or added again.
	const WorkingSets *sets = FindWorkingSets(component);
	if (type.hasUpdate && phases & UpdatePhase)
		update.added.push_back({&component, component.Identity(), sets ? &sets->update : nullptr});
	if (type.hasPhysicsStep && phases & FixedUpdatePhase)
		physics.added.push_back({&component, component.Identity(), sets ? &sets->physicsStep : nullptr});
	if (type.hasLateUpdate && phases & LateUpdatePhase)
		lateUpdate.added.push_back({&component, LateUpdateKey(component), sets ? &sets->lateUpdate : nullptr});
}

void UpdateScheduler::Remove(Component &component)
{
	component.isScheduled = false;
	Pause(component, AllUpdatePhases);
}

void UpdateScheduler::Pause(Component &component, unsigned phases)
{
	const ClassType &type = component.Type();
	if (type.hasUpdate && phases & UpdatePhase)
		update.Remove(component, component.Identity());
	if (type.hasPhysicsStep && phases & FixedUpdatePhase)
		physics.Remove(component, component.Identity());
	if (type.hasLateUpdate && phases & LateUpdatePhase)
		lateUpdate.Remove(component, LateUpdateKey(component));
}

WorkingSets *UpdateScheduler::FindWorkingSets(const Component &component)
{
	const auto found = workingSets.find(component.Identity());
	return found == workingSets.end() ? nullptr : &found->second;
}

void UpdateScheduler::Start()
{
	// Components created by OnStart are started in the next iteration, before their first update.
	while (!starting.empty())
	{
		// The queue is swapped out because OnStart may add components, and growing the vector
		// would invalidate this loop.
		const auto now = std::exchange(starting, {});
		for (const Ref<Component> &reference : now)
		{
			Component *component = reference;
			// A component that was disabled meanwhile is dropped here; as it is still not started,
			// the next Add queues it again.
			if (!component || component->started || !component->running)
				continue;
			// Set before the call, so that an OnStart that throws isn't repeated.
			component->started = true;
			try
			{
				component->OnStart();
			}
			catch (...)
			{
				Detail::ReportCallbackError(component);
			}
		}
	}
}

template <class F> void UpdateScheduler::ForEach(List &list, F callback)
{
	list.Compact();
	const Entry *entries = list.entries.data(); // stable: new entries are buffered in `added`
	const std::size_t count = list.entries.size();
	// A tombstone's working set may be gone.
	const auto workingSetAt = [&](std::size_t index)
	{ return index < count && entries[index].component ? entries[index].workingSet : nullptr; };
	std::size_t i = 0;
	const Component *current = nullptr; // it may remove itself from the list before it throws
	while (i < count)
	{
		// The try block surrounds the loop, not each call. After an exception, the handler steps
		// past the component that threw and the outer loop enters again at the next one.
		try
		{
			for (; i < count; ++i)
			{
				if (i + 8 < count)
					Prefetch(entries[i + 8].component, 128);
				// A pipeline: the set, then its list of lines, then the lines.
				if (const WorkingSet *set = workingSetAt(i + 6))
					Prefetch(set);
				if (const WorkingSet *set = workingSetAt(i + 4))
					set->PrefetchOffsets();
				if (const WorkingSet *set = workingSetAt(i + 2))
					set->PrefetchLines();
				if (Component *component = entries[i].component)
				{
					current = component;
					callback(*component);
				}
			}
		}
		catch (...)
		{
			Detail::ReportCallbackError(current);
			++i;
		}
	}
}

void UpdateScheduler::Update()
{
	ForEach(update,
			[](Component &component)
			{
				if (component.started)
					component.OnUpdate();
			});
}

void UpdateScheduler::LateUpdate()
{
	ForEach(lateUpdate,
			[](Component &component)
			{
				if (component.started)
					component.OnLateUpdate();
			});
}

void UpdateScheduler::PhysicsStep()
{
	ForEach(physics,
			[](Component &component)
			{
				if (component.started)
					component.OnPhysicsStep();
			});
}

void UpdateScheduler::RunDestruction()
{
	// OnDestroy may request further destructions, which are handled in the same frame.
	while (IsDestructionQueued())
	{
		// Both lists are swapped out before the calls, since DestroyNow may lead to new requests;
		// those wait for the next round.
		for (SceneObject *object : std::exchange(objectsToDestroy, {}))
			object->DestroyNow();
		for (Component *component : std::exchange(componentsToDestroy, {}))
			component->DestroyNow();
	}
}

void UpdateScheduler::FreeDestroyed()
{
	for (Component *component : std::exchange(componentsToDelete, {}))
		delete component;
	for (SceneObject *object : std::exchange(objectsToDelete, {}))
		delete object;
}

}
