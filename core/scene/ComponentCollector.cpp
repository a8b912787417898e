/*
 * Keeps one component list per class for the current application, with every access passing
 * through List.
 */
#include "core/scene/ComponentCollector.h"

#include <algorithm>

namespace Talvaro
{

std::vector<Ref<Component>> &ComponentCollector::List(const ClassType &type)
{
	auto &list = Application::Current().Get<ComponentCollector>().cache[&type];
	// Pruning here means callers never see destroyed components, but any call for the same class
	// can invalidate iterators into its list.
	std::erase_if(list, [](const Ref<Component> &component) { return !component; });
	return list;
}

void ComponentCollector::Add(Component &component)
{
	List(component.Type()).push_back(&component);
}

bool ComponentCollector::Remove(Component &component)
{
	auto &list = List(component.Type());
	const auto found = std::ranges::find(list, Ref<Component>(&component));
	if (found == list.end())
		return false;
	list.erase(found);
	return true;
}

const std::vector<Ref<Component>> &ComponentCollector::Get(const ClassType &type)
{
	return List(type);
}

}
