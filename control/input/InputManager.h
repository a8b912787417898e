#pragma once

#include <string_view>

#include "engine/core/math/Maths.h"

// The named buttons and axes of the current peer. In mobile input mode they are the simulated values that the touch
// controls write. Otherwise buttons come from the InputSettingManager's keys and from the engine's input bindings, and
// axes from the bindings alone. An unknown name reads as false or 0.
namespace Talvaro::InputManager
{

// True on a mobile platform, and wherever mobile input is forced.
bool IsMobile();
void SetUseMobileInputOnNonMobile(bool value);

bool GetButton(std::string_view name);
// A simulated press or release is reported throughout the frame after the one in which it was written.
bool GetButtonDown(std::string_view name);
bool GetButtonUp(std::string_view name);
// A raw axis is unsmoothed; a raw simulated one is -1, 0 or 1.
float GetAxis(std::string_view name, bool isRaw);
Vector3 MousePosition(); // screen pixels; never simulated
bool HasInputSetting(std::string_view name);

// Simulated input. It is stored in every mode.
void SetButtonDown(std::string_view name);
void SetButtonUp(std::string_view name);
void SetAxis(std::string_view name, float value);
void SetAxisPositive(std::string_view name);
void SetAxisNegative(std::string_view name);
void SetAxisZero(std::string_view name);

}
