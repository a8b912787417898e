/*
 * Fills optional title, description and icon widgets from a game data asset, and skips the text
 * widgets and icon that aren't assigned.
 */
#include "ui/framework/lists/UIGameDataEntry.h"

#include "core/game/BaseGameData.h"

namespace Talvaro
{

void ShowTitleAndIcon(const BaseGameData *data, const TextRef &title, const UILocaleKeySetting &format, Image *icon)
{
	if (title)
		title.Format(format, data ? data->Title() : LanguageManager::GetUnknowTitle());
	if (!icon)
		return;
	icon->SetPicture(data ? data->icon : nullptr);
	// The picture is cleared and the image deactivated for missing data too, so a reused entry
	// doesn't keep the icon of its former asset.
	SetActive(icon, data && data->icon);
}

void GameDataView::ShowGameData(const BaseGameData *data) const
{
	ShowTitleAndIcon(data, uiTextTitle, formatKeyTitle, imageIcon);
	if (uiTextDescription)
		uiTextDescription.Format(formatKeyDescription,
								 data ? data->Description() : LanguageManager::GetUnknowDescription());
}

}
