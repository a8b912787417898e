#pragma once

#include <span>
#include <string>

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

class BasePlayerCharacterController;
class BuildingEntity;
struct QueryHit;
struct Ray;

// The ghost of the building that the player is placing: a local copy of its template, never spawned on the network.
class BuildingPlacement
{
public:
	explicit BuildingPlacement(BasePlayerCharacterController &controller) : controller(controller) {}

	BuildingEntity *Ghost() const; // null while nothing is being placed
	BuildingEntity &Create(const BuildingEntity &prefab);
	// Creates the ghost unless there is one of this template. Returns whether it did.
	bool Ensure(const BuildingEntity &prefab);
	bool IsOf(const BuildingEntity &prefab) const { return constructingPrefab == &prefab; }
	void Destroy();
	void Rotate() const; // by 90 degrees

	// The inventory item that is being placed; empty while it is only aimed.
	void SetItem(std::string id) { buildingItemId = std::move(id); }
	bool HasLostItem() const;
	void Request() const; // if the ghost can stand where it is

	// The first hit on an area that the ghost fits, or null. Where the frames of several places overlap in the view, it
	// is the one whose middle is nearest to the aim.
	const QueryHit *FindArea(std::span<const QueryHit> hits, const Ray *aim) const;
	// These move the ghost and set its area. Where it fits none it shows red, but still follows, so that the player
	// sees what they hold.
	void MoveTo(Vector2 screenPoint) const;
	void MoveTo(const QueryHit &hit) const; // or as near to it as the character reaches
	void PutOnGround(Vector3 position, float searchHeight = 2.5f) const;

	// While the ghost awaits its confirmation: a click or a drag moves it. By touch a finger has to land on it, for
	// elsewhere a drag turns the camera and only a tap calls the ghost.
	void UpdateDrag();
	bool IsDragged() const { return isDragged; }
	void Update(float rotateAngle) const;
	// The yaw that "RotateLeft" or "RotateRight" adds in this frame.
	static float ReadRotation(float step);
	static Quaternion GroundRotation(float yaw); // clockwise; a 2D game sees the ground from above

private:
	BasePlayerCharacterController &controller;
	Ref<BuildingEntity> constructingBuildingEntity;
	Ref<const BuildingEntity> constructingPrefab;
	std::string buildingItemId;
	bool isDragged = false;
};

}
