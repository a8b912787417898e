/*
 * Shows one answer of an NPC conversation and passes a click on it to the window. The window
 * supplies the answer's title, index and kind; the kind picks the mark and the button's look,
 * while the index is what goes back through SelectMenu.
 */
#include "ui/game/npc/UINpcDialogMenu.h"

#include "ui/game/npc/UINpcDialog.h"

namespace Talvaro
{

void UINpcDialogMenu::Describe(ClassInfo<UINpcDialogMenu> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UINpcDialogMenu::uiTextTitle, &UINpcDialogMenu::newQuestObject, &UINpcDialogMenu::ongoingQuestObject,
			 &UINpcDialogMenu::doneQuestObject, &UINpcDialogMenu::uiNpcDialog>();
	c.Methods<&UINpcDialogMenu::OnClickMenu>();
}

void UINpcDialogMenu::OnClickMenu()
{
	if (uiNpcDialog)
		uiNpcDialog->SelectMenu(static_cast<std::uint8_t>(Data().menuIndex));
}

void UINpcDialogMenu::UpdateData()
{
	using Kind = UINpcDialogMenuAction::Kind;
	const Kind kind = Data().kind;
	uiTextTitle.SetText(Data().title);
	// Each mark is set on or off, so an entry filled again keeps none from its earlier answer.
	// Plain and Confirm show no mark.
	SetActive(newQuestObject, kind == Kind::NewQuest);
	SetActive(ongoingQuestObject, kind == Kind::OngoingQuest);
	SetActive(doneQuestObject, kind == Kind::DoneQuest);
	if (auto *button = Get<Button>())
		button->SetVariant(kind == Kind::Confirm ? ButtonVariant::Primary : ButtonVariant::Raised);
}

}
