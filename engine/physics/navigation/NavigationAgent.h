#pragma once

#include <memory>
#include <optional>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Navigation;
struct AgentState;

enum class Avoidance
{
	None, // doesn't steer around other agents, though they may avoid it
	Medium,
};

// Moves its object along the navmesh as a Detour crowd agent, until it arrives, is stopped or gets a new destination.
// It replans when obstacles change, and stops at the closest reachable point if the destination is unreachable. Path
// requests are queued and time-sliced, so thousands can be made in one frame.
class NavigationAgent : public Component
{
public:
	static void Describe(ClassInfo<NavigationAgent> &c);
	NavigationAgent();
	~NavigationAgent() override;

	// Settings; changes apply from the next frame.
	float radius = 0.5f;
	float height = 2.0f;
	float speed = 3.5f;
	float acceleration = 40.0f;
	float angularSpeed = 720.0f;   // degrees per second
	float stoppingDistance = 0.0f; // from the destination, at which it has arrived
	Avoidance avoidance = Avoidance::Medium;
	bool entersDeepWater = true;
	bool updatesPosition = true; // false: the agent doesn't move its object
	bool updatesRotation = true;

	// A stopped agent keeps the destination until it is resumed.
	void SetDestination(Vector3 value);
	std::optional<Vector3> Destination() const { return destination; } // none once it has arrived
	void ClearDestination();

	bool IsStopped() const { return isStopped; }
	void SetStopped(bool value); // keeps the destination

	// Exactly zero while idle.
	Vector3 Velocity() const { return velocity; }
	// The current position and the next corners of the path, for debug drawing.
	std::vector<Vector3> Path() const;

protected:
	void OnEnable() override;
	void OnDisable() override;

private:
	friend class Navigation;
	friend struct AgentState;

	std::optional<Vector3> destination;
	Vector3 velocity = Zero;
	bool isStopped = false;
	std::unique_ptr<AgentState> state; // null while not running
};

}
