#pragma once

#include "ui/framework/panels/UIBase.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class ICharacterData;

// For each hand, the ammunition in the weapon and in the inventory. A hand's root is active while its weapon needs
// ammunition; a weapon without a magazine shows only the reserve.
class UIAmmoAmount : public UIBase
{
public:
	static void Describe(ClassInfo<UIAmmoAmount> &c);

	Ref<SceneObject> uiRightHandAmmoRoot, uiLeftHandAmmoRoot;
	TextRef uiTextRightHandCurrentAmmo, uiTextRightHandReserveAmmo, uiTextLeftHandCurrentAmmo,
		uiTextLeftHandReserveAmmo;

	void UpdateData(ICharacterData &character);
};

}
