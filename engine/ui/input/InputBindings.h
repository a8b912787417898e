#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/ui/input/Keys.h"

namespace Talvaro
{

// The analog input that drives an axis, in addition to its keys.
enum class AxisSource
{
	None,
	MouseX,
	MouseY,
	Wheel,
};

// Maps named buttons and axes to keys: content/ui/InputBindings.json. Game code queries them by name, never by key.
class InputBindings : public Asset
{
public:
	static void Describe(ClassInfo<InputBindings> &c);

	struct Axis
	{
		static void Describe(ClassInfo<Axis> &c);
		std::vector<Talvaro::Key> positive, negative; // keys that drive it towards 1 and -1
		AxisSource source = AxisSource::None;
		float scale = 0.1f; // per pixel or wheel notch of the source
		float speed = 3.0f; // smoothing rate for keys, in units per second
	};

	std::map<std::string, std::vector<Talvaro::Key>> buttons;
	std::map<std::string, Axis> axes;
};

}
