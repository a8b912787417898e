#pragma once

#include "core/game/GameInstance.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Changes between local and online play. A peer has one session manager at a time, and each kind of play has its own
// home scene, to which its sessions return.
class SessionSwitch : public Component
{
public:
	static void Describe(ClassInfo<SessionSwitch> &c);

	Ref<SceneObject> sessionPrefab; // holds the new session manager
	SceneReference homeScene, homeMobileScene;

	// Replaces the session manager, with all else on its root object, and loads the new home scene.
	void SwitchSession();

private:
	bool hasSwitched = false; // the old scene stays for a few more frames
};

}
