#pragma once

#include "ui/game/home/UICharacterList.h"

namespace Talvaro
{

// A panel for a layout that shows the hosts apart from the address field. It has no behaviour of its own.
class UIDiscoveryList : public UIBase
{
public:
	static void Describe(ClassInfo<UIDiscoveryList> &c)
	{
		c.Base<UIBase>();
		c.Fields<&UIDiscoveryList::uiCharacterList>();
	}

	Ref<UICharacterList> uiCharacterList;
};

}
