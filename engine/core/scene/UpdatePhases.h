#pragma once

namespace Talvaro
{

// The per-frame callbacks of a component, as bit flags.
enum UpdatePhases : unsigned
{
	UpdatePhase = 1,
	LateUpdatePhase = 2,
	FixedUpdatePhase = 4, // the physics step
	AllUpdatePhases = 7,
};

}
