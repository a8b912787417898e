#include "world/buildings/BuildingMaterial.h"

#include "core/game/GameInstance.h"
#include "engine/core/object/Describe.h"
#include "engine/physics/collision/Colliders2D.h"
#include "engine/visual/scene/MaterialTraits.inl"
#include "engine/visual/scene/Renderer.h"
#include "world/buildings/BuildingEntity.h"

namespace Talvaro
{

void BuildingMaterial::Describe(ClassInfo<BuildingMaterial> &c)
{
	c.Base<DamageableHitBox>();
	c.Fields<&BuildingMaterial::canBuildMaterials, &BuildingMaterial::cannotBuildMaterials,
			 &BuildingMaterial::canBuildColor, &BuildingMaterial::cannotBuildColor>();
}

BuildingEntity *BuildingMaterial::Building() const
{
	return dynamic_cast<BuildingEntity *>(entity.Get());
}

BuildingEntity *BuildingMaterial::BuildingOf(const SceneObject &object)
{
	const auto *material = object.Get<BuildingMaterial>();
	return material ? material->Building() : nullptr;
}

void BuildingMaterial::SetCurrentState(State value)
{
	if (std::exchange(currentState, value) == value || value == State::Unknow || !renderer)
		return;
	const bool canBuild = value == State::CanBuild;
	const std::vector<MaterialPtr> &ghostMaterials = canBuild ? canBuildMaterials : cannotBuildMaterials;
	const bool isGhost = value != State::Default;
	const bool isTinted = isGhost && ghostMaterials.empty();
	renderer->SetMaterials(isGhost && !isTinted ? ghostMaterials : defaultMaterials);
	renderer->SetTint(!isTinted ? defaultColor : canBuild ? canBuildColor : cannotBuildColor);
}

void BuildingMaterial::ListenForOverlaps()
{
	// The physics world reads TriggerLayers when a listener is enabled.
	for (Collider *collider : Self().GetAll<Collider>())
		if (collider->IsEnabled())
		{
			collider->SetEnabled(false);
			collider->SetEnabled(true);
		}
}

LayerMask BuildingMaterial::TriggerLayers() const
{
	return Ghost() ? OverlapLayers : 0;
}

void BuildingMaterial::OnTriggerEnter(const TriggerEvent &event)
{
	BuildingEntity *ghost = Ghost();
	if (!ghost || !event.object)
		return;
	ghost->TriggerEnterEntity(event.object->Get<BaseGameEntity>());
	ghost->TriggerEnterBuildingMaterial(event.object->Get<BuildingMaterial>());
	ghost->TriggerEnterTilemap(event.object->Get<TileCollider2D>());
}

void BuildingMaterial::OnTriggerExit(const TriggerEvent &event)
{
	BuildingEntity *ghost = Ghost();
	if (!ghost || !event.object)
		return;
	ghost->TriggerExitEntity(event.object->Get<BaseGameEntity>());
	ghost->TriggerExitBuildingMaterial(event.object->Get<BuildingMaterial>());
	ghost->TriggerExitTilemap(event.object->Get<TileCollider2D>());
}

void BuildingMaterial::OnCreate()
{
	DamageableHitBox::OnCreate();
	if (const GameInstance *instance = GameInstance::Singleton())
	{
		Self().SetTag(instance->buildingTag);
		Self().SetLayer(instance->buildingLayer);
	}
	if ((renderer = Get<Renderer>()))
	{
		defaultMaterials = renderer->Materials();
		defaultColor = renderer->Tint();
	}
	currentState = State::Default;
}

void BuildingMaterial::OnStart()
{
	DamageableHitBox::OnStart();
	if (BuildingEntity *building = Building())
		building->RegisterMaterial(*this);
}

BuildingEntity *BuildingMaterial::Ghost() const
{
	BuildingEntity *building = Building();
	return building && building->IsBuildMode() ? building : nullptr;
}

}
