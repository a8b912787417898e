#pragma once

#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Shows one copy of a template for each item of a collection. The copies are pooled: item i always uses object i, and
// objects are only made for a collection that is longer than any before.
class UIList : public Component
{
public:
	static void Describe(ClassInfo<UIList> &c);

	Ref<SceneObject> uiPrefab;
	Ref<SceneObject> uiContainer;
	bool doNotRemoveContainerChildren = false;

	// Calls onGenerateEntry(index, item, object) for each item. Without template or container the object is null.
	template <class Items, class Callback> void Generate(const Items &items, Callback &&onGenerateEntry)
	{
		RemoveContainerChildren();
		std::size_t count = 0;
		for (const auto &item : items)
		{
			onGenerateEntry(static_cast<int>(count), item, Activate(count));
			++count;
		}
		HideFrom(count);
	}
	void HideAll();
	// Destroys the sample entries that content placed in the container, once.
	void RemoveContainerChildren();

	const std::vector<Ref<SceneObject>> &Pool() const { return uis; }
	// Grows the pool to `count` objects, if it has a template and a container. New objects are inactive.
	void Reserve(std::size_t count);
	// Permutes the pool and the container's children: object i becomes the former object order[i].
	void Reorder(const std::vector<std::size_t> &order);

private:
	void SortChildren(); // into the order of the pool
	SceneObject *Activate(std::size_t index);
	void HideFrom(std::size_t index);

	std::vector<Ref<SceneObject>> uis;
	bool removedContainerChildren = false;
};

}
