#pragma once

#include <vector>

#include "engine/physics/collision/TriggerListener.h"
#include "engine/visual/scene/SurfaceMaterial.h"
#include "entity/combat/DamageableHitBox.h"

namespace Talvaro
{

class BuildingEntity;
class Renderer;

// A solid part of a building: its collider forwards hits and clicks to the building. On a ghost it also reports what it
// overlaps and colours the renderer on its object.
class BuildingMaterial : public DamageableHitBox, public TriggerListener
{
public:
	static void Describe(ClassInfo<BuildingMaterial> &c);

	enum class State
	{
		Unknow,
		Default,
		CanBuild,
		CannotBuild,
	};

	// The look of a ghost: the materials if there are any, otherwise the colour as a tint.
	std::vector<MaterialPtr> canBuildMaterials, cannotBuildMaterials;
	Color canBuildColor{0.0f, 1.0f, 0.0f, 1.0f}, cannotBuildColor{1.0f, 0.0f, 0.0f, 1.0f};

	BuildingEntity *Building() const;
	// The building that a collider's object is a part of, or null.
	static BuildingEntity *BuildingOf(const SceneObject &object);

	State CurrentState() const { return currentState; }
	void SetCurrentState(State value);

	// A ghost can't be built over anything on these.
	static constexpr LayerMask OverlapLayers = ~(MaskOf(Layers::TransparentEffects) | MaskOf(Layers::IgnoreRaycasts));
	// Called when the building becomes a ghost. Until then the material costs the physics world nothing.
	void ListenForOverlaps();
	LayerMask TriggerLayers() const override;
	void OnTriggerEnter(const TriggerEvent &event) override;
	void OnTriggerExit(const TriggerEvent &event) override;

protected:
	void OnCreate() override;
	void OnStart() override;

private:
	BuildingEntity *Ghost() const;

	Ref<Renderer> renderer;
	std::vector<MaterialPtr> defaultMaterials;
	Color defaultColor;
	State currentState = State::Unknow;
};

}
