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

constexpr float BuildingEffectLifetime = 4.0f;     // seconds
constexpr float SinkTime = 2.6f;                   // seconds
constexpr float SinkTilt = 9.0f, SinkShake = 0.7f; // degrees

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
		Instantiate(*effect, Position()).Destroy(BuildingEffectLifetime);
}

Routine BuildingEffects::Sink()
{
	const Vector3 position = Position();
	const Quaternion rotation = Rotation();
	for (float time = 0.0f; time < SinkTime;)
	{
		co_await NextFrame{};
		time += DeltaTime();
		const float sunk = time * time / (SinkTime * SinkTime);
		const Vector3 angles(SinkTilt * sunk * std::min(height, 1.0f), 0.0f, SinkShake * std::sin(time * 40.0f));
		Self().SetPositionAndRotation(position - Up * (height + 0.3f) * sunk, rotation * FromEuler(angles));
	}
}

}
