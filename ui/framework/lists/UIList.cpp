/*
 * Keeps a pool of template copies in which the index of an object is the index of its item.
 * Generate activates the first objects and hides the rest, so the pool grows but never shrinks.
 * Reserve and Reorder also keep the container's children in pool order, since that is the order in
 * which they are laid out.
 */
#include "ui/framework/lists/UIList.h"

#include "engine/core/object/Describe.h"
#include "ui/framework/widgets/UIDragHandler.h"

namespace Talvaro
{

void UIList::Describe(ClassInfo<UIList> &c)
{
	c.Base<Component>();
	c.Fields<&UIList::uiPrefab, &UIList::uiContainer, &UIList::doNotRemoveContainerChildren>();
}

void UIList::HideAll()
{
	RemoveContainerChildren();
	HideFrom(0);
}

void UIList::RemoveContainerChildren()
{
	// The flag is set even when there is no container yet, so a container assigned after the first
	// call isn't emptied. With doNotRemoveContainerChildren the flag stays unset.
	if (doNotRemoveContainerChildren || std::exchange(removedContainerChildren, true) || !uiContainer)
		return;
	// Backwards, so that a child that leaves the container doesn't shift those still to be
	// visited.
	for (int i = static_cast<int>(uiContainer->Children().size()) - 1; i >= 0; --i)
	{
		// An entry template that lies in the container is kept, out of sight.
		SceneObject *child = uiContainer->Child(i);
		child->SetActive(false);
		if (uiPrefab != child)
			child->Destroy();
	}
}

void UIList::Reserve(std::size_t count)
{
	RemoveContainerChildren();
	if (!uiPrefab || !uiContainer)
		return;
	const bool hasGaps =
		std::ranges::any_of(uis, [](const Ref<SceneObject> &ui) { return !ui; }); // destroyed by others
	uis.resize(std::max(count, uis.size()));
	for (std::size_t i = 0; i < count; ++i)
		if (!uis[i])
		{
			uis[i] = &Instantiate(*uiPrefab, {.parent = uiContainer, .active = false});
			if (uis[i])
				uis[i]->SetLocalScale(One);
		}
	// A replacement is created behind the existing children. If B is missing between A and C, the
	// new B would stand after C without sorting.
	if (hasGaps)
		SortChildren();
}

void UIList::Reorder(const std::vector<std::size_t> &order)
{
	// Works from a copy, because writing in place would overwrite objects still to be moved. The
	// order 2, 0, 1 turns A, B, C into C, A, B. It must name each pool index once, or objects
	// would be lost or doubled.
	const std::vector<Ref<SceneObject>> before = uis;
	for (std::size_t i = 0; i < order.size(); ++i)
		uis[i] = before[order[i]];
	SortChildren();
}

void UIList::SortChildren()
{
	if (!uiContainer)
		return;
	// From the back, so that children that don't belong to the pool stay in front.
	int index = static_cast<int>(uiContainer->Children().size());
	for (auto ui = uis.rbegin(); ui != uis.rend(); ++ui)
	{
		SceneObject *child = *ui ? &UIDragHandler::InLayout(**ui) : nullptr;
		// The index only moves for children that lie in the container. With the children X, A, B
		// and the pool B, A, first A goes to index 2, then B is already at 1, and X stays in
		// front.
		if (child && child->Parent() == uiContainer && uiContainer->Child(--index) != child)
			child->SetSiblingIndex(index);
	}
}

SceneObject *UIList::Activate(std::size_t index)
{
	if (index >= uis.size() || !uis[index])
		Reserve(index + 1);
	// Reserve adds nothing without a template or container, so the index may still be outside the
	// pool; the result is then null.
	SceneObject *ui = index < uis.size() ? uis[index].Get() : nullptr;
	if (ui)
		ui->SetActive(true);
	return ui;
}

void UIList::HideFrom(std::size_t index)
{
	for (; index < uis.size(); ++index)
		if (uis[index])
			uis[index]->SetActive(false);
}

}
