#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "control/camera/ObstacleFader.h"
#include "engine/core/scene/Component.h"
#include "engine/physics/collision/Query.h"

namespace Talvaro
{

class Camera;
struct Ray;

// Whether a query reports what the camera has faded or cut away.
enum class FadedParts
{
	Skip,
	Report,
};

// An orbit camera rig. Late in every frame it places itself behind its target at a given pitch, yaw and distance. It
// can pull in front of walls, or fade them. Without a target it holds still.
class FollowCamera : public Component
{
public:
	static void Describe(ClassInfo<FollowCamera> &c);

	struct ZoomByAspectRatioSetting
	{
		int width = 0, height = 0;
		float zoomDistance = 0.0f;

		float Aspect() const { return static_cast<float>(width) / static_cast<float>(height); }
		static void Describe(ClassInfo<ZoomByAspectRatioSetting> &c);
	};

	Ref<Camera> targetCamera; // default: the camera on this object
	Ref<SceneObject> target;
	Vector3 targetOffset = Zero;              // along the rig's right, the target's up and the rig's forward axis
	float xRotation = 0.0f, yRotation = 0.0f; // pitch and yaw, in degrees
	bool useTargetYRotation = false;
	float zoomDistance = 10.0f; // metres; the size of an orthographic camera

	// Overrides zoomDistance while the camera's aspect ratio is within 2.5 % of a setting's.
	bool zoomByAspectRatio = false;
	std::vector<ZoomByAspectRatioSetting> zoomByAspectRatioSettings{
		{16, 9, 0.0001f}, {16, 10, 1.75f}, {3, 2, 3.0f}, {4, 3, 5.5f}, {5, 4, 7.0f}};

	// The wall spring pulls the camera in front of the first obstacle behind the target.
	bool enableWallHitSpring = false;
	LayerMask wallHitLayerMask = AllLayers;
	std::optional<LayerMask> wallHitLayerMaskUnderRoof; // replaces the mask there, to pass through the faded walls
	Triggers wallHitQueryTriggerInteraction = Triggers::Ignore;
	// Above 0, a sphere cast keeps this distance from walls, so that the near plane can't cut into them. At 0, a ray
	// puts the camera onto the wall. With a radius, it steps aside or back where a wall's edge or eaves would bring it
	// much nearer.
	float wallHitRadius = 0.0f;
	float wallHitRecoverySpeed = 0.0f; // with a radius: easing rate per second once the view is clear; 0: at once
	// With a radius: colliders and triggers that keep the camera out unless it looks at a point inside them.
	LayerMask waterLayerMask = 0;

	// The obstacle fade, and the search for a roof. Outside, only layers fade that the wall spring lets through.
	bool enableWallHitSpring2 = false;
	LayerMask wallHitLayerMask2 = AllLayers;
	Triggers wallHitQueryTriggerInteraction2 = Triggers::Ignore;

	Camera *CacheCamera() const;
	SceneObject &CacheCameraTransform() const;
	// From the rig to the point that it looks at, after the wall spring.
	float CurrentDistance() const { return currentDistance; }
	// The distance from the point that it looks at up to the roof, or 0 without one.
	float RoofCheck() const;
	// Whether the object is see-through because it blocks the view.
	bool IsFaded(const SceneObject &object) const { return fader.IsFaded(object); }
	// Makes the object see-through; to be repeated in every frame.
	void Fade(SceneObject &object) { fader.Fade(object); }
	// Turns the view until the point lies in its centre. Needs a target.
	void LookAt(Vector3 point);
	// All hits along the ray, nearest first, as the player sees them: past the unseen bounds of the map and what is
	// faded or cut away, except for doors and furniture, which can still be used. The result lies in `buffer`.
	std::span<QueryHit> RaycastVisible(const Ray &ray, std::span<QueryHit> buffer, float distance, LayerMask layers,
									   FadedParts fadedParts = FadedParts::Skip) const;
	bool CanSee(Vector3 point) const;
	// True for the ground, and for a wall or a roof unless it is see-through there. Trunks and posts hide nothing.
	bool IsOpaque(const QueryHit &hit) const;

protected:
	void OnCreate() override;
	void OnLateUpdate() override;
	void OnDisable() override { fader.RestoreAll(); }

	bool IsIsometric() const; // it can't be turned, so it shows the target through all walls

private:
	bool IsWall(const QueryHit &hit) const;       // it hides what is behind it, unless it is see-through
	bool IsSeeThrough(const QueryHit &hit) const; // since it would hide the target
	bool IsCutAway(Vector3 point) const;
	void UpdateZoomByAspectRatio(const Camera &camera);
	// Both return a position that the camera can reach from `from` without passing a wall.
	Vector3 SpringByRay(Vector3 from, Vector3 backward, LayerMask mask) const;
	Vector3 SweepTo(Vector3 from, Vector3 to, LayerMask mask, Triggers triggers) const;
	void StepAside(const Quaternion &heading, Vector3 backward, LayerMask mask, float kept);
	// The greatest distance, up to `distance`, from which no roof hides the target's middle.
	float VisibleDistance(Vector3 middle, Vector3 backward, float distance, LayerMask mask) const;
	void FadeObstacles(bool passesWalls);

	// The target's last known pose.
	Vector3 prevTargetPosition = Zero, prevTargetUp = Up;
	float prevTargetYRotation = 0.0f;

	Vector3 targetPosition = Zero; // the point that it looks at
	float currentDistance = 0.0f;
	float springCompression = 0.0f; // metres by which walls shorten zoomDistance
	Vector3 sidestep = Zero;        // metres along its heading's axes
	ObstacleFader fader;
	std::array<QueryHit, 64> obstacleHits;
};

}
