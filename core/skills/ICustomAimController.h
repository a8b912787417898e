#pragma once

#include <any>
#include <optional>
#include <span>

#include "engine/core/math/Maths.h"

namespace Talvaro
{

// Something that is aimed in its own way while the player holds its hotkey.
class ICustomAimController
{
public:
	virtual ~ICustomAimController() = default;
	virtual bool HasCustomAimControls() const { return false; }
	// The place aimed at, if any. `skillLevel` is that of an aimed skill.
	virtual std::optional<Vector3> UpdateAimControls(Vector2 aimAxes, short skillLevel) { return {}; }
	virtual void FinishAimControls(bool isCancel) {}
};

}
