#pragma once

#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

class Camera;

// The map window. While it is open, an overhead camera renders the whole scene into the texture that it shows.
class UIWorldMap : public UIBase
{
public:
	static void Describe(ClassInfo<UIWorldMap> &c);

	Ref<Camera> cameraPrefab;     // its height counts from the player's
	Ref<Camera> flatCameraPrefab; // in a 2D game
	Ref<SceneObject> homePin;     // a child of the map's picture; marks the respawn point, if that is on this map
	Ref<SceneObject> homeToken;   // the pin only shows while this object is active
	// Holds the Warp button. Shown with the token to a living player who is also the server: nobody else can warp.
	Ref<SceneObject> returnHome;

protected:
	void OnUpdate() override;
	void OnDisable() override;

private:
	Ref<Camera> camera;
};

}
