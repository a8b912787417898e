#include "ui/game/home/UIDiscoveryEntry.h"

namespace Talvaro
{

void UIDiscoveryEntry::Describe(ClassInfo<UIDiscoveryEntry> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Field("formatKeyName", &UIDiscoveryEntry::formatKeyName);
	c.Field("formatKeyLevel", &UIDiscoveryEntry::formatKeyLevel);
	c.Field("uiTextName", &UIDiscoveryEntry::uiTextName);
	c.Field("uiTextLevel", &UIDiscoveryEntry::uiTextLevel);
}

void UIDiscoveryEntry::UpdateData()
{
	uiTextName.Format(formatKeyName, EscapeTags(Data().characterName));
	uiTextLevel.Format(formatKeyLevel, Data().level);
}

}
