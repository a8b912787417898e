#pragma once

#include "engine/ui/widgets/Image.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class BaseGameData;

// Shows the asset's title, or the placeholder, and its icon. The image is inactive without one.
void ShowTitleAndIcon(const BaseGameData *data, const TextRef &title, const UILocaleKeySetting &format, Image *icon);

// The title, description and icon of a game data asset, all optional. Missing data shows the placeholder texts.
struct GameDataView
{
	UILocaleKeySetting formatKeyTitle = UIFormatKeys::UI_FORMAT_SIMPLE;
	UILocaleKeySetting formatKeyDescription = UIFormatKeys::UI_FORMAT_SIMPLE;
	TextRef uiTextTitle, uiTextDescription;
	Ref<Image> imageIcon; // inactive without an icon

	void ShowGameData(const BaseGameData *data) const;
};

// An entry for an asset of the class T. An empty subclass can be registered as it is.
template <class T> class UIGameDataEntry : public UISelectionEntry<T *>, public GameDataView
{
public:
	template <class Derived> static void Describe(ClassInfo<Derived> &c)
	{
		c.template Base<UISelectionEntryBase>();
		c.template Fields<&Derived::formatKeyTitle, &Derived::formatKeyDescription, &Derived::uiTextTitle,
						  &Derived::uiTextDescription, &Derived::imageIcon>();
	}

protected:
	void UpdateData() override { ShowGameData(this->Data()); }
};

}
