#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

class IPlayerCharacterData;
class MobileMovementJoystick;
class UICharacterHotkey;
class UICharacterHotkeyJoystickEventHandler;
enum class HotkeyType : std::uint8_t;

// The hotkey bar, and the peer's aim state. While a slot aims, the controllers ignore clicks and fire. With a mouse the
// aim follows the pointer until a click or "Activate" uses the slot; by touch, the slot's joystick aims and fires.
class UICharacterHotkeys : public UIBase
{
public:
	static void Describe(ClassInfo<UICharacterHotkeys> &c);

	struct UICharacterHotkeyPair
	{
		std::string hotkeyId;
		Ref<UICharacterHotkey> ui;
		static void Describe(ClassInfo<UICharacterHotkeyPair> &c);
	};
	std::vector<UICharacterHotkeyPair> uiCharacterHotkeys; // several slots may show one id
	Ref<MobileMovementJoystick> hotkeyAimJoyStickPrefab;   // template
	Ref<LayoutRect> hotkeyCancelArea;                      // shown during a drag; lifting the finger there cancels

	void UpdateData(IPlayerCharacterData &character);
	void RegisterHotkeyJoystick(UICharacterHotkeyJoystickEventHandler &handler);

	// The slot that is aiming, or null.
	static UICharacterHotkey *UsingHotkey();
	static std::optional<Vector3> HotkeyAimPosition();
	// Cancels the running aim and begins that of `slot`, if any. Ignored while a joystick aims.
	static void SetUsingHotkey(UICharacterHotkey *slot);
	// Ends the aim and, unless cancelled, uses the slot at the aimed position.
	static void FinishHotkeyAimControls(bool isCancel);
	// Uses or aims a skill or an item that is on no slot, through a hidden one.
	static void SetupAndUseOtherHotkey(HotkeyType type, const std::string &relateId);
	static UICharacterHotkey &OtherHotkey();

protected:
	void OnUpdate() override;
	void OnDisable() override;

private:
	void UpdateHotkeyInputs();
	void UpdateHotkeyMobileInputs();

	std::vector<Ref<UICharacterHotkeyJoystickEventHandler>> joysticks;
};

}
