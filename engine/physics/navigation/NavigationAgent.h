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
	None, // walks through others, who may still go round it
	Medium,
};

// Walks its object along the navigation mesh. It goes on until it arrives, is stopped or gets another destination,
// finds a new way when blocks come or go, and ends at the nearest reachable point when there is no way to the
// destination. Ways are found over the next frames, so that thousands can be asked for at once.
class NavigationAgent : public Component
{
public:
	static void Describe(ClassInfo<NavigationAgent> &c);
	NavigationAgent();
	~NavigationAgent() override;

	// Settings; changes hold from the next frame on.
	float radius = 0.5f;
	float height = 2.0f;
	float speed = 3.5f;
	float acceleration = 40.0f;
	float angularSpeed = 720.0f;   // degrees per second
	float stoppingDistance = 0.0f; // how near is near enough
	Avoidance avoidance = Avoidance::Medium;
	bool updatesPosition = true; // off: the object stays where others put it
	bool updatesRotation = true;

	// A stopped agent keeps it until it is set going again.
	void SetDestination(Vector3 value);
	std::optional<Vector3> Destination() const { return destination; } // none once it has arrived
	void ClearDestination();

	bool IsStopped() const { return isStopped; }
	void SetStopped(bool value); // keeps the destination

	// Exactly zero when it stands.
	Vector3 Velocity() const { return velocity; }
	// The corners still ahead, for drawing.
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
	std::unique_ptr<AgentState> state; // while it takes part
};

}
