#pragma once

#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class BuildingArea;
class BuildingEntity;

// On a ghost: shows the marker of every free area nearby that the ghost fits.
class BuildingAreaMarkers : public Component
{
public:
	static void Describe(ClassInfo<BuildingAreaMarkers> &c);

protected:
	void OnUpdate() override;
	void OnDisable() override;

private:
	struct Marker
	{
		Ref<BuildingArea> area;
		Ref<SceneObject> object;
	};

	std::vector<BuildingArea *> FindFreeAreas(const BuildingEntity &ghost) const;
	void ShowOnly(const std::vector<BuildingArea *> &areas);

	std::vector<Marker> markers;
	float untilSearch = 0.0f; // seconds
};

}
