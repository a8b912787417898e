#include "ui/game/home/UIDiscoveryEntry.h"

namespace Talvaro
{

void UIDiscoveryEntry::Describe(ClassInfo<UIDiscoveryEntry> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIDiscoveryEntry::formatKeyName, &UIDiscoveryEntry::formatKeyLevel, &UIDiscoveryEntry::uiTextName,
			 &UIDiscoveryEntry::uiTextLevel>();
}

void UIDiscoveryEntry::UpdateData()
{
	uiTextName.Format(formatKeyName, EscapeTags(Data().characterName));
	uiTextLevel.Format(formatKeyLevel, Data().level);
}

}
