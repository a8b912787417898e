#pragma once

#include <unordered_map>
#include <vector>

#include "engine/core/scene/Application.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Components that registered themselves, by their class. Those that are gone drop out by themselves.
class ComponentCollector
{
public:
	static void Add(Component &component);
	// The first time that it stands there; false when it doesn't.
	static bool Remove(Component &component);
	// Of exactly this class, in the order in which they came.
	static const std::vector<Ref<Component>> &Get(const ClassType &type);

private:
	static std::vector<Ref<Component>> &List(const ClassType &type);

	std::unordered_map<const ClassType *, std::vector<Ref<Component>>> cache;
};

// Registers the components of class T that stand beside it.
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
