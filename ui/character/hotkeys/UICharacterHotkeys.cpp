#include "ui/character/hotkeys/UICharacterHotkeys.h"

#include <algorithm>

#include "character/records/IPlayerCharacterData.h"
#include "character/records/PlayerCharacterDataExtension.h"
#include "control/input/InputManager.h"
#include "control/input/PressRouter.h"
#include "control/touch/MobileMovementJoystick.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "ui/character/hotkeys/UICharacterHotkey.h"
#include "ui/character/hotkeys/UICharacterHotkeyAssigner.h"
#include "ui/character/hotkeys/UICharacterHotkeyJoystickEventHandler.h"
#include "ui/framework/lists/SubView.h"
#include "ui/game/hud/BaseUISceneGameplay.h"

namespace Talvaro
{

namespace
{

struct HotkeyAim
{
	Ref<UICharacterHotkey> slot;
	std::optional<Vector3> position;
};

struct HotkeyState
{
	HotkeyAim aim;
	Ref<UICharacterHotkey> otherHotkey;
	int runningBars = 0;
};

HotkeyState &CurrentHotkeyState()
{
	return Application::Current().Get<HotkeyState>();
}

HotkeyAim &CurrentHotkeyAim()
{
	return CurrentHotkeyState().aim;
}

}

void UICharacterHotkeys::UICharacterHotkeyPair::Describe(ClassInfo<UICharacterHotkeyPair> &c)
{
	c.Fields<&UICharacterHotkeyPair::hotkeyId, &UICharacterHotkeyPair::ui>();
}

void UICharacterHotkeys::Describe(ClassInfo<UICharacterHotkeys> &c)
{
	c.Base<UIBase>();
	c.Fields<&UICharacterHotkeys::filterItemTypes, &UICharacterHotkeys::filterSkillTypes,
			 &UICharacterHotkeys::uiCharacterHotkeys, &UICharacterHotkeys::uiCharacterHotkeyAssigner,
			 &UICharacterHotkeys::uiCharacterSkillPrefab, &UICharacterHotkeys::uiCharacterItemPrefab,
			 &UICharacterHotkeys::hotkeyAimJoyStickPrefab, &UICharacterHotkeys::hotkeyCancelArea,
			 &UICharacterHotkeys::onAim>();
}

void UICharacterHotkeys::UpdateData(IPlayerCharacterData &character)
{
	InitSlots();
	for (const auto &[hotkeyId, slot] : uiCharacterHotkeys)
		if (const int index = slot && !hotkeyId.empty() ? IndexOfHotkey(character, hotkeyId) : -1; index >= 0)
		{
			slot->Setup(this, uiCharacterHotkeyAssigner, *character.Hotkeys()[index], index);
			ShowSubView(slot);
		}
	// The hidden slot, too, ends its aim when its item is gone.
	if (UICharacterHotkey *other = CurrentHotkeyState().otherHotkey; other && other == UsingHotkey())
		other->ForceUpdate();
}

void UICharacterHotkeys::RegisterHotkeyJoystick(UICharacterHotkeyJoystickEventHandler &handler)
{
	if (std::ranges::none_of(joysticks, [&](const auto &known) { return known == &handler; }))
		joysticks.emplace_back(&handler);
}

void UICharacterHotkeys::Hide()
{
	if (auto *selection = Get<UICharacterHotkeySelectionManager>())
		selection->DeselectSelectedUI();
	UIBase::Hide();
}

UICharacterHotkey *UICharacterHotkeys::UsingHotkey()
{
	return CurrentHotkeyAim().slot;
}

std::optional<Vector3> UICharacterHotkeys::HotkeyAimPosition()
{
	return CurrentHotkeyAim().position;
}

bool UICharacterHotkeys::CanAim(const UICharacterHotkey &slot)
{
	const auto *joystick = slot.Get<UICharacterHotkeyJoystickEventHandler>();
	return CurrentHotkeyState().runningBars > 0 && (!InputManager::IsMobile() || (joystick && joystick->HasJoystick()));
}

void UICharacterHotkeys::SetUsingHotkey(UICharacterHotkey *slot)
{
	const UICharacterHotkey *aiming = UsingHotkey();
	if (const auto *joystick = aiming ? aiming->Get<UICharacterHotkeyJoystickEventHandler>() : nullptr;
		joystick && joystick->IsDragging())
		return;
	FinishHotkeyAimControls(true);
	CurrentHotkeyAim() = {.slot = slot};
	if (UICharacterHotkeys *bar = slot ? slot->Bar() : nullptr)
		bar->onAim();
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
	Application &app = Application::Current();
	Ref<UICharacterHotkey> &slot = CurrentHotkeyState().otherHotkey;
	if (!slot)
	{
		SceneObject &object = SceneObject::Make(app, "_OtherHotkey");
		object.SetActive(false); // it is never seen, and has no key
		app.scenes.MakePersistent(object);
		slot = &object.Add<UICharacterHotkey>();
	}
	return *slot;
}

void UICharacterHotkeys::OnCreate()
{
	UIBase::OnCreate();
	// A template that lies in the HUD itself is not to be seen.
	if (hotkeyAimJoyStickPrefab && hotkeyAimJoyStickPrefab->Self().IsActive())
		SetActive(hotkeyAimJoyStickPrefab, false);
}

void UICharacterHotkeys::OnEnable()
{
	++CurrentHotkeyState().runningBars;
}

void UICharacterHotkeys::OnUpdate()
{
	InputManager::IsMobile() ? UpdateHotkeyMobileInputs() : UpdateHotkeyInputs();
}

void UICharacterHotkeys::OnDisable()
{
	--CurrentHotkeyState().runningBars;
	FinishHotkeyAimControls(true);
}

void UICharacterHotkeys::InitSlots()
{
	if (std::exchange(hasInitSlots, true))
		return;
	auto &selection = GetOrAdd<UICharacterHotkeySelectionManager>();
	selection.selectionMode = UISelectionMode::SelectSingle;
	for (const auto &[hotkeyId, slot] : uiCharacterHotkeys)
		if (slot && !hotkeyId.empty())
		{
			slot->Setup(this, uiCharacterHotkeyAssigner, {.hotkeyId = hotkeyId}, -1);
			selection.Add(slot);
		}
	selection.Select(0);
}

void UICharacterHotkeys::UpdateHotkeyInputs()
{
	HotkeyAim &aim = CurrentHotkeyAim();
	if (!aim.slot)
		return;
	aim.position = aim.slot->UpdateAimControls({0.0f, 0.0f});
	PressRouter &presses = App().Get<PressRouter>();
	if ((presses.Pointer().WasPressed() && presses.PointerReceiver() == PressReceiver::Aim) ||
		(InputManager::GetButtonDown("Activate") && presses.ReceiverOf("Activate") == PressReceiver::Aim))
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
}

}
