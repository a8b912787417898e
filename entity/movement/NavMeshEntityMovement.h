#pragma once

#include "entity/movement/BaseEntityMovement.h"

namespace Talvaro
{

class NavigationAgent;

// Moves the entity with a navmesh agent; key input becomes a nearby destination. It cannot jump or swim, but is cheap
// enough for large crowds.
class NavMeshEntityMovement : public BaseEntityMovement
{
public:
	static void Describe(ClassInfo<NavMeshEntityMovement> &c);

	float StoppingDistance() const override;
	void StopMove() override;
	void KeyMovement(Vector3 moveDirection, MovementState movementState) override;
	void PointClickMovement(Vector3 position) override;
	void SetLookRotation(const Quaternion &rotation) override;
	Quaternion GetLookRotation() const override { return Rotation(); }
	void Teleport(Vector3 position) override;
	Vector3 FindGroundedPosition(Vector3 fromPosition, float findDistance) const override;

	void EntityAwake() override;
	void EntityOnSetup(NetworkSetup &net) override;
	void EntityLateUpdate() override; // the crowd moves it once a frame

protected:
	void ComponentOnEnable() override;
	void ComponentOnDisable() override;

private:
	void NetFuncPointClickMovement(Vector3 position);
	void NetFuncUpdateYRotation(std::int16_t yaw);

	NavigationAgent *agent = nullptr;
};

}
