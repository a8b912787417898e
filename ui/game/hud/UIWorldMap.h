#pragma once

#include <vector>

#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

class Camera;
class LayoutRect;

// The map window. While it is open, an overhead camera renders the whole scene into the texture that it shows.
class UIWorldMap : public UIBase
{
public:
	static void Describe(ClassInfo<UIWorldMap> &c);

	Ref<Camera> cameraPrefab;     // its height counts from the player's; on a landscape it shows all of the land
	Ref<Camera> flatCameraPrefab; // in a 2D game
	Ref<SceneObject> homePin;     // a child of the map's picture; marks the respawn point, if that is on this map
	Ref<SceneObject> homeToken;   // the pin only shows while this object is active
	// Holds the Warp button. Shown with the token to a living player who is also the server: nobody else can warp.
	Ref<SceneObject> returnHome;
	Ref<SceneObject> playerPin; // a child of the map's picture
	// At the top or the bottom of the pin, where it covers no place name, else in place of one.
	Ref<LayoutRect> playerLabel;
	// Each child of the scene's object "Places" that has a text "PLACE_<map>_<child>" gets a label with that text.
	Ref<SceneObject> placeLabelPrefab;
	Ref<SceneObject> placeLabelContainer; // as large as the map's picture

protected:
	void OnUpdate() override;
	void OnDisable() override;

private:
	void FitToLand();
	void CreatePlaceLabels(const std::string &mapName);
	void MoveTo(SceneObject &pin, Vector3 worldPosition) const;
	void ArrangePlaceLabels() const;
	Vector2 PointOn(const LayoutRect &sheet, Vector3 worldPosition) const;
	Vector2 KeepOffArrow(Vector2 center, Vector2 size) const;
	// `center` counts from that of the map's picture, y up.
	static bool Overlaps(const SceneObject &label, Vector2 center, Vector2 size);

	Ref<Camera> camera;
	std::vector<std::pair<Ref<SceneObject>, Vector3>> placeLabels; // with their world positions
};

}
