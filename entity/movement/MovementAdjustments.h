#pragma once

#include "engine/physics/collision/Colliders.h"
#include "entity/base/BaseGameEntityComponent.h"

// Parts of an entity that follow its posture on every peer: standing, crouching, crawling or swimming.
namespace Talvaro
{

enum class Posture
{
	Stand,
	Crouch,
	Crawl,
	Swim,
};
Posture PostureOf(const BaseGameEntity &entity);

// The shape of the capsule on the same object.
class MovementColliderAdjustment : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	struct Settings
	{
		Vector3 center = Zero;
		float radius = 0.0f;
		float height = 0.0f;
		CapsuleAxis direction = CapsuleAxis::X;
		static void Describe(ClassInfo<Settings> &c);
	};
	static void Describe(ClassInfo<MovementColliderAdjustment> &c);

	Settings standSettings, crouchSettings, crawlSettings, swimSettings;

	void EntityLateUpdate() override;

private:
	bool isAdjusted = false;
	Posture current = Posture::Stand;
};

// The place of an object below the entity, such as the one that the camera looks at.
class MovementTransformAdjustment : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	struct Settings
	{
		Vector3 localPosition = Zero;
		static void Describe(ClassInfo<Settings> &c);
	};
	static void Describe(ClassInfo<MovementTransformAdjustment> &c);

	Ref<SceneObject> targetTransform;
	float translateSpeed = 5.0f; // units per second
	Settings standSettings, crouchSettings, crawlSettings, swimSettings;

	void EntityLateUpdate() override;
};

}
