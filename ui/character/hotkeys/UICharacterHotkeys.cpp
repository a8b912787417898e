#include "ui/character/hotkeys/UICharacterHotkeys.h"

#include "character/records/IPlayerCharacterData.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "control/input/InputManager.h"
#include "control/touch/MobileMovementJoystick.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "ui/character/hotkeys/UICharacterHotkey.h"
#include "ui/character/hotkeys/UICharacterHotkeyJoystickEventHandler.h"
#include "ui/game/hud/BaseUISceneGameplay.h"

namespace Talvaro
{

namespace
{

struct HotkeyAim
{
	Ref<UICharacterHotkey> slot;
	std::optional<Vector3> position;
	std::uint64_t startFrame = 0;
};

HotkeyAim &CurrentHotkeyAim()
{
	return Application::Current().Get<HotkeyAim>();
}

}

void UICharacterHotkeys::UICharacterHotkeyPair::Describe(ClassInfo<UICharacterHotkeyPair> &c)
{
	c.Field("hotkeyId", &UICharacterHotkeyPair::hotkeyId);
	c.Field("ui", &UICharacterHotkeyPair::ui);
}

void UICharacterHotkeys::Describe(ClassInfo<UICharacterHotkeys> &c)
{
	c.Base<UIBase>();
	c.Field("uiCharacterHotkeys", &UICharacterHotkeys::uiCharacterHotkeys);
	c.Field("hotkeyAimJoyStickPrefab", &UICharacterHotkeys::hotkeyAimJoyStickPrefab);
	c.Field("hotkeyCancelArea", &UICharacterHotkeys::hotkeyCancelArea);
}

void UICharacterHotkeys::UpdateData(IPlayerCharacterData &character)
{
	for (const auto &[hotkeyId, slot] : uiCharacterHotkeys)
		if (slot && !hotkeyId.empty())
		{
			const int index = IndexOfHotkey(character, hotkeyId);
			slot->SetData(index < 0 ? CharacterHotkey{.hotkeyId = hotkeyId} : *character.Hotkeys()[index]);
		}
}

void UICharacterHotkeys::RegisterHotkeyJoystick(UICharacterHotkeyJoystickEventHandler &handler)
{
	joysticks.emplace_back(&handler);
}

UICharacterHotkey *UICharacterHotkeys::UsingHotkey()
{
	return CurrentHotkeyAim().slot;
}

std::optional<Vector3> UICharacterHotkeys::HotkeyAimPosition()
{
	return CurrentHotkeyAim().position;
}

void UICharacterHotkeys::SetUsingHotkey(UICharacterHotkey *slot)
{
	const UICharacterHotkey *aiming = UsingHotkey();
	if (const auto *joystick = aiming ? aiming->Get<UICharacterHotkeyJoystickEventHandler>() : nullptr;
		joystick && joystick->IsDragging())
		return;
	FinishHotkeyAimControls(true);
	CurrentHotkeyAim() = {.slot = slot, .startFrame = Application::Current().clock.FrameCount()};
}

void UICharacterHotkeys::FinishHotkeyAimControls(bool isCancel)
{
	const HotkeyAim aim = std::exchange(CurrentHotkeyAim(), {});
	if (!aim.slot)
		return;
	aim.slot->FinishAimControls(isCancel);
	if (!isCancel)
		aim.slot->Use(aim.position);
}

void UICharacterHotkeys::SetupAndUseOtherHotkey(HotkeyType type, const std::string &relateId)
{
	UICharacterHotkey &slot = OtherHotkey();
	slot.SetData({.type = type, .relateId = relateId});
	slot.OnClickUse();
}

UICharacterHotkey &UICharacterHotkeys::OtherHotkey()
{
	struct HiddenSlot
	{
		Ref<UICharacterHotkey> slot;
	};
	Application &app = Application::Current();
	Ref<UICharacterHotkey> &slot = app.Get<HiddenSlot>().slot;
	if (!slot)
	{
		SceneObject &object = SceneObject::Make(app, "_OtherHotkey");
		object.SetActive(false); // it is never seen, and has no key
		slot = &object.Add<UICharacterHotkey>();
	}
	return *slot;
}

void UICharacterHotkeys::OnUpdate()
{
	InputManager::IsMobile() ? UpdateHotkeyMobileInputs() : UpdateHotkeyInputs();
}

void UICharacterHotkeys::OnDisable()
{
	FinishHotkeyAimControls(true);
}

void UICharacterHotkeys::UpdateHotkeyInputs()
{
	HotkeyAim &aim = CurrentHotkeyAim();
	if (!aim.slot)
		return;
	aim.position = aim.slot->UpdateAimControls({0.0f, 0.0f});
	if (aim.startFrame == App().clock.FrameCount()) // the click on the slot itself may have been this frame's press
		return;
	const Input &input = App().Get<Input>();
	BaseUISceneGameplay *hud = BaseUISceneGameplay::Singleton();
	const bool isClick = input.WasPressed(Key::MouseLeft) &&
						 (input.isCursorLocked || !hud || !hud->IsPointerOverUIObject(input.PointerPosition()));
	if (isClick || (InputManager::GetButtonDown("Activate") && !App().Get<Ui>().IsTyping()))
		FinishHotkeyAimControls(false);
}

void UICharacterHotkeys::UpdateHotkeyMobileInputs()
{
	bool isAnyDragging = false;
	for (UICharacterHotkeyJoystickEventHandler *joystick : joysticks)
	{
		if (!joystick)
			continue;
		joystick->UpdateEvent();
		if (!joystick->IsDragging())
			continue;
		isAnyDragging = true;
		CurrentHotkeyAim().position = joystick->AimPosition();
	}
	SetActive(hotkeyCancelArea, isAnyDragging);
	// A slot that a key or a button has put into aim mode has nothing to aim it with.
	if (!isAnyDragging)
		FinishHotkeyAimControls(false);
}

}
