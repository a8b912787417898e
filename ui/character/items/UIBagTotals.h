#pragma once

#include "ui/framework/widgets/UIGageValue.h"

namespace Talvaro
{

// The weight that the local player carries and their gold.
class UIBagTotals : public Component
{
public:
	static void Describe(ClassInfo<UIBagTotals> &c);

	UIGageValue uiGageWeight;
	TextRef uiTextGold;

protected:
	void OnEnable() override { OnUpdate(); }
	void OnUpdate() override;

private:
	std::optional<std::int32_t> shownGold;
};

}
