#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "control/input/WorldPointer.h"

namespace Talvaro
{

class Application;

// Whom a press can reach. The order in which they are asked stands in PressRouter.cpp.
enum class PressReceiver : std::uint8_t
{
	Dialog,
	Window,
	Aim,
	BuildingGhost,
	HookedFish,
	World,
};

// Gives each press of the pointer or of a named button to one receiver: App().Get<PressRouter>(). It decides in the
// frame's input phase, before any component sees the press, so their order doesn't matter. The release belongs to the
// same receiver, unless one that comes before it has appeared meanwhile.
class PressRouter
{
public:
	explicit PressRouter(Application &app);

	const WorldPointer &Pointer() const { return pointer; }
	PressReceiver PointerReceiver() const { return pointerReceiver; } // of the latest press
	PressReceiver ReceiverOf(std::string_view button);                // of its latest press

private:
	struct ButtonPress
	{
		std::string name;
		PressReceiver receiver{};
	};

	void Update();
	void UpdateButton(ButtonPress &press) const;
	PressReceiver FindReceiver(std::string_view button, Vector2 point) const;

	Application &app;
	WorldPointer pointer;
	PressReceiver pointerReceiver = PressReceiver::World;
	std::vector<ButtonPress> buttons; // all that have been asked for
};

}
