#include "model/base/Direction2DFacing.h"

#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/scene/Camera.h"
#include "entity/base/BaseGameEntity.h"

namespace Talvaro
{

void Direction2DFacing::Describe(ClassInfo<Direction2DFacing> &c)
{
	c.Base<Component>();
	c.Fields<&Direction2DFacing::turnSpeed>();
}

void Direction2DFacing::OnUpdate()
{
	const auto *entity = GetInParents<BaseGameEntity>();
	if (!entity)
		return;
	const Vector2 direction = entity->Direction2D();
	// Up is away from the viewer. Without a direction the figure faces them.
	const float yaw = direction == Vector2(0.0f) ? 180.0f : glm::degrees(std::atan2(direction.x, direction.y));
	Self().SetLocalRotation(
		RotateTowards(Self().LocalRotation(), FromEuler({0.0f, yaw, 0.0f}), turnSpeed * DeltaTime()));
	// Measured from the camera, for a large map would reach beyond its clip planes.
	if (const Camera *camera = Camera::Main(App()); camera && camera->isOrthographic)
		Self().SetLocalPosition({Vector2(Self().LocalPosition()), entity->Position().y - camera->Position().y});
}

}
