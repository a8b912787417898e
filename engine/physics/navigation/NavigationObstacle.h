#pragma once

#include <memory>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

struct ObstacleState;

// A navmesh obstacle: carves a box out of the navmesh while it is running, for example for a player's wall or a closed
// door. It follows its object. The navmesh shows a change a tenth of a second later. The colliders on its object and
// below are never baked into the map's navmesh, even while it is disabled.
class NavigationObstacle : public Component
{
public:
	static void Describe(ClassInfo<NavigationObstacle> &c);
	NavigationObstacle();
	~NavigationObstacle() override;

	// In local space. With a zero size, the solid colliders on the object and its descendants are carved instead.
	Vector3 center = Zero;
	Vector3 size = Zero;
	// A floor: the box is baked into the navmesh like the scene's own colliders, so that agents walk on top of it.
	bool isWalkable = false;

protected:
	void OnEnable() override;
	void OnDisable() override;

private:
	std::unique_ptr<ObstacleState> state;
};

}
