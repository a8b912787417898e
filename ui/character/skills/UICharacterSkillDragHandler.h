#pragma once

#include "ui/framework/widgets/UIDragHandler.h"

namespace Talvaro
{

class BaseSkill;
class UICharacterHotkey;
class UICharacterSkill;

// Lets the skill entry on its object be dragged onto a hotkey. One that came from a hotkey and is released outside any
// drop target clears that hotkey.
class UICharacterSkillDragHandler : public UIDragHandler
{
public:
	enum class SourceLocation
	{
		Skills = 0,
		Hotkey = 1,
	};

	static void Describe(ClassInfo<UICharacterSkillDragHandler> &c);

	SourceLocation sourceLocation = SourceLocation::Skills;
	Ref<UICharacterSkill> uiCharacterSkill;   // the row, for Skills
	Ref<UICharacterHotkey> uiCharacterHotkey; // the slot, for Hotkey

	void SetupForSkills(UICharacterSkill *ui);
	void SetupForHotkey(UICharacterHotkey *hotkey);
	UICharacterSkill *CacheUI() const;
	// The skill that the entry showed when the drag began; it may be bound anew meanwhile.
	BaseSkill *DraggedSkill() const { return draggedSkill; }
	UICharacterHotkey *SourceSlot() const; // the slot that it came from, while that still holds it

	bool CanDrag() const override;
	void OnBeginDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override;

protected:
	void OnStart() override;

private:
	BaseSkill *draggedSkill = nullptr;
};

}
