#pragma once

#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class UINpcDialog;

struct UINpcDialogMenuAction
{
	// What the answer leads to.
	enum class Kind
	{
		Plain,
		Confirm, // carries out what the dialog offers
		NewQuest,
		OngoingQuest,
		DoneQuest, // ready to be handed in
	};

	std::string title;
	int menuIndex = 0;
	Kind kind = Kind::Plain;
};

// One answer in the NPC window. A Button on its own object is the primary one for a confirming answer.
class UINpcDialogMenu : public UISelectionEntry<UINpcDialogMenuAction>
{
public:
	static void Describe(ClassInfo<UINpcDialogMenu> &c);

	TextRef uiTextTitle;
	Ref<SceneObject> newQuestObject, ongoingQuestObject, doneQuestObject; // marks
	Ref<UINpcDialog> uiNpcDialog;                                         // set by the window

	void OnClickMenu();

protected:
	void UpdateData() override;
};

}
