#pragma once

#include <optional>
#include <vector>

#include "engine/visual/scene/SurfaceMaterial.h"
#include "model/equipment/BaseEquipmentEntity.h"

namespace Talvaro
{

// One tier of an equipment's look.
struct EquipmentEntityEffect
{
	int level = 0;                               // the lowest item level that uses it
	std::vector<MaterialPtr> materials;          // for the renderer on the equipment's root
	std::vector<Ref<SceneObject>> effectObjects; // children that are active in this tier only
	static void Describe(ClassInfo<EquipmentEntityEffect> &c);
};

// Equipment whose look changes with its level, in tiers. Tiers replace the level glow of the character model; without
// tiers the materials are left alone.
class EquipmentEntity : public BaseEquipmentEntity
{
public:
	static void Describe(ClassInfo<EquipmentEntity> &c);

	std::vector<EquipmentEntityEffect> effects; // in any order

	bool HasLevelLook() const override { return !effects.empty(); }

protected:
	void OnCreate() override;
	void OnLevelChanged(int newLevel) override;

private:
	std::optional<std::vector<MaterialPtr>> defaultMaterials; // the look below the first tier
};

}
