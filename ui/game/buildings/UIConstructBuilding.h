#pragma once

#include "engine/ui/widgets/Control.h"
#include "ui/framework/panels/UIBase.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class BuildingEntity;

// Confirms, turns or cancels the building that the player is placing. It doesn't open without one. It changes sides on
// the screen when it would hide the building.
class UIConstructBuilding : public UIBase
{
public:
	static void Describe(ClassInfo<UIConstructBuilding> &c);

	TextRef textTitle;
	TextRef textCannotBuild;  // why the ghost can't stand where it is; hidden while it can
	Ref<Control> buttonTurn;  // disabled where the area decides the direction
	Ref<Control> buttonBuild; // disabled while it can't stand there

	void Show() override;
	void OnClickConfirmBuild();
	void OnClickCancelBuild();
	void OnClickRotate();

protected:
	void OnUpdate() override;

private:
	void KeepClearOf(const BuildingEntity &ghost);
};

}
