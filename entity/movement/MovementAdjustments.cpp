#include "entity/movement/MovementAdjustments.h"

#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

template <class T> const auto &SettingsFor(const T &adjustment, Posture posture)
{
	switch (posture)
	{
	case Posture::Crouch:
		return adjustment.crouchSettings;
	case Posture::Crawl:
		return adjustment.crawlSettings;
	case Posture::Swim:
		return adjustment.swimSettings;
	default:
		return adjustment.standSettings;
	}
}

template <class T> void DescribeSettings(ClassInfo<T> &c)
{
	c.template Base<Component>();
	c.template Fields<&T::standSettings, &T::crouchSettings, &T::crawlSettings, &T::swimSettings>();
}

}

Posture GetPosture(const BaseGameEntity &entity)
{
	if (Has(entity.GetMovementState(), MovementState::IsUnderWater))
		return Posture::Swim;
	switch (entity.GetExtraMovementState())
	{
	case ExtraMovementState::IsCrawling:
		return Posture::Crawl;
	case ExtraMovementState::IsCrouching:
		return Posture::Crouch;
	default:
		return Posture::Stand;
	}
}

void PostureAdjustment::EntityLateUpdate()
{
	const Posture posture = GetPosture(CacheEntity());
	if (posture != adjustedPosture)
		adjustedPosture = AdjustTo(posture) ? std::optional(posture) : std::nullopt;
	if (adjustedPosture)
		CacheEntity().PauseLateUpdates(*this);
}

void MovementColliderAdjustment::Settings::Describe(ClassInfo<Settings> &c)
{
	c.Fields<&Settings::center, &Settings::radius, &Settings::height, &Settings::direction>();
}

void MovementColliderAdjustment::Describe(ClassInfo<MovementColliderAdjustment> &c)
{
	DescribeSettings(c);
}

bool MovementColliderAdjustment::AdjustTo(Posture posture)
{
	const Settings &settings = SettingsFor(*this, posture);
	if (auto *capsule = Get<CapsuleCollider>())
		capsule->SetShape(settings.center, settings.radius, settings.height, settings.direction);
	return true;
}

void MovementTransformAdjustment::Settings::Describe(ClassInfo<Settings> &c)
{
	c.MainField<&Settings::localPosition>();
}

void MovementTransformAdjustment::Describe(ClassInfo<MovementTransformAdjustment> &c)
{
	DescribeSettings(c);
	c.Fields<&MovementTransformAdjustment::targetTransform, &MovementTransformAdjustment::translateSpeed>();
}

bool MovementTransformAdjustment::AdjustTo(Posture posture)
{
	SceneObject *target = targetTransform;
	if (!target)
		return true;
	const Vector3 targetPosition = SettingsFor(*this, posture).localPosition;
	if (target->LocalPosition() != targetPosition)
		target->SetLocalPosition(MoveTowards(target->LocalPosition(), targetPosition, translateSpeed * DeltaTime()));
	return target->LocalPosition() == targetPosition;
}

}
