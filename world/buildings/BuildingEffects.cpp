#include "world/buildings/BuildingEffects.h"

#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/collision/Collider.h"
#include "engine/physics/navigation/NavigationObstacle.h"

namespace Talvaro
{

namespace
{

constexpr float buildingEffectLifetime = 4.0f;     // seconds
constexpr float sinkTime = 2.6f;                   // seconds
constexpr float sinkTilt = 9.0f, sinkShake = 0.7f; // degrees
}

void BuildingEffects::Describe(ClassInfo<BuildingEffects> &c)
{
	c.Base<Component>();
	c.Fields<&BuildingEffects::buildEffect, &BuildingEffects::collapseEffect, &BuildingEffects::height>();
	c.Methods<&BuildingEffects::PlayBuild, &BuildingEffects::Collapse>();
}

void BuildingEffects::PlayBuild()
{
	Play(buildEffect);
}

void BuildingEffects::Collapse()
{
	for (Collider *collider : Self().GetAllInChildren<Collider>(true))
		collider->SetEnabled(false);
	for (NavigationObstacle *obstacle : Self().GetAllInChildren<NavigationObstacle>(true))
		obstacle->SetEnabled(false);
	Play(collapseEffect);
	if (App().settings.hasGraphics)
		Sink();
}

void BuildingEffects::Play(const SceneObject *effect) const
{
	if (effect && App().settings.hasGraphics)
		Instantiate(*effect, Position()).Destroy(buildingEffectLifetime);
}

Routine BuildingEffects::Sink()
{
	const Vector3 position = Position();
	const Quaternion rotation = Rotation();
	for (float time = 0.0f; time < sinkTime;)
	{
		co_await NextFrame{};
		time += DeltaTime();
		const float sunk = time * time / (sinkTime * sinkTime);
		const Vector3 angles(sinkTilt * sunk * std::min(height, 1.0f), 0.0f, sinkShake * std::sin(time * 40.0f));
		Self().SetPositionAndRotation(position - Up * (height + 0.3f) * sunk, rotation * FromEuler(angles));
	}
}

}
