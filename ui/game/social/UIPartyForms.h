#pragma once

#include "engine/ui/widgets/Toggle.h"
#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

// Base of the forms that ask what a party shares. A missing toggle counts as off.
class UIPartyForm : public UIBase
{
public:
	static void Describe(ClassInfo<UIPartyForm> &c);

	Ref<Talvaro::Toggle> toggleShareExp, toggleShareItem;

	using UIBase::Show;
	void Show(bool shareExp, bool shareItem);

protected:
	bool SharesExp() const { return toggleShareExp && toggleShareExp->IsOn(); }
	bool SharesItems() const { return toggleShareItem && toggleShareItem->IsOn(); }
};

class UIPartyCreate : public UIPartyForm
{
public:
	static void Describe(ClassInfo<UIPartyCreate> &c);
	void OnClickCreate();
};

class UIPartySetting : public UIPartyForm
{
public:
	static void Describe(ClassInfo<UIPartySetting> &c);
	void OnClickSetting();
};

}
