#include "control/input/InputManager.h"

#include <algorithm>

#include "control/input/InputSettingManager.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/input/Input.h"

namespace Talvaro::InputManager
{

namespace
{

struct SimulateButton
{
	// The frames in which the last press and the last release are reported. The edge before each is kept too: it is
	// still due when the same edge is written in two frames running.
	std::uint64_t downFrames[2] = {Never, Never}, upFrames[2] = {Never, Never};
	bool isPressed = false;

	static constexpr std::uint64_t Never = ~std::uint64_t{0};
};

struct SimulatedInput
{
	NameMap<SimulateButton> buttons;
	NameMap<float> axes;
	bool useMobileInputOnNonMobile = false;
};

SimulatedInput &Simulated()
{
	return Application::Current().Get<SimulatedInput>();
}

template <class T> T FindOrDefault(const NameMap<T> &map, std::string_view name)
{
	const auto found = map.find(name);
	return found == map.end() ? T{} : found->second;
}

template <class T> T &FindOrAdd(NameMap<T> &map, std::string_view name)
{
	const auto found = map.find(name);
	return found == map.end() ? map[std::string(name)] : found->second;
}

void ScheduleEdge(std::uint64_t (&frames)[2])
{
	const std::uint64_t next = Application::Current().clock.FrameCount() + 1;
	if (frames[0] != next)
		frames[1] = std::exchange(frames[0], next);
}

bool IsEdgeDue(const std::uint64_t (&frames)[2])
{
	const std::uint64_t now = Application::Current().clock.FrameCount();
	return frames[0] == now || frames[1] == now;
}

bool QueryPlatform(std::string_view name, bool (Input::*keyQuery)(Key) const,
				   bool (Input::*buttonQuery)(std::string_view) const)
{
	const Input &input = Application::Current().Get<Input>();
	if (const InputSettingManager *settings = InputSettingManager::Singleton())
		for (const Key key : settings->KeysOf(name))
			if ((input.*keyQuery)(key))
				return true;
	return (input.*buttonQuery)(name);
}

}

bool IsMobile()
{
	return Simulated().useMobileInputOnNonMobile || Application::Current().settings.isMobile;
}

void SetUseMobileInputOnNonMobile(bool value)
{
	Simulated().useMobileInputOnNonMobile = value;
}

bool GetButton(std::string_view name)
{
	return IsMobile() ? FindOrDefault(Simulated().buttons, name).isPressed
					  : QueryPlatform(name, &Input::IsHeld, &Input::IsButtonHeld);
}

bool GetButtonDown(std::string_view name)
{
	return IsMobile() ? IsEdgeDue(FindOrDefault(Simulated().buttons, name).downFrames)
					  : QueryPlatform(name, &Input::WasPressed, &Input::WasButtonPressed);
}

bool GetButtonUp(std::string_view name)
{
	return IsMobile() ? IsEdgeDue(FindOrDefault(Simulated().buttons, name).upFrames)
					  : QueryPlatform(name, &Input::WasReleased, &Input::WasButtonReleased);
}

float GetAxis(std::string_view name, bool isRaw)
{
	if (!IsMobile())
	{
		const Input &input = Application::Current().Get<Input>();
		return isRaw ? input.RawAxis(name) : input.Axis(name);
	}
	const float value = FindOrDefault(Simulated().axes, name);
	return !isRaw ? value : static_cast<float>(value > 0.0f) - static_cast<float>(value < 0.0f);
}

Vector3 MousePosition()
{
	return {Application::Current().Get<Input>().PointerPosition(), 0.0f};
}

bool HasInputSetting(std::string_view name)
{
	const InputSettingManager *settings = InputSettingManager::Singleton();
	return settings && !settings->KeysOf(name).empty();
}

void SetButtonDown(std::string_view name)
{
	SimulateButton &button = FindOrAdd(Simulated().buttons, name);
	if (!std::exchange(button.isPressed, true))
		ScheduleEdge(button.downFrames);
}

void SetButtonUp(std::string_view name)
{
	SimulateButton &button = FindOrAdd(Simulated().buttons, name);
	button.isPressed = false;
	ScheduleEdge(button.upFrames);
}

void SetAxis(std::string_view name, float value)
{
	FindOrAdd(Simulated().axes, name) = value;
}

void SetAxisPositive(std::string_view name)
{
	SetAxis(name, 1.0f);
}

void SetAxisNegative(std::string_view name)
{
	SetAxis(name, -1.0f);
}

void SetAxisZero(std::string_view name)
{
	SetAxis(name, 0.0f);
}

}
