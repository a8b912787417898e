#include "control/RegisterControl.h"

#include "control/base/ButtonActivators.h"
#include "control/base/NearbyEntityDetector.h"
#include "control/base/Player.h"
#include "control/camera/CameraViewChanger.h"
#include "control/camera/FollowCameraControls.h"
#include "control/camera/ResponsiveCamera.h"
#include "control/input/InputSettingManager.h"
#include "control/pointclick/PlayerCharacterController.h"
#include "control/shooter/ShooterPlayerCharacterController.h"
#include "control/touch/MobileInputButton.h"
#include "control/touch/MobileMovementJoystick.h"
#include "control/touch/MobilePinchArea.h"
#include "control/touch/MobileSwipeArea.h"
#include "engine/core/object/Describe.h"

namespace Talvaro
{

void RegisterControl()
{
	RegisterClasses<NearbyEntityDetector, Player, PlayerCharacterController, ShooterPlayerCharacterController>();
	RegisterClasses<ActivateButtonActivator, BuildAimActivator, ExitVehicleActivator, HostActivator,
					LootButtonActivator, PickUpButtonActivator, PointClickButtonActivator, ReloadButtonActivator,
					ShooterButtonActivator, SkillPointActivator, StatPointActivator, ZoomButtonActivator>();
	RegisterClasses<CameraViewChanger, FollowCamera, FollowCameraControls, ResponsiveCamera>();
	RegisterClasses<InputSettingManager, MobileInputButton, MobileMovementJoystick, MobilePinchArea,
					MobileSwipeAndPinchArea, MobileSwipeArea>();
}

}
