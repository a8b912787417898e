#pragma once

#include <unordered_map>
#include <vector>

#include "engine/core/scene/Application.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// A per-peer registry of components by class. Destroyed components are removed automatically.
class ComponentCollector
{
public:
	static void Add(Component &component);
	// Removes the first occurrence. Returns false if there is none.
	static bool Remove(Component &component);
	// The components of exactly this class, in registration order.
	static const std::vector<Ref<Component>> &Get(const ClassType &type);

private:
	static std::vector<Ref<Component>> &List(const ClassType &type);

	std::unordered_map<const ClassType *, std::vector<Ref<Component>>> cache;
};

// Registers the components of class T on its own scene object.
template <class T> class BaseComponentRegister : public Component
{
protected:
	void OnCreate() override
	{
		for (T *component : Self().template GetAll<T>())
			ComponentCollector::Add(*component);
	}
};

}
