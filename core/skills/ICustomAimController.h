#pragma once

#include <any>
#include <optional>
#include <span>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

// An item or skill with its own aiming mode, active while the player holds its hotkey.
class ICustomAimController
{
public:
	virtual ~ICustomAimController() = default;
	virtual bool HasCustomAimControls() const { return false; }
	// Returns the aim position, if any. `skillLevel` applies to skills only.
	virtual std::optional<Vector3> UpdateAimControls(Vector2 aimAxes, short skillLevel) { return {}; }
	virtual void FinishAimControls(bool isCancel) {}
};

}
