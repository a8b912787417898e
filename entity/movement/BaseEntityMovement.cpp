#include "entity/movement/BaseEntityMovement.h"

#include <utility>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/net/replication/NetworkTransform.h"
#include "world/buildings/LineOfSight.h"

namespace Talvaro
{

void BaseEntityMovement::Describe(ClassInfo<BaseEntityMovement> &c)
{
	c.Base<Component>();
}

Vector3 BaseEntityMovement::LatestPosition() const
{
	return netTransform ? netTransform->LatestPosition() : Position();
}

void BaseEntityMovement::EntityAwake()
{
	netTransform = &Self().GetOrAdd<NetworkTransform>();
	constexpr float speedTolerance = 1.5f;
	netTransform->maxOwnerSpeed = [this] { return MaxSpeed() * speedTolerance; };
	netTransform->canOwnerMove = [this](Vector3 from, Vector3 to) { return CanHaveMoved(from, to); };
}

bool BaseEntityMovement::CanHaveMoved(Vector3 from, Vector3 to)
{
	isBeyondWall = false;
	if (netTransform->HasRefusedOwner())
	{
		CacheEntity().ResumeLateUpdates(); // which put it back
		return false;
	}
	if (IsWayFree(from, to))
		return true;
	// A crowd can press somebody into a wall. They come out again, and until then the last place holds.
	if (IsInWall(to))
		return false;
	// With some positions lost, the way led around a corner.
	const double now = App().clock.UnscaledTime();
	const bool maySearch = now >= nextSearchTime;
	isBeyondWall = !maySearch || !IsWayAround(from, to);
	if (isBeyondWall)
		CacheEntity().ResumeLateUpdates();
	if (isBeyondWall && maySearch)
		nextSearchTime = now + 1.0;
	return !isBeyondWall;
}

void BaseEntityMovement::EntityLateUpdate()
{
	const bool hasClientAuthority = CacheEntity().movementSecure == MovementSecure::NotSecure;
	netTransform->ownerCanSend = hasClientAuthority;
	netTransform->ownerInterpolates = !hasClientAuthority;

	BaseGameEntity &entity = CacheEntity();
	if (!hasClientAuthority || !entity.IsServer() || entity.IsOwnerClient())
		return;
	if (netTransform->HasRefusedOwner() || std::exchange(isBeyondWall, false))
		entity.Teleport(netTransform->LatestPosition());
}

float BaseEntityMovement::MaxSpeed() const
{
	return CacheEntity().MaxMoveSpeed();
}

void BaseEntityMovement::StayBeforeWalls(Vector3 center, const RaycastToWall &raycast)
{
	constexpr float maxStep = 1.0f; // whoever moves farther was teleported by the server
	constexpr float margin = 0.15f; // less than any body's radius
	const Vector3 from = std::exchange(previousCenter, center).value_or(center), step = center - from;
	const float length = Length(step);
	const auto wall = length > 0.0f && length < maxStep ? raycast(from, step / length, length + margin) : std::nullopt;
	if (!wall)
		return;
	previousCenter = from + wall->normal * 0.05f;
	Self().SetPosition(Position() + *previousCenter - center);
}

void BaseEntityMovement::ComponentOnEnable()
{
	netTransform->SetEnabled(true);
	previousCenter.reset();
}
void BaseEntityMovement::ComponentOnDisable()
{
	netTransform->SetEnabled(false);
}

bool BaseEntityMovement::IsSimulatedLocally() const
{
	const BaseGameEntity &entity = CacheEntity();
	return entity.movementSecure == MovementSecure::ServerAuthoritative ? entity.IsServer() : entity.IsOwnerClient();
}

bool BaseEntityMovement::IsServerAuthoritative() const
{
	return CacheEntity().movementSecure == MovementSecure::ServerAuthoritative;
}

}
