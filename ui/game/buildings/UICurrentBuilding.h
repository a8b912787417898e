#pragma once

#include <vector>

#include "ui/framework/panels/UIBase.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class BasePlayerCharacterController;

// The menu of the controller's target building. It doesn't open without one, and closes when that is gone. Every
// button deselects the building and closes the menu. Destroying asks first.
class UICurrentBuilding : public UIBase
{
public:
	static void Describe(ClassInfo<UICurrentBuilding> &c);

	TextRef textTitle;
	std::vector<Ref<SceneObject>> lockableObjects, lockedObjects, unlockedObjects; // active for such a building
	Ref<Button> buttonDestroy, buttonSetPassword, buttonLock, buttonUnlock, buttonActivate;

	void Show() override;
	void OnClickDeselect();
	void OnClickDestroy();
	void OnClickSetPassword();
	void OnClickLock();
	void OnClickUnlock();
	void OnClickActivate();

protected:
	void OnUpdate() override;

private:
	void CallAndHide(void (BasePlayerCharacterController::*operation)());
};

}
