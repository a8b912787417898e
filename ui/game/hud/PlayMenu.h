#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Text;

// A minimal HUD: a context-sensitive key hint, and a menu on Escape for leaving the world.
class PlayMenu : public Component
{
public:
	static void Describe(ClassInfo<PlayMenu> &c);

	Ref<SceneObject> window;
	Ref<SceneObject> hint;
	Ref<Text> hintText;

	void Resume();
	void LeaveWorld();
	void Quit();

protected:
	void OnUpdate() override;
};

}
