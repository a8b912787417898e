#include "ui/framework/lists/UIGameDataEntry.h"

#include "core/game/BaseGameData.h"

namespace Talvaro
{

void GameDataView::ShowGameData(const BaseGameData *data) const
{
	if (uiTextTitle)
		uiTextTitle.Format(formatKeyTitle, data ? data->Title() : LanguageManager::GetUnknowTitle());
	if (uiTextDescription)
		uiTextDescription.Format(formatKeyDescription,
								 data ? data->Description() : LanguageManager::GetUnknowDescription());
	if (!imageIcon)
		return;
	imageIcon->SetPicture(data ? data->icon : nullptr);
	SetActive(imageIcon, data && data->icon);
}

}
