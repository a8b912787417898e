#pragma once

#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/TriggerListener.h"

namespace Talvaro
{

class BasePlayerCharacterEntity;
class DamageElement;

// A fatigue zone: tires each player inside at an interval, on the server. It needs a trigger collider on its object,
// on the layer that raycasts ignore, and a SunEntity in the scene.
class AreaDamage : public Component, public TriggerListener
{
public:
	static void Describe(ClassInfo<AreaDamage> &c);

	// Template values.
	bool destroyBuildings = false, damageAnimals = false; // without effect
	DamageElement *damageElement = nullptr;               // resisted as this element; default: the game's
	int dayDamageAmount = 0, nightDamageAmount = 0;
	float damageInterval = 1.0f; // seconds of game time

	void OnTriggerEnter(const TriggerEvent &event) override;
	void OnTriggerExit(const TriggerEvent &event) override;
	LayerMask TriggerLayers() const override;

protected:
	void OnUpdate() override;

private:
	struct Visitor
	{
		Ref<SceneObject> object;
		Ref<BasePlayerCharacterEntity> player;
		int overlaps = 0;
		float elapsed = 0.0f; // towards their next tick
	};

	void Tire(BasePlayerCharacterEntity &player) const;

	std::vector<Visitor> visitors;
};

}
