#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/items/ItemType.h"
#include "core/skills/SkillType.h"
#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

class IPlayerCharacterData;
class MobileMovementJoystick;
class UICharacterHotkey;
class UICharacterHotkeyAssigner;
class UICharacterHotkeyJoystickEventHandler;
class UICharacterItem;
class UICharacterSkill;
enum class HotkeyType : std::uint8_t;

// The hotkey bar, and the peer's aim state. While a slot aims, the controllers ignore clicks and fire. With a mouse the
// aim follows the pointer until a click or "Activate" uses the slot; by touch, the slot's joystick aims and fires.
class UICharacterHotkeys : public UIBase
{
public:
	struct UICharacterHotkeyPair
	{
		std::string hotkeyId;
		Ref<UICharacterHotkey> ui;
		static void Describe(ClassInfo<UICharacterHotkeyPair> &c);
	};

	static void Describe(ClassInfo<UICharacterHotkeys> &c);

	// What its slots accept.
	std::vector<ItemType> filterItemTypes{ItemType::Armor,    ItemType::Shield, ItemType::Weapon, ItemType::Potion,
										  ItemType::Building, ItemType::Pet,    ItemType::Mount,  ItemType::Skill};
	std::vector<SkillType> filterSkillTypes{SkillType::Active, SkillType::CraftItem};
	std::vector<UICharacterHotkeyPair> uiCharacterHotkeys; // several slots may show one id
	Ref<UICharacterHotkeyAssigner> uiCharacterHotkeyAssigner;
	// Templates, copied for each slot.
	Ref<UICharacterSkill> uiCharacterSkillPrefab;
	Ref<UICharacterItem> uiCharacterItemPrefab;
	Ref<MobileMovementJoystick> hotkeyAimJoyStickPrefab;
	Ref<LayoutRect> hotkeyCancelArea; // shown during a drag; lifting the finger there cancels
	Event<> onAim;                    // one of its slots begins to aim

	// A slot whose id the character has no record for keeps what it shows.
	void UpdateData(IPlayerCharacterData &character);
	void RegisterHotkeyJoystick(UICharacterHotkeyJoystickEventHandler &handler);
	void Hide() override;

	// The slot that is aiming, or null.
	static UICharacterHotkey *UsingHotkey();
	static std::optional<Vector3> HotkeyAimPosition();
	// Whether anything would drive the slot's aim: a running bar and, by touch, the slot's joystick.
	static bool CanAim(const UICharacterHotkey &slot);
	// Cancels the running aim and begins that of `slot`, if any. Ignored while a joystick aims.
	static void SetUsingHotkey(UICharacterHotkey *slot);
	// Ends the aim and, unless cancelled, uses the slot at the aimed position.
	static void FinishHotkeyAimControls(bool isCancel);
	// Uses or aims a skill or an item that is on no slot, through a hidden one.
	static void SetupAndUseOtherHotkey(HotkeyType type, const std::string &relateId);
	static UICharacterHotkey &OtherHotkey();

protected:
	void OnCreate() override;
	void OnEnable() override;
	void OnStart() override { InitSlots(); }
	void OnUpdate() override;
	void OnDisable() override;

private:
	void InitSlots();
	void UpdateHotkeyInputs();
	void UpdateHotkeyMobileInputs();

	std::vector<Ref<UICharacterHotkeyJoystickEventHandler>> joysticks;
	bool hasInitSlots = false;
};

}
