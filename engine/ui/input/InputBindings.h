#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/ui/input/Keys.h"

namespace Talvaro
{

// What moves an axis besides keys.
enum class Motion
{
	None,
	MouseX,
	MouseY,
	Wheel,
};

// The one table of named buttons and axes: content/ui/Controls.json. The game asks for them by name and never by key.
class Controls : public Asset
{
public:
	static void Describe(ClassInfo<Controls> &c);

	struct Axis
	{
		static void Describe(ClassInfo<Axis> &c);
		std::vector<Talvaro::Key> more, less; // push it towards 1 and -1
		Motion motion = Motion::None;
		float scale = 0.1f; // per pixel or notch of the motion
		float speed = 3.0f; // with which keys move it, and it falls back, per second
	};

	std::map<std::string, std::vector<Talvaro::Key>> buttons;
	std::map<std::string, Axis> axes;
};

}
