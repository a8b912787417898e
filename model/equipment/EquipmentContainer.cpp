/*
 * Switches the objects of one equipment socket on and off. The default model is handled apart from
 * the pre-placed objects, so activating one of these does not hide it.
 */
#include "model/equipment/EquipmentContainer.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void EquipmentContainer::SetActiveDefaultModel(bool isActive) const
{
	if (defaultModel)
		defaultModel->SetActive(isActive);
}

void EquipmentContainer::DeactivateInstantiatedObjects() const
{
	for (SceneObject *object : instantiatedObjects)
		if (object)
			object->SetActive(false);
}

bool EquipmentContainer::ActivateInstantiatedObject(int index) const
{
	// Comes before the index check, so an index without an object, such as -1, still clears the
	// socket.
	DeactivateInstantiatedObjects();
	if (index < 0 || index >= std::ssize(instantiatedObjects) || !instantiatedObjects[index])
		return false;
	instantiatedObjects[index]->SetActive(true);
	return true;
}

void EquipmentContainer::Describe(ClassInfo<EquipmentContainer> &c)
{
	c.Fields<&EquipmentContainer::equipSocket, &EquipmentContainer::transform, &EquipmentContainer::defaultModel,
			 &EquipmentContainer::instantiatedObjects>();
}

}
