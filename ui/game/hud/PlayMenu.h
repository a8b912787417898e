#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Text;

// What a player sees over the world while there are no characters yet: the keys that help where he stands, and a menu on
// Escape to leave by.
class PlayMenu : public Component
{
public:
	static void Describe(ClassInfo<PlayMenu> &c);

	Ref<SceneObject> window;
	Ref<SceneObject> hint;
	Ref<Text> hintText;

	void GoOn();
	void LeaveWorld();
	void Quit();

protected:
	void OnFrame() override;
};

}
