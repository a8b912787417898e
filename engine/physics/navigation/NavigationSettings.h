#pragma once

#include "engine/core/scene/Component.h"
#include "engine/physics/collision/Layers.h"

namespace Talvaro
{

// How the navigation mesh of a scene is built; one anywhere in the scene. A scene without it takes these defaults.
class NavigationSettings : public Component
{
public:
	static void Describe(ClassInfo<NavigationSettings> &c);

	float agentRadius = 0.5f; // the mesh keeps this far from walls
	float agentHeight = 2.0f;
	float maxSlope = 45.0f; // degrees
	float maxStep = 0.4f;
	float cellSize = 0.25f;         // finer finds narrower gaps and takes longer
	std::vector<int> ignoredLayers; // colliders that are neither ground nor hindrance
};

}
