#pragma once

#include <deque>
#include <vector>

#include "engine/net/wire/WireTypes.h"
#include "engine/physics/collision/TriggerListener.h"
#include "entity/movement/BaseEntityMovement.h"

namespace Talvaro
{

class CapsuleCollider;
class RigidBody;

// Moves an entity of the 3D game with a capsule and a rigid body: walks on ground and slopes, jumps, falls and swims,
// by keys or along the navigation mesh to a clicked place.
class RigidBodyEntityMovement : public BaseEntityMovement, public TriggerListener
{
public:
	static void Describe(ClassInfo<RigidBodyEntityMovement> &c);

	// Template values, in units and seconds.
	float stoppingDistance = 0.1f;
	float jumpHeight = 2.0f;
	float gravityRate = 1.0f; // below 1 the entity counts as grounded wherever it is
	float backwardMoveSpeedRate = 0.75f;
	float groundCheckDistance = 0.1f;
	float groundCheckDistanceWhileJump = 0.01f;
	float stickToGroundHelperDistance = 0.5f;
	float underWaterThreshold = 0.75f; // the part of the capsule in the water from which it swims
	bool isBoat = false;
	bool autoSwimToSurface = false;
	bool useNavMeshForKeyMovement = false;
	// The animation moves the entity in these cases, not its speed.
	bool useRootMotionForMovement = false, useRootMotionForAirMovement = false;
	bool useRootMotionForJump = false, useRootMotionForFall = false;

	bool isUnderWater = false;
	float currentWaterThreshold = 0.0f; // the part in the water, as last measured

	float StoppingDistance() const override { return stoppingDistance; }
	void StopMove() override;
	void KeyMovement(Vector3 moveDirection, MovementState movementState) override;
	void PointClickMovement(Vector3 position) override;
	void SetLookRotation(const Quaternion &rotation) override;
	Quaternion GetLookRotation() const override;
	void Teleport(Vector3 position) override;
	Vector3 FindGroundedPosition(Vector3 fromPosition, float findDistance) const override { return fromPosition; }

	bool HasNavPaths() const { return !navPaths.empty(); }
	bool IsGrounded() const { return isGrounded; }
	float JumpVerticalSpeed() const;

	// The distance that an animation moved its figure in this frame, for those that move by it.
	void ApplyRootMotion(Vector3 distance);

	void EntityAwake() override;
	void EntityOnSetup(NetworkSetup &net) override;
	void EntityFixedUpdate() override;

	void OnTriggerEnter(const TriggerTouch &touch) override;
	void OnTriggerExit(const TriggerTouch &touch) override;
	LayerMask TriggerLayers() const override;

protected:
	// For the depth of water.
	virtual LayerMask GroundLayerMask() const;

	void ComponentOnEnable() override;
	void ComponentOnDisable() override;

private:
	void NetFuncTriggerJump();
	void NetFuncPointClickMovement(Vector3 position);
	void NetFuncKeyMovement(PackedDirection direction, MovementState movementState);
	void NetFuncUpdateYRotation(std::int16_t yaw);

	void TakeInput(Vector3 direction, MovementState movementState);
	void FindWay(Vector3 position);
	void Face(float yaw);
	void RequestTriggerJump();

	void UpdateMovement(float time);
	void CheckWater();
	void CheckGround();
	void Move(Vector3 direction, float time);
	void StickToGround();
	void ProbeDepth();
	std::optional<Vector3> GroundBelow(float reach) const; // its normal

	RigidBody *body = nullptr; // on the same object, as the collider
	CapsuleCollider *capsule = nullptr;

	std::deque<Vector3> navPaths; // corners still ahead
	Vector3 tempInputDirection = Zero;
	MovementState tempMovementState{};
	float tempTargetDistance = -1.0f; // to the next corner, on the level

	bool isGrounded = true, previouslyGrounded = true;
	bool isJumping = false;    // wanted in the next step
	bool applyingJump = false; // on the way up, and down until it lands
	Vector3 groundContactNormal = Up;
	std::vector<Ref<Collider>> waterColliders; // it is in, the last one entered counts
};

}
