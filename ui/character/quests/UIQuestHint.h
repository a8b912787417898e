#pragma once

#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// Tells the local player who has a quest for them, so that there is always something to do next.
class UIQuestHint : public UISelectionEntryBase
{
public:
	static void Describe(ClassInfo<UIQuestHint> &c);

	UILocaleKeySetting formatKeyHint = UIFormatKeys::UI_FORMAT_SIMPLE; // gets the NPC's name and that of their map
	TextRef uiTextTitle, uiTextHint;
	Ref<SceneObject> hintRoot; // inactive while nobody offers a quest

	void SetAnyData(const std::any &) final {}
	std::any GetAnyData() const final { return {}; }

protected:
	void UpdateData() override {}
	void UpdateUI() override;
};

}
