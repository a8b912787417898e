/*
 * Chooses the highest tier that the item's level reaches and applies its materials and child
 * objects. Each level change repeats the whole choice, so levels may go down as well as up.
 */
#include "model/equipment/EquipmentEntity.h"

#include "engine/visual/scene/MaterialTraits.inl"
#include "engine/visual/scene/Renderer.h"

namespace Talvaro
{

void EquipmentEntityEffect::Describe(ClassInfo<EquipmentEntityEffect> &c)
{
	c.Fields<&EquipmentEntityEffect::level, &EquipmentEntityEffect::materials, &EquipmentEntityEffect::effectObjects>();
}

void EquipmentEntity::Describe(ClassInfo<EquipmentEntity> &c)
{
	c.Base<BaseEquipmentEntity>();
	c.Fields<&EquipmentEntity::effects>();
}

void EquipmentEntity::OnCreate()
{
	OnLevelChanged(Level()); // on a hidden character, the level is set before creation
}

void EquipmentEntity::OnLevelChanged(int newLevel)
{
	if (effects.empty())
		return;
	const EquipmentEntityEffect *tier = nullptr;
	for (const EquipmentEntityEffect &effect : effects)
	{
		// With tiers at 1, 5 and 8, level 6 picks 5. Among equal levels the later entry wins.
		if (effect.level <= newLevel && (!tier || effect.level >= tier->level))
			tier = &effect;
		for (SceneObject *object : effect.effectObjects)
			if (object)
				object->SetActive(false);
	}
	if (Renderer *renderer = Get<Renderer>())
	{
		// Saved once, before the first tier overwrites them; read later, they could be a tier's
		// materials.
		if (!defaultMaterials)
			defaultMaterials = renderer->Materials();
		renderer->SetMaterials(tier ? tier->materials : *defaultMaterials);
	}
	if (tier)
		for (SceneObject *object : tier->effectObjects)
			if (object)
				object->SetActive(true);
}

}
