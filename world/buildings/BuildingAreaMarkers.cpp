#include "world/buildings/BuildingAreaMarkers.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics3d/PhysicsWorld.h"
#include "world/buildings/BuildingArea.h"
#include "world/buildings/BuildingEntity.h"
#include "world/buildings/BuildingMaterial.h"

namespace Talvaro
{

namespace
{

constexpr float markerRange = 12.0f;         // metres around the ghost
constexpr float markerSearchInterval = 0.2f; // seconds
constexpr float samePlaceDistance = 0.1f;
constexpr std::size_t maxMarkerHits = 2048;
}

void BuildingAreaMarkers::Describe(ClassInfo<BuildingAreaMarkers> &c)
{
	c.Base<Component>();
}

void BuildingAreaMarkers::OnUpdate()
{
	untilSearch -= UnscaledDeltaTime();
	if (const auto *ghost = Get<BuildingEntity>(); ghost && untilSearch <= 0.0f)
	{
		untilSearch = markerSearchInterval;
		ShowOnly(FindFreeAreas(*ghost));
	}
}

void BuildingAreaMarkers::OnDisable()
{
	ShowOnly({});
}

std::vector<BuildingArea *> BuildingAreaMarkers::FindFreeAreas(const BuildingEntity &ghost) const
{
	std::vector<QueryHit> hits(maxMarkerHits);
	hits.resize(static_cast<std::size_t>(
		App().Get<PhysicsWorld>().OverlapSphere(Position(), markerRange, hits, MaskOf(Self().Layer()))));

	std::vector<BuildingArea *> areas;
	std::vector<const BuildingEntity *> buildings;
	for (const QueryHit &hit : hits)
		if (auto *area = hit.Object()->Get<BuildingArea>(); area && area->marker && ghost.FitsArea(*area))
			areas.push_back(area);
		else if (const BuildingEntity *building = BuildingMaterial::BuildingOf(*hit.Object());
				 building && building != &ghost)
			buildings.push_back(building);

	std::erase_if(areas,
				  [&](const BuildingArea *area)
				  {
					  const auto standsOnIt = [&](const BuildingEntity *building) {
						  return Distance(building->Position(), area->Position()) < samePlaceDistance &&
								 building->FitsArea(*area);
					  };
					  return area->snapBuildingObject && std::ranges::any_of(buildings, standsOnIt);
				  });
	return areas;
}

void BuildingAreaMarkers::ShowOnly(const std::vector<BuildingArea *> &areas)
{
	for (const Marker &marker : markers)
		if (marker.object && std::ranges::find(areas, marker.area.Get()) == areas.end())
			marker.object->Destroy();
	std::erase_if(markers, [](const Marker &marker) { return !marker.object; });
	for (BuildingArea *area : areas)
		if (std::ranges::none_of(markers, [&](const Marker &marker) { return marker.area == area; }))
		{
			SceneObject &marker = Instantiate(*area->marker, area->Position(), area->Rotation());
			marker.SetLocalScale(area->Self().Scale());
			if (auto *frame = marker.Get<BuildingArea>())
				frame->entity = area->entity;
			markers.push_back({area, &marker});
		}
}

}
