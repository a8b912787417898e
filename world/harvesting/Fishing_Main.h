#pragma once

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// The fishing minigame of a player character, on or below its object. It runs on the fisher's own machine.
// TODO: the cast, the bite and the catch are not implemented yet.
class Fishing_Main : public Component
{
public:
	static void Describe(ClassInfo<Fishing_Main> &c);

	// Set by the fishing skill.
	bool startFishing = false;
	Vector3 position = Zero; // the aimed point
};

}
