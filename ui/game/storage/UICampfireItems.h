#pragma once

#include <vector>

#include "engine/ui/widgets/Control.h"
#include "ui/game/storage/UIStorageItems.h"

namespace Talvaro
{

class CampFireEntity;
class PlayerBuilding;

// The storage window of a campfire, with its state and its buttons. Farm plots and pens are campfires too.
class UICampfireItems : public UIStorageItems
{
public:
	static void Describe(ClassInfo<UICampfireItems> &c);

	TextRef uiTextTurnOnElapsed;
	std::vector<Ref<SceneObject>> turnOnObjects, turnOffObjects; // active while it burns, or while it doesn't
	// Active for one that converts items and is no farm plot, or for a farm plot. A pen has neither.
	std::vector<Ref<SceneObject>> fireObjects, farmObjects;
	TextRef uiTextHint;       // what to put in
	Ref<Control> buttonLight; // disabled without fuel, and while the player is busy
	Ref<Control> buttonSow;   // disabled while a crop stands

	CampFireEntity *CampFire() const;
	void OnClickTurnOn();
	void OnClickTurnOff();

protected:
	void UpdateUI() override;

private:
	void RequestInReach(bool (PlayerBuilding::*request)(ObjectId));
};

}
