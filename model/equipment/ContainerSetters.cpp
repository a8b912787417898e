/*
 * Turns setter components placed on a model's objects into entries of that model's socket lists.
 * Each setter builds a container from its own object and name, and a shared helper stores it, so
 * applying the same setter again leaves a single entry.
 */
#include "model/equipment/ContainerSetters.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "model/base/BaseCharacterModel.h"

namespace Talvaro
{

namespace
{

template <class Container> void ReplaceOrAppend(std::vector<Container> &containers, Container container)
{
	// Containers are matched by object and not by socket name, so two objects of the same name
	// keep separate entries.
	const auto known = std::ranges::find(containers, container.transform, &Container::transform);
	if (known == containers.end())
		containers.push_back(std::move(container));
	else
		*known = std::move(container);
}

}

void EquipmentContainerSetter::Describe(ClassInfo<EquipmentContainerSetter> &c)
{
	c.Base<Component>();
	c.Fields<&EquipmentContainerSetter::defaultModel, &EquipmentContainerSetter::instantiatedObjects>();
}

void EquipmentContainerSetter::ApplyToCharacterModel(BaseCharacterModel *characterModel) const
{
	if (!characterModel)
		return LogWarning("[{}] Cannot find character model", DisplayName());
	// The values follow the field order of EquipmentContainer. A replaced entry is overwritten
	// whole, including its default model and object list.
	ReplaceOrAppend(characterModel->equipmentContainers, {Self().Name(), &Self(), defaultModel, instantiatedObjects});
}

void EquipmentContainerSetter1::Describe(ClassInfo<EquipmentContainerSetter1> &c)
{
	c.Base<Component>();
}

void EffectContainerSetter::Describe(ClassInfo<EffectContainerSetter> &c)
{
	c.Base<Component>();
}

void EffectContainerSetter::ApplyToCharacterModel(GameEntityModel *gameEntityModel) const
{
	if (!gameEntityModel)
		return LogWarning("[{}] Cannot find game entity model", DisplayName());
	ReplaceOrAppend(gameEntityModel->effectContainers, {Self().Name(), &Self()});
}

}
