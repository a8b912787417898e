#pragma once

#include <string>
#include <vector>

#include "engine/core/object/Object.h"

namespace Talvaro
{

template <class T> class ClassInfo;
class SceneObject;

// A named socket at which a model shows equipment.
struct EquipmentContainer
{
	std::string equipSocket;
	Ref<SceneObject> transform;                        // the parent of the equipment objects
	Ref<SceneObject> defaultModel;                     // shown while nothing is equipped here
	std::vector<Ref<SceneObject>> instantiatedObjects; // pre-placed equipment, selected by index

	void SetActiveDefaultModel(bool isActive) const;
	void DeactivateInstantiatedObjects() const;
	// Leaves only this object active. Returns false if there is none at the index.
	bool ActivateInstantiatedObject(int index) const;

	static void Describe(ClassInfo<EquipmentContainer> &c);
};

}
