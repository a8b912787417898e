#pragma once

#include <optional>

#include "character/records/CharacterHotkey.h"
#include "engine/ui/input/Keys.h"
#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

class BaseSkill;
class CharacterItem;
class CharacterSkill;
class ICustomAimController;
class UICharacterHotkeyAssigner;
class UICharacterHotkeys;
class UICharacterItem;
class UICharacterSkill;

// One slot of the hotkey bar. It shows a skill or an item of the local player and uses it on a click or on its key.
// What has aim controls is aimed first; see UICharacterHotkeys.
class UICharacterHotkey : public UISelectionEntry<CharacterHotkey>
{
public:
	static void Describe(ClassInfo<UICharacterHotkey> &c);

	Key key = Key::None;
	// Each is taken from the bar if it is null.
	Ref<UICharacterHotkeyAssigner> uiCharacterHotkeyAssigner;
	Ref<UICharacterSkill> uiCharacterSkill;
	Ref<UICharacterItem> uiCharacterItem;
	// Active while it shows nothing; while its item is equipped; while it aims.
	Ref<SceneObject> objectEmpty, objectEquipped, objectAiming;

	void Setup(UICharacterHotkeys *owner, UICharacterHotkeyAssigner *assigner, CharacterHotkey value, int index);
	UICharacterHotkeys *Bar() const;                // null for the hidden slot
	int IndexOfData() const { return indexOfData; } // in the character's list; -1 without a record
	const std::string &HotkeyId() const { return Data().hotkeyId; }
	bool Holds(HotkeyType type, std::string_view relateId) const
	{
		return Data().type == type && Data().relateId == relateId;
	}
	bool IsAssigned() const; // one of its entries is shown
	bool IsAttack() const { return isAttack; }

	bool CanAssignCharacterItem(const Shared<CharacterItem> &item) const;
	bool CanAssignCharacterSkill(const Shared<CharacterSkill> &skill) const;
	bool CanAssignSkill(const BaseSkill *skill) const;
	// Asks the server to change what the slot holds.
	void RequestAssign(HotkeyType type, const std::string &relateId) const;
	void OnClickAssign();

	// Uses the slot or begins to aim it. Any running aim is cancelled; if that was this slot's, nothing else happens.
	void OnClickUse();
	void Use(std::optional<Vector3> aimPosition);
	std::optional<Vector3> UpdateAimControls(Vector2 axes);
	void FinishAimControls(bool isCancel);

protected:
	void UpdateData() override;
	void OnUpdate() override;

private:
	void CancelAim() const;
	void ShowSkill();
	void ShowItem(const Shared<CharacterItem> &item, int index);

	Ref<UICharacterHotkeys> bar;
	int indexOfData = -1;

	// What it uses. The pointers are to game data, which outlives the slot.
	std::string usingId;
	BaseSkill *usingSkill = nullptr;
	std::int16_t usingSkillLevel = 0;
	bool isAttack = false;                         // its skill, or that of its scroll, is meant for enemies
	ICustomAimController *aimController = nullptr; // its skill or item, if that has aim controls
};

class UICharacterHotkeySelectionManager : public UISelectionManagerOf<UICharacterHotkey>
{
};
}
