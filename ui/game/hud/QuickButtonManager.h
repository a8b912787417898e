#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Switches between three pages of quick buttons. The local player's attribute "qqq" is the number of pages unlocked.
class QuickButtonManager : public Component
{
public:
	static void Describe(ClassInfo<QuickButtonManager> &c);

	Ref<SceneObject> btn1, btn2, btn3; // each is shown on its page, and turns to the next
	Ref<SceneObject> btnGroup1, btnGroup2, btnGroup3;

	void OnButtonClick1();
	void OnButtonClick2();
	void OnButtonClick3() { ShowPage(1); }

private:
	void ShowPage(int page);
};

}
