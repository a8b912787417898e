#pragma once

#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class IEquipmentItem;
class UIAttributeAmounts;

// The level, class and attributes needed to wear an item. Level and attributes are compared with the local player's.
class UIEquipmentItemRequirement : public UISelectionEntry<const IEquipmentItem *>
{
public:
	static void Describe(ClassInfo<UIEquipmentItemRequirement> &c);

	UILocaleKeySetting formatKeyRequireLevel = UIFormatKeys::UI_FORMAT_REQUIRE_LEVEL;
	UILocaleKeySetting formatKeyRequireLevelNotEnough = UIFormatKeys::UI_FORMAT_REQUIRE_LEVEL;
	UILocaleKeySetting formatKeyRequireClass = UIFormatKeys::UI_FORMAT_REQUIRE_CLASS;
	TextRef uiTextRequireLevel, uiTextRequireClass;
	Ref<UIAttributeAmounts> uiRequireAttributeAmounts;

protected:
	void UpdateData() override;
};

}
