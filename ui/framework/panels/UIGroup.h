#pragma once

#include <vector>

#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

// A panel that shows and hides other panels before itself.
class UIGroup : public UIBase
{
public:
	static void Describe(ClassInfo<UIGroup> &c);

	std::vector<Ref<UIBase>> subSet;

	void Show() override;
	void Hide() override;
};

}
