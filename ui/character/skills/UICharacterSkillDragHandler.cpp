/*
 * Lets a skill be dragged out of the skill list or a hotkey slot. A Setup method names the source
 * first, since CanDrag refuses without one. OnBeginDrag then remembers the skill on show, and
 * OnEndDrag asks a source slot to clear itself if nothing took the drop.
 */
#include "ui/character/skills/UICharacterSkillDragHandler.h"

#include "core/skills/BaseSkill.h"
#include "ui/character/hotkeys/UICharacterHotkey.h"
#include "ui/character/skills/UICharacterSkill.h"
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

void UICharacterSkillDragHandler::Describe(ClassInfo<UICharacterSkillDragHandler> &c)
{
	c.Base<UIDragHandler>();
}

void UICharacterSkillDragHandler::SetupForSkills(UICharacterSkill *ui)
{
	sourceLocation = SourceLocation::Skills;
	uiCharacterSkill = ui;
}

void UICharacterSkillDragHandler::SetupForHotkey(UICharacterHotkey *hotkey)
{
	sourceLocation = SourceLocation::Hotkey;
	uiCharacterHotkey = hotkey;
}

UICharacterSkill *UICharacterSkillDragHandler::CacheUI() const
{
	return Get<UICharacterSkill>();
}

UICharacterHotkey *UICharacterSkillDragHandler::SourceSlot() const
{
	UICharacterHotkey *slot = sourceLocation == SourceLocation::Hotkey ? uiCharacterHotkey.Get() : nullptr;
	// A slot that got another skill during the drag no longer counts as the source, so releasing
	// the old one cannot wipe the new one.
	return slot && draggedSkill && slot->Holds(HotkeyType::Skill, draggedSkill->Id()) ? slot : nullptr;
}

bool UICharacterSkillDragHandler::CanDrag() const
{
	return sourceLocation == SourceLocation::Hotkey ? uiCharacterHotkey.Get() != nullptr
													: uiCharacterSkill.Get() != nullptr;
}

void UICharacterSkillDragHandler::OnBeginDrag(const PointerEvent &event)
{
	if (IsDragging())
		return;
	UIDragHandler::OnBeginDrag(event);
	const UICharacterSkill *entry = CacheUI() ? CacheUI() : uiCharacterSkill.Get();
	// The base call may not start a drag, so IsDragging is asked again; without a drag no skill is
	// remembered.
	draggedSkill = entry && IsDragging() ? entry->Skill() : nullptr;
	// The card of the selected skill may lie over the hotkeys.
	if (draggedSkill && uiCharacterSkill && uiCharacterSkill->selectionManager)
		uiCharacterSkill->selectionManager->DeselectSelectedUI();
}

void UICharacterSkillDragHandler::OnEndDrag(const PointerEvent &event)
{
	UIDragHandler::OnEndDrag(event);
	// SourceSlot compares with draggedSkill, so it has to be asked before the reset below.
	if (const UICharacterHotkey *slot = SourceSlot(); slot && !isDropped && !event.isCancelled)
		slot->RequestAssign(HotkeyType::None, {});
	draggedSkill = nullptr;
}

void UICharacterSkillDragHandler::OnStart()
{
	UIDragHandler::OnStart();
	if (UICharacterSkill *entry = CacheUI())
		rootTransform = &entry->CacheRoot();
}

}
