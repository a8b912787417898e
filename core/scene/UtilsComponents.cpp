#include "core/scene/UtilsComponents.h"

#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/dynamics2d/PhysicsWorld2D.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Renderer.h"

namespace Talvaro
{

void AutoPingPong::Describe(ClassInfo<AutoPingPong> &c)
{
	c.Base<Component>();
	c.Fields<&AutoPingPong::pingpong, &AutoPingPong::height>();
}

void AutoPingPong::OnStart()
{
	startTime = App().clock.Time();
	timer = 0.0f;
	waitingTime = 10;
}

void AutoPingPong::OnUpdate()
{
	timer += DeltaTime();
	if (timer > static_cast<float>(waitingTime))
		if (auto *box = Get<BoxCollider>())
			box->SetCenter({0.0f, -25.0f, 0.0f});
	const auto time = static_cast<float>(App().clock.Time() - startTime);
	const Vector3 position = Position();
	SetPosition({position.x, std::sin(time * pingpong) * height, position.z});
}

void AutoRotate::Describe(ClassInfo<AutoRotate> &c)
{
	c.Base<Component>();
	c.Fields<&AutoRotate::eulerAngles>();
}

void AutoRotate::OnUpdate()
{
	// Euler angles read back with a pitch of 90 degrees at most, so accumulate them here unless somebody else has
	// rotated the object.
	if (std::abs(glm::dot(FromEuler(angles), Rotation())) < 0.999999f)
		angles = Self().EulerAngles();
	angles = glm::mod(angles + eulerAngles * DeltaTime(), 360.0f);
	Self().SetEulerAngles(angles);
}

void Rotate::Describe(ClassInfo<Rotate> &c)
{
	c.Base<Component>();
}

void Rotate::OnUpdate()
{
	SetRotation(FromEuler({0.0f, 45.0f * DeltaTime(), 0.0f}) * Rotation());
}

void Billboard::Describe(ClassInfo<Billboard> &c)
{
	c.Base<Component>();
	c.Fields<&Billboard::targetCamera>();
	c.SetLateUpdateOrder(LateUpdateOrder::Cameras);
}

bool Billboard::SetupCamera()
{
	if (!targetCamera && Camera::All(App()).size() >= 4)
		targetCamera = Camera::Main(App());
	return targetCamera != nullptr;
}

void Billboard::OnEnable()
{
	SetupCamera();
}

void Billboard::OnLateUpdate()
{
	if (targetCamera)
		SetRotation(LookRotation(targetCamera->Self().Forward(), targetCamera->Self().Up()));
}

void CollisionIgnoreOption::Describe(ClassInfo<CollisionIgnoreOption> &c)
{
	c.Fields<&CollisionIgnoreOption::layer1, &CollisionIgnoreOption::layer2, &CollisionIgnoreOption::ignore>();
}

void CollisionIgnore::Describe(ClassInfo<CollisionIgnore> &c)
{
	c.Base<Component>();
	c.Fields<&CollisionIgnore::ignoreOptions>();
}

void CollisionIgnore::OnCreate()
{
	for (const CollisionIgnoreOption &option : ignoreOptions)
	{
		App().Get<PhysicsWorld>().SetLayersCollide(option.layer1, option.layer2, !option.ignore);
		App().Get<PhysicsWorld2D>().SetLayersCollide(option.layer1, option.layer2, !option.ignore);
	}
}

void Empty::Describe(ClassInfo<Empty> &c)
{
	c.Base<Component>();
	c.Methods<&Empty::empty>();
}

void FixRotation::Describe(ClassInfo<FixRotation> &c)
{
	c.Base<Component>();
	c.Fields<&FixRotation::eulerAngles>();
}

void FixRotation::OnLateUpdate()
{
	Self().SetEulerAngles(eulerAngles);
}

void FixScale::Describe(ClassInfo<FixScale> &c)
{
	c.Base<Component>();
	c.Fields<&FixScale::scale>();
}

void FixScale::OnCreate()
{
	lossyScale = Self().Scale();
}

void FixScale::OnLateUpdate()
{
	const auto localScale = [](float target, float initial) { return initial != 0.0f ? target / initial : target; };
	Self().SetLocalScale(
		{localScale(scale.x, lossyScale.x), localScale(scale.y, lossyScale.y), localScale(scale.z, lossyScale.z)});
}

void SortSpriteOrderY::Describe(ClassInfo<SortSpriteOrderY> &c)
{
	c.Base<Component>();
}

void SortSpriteOrderY::OnUpdate()
{
	if (!cacheRenderer)
		cacheRenderer = Get<Renderer>();
	if (cacheRenderer)
		cacheRenderer->SetSortingOrder(-static_cast<int>(Position().y * 100.0f));
}

}
