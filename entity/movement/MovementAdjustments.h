#pragma once

#include <optional>

#include "engine/physics/collision/Colliders.h"
#include "entity/base/BaseGameEntityComponent.h"

// Components that adapt an entity to its posture on every peer: standing, crouching, crawling or swimming.
namespace Talvaro
{

enum class Posture
{
	Stand,
	Crouch,
	Crawl,
	Swim,
};
Posture GetPosture(const BaseGameEntity &entity);

// Base class of the adjustments, which do nothing while the posture stays the same.
class PostureAdjustment : public BaseGameEntityComponent<BaseGameEntity>
{
public:
	void EntityLateUpdate() final;

private:
	// Called every frame until it returns true.
	virtual bool AdjustTo(Posture posture) = 0;

	std::optional<Posture> adjustedPosture;
};

// Resizes the capsule collider on the same object to fit the posture.
class MovementColliderAdjustment : public PostureAdjustment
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

private:
	bool AdjustTo(Posture posture) override;
};

// Moves a child object, such as the camera target, to a local position that depends on the posture.
class MovementTransformAdjustment : public PostureAdjustment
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

private:
	bool AdjustTo(Posture posture) override;
};

}
