#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/core/scene/SceneObject.h"

namespace Talvaro
{

// The components of one peer that have steps in its frames, and the objects that end with the frame.
// Steps run in the order in which the components were made; late steps by the place of their class first.
class SceneSteps
{
public:
	void Add(Component &component);
	void Remove(Component &component);

	void Start(); // those that have no start step behind them yet
	void Frame();
	void LateFrame();
	void PhysicsStep();

	// Ended at the end of the frame.
	void End(SceneObject &object) { endingObjects.push_back(&object); }
	void End(Component &component) { endingComponents.push_back(&component); }
	// Left everything already; only the memory waits for the end of the frame, since a method of it may be running.
	void Bury(SceneObject &object) { graveObjects.push_back(&object); }
	void Bury(Component &component) { graveComponents.push_back(&component); }
	void EndAll();

private:
	friend class SceneObject;

	struct Entry
	{
		Component *component;
		std::uint64_t order; // of the class, then of the making
	};
	// A list that can grow and shrink while it is walked. New ones are merged in before the next walk.
	struct List
	{
		std::vector<Entry> entries;
		std::vector<Entry> added;
		int gaps = 0;
		void Settle();
		void Remove(Component &component, std::uint64_t order);
	};

	template <class F> static void Walk(List &list, F step);
	static std::uint64_t LateOrder(const Component &component);

	std::vector<Ref<Component>> starting;
	List frame, late, physics;
	int activations = 0; // that are running, one inside the other
	std::vector<SceneObject *> movedMeanwhile;
	std::vector<SceneObject *> endingObjects, graveObjects;
	std::vector<Component *> endingComponents, graveComponents;
};

}
