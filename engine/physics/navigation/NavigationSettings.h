#pragma once

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/Layers.h"

namespace Talvaro
{

// The navmesh bake settings of a scene. Put one on any object; a scene without one uses these defaults.
class NavigationSettings : public Component
{
public:
	static void Describe(ClassInfo<NavigationSettings> &c);

	float agentRadius = 0.5f; // the navmesh is eroded by this distance from walls
	float agentHeight = 2.0f;
	float maxSlope = 45.0f; // degrees
	float maxStep = 0.4f;
	float cellSize = 0.25f;         // voxel size: smaller resolves narrower gaps but bakes slower
	std::vector<int> ignoredLayers; // colliders on these layers are left out of the bake
};

}
