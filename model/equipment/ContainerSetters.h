#pragma once

#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class BaseCharacterModel;
class GameEntityModel;

// Declares its object an equipment socket of the same name. A character model applies the setters below it when its
// template is loaded.
class EquipmentContainerSetter : public Component
{
public:
	static void Describe(ClassInfo<EquipmentContainerSetter> &c);

	Ref<SceneObject> defaultModel;
	std::vector<Ref<SceneObject>> instantiatedObjects;

	// Replaces the model's container for this object, or appends one.
	void ApplyToCharacterModel(BaseCharacterModel *characterModel) const;
};

// A marker without behaviour.
class EquipmentContainerSetter1 : public Component
{
public:
	static void Describe(ClassInfo<EquipmentContainerSetter1> &c);
};

// Declares its object an effect socket of the same name; see GameEntityModel::setEffectContainersBySetters.
class EffectContainerSetter : public Component
{
public:
	static void Describe(ClassInfo<EffectContainerSetter> &c);

	// Replaces the model's container for this object, or appends one.
	void ApplyToCharacterModel(GameEntityModel *gameEntityModel) const;
};

}
