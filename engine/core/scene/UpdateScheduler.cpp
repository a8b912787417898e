#include "engine/core/scene/UpdateScheduler.h"

#include <algorithm>

#include "engine/core/object/Event.h"
#include "engine/core/object/Prefetch.h"

namespace Talvaro
{

void SceneSteps::List::Settle()
{
	if (gaps > 0)
	{
		std::erase_if(entries, [](const Entry &entry) { return !entry.component; });
		gaps = 0;
	}
	if (added.empty())
		return;
	const auto before = [](const Entry &a, const Entry &b) { return a.order < b.order; };
	std::erase_if(added, [](const Entry &entry) { return !entry.component; });
	std::sort(added.begin(), added.end(), before);
	const auto middle = static_cast<std::ptrdiff_t>(entries.size());
	entries.insert(entries.end(), added.begin(), added.end());
	if (middle > 0 && !added.empty() && before(added.front(), entries[static_cast<std::size_t>(middle - 1)]))
		std::inplace_merge(entries.begin(), entries.begin() + middle, entries.end(), before);
	added.clear();
}

void SceneSteps::List::Remove(Component &component, std::uint64_t order)
{
	const auto place = std::lower_bound(entries.begin(), entries.end(), order,
										[](const Entry &entry, std::uint64_t value) { return entry.order < value; });
	if (place != entries.end() && place->component == &component)
	{
		place->component = nullptr;
		++gaps;
		return;
	}
	for (Entry &entry : added)
		if (entry.component == &component)
			entry.component = nullptr;
}

std::uint64_t SceneSteps::LateOrder(const Component &component)
{
	return static_cast<std::uint64_t>(component.Type().lateOrder) << 56 | component.Identity();
}

void SceneSteps::Add(Component &component)
{
	const ClassType &type = component.Type();
	if (!component.started)
	{
		if (type.hasStart)
			starting.push_back(&component);
		else
			component.started = true;
	}
	component.listed = true;
	if (type.hasFrame)
		frame.added.push_back({&component, component.Identity()});
	if (type.hasPhysicsStep)
		physics.added.push_back({&component, component.Identity()});
	if (type.hasLateFrame)
		late.added.push_back({&component, LateOrder(component)});
}

void SceneSteps::Remove(Component &component)
{
	const ClassType &type = component.Type();
	component.listed = false;
	if (type.hasFrame)
		frame.Remove(component, component.Identity());
	if (type.hasPhysicsStep)
		physics.Remove(component, component.Identity());
	if (type.hasLateFrame)
		late.Remove(component, LateOrder(component));
}

void SceneSteps::Start()
{
	// What a start step creates starts in the next round, before its own first frame.
	while (!starting.empty())
	{
		const auto now = std::exchange(starting, {});
		for (const Ref<Component> &reference : now)
		{
			Component *component = reference;
			if (!component || component->started || !component->running)
				continue;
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

template <class F> void SceneSteps::Walk(List &list, F step)
{
	list.Settle();
	const Entry *entries = list.entries.data(); // stays: additions wait in `added`
	const std::size_t count = list.entries.size();
	std::size_t i = 0;
	const Component *current = nullptr; // may leave the list before it fails
	while (i < count)
	{
		try
		{
			for (; i < count; ++i)
			{
				if (i + 4 < count)
					Fetch(entries[i + 4].component, 128);
				if (Component *component = entries[i].component)
				{
					current = component;
					step(*component);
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

void SceneSteps::Frame()
{
	Walk(frame,
		 [](Component &component)
		 {
			 if (component.started)
				 component.OnFrame();
		 });
}

void SceneSteps::LateFrame()
{
	Walk(late,
		 [](Component &component)
		 {
			 if (component.started)
				 component.OnLateFrame();
		 });
}

void SceneSteps::PhysicsStep()
{
	Walk(physics,
		 [](Component &component)
		 {
			 if (component.started)
				 component.OnPhysicsStep();
		 });
}

void SceneSteps::EndAll()
{
	// A destroy step may ask for more destructions: they belong to this frame as well.
	while (!endingObjects.empty() || !endingComponents.empty())
	{
		for (SceneObject *object : std::exchange(endingObjects, {}))
			object->DestroyNow();
		for (Component *component : std::exchange(endingComponents, {}))
			component->DestroyNow();
	}
	for (Component *component : std::exchange(graveComponents, {}))
		delete component;
	for (SceneObject *object : std::exchange(graveObjects, {}))
		delete object;
}

}
