#include "ui/framework/widgets/UIFollowWorldPosition.h"

#include "engine/core/object/Describe.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/visual/scene/Camera.h"

namespace Talvaro
{

void UIFollowWorldPosition::Describe(ClassInfo<UIFollowWorldPosition> &c)
{
	c.Base<Component>();
	c.Fields<&UIFollowWorldPosition::targetCamera, &UIFollowWorldPosition::targetPosition,
			 &UIFollowWorldPosition::damping, &UIFollowWorldPosition::snapDistance>();
	c.SetLateUpdateOrder(LateUpdateOrder::Cameras);
}

bool UIFollowWorldPosition::SetupCamera()
{
	if (!targetCamera)
		targetCamera = Camera::Main(App());
	return targetCamera != nullptr;
}

void UIFollowWorldPosition::OnEnable()
{
	group = &GetOrAdd<CanvasGroup>();
	followed.reset();
}

void UIFollowWorldPosition::OnLateUpdate()
{
	if (!SetupCamera())
		return;
	const Vector3 projected = targetCamera->WorldToScreen(targetPosition);
	const bool isBehind = projected.z <= 0.0f;
	if (group)
		group->SetOpacity(isBehind ? 0.0f : opacity);
	if (isBehind)
		return followed.reset();

	const Vector2 wanted(projected);
	if (followed && damping > 0.0f && glm::length(wanted - *followed) < snapDistance)
		followed = *followed + (wanted - *followed) * Clamp01(damping * DeltaTime());
	else
		followed = wanted;
	SetPosition({*followed + screenOffset, 0.0f});
}

void UIFollowWorldObject::Describe(ClassInfo<UIFollowWorldObject> &c)
{
	c.Base<Component>();
	c.MainField<&UIFollowWorldObject::targetObject>();
}

void UIFollowWorldObject::SetTargetObject(SceneObject *value)
{
	targetObject = value;
	UpdatePosition();
}

void UIFollowWorldObject::UpdatePosition()
{
	if (targetObject)
		CachePositionFollower().targetPosition = targetObject->Position();
}

UIFollowWorldPosition &UIFollowWorldObject::CachePositionFollower()
{
	if (positionFollower)
		return *positionFollower;
	auto &follower = GetOrAdd<UIFollowWorldPosition>();
	positionFollower = &follower;
	return follower;
}

}
