#include "entity/movement/BaseEntityMovement.h"

#include "engine/core/object/Describe.h"
#include "engine/net/replication/NetworkTransform.h"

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
}

void BaseEntityMovement::EntityLateUpdate()
{
	const bool hasClientAuthority = CacheEntity().movementSecure == MovementSecure::NotSecure;
	netTransform->ownerCanSend = hasClientAuthority;
	netTransform->ownerInterpolates = !hasClientAuthority;

	BaseGameEntity &entity = CacheEntity();
	if (!hasClientAuthority || !entity.IsServer() || entity.IsOwnerClient())
		return;
	constexpr float speedTolerance = 1.5f;
	netTransform->maxOwnerSpeed = entity.MaxMoveSpeed() * speedTolerance;
	if (netTransform->HasRefusedOwner())
		entity.Teleport(netTransform->LatestPosition());
}

void BaseEntityMovement::ComponentOnEnable()
{
	netTransform->SetEnabled(true);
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
