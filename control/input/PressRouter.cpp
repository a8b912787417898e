#include "control/input/PressRouter.h"

#include <algorithm>

#include "control/base/BasePlayerCharacterController.h"
#include "control/input/InputManager.h"
#include "core/util/GenericUtils.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/input/Input.h"
#include "engine/ui/layout/Ui.h"
#include "ui/character/hotkeys/UICharacterHotkeys.h"
#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/game/hud/BaseUISceneGameplay.h"
#include "world/harvesting/Fishing_Main.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

struct Press
{
	bool isPointer = false; // otherwise a key or an on-screen button
	std::string_view button;
	bool isOverUi = false; // the pointer, if the cursor is free
	const BasePlayerCharacterController *controller = nullptr;
	BaseUISceneGameplay *hud = nullptr;

	bool IsShooter() const { return controller && controller->IsShooter(); }
};

// The first that takes a press gets it, and those below don't see it.
const struct
{
	PressReceiver receiver;
	bool (*takes)(const Press &press);
} ReceiverOrder[] = {
	{PressReceiver::Dialog,
	 [](const Press &) { return UISceneGlobal::IsAnyDialogVisible() || GenericUtils::IsFocusInputField(); }},
	{PressReceiver::Window,
	 [](const Press &press)
	 {
		 if (press.isPointer)
			 return press.isOverUi;
		 // It keeps a shooter from acting. Others go on, but the key to loot takes all from an open bag, and the key
		 // to talk doesn't begin a conversation anew.
		 if (press.IsShooter())
			 return press.isOverUi || (press.hud && press.hud->IsBlockController());
		 return press.hud && ((press.button == "Loot" && press.hud->IsLootBagVisible()) ||
							  (press.button == "Activate" && press.hud->IsNpcDialogVisible()));
	 }},
	{PressReceiver::Aim, // by touch, the slot's own joystick aims
	 [](const Press &press)
	 { return UICharacterHotkeys::UsingHotkey() && (press.isPointer || !InputManager::IsMobile()); }},
	{PressReceiver::BuildingGhost,
	 [](const Press &press) { return press.controller && press.controller->ConstructingBuildingEntity(); }},
	{PressReceiver::HookedFish,
	 [](const Press &press)
	 {
		 const BasePlayerCharacterEntity *character =
			 press.isPointer || press.button == "Fire1" ? BasePlayerCharacterController::GetOwningCharacter() : nullptr;
		 const auto *fishing = character ? character->GetInChildren<Fishing_Main>() : nullptr;
		 return fishing && fishing->IsFishOn();
	 }},
	{PressReceiver::World, [](const Press &) { return true; }},
};
}

PressRouter::PressRouter(Application &app) : app(app)
{
	app.Get<Input>(); // its own callback runs first
	app.Get<Ui>();
	app.AddFrameCallback(FramePhase::Input, [this] { Update(); });
}

PressReceiver PressRouter::ReceiverOf(std::string_view button)
{
	const auto known = std::ranges::find(buttons, button, &ButtonPress::name);
	if (known != buttons.end())
		return known->receiver;
	UpdateButton(buttons.emplace_back(std::string(button), PressReceiver::World));
	return buttons.back().receiver;
}

void PressRouter::Update()
{
	BaseUISceneGameplay *hud = BaseUISceneGameplay::Singleton();
	if (!hud)
		return;
	pointer.Update(app.Get<Input>(), app.clock.UnscaledTime(),
				   [hud](Vector2 point) { return hud->IsPointerOverUIObject(point); });
	if (pointer.WasPressed())
		pointerReceiver = PressReceiver::World;
	if (pointer.WasPressed() || pointer.IsHeld() || pointer.WasReleased())
		pointerReceiver = std::min(pointerReceiver, FindReceiver({}, pointer.Position()));
	for (ButtonPress &press : buttons)
		UpdateButton(press);
}

void PressRouter::UpdateButton(ButtonPress &press) const
{
	const bool isDown = InputManager::GetButtonDown(press.name);
	if (isDown)
		press.receiver = PressReceiver::World;
	if (isDown || InputManager::GetButton(press.name) || InputManager::GetButtonUp(press.name))
		press.receiver = std::min(press.receiver, FindReceiver(press.name, app.Get<Input>().PointerPosition()));
}

PressReceiver PressRouter::FindReceiver(std::string_view button, Vector2 point) const
{
	Press press{.isPointer = button.empty(),
				.button = button,
				.controller = BasePlayerCharacterController::Singleton(),
				.hud = BaseUISceneGameplay::Singleton()};
	const bool hasPoint = press.isPointer || (press.IsShooter() && !InputManager::IsMobile());
	press.isOverUi = hasPoint && !app.Get<Input>().isCursorLocked && press.hud &&
					 (press.hud->IsPointerOverUIObject(point) || app.Get<Ui>().IsSecondTap(point));
	return std::ranges::find_if(ReceiverOrder, [&](const auto &entry) { return entry.takes(press); })->receiver;
}
}
