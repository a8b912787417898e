#pragma once

#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/core/scene/SceneObject.h"
#include "engine/core/scene/WorkingSet.h"

namespace Talvaro
{

// Runs the update callbacks of one peer's components and its deferred destruction. Components update in creation order;
// late updates are sorted by LateUpdateOrder first.
class UpdateScheduler
{
public:
	void Add(Component &component);
	void Remove(Component &component);

	// Spares a running component callbacks that it has no use for at present. It gets them all when it is enabled anew.
	void Pause(Component &component, unsigned phases);
	void Resume(Component &component, unsigned phases); // paused ones only; not before the next run of a phase

	// For classes with thousands of instances. A component adds its sets in OnCreate and removes them in OnDestroy; in
	// between, it and its collaborators may extend them.
	void AddWorkingSets(const Component &component) { workingSets.try_emplace(component.Identity()); }
	void RemoveWorkingSets(const Component &component) { workingSets.erase(component.Identity()); }
	WorkingSets *FindWorkingSets(const Component &component);

	void Start(); // calls OnStart on newly enabled components
	void Update();
	void LateUpdate();
	void PhysicsStep();

	// Queues destruction for the end of the frame.
	void QueueDestroy(SceneObject &object) { objectsToDestroy.push_back(&object); }
	void QueueDestroy(Component &component) { componentsToDestroy.push_back(&component); }
	// Frees an already destroyed object at the end of the frame, since one of its methods may still be on the stack.
	void DeferDelete(SceneObject &object) { objectsToDelete.push_back(&object); }
	void DeferDelete(Component &component) { componentsToDelete.push_back(&component); }
	bool IsDestructionQueued() const { return !objectsToDestroy.empty() || !componentsToDestroy.empty(); }
	void RunDestruction(); // of all that is queued
	void FreeDestroyed();
	void FlushDestroyed() { RunDestruction(), FreeDestroyed(); }

private:
	friend class SceneObject;

	struct Entry
	{
		Component *component;
		std::uint64_t order; // sort key: class order, then creation order
		const WorkingSet *workingSet;
	};
	// A sorted list that can be modified during iteration: removals leave tombstones and additions are buffered until
	// Compact.
	struct List
	{
		std::vector<Entry> entries;
		std::vector<Entry> added;
		int tombstones = 0;
		void Compact();
		void Remove(Component &component, std::uint64_t order);
	};

	template <class F> static void ForEach(List &list, F callback);
	static std::uint64_t LateUpdateKey(const Component &component);

	std::vector<Ref<Component>> starting;
	std::unordered_map<std::uint64_t, WorkingSets> workingSets; // by the component's identity
	List update, lateUpdate, physics;
	int activationDepth = 0; // nesting depth of SceneObject::Activate
	std::vector<SceneObject *> reparentedDuringActivation;
	std::vector<SceneObject *> objectsToDestroy, objectsToDelete;
	std::vector<Component *> componentsToDestroy, componentsToDelete;
};

}
