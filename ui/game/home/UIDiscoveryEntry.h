#pragma once

#include "session/lan/DiscoveryData.h"
#include "ui/framework/lists/UISelectionManager.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// A host on the local network: the name and level of its character.
class UIDiscoveryEntry : public UISelectionEntry<DiscoveryData>
{
public:
	static void Describe(ClassInfo<UIDiscoveryEntry> &c);

	UILocaleKeySetting formatKeyName = UIFormatKeys::UI_FORMAT_SIMPLE, formatKeyLevel = UIFormatKeys::UI_FORMAT_LEVEL;
	TextRef uiTextName, uiTextLevel;

protected:
	void UpdateData() override;
};

class UIDiscoveryEntrySelectionManager : public UISelectionManagerOf<UIDiscoveryEntry>
{
};

}
